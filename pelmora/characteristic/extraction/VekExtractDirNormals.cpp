/*
 * Finds where the surface normal along a curve on that surface is perpendicular to a direction,
 * either a fixed one or that of rotation about an axis. Each Run locks the curve and passes a
 * relation to Search, which stores the points and stretches found for the iterators of the base
 * class. The relation serves the search as an equation to solve and as a measured deviation that
 * candidates must pass; both rest on the direction that GetWay supplies.
 */
#include "VekExtractDirNormals.h"

#include <algorithm>
#include <cmath>

#include "VekExtractDirSearch.h"
#include "VekExtractNormalAcrossRevolDirCx2.h"
#include "VekExtractNormalAlongDirCx2.h"
#include "VekLocked.h"
#include "VekSurface.h"
#include "pelmora/extension/VekPCurveNormalEquation.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

class NormalRelation : public VekDirRelation {
 public:
  NormalRelation(VekSoftwareConfiguration* configuration, const VekPCurve& curve, const VekTolerance& tolerance)
      : configuration_(configuration), curve_(curve), tolerance_(tolerance) {}
  std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const override {
    const VekMathFunctionX *u, *v;
    const VekMathFunctionXY *x, *y, *z;
    curve_.GetArcEquationUV(arc, u, v);
    curve_.GetSurface()->GetEquation(x, y, z);
    return Create(u, v, x, y, z);
  }
  std::optional<Look> LookAt(const VekCrvParam& param) const override {
    VekSurParam place = curve_.GetSurParam(param);
    VekMathVector normal;
    // Nothing can be measured where the curve stands still or the normal is missing. GetDeviation
    // turns the empty result into infinity, so such a place is never a solution.
    if (curve_.EvalFirstDeriv(param).Norm() <= tolerance_.AngleEpsilon() ||
        !curve_.GetSurface()->EvalNormal(place, normal))
      return std::nullopt;
    const VekMathVector way = GetWay(place);
    const double length = way.Norm();
    // The cosine between normal and way is the sine of the error: at 87 degrees the miss is 0.052.
    // Its sign tells MendJoint on which side the normal errs.
    const double miss = length <= tolerance_.MinLength() ? 0 : normal * way / length;  // what stands still goes nowhere
    return Look{normal, {miss, 0, 0}};
  }
  double GetValue(const VekCrvParam& param, double deviation) const override {
    VekSurParam place = curve_.GetSurParam(param);
    VekMathVector u, v;
    curve_.GetSurface()->EvalFirstDeriv(place, u, v);
    // Scales the sine to the size of an equation that isn't normalized: lengths of 2 and 5 at a
    // deviation of 0.01 give 0.1. Solve averages such values into its absolute tolerance.
    return (u ^ v).Norm() * GetWay(place).Norm() * deviation;
  }

 protected:
  virtual std::unique_ptr<VekMathFunctionX> Create(const VekMathFunctionX* u, const VekMathFunctionX* v,
                                                   const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                   const VekMathFunctionXY* z) const = 0;
  virtual VekMathVector GetWay(const VekSurParam& place) const = 0;

  VekSoftwareConfiguration* const configuration_;
  const VekPCurve& curve_;
  const VekTolerance& tolerance_;
};

class NormalAlongDir : public NormalRelation {
 public:
  NormalAlongDir(VekSoftwareConfiguration* configuration, const VekPCurve& curve, const VekTolerance& tolerance,
                 const VekMathDirection& direction)
      : NormalRelation(configuration, curve, tolerance), direction_(direction) {}

 private:
  std::unique_ptr<VekMathFunctionX> Create(const VekMathFunctionX* u, const VekMathFunctionX* v,
                                           const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                           const VekMathFunctionXY* z) const override {
    return std::make_unique<VekPCurveNormalEquation>(configuration_, u, v, x, y, z, direction_, tolerance_);
  }
  VekMathVector GetWay(const VekSurParam&) const override { return direction_; }
  const VekMathDirection direction_;
};

class NormalAcrossRevolDir : public NormalRelation {
 public:
  NormalAcrossRevolDir(VekSoftwareConfiguration* configuration, const VekPCurve& curve, const VekTolerance& tolerance,
                       const VekMathPoint& origin, const VekMathDirection& axis)
      : NormalRelation(configuration, curve, tolerance), origin_(origin), axis_(axis) {}

 private:
  std::unique_ptr<VekMathFunctionX> Create(const VekMathFunctionX* u, const VekMathFunctionX* v,
                                           const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                           const VekMathFunctionXY* z) const override {
    return std::make_unique<VekPCurveNormalEquationAcrossRevol>(configuration_, u, v, x, y, z, origin_, axis_,
                                                                tolerance_);
  }
  VekMathVector GetWay(const VekSurParam& place) const override {
    // The part along the axis drops out, so any point of the axis serves as origin, and the length
    // is the distance from the axis. With the axis along z through zero, (3, 0, 5) gives (0, 3,
    // 0).
    return axis_ ^ (curve_.GetSurface()->EvalPoint(place) - origin_);
  }
  const VekMathPoint origin_;
  const VekMathDirection axis_;
};

}  // namespace

template <class Operator>
int VekExtractDirNormals<Operator>::Search(const VekDirRelation& relation, int valuePower) {
  // Old results go first, so a run that raises leaves the lists empty.
  this->Clear();
  VekRequireFinite(*this, "VekCrvParam", start_, end_);
  // Equal limits pass and are searched as a single place.
  if (start_ > end_) VekRaiseInput(VekGeoOpeInputError::InvalidArgument);
  const VekTolerance& tolerance = this->GetModelTolerance();
  const double sine = std::sin(this->angle_);
  std::vector<VekCrvParam> points;
  std::vector<VekCrvLimits> curves;
  // The square of the sine is the limit: an angle of 0.1 admits about 0.00997. AngleEpsilon is the
  // floor, so an angle of 0 still leaves room for rounding.
  VekExtractDirSearch(
      this->configuration_.Get(), *curve_.Get(), tolerance, relation,
      {.minLength = 0, .deviation = std::max(sine * sine, tolerance.AngleEpsilon()), .valuePower = valuePower})
      .Run(start_, end_, points, curves);
  this->Take(std::move(points), std::move(curves));
  return 0;
}

int VekExtractNormalAlongDirCx2::Run() {
  const VekLocked<const VekCurve> lock(curve_.Get());
  return Search(NormalAlongDir(configuration_.Get(), *curve_.Get(), GetModelTolerance(), direction_), 0);
}

int VekExtractNormalAcrossRevolDirCx2::Run() {
  const VekLocked<const VekCurve> lock(curve_.Get());
  // The way is as long as the distance from the axis, hence one power of length more than for a
  // fixed direction.
  return Search(NormalAcrossRevolDir(configuration_.Get(), *curve_.Get(), GetModelTolerance(), origin_, axis_), 1);
}

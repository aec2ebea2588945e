/*
 * Finds where the tangent of a curve is parallel to a given direction, as single parameters and as
 * whole stretches. Run hands the curve, the tolerances and a TangentAlongDir relation to
 * VekExtractDirSearch. The relation supplies an equation per arc, the tangent with its deviation
 * at a parameter, and the value that a deviation amounts to. The points and stretches found go to
 * the base through Take.
 */
#include "VekExtractTangentAlongDirCx2.h"

#include <algorithm>
#include <cmath>

#include "VekExtractDirSearch.h"
#include "VekLocked.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/distance/VekEquationExtractSameTangent3D.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

class TangentAlongDir : public VekDirRelation {
 public:
  TangentAlongDir(VekSoftwareConfiguration* configuration, const VekCurve& curve, const VekMathDirection& direction)
      : configuration_(configuration), curve_(curve), direction_(direction) {}
  std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const override {
    return std::unique_ptr<VekMathFunctionX>(
        VekEquationExtractSameTangent3D::Create(configuration_, direction_, &curve_, arc));
  }
  std::optional<Look> LookAt(const VekCrvParam& param) const override {
    const VekMathVector speed = curve_.EvalFirstDeriv(param);
    // Where the speed is about zero the tangent has no direction, and dividing by the norm would
    // blow up, so there is no Look.
    if (speed.Norm() <= VekGetDefaultTolerance().AngleEpsilon()) return std::nullopt;
    const VekMathVector tangent = speed * (1 / speed.Norm());
    // The cross product of two unit vectors is as long as the sine of their angle: 0 when they are
    // parallel or opposite, 1 when square.
    return Look{tangent, direction_ ^ tangent};
  }
  double GetValue(const VekCrvParam& param, double deviation) const override {
    // Squared length of the cross product with the unscaled speed: speed 3 and deviation 0.01 give
    // 9 * 0.0001 = 0.0009.
    return curve_.EvalFirstDeriv(param).SquareNorm() * deviation * deviation;
  }

 private:
  VekSoftwareConfiguration* const configuration_;
  // Borrowed, so the curve must outlive the relation.
  const VekCurve& curve_;
  const VekMathDirection direction_;
};

}  // namespace

VekExtractTangentAlongDirCx2::VekExtractTangentAlongDirCx2(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration, VekCurve* curve,
                                                           const VekMathDirection& direction, VekPointOnCurve* start,
                                                           VekPointOnCurve* end)
    : VekExtractDirTangents(factory, configuration, curve, start, end), direction_(direction) {
  angle_ = GetModelTolerance().UpperAngle();
}

int VekExtractTangentAlongDirCx2::Run() {
  Clear();
  VekCrvParam start, end;
  GetCheckedLimits(start, end);
  VekRequireFinite(*this, "VekPointOnCurve", start, end);
  // Held to the end of Run, since the relation and the search use the curve by reference.
  const VekLocked<const VekCurve> lock(curve_.Get());
  const VekTolerance& tolerance = GetModelTolerance();
  const double sine = std::sin(angle_);
  // Below this level the least length is 0, so short stretches are not left out.
  const bool skipsShort =
      GetOzmLevel(configuration_.Get(), "VekExtractTangentAlongDirCx2::Run") >= VekOzmVersionLevel_CornerFace_Perfo;
  const TangentAlongDir relation(configuration_.Get(), *curve_.Get(), direction_);
  std::vector<VekCrvParam> points;
  std::vector<VekCrvLimits> curves;
  // The deviation is a sine, as in LookAt. Its floor keeps a tiny angle_ from asking for more than
  // AngleEpsilon can tell.
  VekExtractDirSearch(configuration_.Get(), *curve_.Get(), tolerance, relation,
                      {.minLength = skipsShort ? tolerance.Epsg() : 0,
                       .deviation = std::max(sine, tolerance.AngleEpsilon()),
                       .valuePower = 0})
      .Run(start, end, points, curves);
  Take(std::move(points), std::move(curves));
  return 0;
}

/*
 * Finds the points of a curve, between two limits, where its tangent runs in the direction of
 * rotation about an axis. Run checks the limits, locks the curve and searches with a relation that
 * supplies both the equation to minimize and the measured sine that decides whether a minimum is a
 * solution. The solutions are kept as parameters, from which the base class makes points on
 * request.
 */
#include "VekExtractTangentAcrossRevolDirCx2.h"

#include <algorithm>
#include <cmath>

#include "VekExtractDirSearch.h"
#include "VekLocked.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekTangentAcrossRevolDirEquation.h"

namespace {

class TangentAcrossRevolDir : public VekDirRelation {
 public:
  TangentAcrossRevolDir(VekSoftwareConfiguration* configuration, const VekCurve& curve, const VekMathPoint& origin,
                        const VekMathDirection& axis, double onAxis, const VekTolerance& tolerance)
      : configuration_(configuration),
        curve_(curve),
        origin_(origin),
        axis_(axis),
        onAxis_(onAxis),
        tolerance_(tolerance) {}
  std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const override { return Create(arc); }
  std::optional<Look> LookAt(const VekCrvParam& param) const override {
    // Any angle works here, because only two things are checked: the place is off the axis, and the curve does not
    // stand still.
    if (!Create(param.GetArc())->CheckSolution(param.GetLocalParam(), onAxis_ * onAxis_, VekPI, tolerance_))
      return std::nullopt;
    VekMathPoint point;
    VekMathVector tangent;
    curve_.Eval(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &tangent);
    // As long as the distance from the axis. The check above keeps both this and the tangent from
    // being null, so each can be divided by its length.
    const VekMathVector way = axis_ ^ (point - origin_);
    tangent.Normalize();
    // The length is the sine of the angle between tangent and way. With the axis along z through
    // zero, the way at (2, 0, 0) is (0, 2, 0): a tangent along y misses by 0, one along x by (0,
    // 0, -1).
    return Look{tangent, (way ^ tangent) * (1 / way.Norm())};
  }

 private:
  std::unique_ptr<VekTangentAcrossRevolDirEquation> Create(int arc) const {
    const VekMathFunctionX *x, *y, *z;
    curve_.GetArcEquation(arc, x, y, z);
    const double origin[] = {origin_[0], origin_[1], origin_[2]}, axis[] = {axis_[0], axis_[1], axis_[2]};
    return std::make_unique<VekTangentAcrossRevolDirEquation>(configuration_, x, y, z, origin, axis, tolerance_);
  }

  VekSoftwareConfiguration* const configuration_;
  const VekCurve& curve_;
  const VekMathPoint origin_;
  const VekMathDirection axis_;
  const double onAxis_;
  const VekTolerance& tolerance_;
};

}  // namespace

VekExtractTangentAcrossRevolDirCx2::VekExtractTangentAcrossRevolDirCx2(VekGeoFactory* factory,
                                                                       VekSoftwareConfiguration* configuration,
                                                                       VekCurve* curve, const VekMathPoint& origin,
                                                                       const VekMathDirection& axis,
                                                                       VekPointOnCurve* start, VekPointOnCurve* end)
    : VekExtractDirTangents(factory, configuration, curve, start, end), origin_(origin), axis_(axis) {}

int VekExtractTangentAcrossRevolDirCx2::Run() {
  Clear();
  VekCrvParam start, end;
  GetCheckedLimits(start, end);
  VekRequireFinite(*this, "VekPointOnCurve", start, end);
  const VekLocked<const VekCurve> lock(curve_.Get());
  const VekTolerance& tolerance = GetModelTolerance();
  const bool isNear = GetOzmLevel(configuration_.Get(), "Ozm_Versionning_Revol_NewPerpendicularChecker") >=
                      VekOzmVersionLevel_Revol_NewPerpendicularChecker;
  // Closer to the axis than this, a place has no usable way, so LookAt gives nothing and Collect
  // drops it.
  const TangentAcrossRevolDir relation(configuration_.Get(), *curve_.Get(), origin_, axis_,
                                       isNear ? tolerance.Epsg() : tolerance.Resolution(), tolerance);
  std::vector<VekCrvParam> points;
  // Stays empty: when minima are sought, a stretch on which the relation holds yields at most a
  // point at its start.
  std::vector<VekCrvLimits> none;
  // Here the sine itself is the limit: an angle of 0.1 admits 0.0998, and one of 0 still
  // AngleEpsilon.
  VekExtractDirSearch(configuration_.Get(), *curve_.Get(), tolerance, relation,
                      {.minLength = 0,
                       .deviation = std::max(std::sin(angle_), tolerance.AngleEpsilon()),
                       .valuePower = 2,
                       .isMinimum = true})
      .Run(start, end, points, none);
  Take(std::move(points));
  return 0;
}

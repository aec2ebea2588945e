/*
 * Moves two places on two curves of a surface towards each other until they meet or at least come
 * closer. Project finds the foot of each place on the other curve, and both ways of solving build
 * on these feet. SolveCrossing runs Newton's method where the curves cross at a clear angle; if it
 * gives up, Approach moves each place towards its foot and may repeat itself on a smaller stretch.
 * Parameters are handed out only when result_ is kFound, and the function at the end does all this
 * in one call.
 */
#include "pelmora/intersection/VekSpecialPCrvPCrvInitReconvOp.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathInterval2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/intersection/VekSystemPCrvPCrv.h"
#include "pelmora/projection/VekProjectionPtCrv.h"

VekSpecialPCrvPCrvInitReconvOp::VekSpecialPCrvPCrvInitReconvOp(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               VekPCurve* curve0, VekPCurve* curve1,
                                                               const VekCrvLimits& limits0, const VekCrvLimits& limits1,
                                                               const VekCrvParam& place0, const VekCrvParam& place1)
    : VekGeoOperator(factory),
      configuration_(configuration),
      curves_{curve0, curve1},
      limits_{limits0, limits1},
      places_{place0, place1} {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
}

VEK_CLASS_RECORD(VekSpecialPCrvPCrvInitReconvOp, VekGeoOperator)

int VekSpecialPCrvPCrvInitReconvOp::GetResult(VekCrvParam& on0, VekCrvParam& on1) const {
  // Without a result, on0 and on1 keep their values. The repeated step in Approach counts on this
  // to hold on to its own answer.
  if (result_ == kFound) on0 = found_[0], on1 = found_[1];
  return result_;
}

VekMathPoint VekSpecialPCrvPCrvInitReconvOp::EvalPlace(int i) const { return curves_[i]->EvalPoint(places_[i]); }

int VekSpecialPCrvPCrvInitReconvOp::RunOperator() {
  result_ = kNothing;
  if (VekReportMissing(GetFactory(), curves_[0], curves_[1])) return 0;
  Feet feet;
  // The order matters: SolveCrossing may have written found_ before it gives up, and Approach then
  // overwrites it.
  if (Project(feet) && (SolveCrossing(feet) || Approach(feet))) result_ = kFound;
  return 0;
}

// False when a whole stretch of a curve is nearest to the place on the other one.
bool VekSpecialPCrvPCrvInitReconvOp::Project(Feet& feet) const {
  const double resolution = GetFactory()->GetResolution();
  for (int i = 0; i < 2; ++i) {
    const int j = 1 - i;
    const VekMathPoint point = EvalPlace(i);
    const std::unique_ptr<VekProjectionPtCrv> projection(VekCreateProjection(
        GetFactory(), configuration_.Get(), point, curves_[j], limits_[j], nullptr, VekSkillRunNow));
    if (projection->GetNumberOfCurves() > 0) return false;
    // The nearest foot counts; among equals, the one beside the other place.
    VekCrvParam best;
    double distance = HUGE_VAL;
    const auto see = [&](const VekCrvParam& param, double d) {
      // The infinite start lets the first candidate win. Distances that differ by less than the
      // resolution count as equal: at 0.001, 2.0000 and 2.0004 are a tie, and the parameter closer
      // to places_[j] decides.
      const bool isNearer = std::fabs(d - distance) >= resolution
                                ? d < distance
                                : std::fabs(param - places_[j]) <= std::fabs(best - places_[j]);
      if (isNearer) best = param, distance = d;
    };
    // The ends must be candidates too, since at the end of a range the nearest point need not be a
    // perpendicular foot.
    for (const VekCrvParam& end : {limits_[j].GetLow(), limits_[j].GetHigh()})
      see(end, curves_[j]->EvalPoint(end).DistanceTo(point));
    for (projection->BeginningPoint(); projection->NextPoint();) see(projection->GetParam(), projection->GetDistance());
    // The indices cross over: the foot lies on curve j, while the distance belongs to place i,
    // from which it was projected.
    feet.on[j] = best, feet.distance[i] = distance;
  }
  return true;
}

// Whether the curves run in clearly different directions.
bool VekSpecialPCrvPCrvInitReconvOp::IsCrossing(const VekCrvParam& on0, const VekCrvParam& on1) const {
  constexpr double kFlattest = 0.005;  // sine
  const VekMathVector a = curves_[0]->EvalFirstDeriv(on0), b = curves_[1]->EvalFirstDeriv(on1);
  // A vanishing derivative has no direction, so it never counts as crossing. The sine of 0.005 is
  // an angle of about 0.29 degrees. Passing this test also keeps the divisions in SolveCrossing
  // away from zero.
  const double shortest = GetModelTolerance().RelativeEpsilon();
  return a.SquareNorm() > shortest && b.SquareNorm() > shortest && (a ^ b).Norm() >= kFlattest * a.Norm() * b.Norm();
}

bool VekSpecialPCrvPCrvInitReconvOp::SolveCrossing(const Feet& feet) {
  if (isSingular_ || !IsCrossing(places_[0], places_[1])) return false;
  const VekTolerance& tolerance = GetModelTolerance();
  const int level = GetOzmLevel(configuration_.Get(), "");
  const bool isWide = level >= VekOzmVersionLevel_SpecialPCrvPCrv_Domain && !isRestricted_;
  // Straight curves that meet at an angle do so no farther away than this.
  constexpr double kSpare = 1.5;
  const VekMathVector tangents[2] = {curves_[0]->EvalFirstDeriv(places_[0]), curves_[1]->EvalFirstDeriv(places_[1])};
  const double sine = (tangents[0] ^ tangents[1]).Norm() / (tangents[0].Norm() * tangents[1].Norm());
  // By the law of sines, two straight lines meet within distance / sine of either place. For a
  // distance of 0.1 and a sine of 0.5 that is 0.2, and 0.3 with the spare.
  const double farthest = kSpare * EvalPlace(0).DistanceTo(EvalPlace(1)) / sine;
  VekMathInterval ranges[2];
  const VekMathFunctionX *u[2], *v[2];
  for (int i = 0; i < 2; ++i) {
    const double place = places_[i].GetParam(), foot = feet.on[i].GetParam();
    // Dividing by the tangent's norm makes a parameter of the length: 0.3 at norm 2 is 0.15. The
    // wide range reaches at least to the foot and is cut at the curve's own limits; the narrow one
    // lies just between place and foot.
    const double reach = std::max(std::fabs(foot - place), farthest / tangents[i].Norm());
    const VekCrvLimits own = curves_[i]->GetLimits();
    ranges[i] = isWide ? VekMathInterval(std::max(place - reach, own.GetLowParam()),
                                         std::min(place + reach, own.GetHighParam()))
                       : VekMathInterval(std::min(place, foot), std::max(place, foot));
    curves_[i]->GetEquationUV(u[i], v[i]);
  }
  VekSystemPCrvPCrv system(configuration_.Get(), u[0], v[0], u[1], v[1], tolerance.Epsg(), tolerance);
  double x[2] = {places_[0].GetParam(), places_[1].GetParam()};
  if (!system.SolveSafeNewton(x[0], x[1], VekMathInterval2D(ranges[0], ranges[1]))) return false;
  for (int i = 0; i < 2; ++i) found_[i] = curves_[i]->CreateParam(x[i]);
  // Where the curves turn out to be nearly tangent at the solution, it is refused and left to
  // Approach.
  return IsCrossing(found_[0], found_[1]);
}

bool VekSpecialPCrvPCrvInitReconvOp::Approach(const Feet& feet) {
  // The distances share out the move: 1 and 3 give the ratios 0.25 and 0.75. When both are almost
  // zero, the ratio would be meaningless, and one half is taken.
  const double resolution = GetFactory()->GetResolution(), sum = feet.distance[0] + feet.distance[1];
  for (int i = 0; i < 2; ++i)
    found_[i].SetParam(sum >= 1e-3 * resolution ? feet.distance[i] / sum : 0.5, places_[i], feet.on[i]);
  const double before = EvalPlace(0).SquareDistanceTo(EvalPlace(1)),
               after = curves_[0]->EvalPoint(found_[0]).SquareDistanceTo(curves_[1]->EvalPoint(found_[1]));
  // These are squared distances, so 1.02 lets the gap grow by about 1 percent. Likewise, the
  // repetition needs a gap below a fifth of the old one and above half a resolution.
  if (after > 1.02 * before) return false;
  // Repeats the step when it has helped a lot and a gap is left.
  if (after < 0.04 * before && after > 0.25 * resolution * resolution) {
    // The next round stays between each place and its foot, and ForceSingular sends it straight to
    // Approach. If it fails, found_ keeps the values of this round.
    VekSpecialPCrvPCrvInitReconvOp next(GetFactory(), configuration_.Get(), curves_[0], curves_[1],
                                        VekCrvLimits(places_[0], feet.on[0], 1),
                                        VekCrvLimits(places_[1], feet.on[1], 1), found_[0], found_[1]);
    next.ForceSingular();
    next.RunOperator();
    next.GetResult(found_[0], found_[1]);
  }
  return true;
}

int VekSpecialPCrvPCrvInitReconv(VekSoftwareConfiguration* configuration, VekPCurve* curve0, VekPCurve* curve1,
                                 const VekCrvLimits& limits0, const VekCrvLimits& limits1, VekCrvParam& on0,
                                 VekCrvParam& on1) {
  // on0 and on1 serve as starting places and as results. The check has to come first, because the
  // factory is taken from curve0.
  if (VekReportIf(!configuration || VekIsMissing(curve0, curve1))) return 1;
  VekSpecialPCrvPCrvInitReconvOp op(curve0->GetFactory(), configuration, curve0, curve1, limits0, limits1, on0, on1);
  op.Run();
  return op.GetResult(on0, on1);
}

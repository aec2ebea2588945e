// Starts beside the edge on which the supports meet.

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekFilletComputer.h"
#include "VekMathInterval.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekBiPCrvSmoothSharpFuncX.h"

// Tries the places in the order of FindSharpPlaces and stops at the first from which the ball
// grows, so at most one start is added.
bool VekFilletComputer::ComputeInitOnCommonEdge(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  const VekPCurve* edge[2];
  for (int i = 0; i < 2; ++i) {
    // When both supports are one surface, the edge has two curves on it, and the second must be
    // asked for by its number.
    const bool isSeam = i == 1 && surfaces_[0] == surfaces_[1];
    edge[i] = commonEdge_->GetCurveOn(surfaces_[i], isSeam ? 2 : 1);
    if (!edge[i]) return false;
  }
  for (const VekCrvParam& named : FindSharpPlaces(edge)) {
    VekCrvParam place[2];
    double x[VekMathImplicitSystem::kMaxUnknowns];
    // A place is given on the edge itself and must be translated to the curve on each support.
    if (commonEdge_->GetEquivalentParam(named, commonEdge_, edge[0], place[0]) != 0 ||
        commonEdge_->GetEquivalentParam(named, commonEdge_, edge[1], place[1]) != 0 ||
        !GrowFromEdge(edge, place, nullptr, domain, x))
      continue;
    computedInits_[0].AddPoint(x);
    starts.AddPoint(x);
    return true;
  }
  return false;
}

// Where to begin: at the named place, unless the supports go on in each other there. Then in the middle of a stretch
// where they don't, the nearest one first.
std::vector<VekCrvParam> VekFilletComputer::FindSharpPlaces(const VekPCurve* const* edge) const {
  std::vector<VekCrvParam> places(1, onCommonEdge_);
  const VekCrvLimits limits = commonEdge_->GetLimits();
  if (GetOzmLevel(configuration_, "VekFilletComputer::SetupRun") < VekOzmVersionLevel_ConnectAlmostSmooth)
    return places;
  double bounds[4];
  VekCrvParam there;
  // Filled as start and end on the first curve, then start and end on the second.
  for (int i = 0; i < 2; ++i)
    for (int end = 0; end < 2; ++end) {
      const VekCrvParam from = end == 0 ? limits.GetLow() : limits.GetHigh();
      if (commonEdge_->GetEquivalentParam(from, commonEdge_, edge[i], there) != 0) return places;
      bounds[2 * i + end] = there.GetParam();
    }
  if (commonEdge_->GetEquivalentParam(onCommonEdge_, commonEdge_, edge[0], there) != 0) return places;
  // The part of the first curve that lies before the place: parameter 3 between 2 and 6 gives
  // 0.25.
  const double named = (there.GetParam() - bounds[0]) / (bounds[1] - bounds[0]);
  const VekBiPCrvSmoothSharpFuncX sharpness(configuration_, edge, bounds, tolerance_.AngularTolerance(), tolerance_);
  // Written as a negation so that a result that is no number keeps the named place as well.
  if (!(sharpness.Eval(named) <= 0)) return places;

  VekMathSetOfPointsND frontiers(1);
  SolveFunctionX(sharpness, VekMathInterval(0, 1), frontiers, nullptr, 1, configuration_);
  std::vector<double> ends(1, 0.0), middles;
  for (int k = 0; k < frontiers.GetNumberOfPoints(); ++k) ends.push_back(frontiers[k][0]);
  ends.push_back(1);
  // Frontiers 0.2 and 0.6 give the middles 0.1, 0.4 and 0.8, and only those with a positive
  // sharpness stay. If these are 0.1 and 0.8 and the named place is 0.3, then 0.1 is tried first.
  // Empty stretches are skipped.
  for (size_t k = 1; k < ends.size(); ++k)
    if (const double middle = 0.5 * (ends[k - 1] + ends[k]); ends[k] > ends[k - 1] && sharpness.Eval(middle) > 0)
      middles.push_back(middle);
  std::sort(middles.begin(), middles.end(),
            [named](double a, double b) { return std::fabs(a - named) < std::fabs(b - named); });
  // If no stretch is sharp, the named place remains the only one to try.
  if (!middles.empty()) places.clear();
  for (const double middle : middles)
    if (commonEdge_->GetEquivalentParam(edge[0]->CreateParam(std::lerp(bounds[0], bounds[1], middle)), edge[0],
                                        commonEdge_, there) == 0)
      places.push_back(there);
  return places;
}

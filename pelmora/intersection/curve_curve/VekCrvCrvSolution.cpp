/*
 * Keeps one stretch that two curves share, as a pair of values at its start and at its end, hands
 * out its edge curve with end points, and judges whether the stretch is really a single place. The
 * methods work on the same start and end pairs, and asking for the edge curve may swap these, so
 * the first and second pair can change places afterwards. The edge curve belongs to the solution
 * until it has been handed out.
 */
#include "pelmora/intersection/VekCrvCrvSolution.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekContactProfile.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "pelmora/framework/VekGeoTools.h"

VekCrvCrvSolution::VekCrvCrvSolution(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     VekEdgeCurve* edgeCurve, VekCurve* curve1, VekCurve* curve2,
                                     const VekCrvLimits& limits1, const VekCrvLimits& limits2,
                                     const VekCrvParam& start1, const VekCrvParam& start2, const VekCrvParam& end1,
                                     const VekCrvParam& end2, int kind)
    : configuration_(configuration),
      factory_(factory),
      curve_{curve1, curve2},
      limits_{limits1, limits2},
      start_{start1, start2},
      end_{end1, end2},
      edgeCurve_(edgeCurve),
      kind_(kind) {}

VekCrvCrvSolution::~VekCrvCrvSolution() {
  // The edge curve of a curve that meets itself is that curve.
  if (edgeCurve_ && edgeCurve_ != curve_[0] && !isHandedOut_ && factory_) factory_->Remove(edgeCurve_);
}

// For a curve that meets itself both entries match, and the first one's values are given. For a
// foreign curve `limits` stays as it was.
void VekCrvCrvSolution::GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const {
  for (int i = 0; i < 2; ++i)
    if (curve == curve_[i]) {
      limits = VekCrvLimits(start_[i], end_[i], 1);
      return;
    }
}

void VekCrvCrvSolution::GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const {
  on1 = start_[0], on2 = start_[1];
}

void VekCrvCrvSolution::GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const {
  on1 = end_[0], on2 = end_[1];
}

VekEdgeCurve* VekCrvCrvSolution::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  start = end = nullptr;
  if (kind_ == 1) {
    if (edgeCurve_ && factory_)
      if (VekCurve* first = edgeCurve_->GetNextCurve(nullptr)) {
        // The limits are values on the edge curve itself, so they are carried over to its first
        // underlying curve before a point is made there.
        const auto create = [&](const VekCrvParam& place) {
          VekCrvParam onFirst;
          edgeCurve_->GetEquivalentParam(place, edgeCurve_, first, onFirst);
          return factory_->CreatePointOnEdgeCurve(first, onFirst, edgeCurve_);
        };
        start = create(edgeCurve_->GetStartLimit()), end = create(edgeCurve_->GetEndLimit());
      }
  } else {
    if (VekReportIf(!factory_)) return nullptr;
    if (!edgeCurve_) return nullptr;
    const auto create = [&](const VekCrvParam* place) {
      return curve_[0] == curve_[1]
                 ? factory_->CreatePointOnEdgeCurve(curve_[0], place[0], edgeCurve_)
                 : factory_->CreatePointOnEdgeCurve(curve_[0], place[0], curve_[1], place[1], edgeCurve_);
    };
    start = create(start_), end = create(end_);
    VekCrvParam low, high;
    if (start && end) start->GetParam(low), end->GetParam(high);
    // The edge curve may run against the stored order. The pairs are swapped with the points, so
    // that the first pair still belongs to the start point.
    if (low > high) {
      std::swap(start, end);
      for (int i = 0; i < 2; ++i) std::swap(start_[i], end_[i]);
    }
  }
  isHandedOut_ = isHandedOut_ || edgeCurve_;
  return edgeCurve_;
}

void VekCrvCrvSolution::EvaluateExtremityConfusion(VekBoolean& isPoint, VekBoolean& ambiguous, VekCrvParam& on1,
                                                   VekCrvParam& on2) {
  const double resolution = factory_ ? factory_->GetResolution() : 0;
  isPoint = ambiguous = tangentialWarning_ = 0;
  bool hasEnd = false;
  for (int k = 0; k < 2; ++k) {
    const bool rises = start_[k] < end_[k];
    // The limits that the start and the end could lie on, in the sense of the stretch: from 5 to 2
    // within 0 to 10, the start is compared with 10 and the end with 0.
    const VekCrvParam near = rises ? limits_[k].GetLow() : limits_[k].GetHigh(),
                      far = rises ? limits_[k].GetHigh() : limits_[k].GetLow();
    for (const bool atStart : {true, false}) {
      const VekCrvParam* end = atStart ? start_ : end_;
      if (!VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), end[k], atStart ? near : far, curve_[k],
                                        resolution, 0))
        continue;
      // The first end found gives the place. A second one at the same place on the first curve
      // agrees with it; at another place the answer is ambiguous, and the shape is not judged at
      // all.
      if (!hasEnd) {
        on1 = end[0], on2 = end[1], hasEnd = true;
      } else if (!IsEqualForCrvParam(on1, end[0], curve_[0], nullptr, configuration_.Get())) {
        tangentialWarning_ = ambiguous = 1;
        return;
      }
    }
  }
  double from[2], to[2];
  for (int i = 0; i < 2; ++i) from[i] = start_[i].GetParam(), to[i] = end_[i].GetParam();
  constexpr double kShort = 10;  // resolutions: within so few any two curves that meet run together
  if (VekGeoTools::VekGetConfusion(factory_, configuration_.Get(), start_[0], end_[0], curve_[0], kShort * resolution,
                                   0)) {
    isPoint = 1;
    if (!hasEnd)
      on1 = curve_[0]->CreateParam(0.5 * (from[0] + to[0])), on2 = curve_[1]->CreateParam(0.5 * (from[1] + to[1]));
    return;
  }
  // Curves may begin to coincide at an end of one of them, and stay together. That is no tangency.
  VekContactProfile profile(*curve_[0], *curve_[1], from, to);
  // Works on copies, because the search for a shared part moves the ends it gets. `profile` is
  // taken by reference, so a later call judges the wider one.
  const auto isContact = [&] {
    double low[2] = {from[0], from[1]}, high[2] = {to[0], to[1]};
    return profile.IsContact() && !VekContactProfile::FindSharedPart(curve_, limits_, resolution, low, high);
  };
  const auto isShort = [&](const double* start, const double* end) {
    constexpr double kBeside = 1000;  // resolutions
    return curve_[0]
               ->EvalPoint(curve_[0]->CreateParam(start[0]))
               .DistanceTo(curve_[0]->EvalPoint(curve_[0]->CreateParam(end[0]))) < kBeside * resolution;
  };
  const bool isCrossing = hasEnd && profile.IsCrossing(), rises = from[0] <= to[0];
  double at[2];
  if (!isCrossing && !(isContact() && (hasEnd || profile.FindContact(at[0], at[1])))) {
    // Curves that were rounded may sway where they touch, and come nearest twice: how they part farther out tells.
    constexpr double kFarther = 2;
    if (!isShort(from, to)) return;
    // The search outwards needs the first curve to rise, so a falling stretch is passed with its
    // ends exchanged.
    double low[2] = {from[0], from[1]}, high[2] = {to[0], to[1]};
    VekContactProfile::FindReach(curve_, limits_, resolution, rises ? low : high, rises ? high : low);
    // Both curves must gain enough to show more than before: a stretch from 2 to 3 has to reach a
    // length of 2, as from 1.5 to 3.5.
    for (const int i : {0, 1})
      if (!(std::fabs(high[i] - low[i]) >= kFarther * std::fabs(to[i] - from[i]))) return;
    profile = VekContactProfile(*curve_[0], *curve_[1], low, high);
    if (!isContact()) return;
  }
  // Curves that cross or touch meet in one place, however small the angle: in an end of one of them only when it is
  // beside. How far they stay together tells that, since the stretch may have been cut at the crossing.
  if (hasEnd) {
    // The end found above is the answer for now. It stays if the curves part within 1000
    // resolutions, or if the search below finds no better place.
    isPoint = 1;
    VekContactProfile::FindReach(curve_, limits_, resolution, rises ? from : to, rises ? to : from);
    if (isShort(from, to)) return;
  }
  // A nearer end counts only where the gap there is no more than rounding, and for a contact only
  // if the stretch touches an end of a curve.
  if (isCrossing ? profile.FindCrossing(at[0], at[1]) || profile.FindNearerEnd(at[0], at[1])
                 : profile.FindContact(at[0], at[1]) || (hasEnd && profile.FindNearerEnd(at[0], at[1])))
    isPoint = 1, on1 = curve_[0]->CreateParam(at[0]), on2 = curve_[1]->CreateParam(at[1]);
}

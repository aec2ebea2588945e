/*
 * Finds where a parameter rectangle of one surface lies farthest from another surface. The
 * constructor does all the work and leaves the answer in the fields. It samples a grid row by row,
 * taking cheap distances from a neighbour's foot where it can and a full minimum-distance run
 * where the value could matter. It then climbs from the local maxima of that grid with full runs.
 * The box of feet is gathered from the grid alone, not from the climbs.
 */
#include "VekFarthestOnSurface.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekMathInterruption.h"
#include "VekMathVector.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Parameters on the measured surface, parameters of the foot on the other surface, and the
// distance between the two points.
struct Place {
  double at[2], foot[2], distance;
};

class Gauge {
 public:
  Gauge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
        const VekSurface* other)
      : surface_(surface),
        other_(other),
        nearest_(VekCreateDistanceMin(factory, configuration, VekMathPoint(), other, 1, VekSkillUnrun)) {
    nearest_->SetLimits(other->GetMaxLimits());  // not the current ones: all of the other surface counts
    other->GetMaxLimits().GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  }

  // Returns false and leaves place untouched when the run finds no minimum. The operator is shared
  // by all calls, so each one sets its point and runs again before reading anything.
  bool Measure(double u, double v, Place& place) const {
    nearest_->SetPoint(surface_->EvalPoint(surface_->CreateParam(u, v)));
    nearest_->Run();
    nearest_->BeginningPoint();
    if (!nearest_->NextPoint()) return false;
    place = {{u, v}, {0, 0}, nearest_->GetDistance()};
    nearest_->GetSurParam().GetParams(place.foot[0], place.foot[1]);
    return true;
  }

  // A few steps from the foot of a neighbour: the distance is never too small.
  Place Follow(double u, double v, const Place& neighbour) const {
    constexpr int kSteps = 3;
    const VekMathPoint point = surface_->EvalPoint(surface_->CreateParam(u, v));
    Place best = {{u, v}, {neighbour.foot[0], neighbour.foot[1]}, HUGE_VAL};
    double foot[2] = {neighbour.foot[0], neighbour.foot[1]};
    // Four feet are judged but three steps taken: the last pass returns before it would step. A
    // step may also make things worse, so the best foot so far is kept apart from the current one.
    for (int step = 0;; ++step) {
      const VekSurParam on = other_->CreateParam(foot[0], foot[1]);
      const VekMathVector gap = point - other_->EvalPoint(on);
      if (gap.Norm() < best.distance) best.distance = gap.Norm(), std::copy_n(foot, 2, best.foot);
      if (step == kSteps) return best;
      VekMathVector along[2];
      other_->EvalFirstDeriv(on, along[0], along[1]);
      // Projects the gap onto the tangent plane by solving the 2x2 normal equations. With
      // derivatives (2,0,0) and (0,1,0) and gap (1,1,0): uu = 4, vv = 1, a = 2, b = 1, area = 4,
      // so the foot moves by 0.5 and 1.
      const double uu = along[0] * along[0], uv = along[0] * along[1], vv = along[1] * along[1],
                   area = uu * vv - uv * uv, a = gap * along[0], b = gap * along[1];
      // Parallel or vanishing derivatives give no area to divide by. The negated test stops on NaN
      // as well.
      if (!(area > 0)) return best;
      foot[0] = std::clamp(foot[0] + (a * vv - b * uv) / area, low_[0], high_[0]);
      foot[1] = std::clamp(foot[1] + (b * uu - a * uv) / area, low_[1], high_[1]);
    }
  }

 private:
  const VekSurface *surface_, *other_;
  const std::unique_ptr<VekDistanceMinPtSur> nearest_;
  double low_[2], high_[2];
};

}  // namespace

VekFarthestOnSurface::VekFarthestOnSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* surface, const double low[2], const double high[2],
                                           const VekSurface* other) {
  constexpr int kSteps = 24;
  constexpr double kExact = 1e-3;   // resolutions
  constexpr double kMayGrow = 0.7;  // of the greatest distance: between the places there may be more
  const Gauge gauge(factory, configuration, surface, other);
  const double exact = kExact * VekToleranceOf(factory).Resolution();
  const std::vector<double> us = VekSpreadOverArcs(surface, 0, low[0], high[0], kSteps),
                            vs = VekSpreadOverArcs(surface, 1, low[1], high[1], kSteps);
  // The box starts inside out, so the first foot sets both corners. It stays that way when no
  // place has a foot.
  std::fill_n(lowFoot, 2, HUGE_VAL), std::fill_n(highFoot, 2, -HUGE_VAL);
  // The comparison is strict: of equal distances the first one stays.
  const auto take = [&](const Place& place) {
    if (place.distance > distance)
      distance = place.distance, std::copy_n(place.at, 2, at), std::copy_n(place.foot, 2, foot);
  };
  const size_t n = us.size();
  std::vector<Place> places(n * vs.size(), Place{{0, 0}, {0, 0}, -1});  // -1: without a foot
  for (size_t k = 0; k < places.size(); ++k) {
    VekMathInterruption::Check();
    const double u = us[k % n], v = vs[k / n];
    // The left neighbour, or for the first place of a row the one in the row before. With n = 5,
    // place 7 follows 6 and place 5 follows 0.
    const Place* const neighbour = k % n > 0 ? &places[k - 1] : k > 0 ? &places[k - n] : nullptr;
    if (neighbour && neighbour->distance >= 0) places[k] = gauge.Follow(u, v, *neighbour);
    // A followed distance is an upper bound, so a low one cannot hide a new maximum at this place.
    // With 10 as the greatest so far, a followed 6 is kept and an 8 is measured in full.
    if (const double known = places[k].distance; known < 0 || known > std::max(exact, kMayGrow * distance))
      if (!gauge.Measure(u, v, places[k])) continue;
    take(places[k]);
    for (const int c : {0, 1}) {
      lowFoot[c] = std::min(lowFoot[c], places[k].foot[c]);
      highFoot[c] = std::max(highFoot[c], places[k].foot[c]);
    }
  }
  // Climbs from all places that are highest among their neighbours: of equal hills, any may be the one that the places
  // missed by the most.
  std::vector<size_t> tops;
  for (size_t k = 0; k < places.size(); ++k) {
    const size_t i = k % n, j = k / n;
    const double own = places[k].distance;
    // Strict towards earlier neighbours but not towards later ones, so that a plateau gives one
    // start: in a row 3, 5, 5, 2 the first 5 counts and the second does not.
    if (own > std::max(exact, kMayGrow * distance) && (i == 0 || places[k - 1].distance < own) &&
        (i + 1 == n || places[k + 1].distance <= own) && (j == 0 || places[k - n].distance < own) &&
        (j + 1 == vs.size() || places[k + n].distance <= own))
      tops.push_back(k);
  }
  for (const size_t top : tops) {
    VekMathInterruption::Check();
    constexpr double kLeastStep = 1e-3;
    // The wider gap to the next sample on either side; at a border the missing side counts as 0.
    // For samples 0, 1, 3 the middle one gets 2.
    const auto reach = [](const std::vector<double>& all, size_t i) {
      return std::max(all[std::min(i + 1, all.size() - 1)] - all[i], all[i] - all[i > 0 ? i - 1 : 0]);
    };
    const double steps[2] = {reach(us, top % n), reach(vs, top / n)};
    Place best = places[top];
    // Tries both senses of both parameters and halves the step when none of them helps. Steps run
    // from 1/2 down to 1/512 of the reach, as 1/1024 is below kLeastStep.
    for (double part = 0.5; part > kLeastStep;) {
      bool hasMoved = false;
      for (const int c : {0, 1})
        for (const double sense : {-part, part}) {
          double x[2] = {best.at[0], best.at[1]};
          x[c] = std::clamp(x[c] + sense * steps[c], low[c], high[c]);
          Place next;
          // At a border the clamp can give back the current place, which needs no run.
          if (x[c] != best.at[c] && gauge.Measure(x[0], x[1], next) && next.distance > best.distance)
            best = next, hasMoved = true;
        }
      if (!hasMoved) part *= 0.5;
    }
    take(best);
  }
}

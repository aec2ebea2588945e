// Feet of perpendiculars: where both derivatives of the distance vanish, whatever the second ones say.

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>
#include <utility>

#include "VekHoldsBetween.h"
#include "VekMathInterruption.h"
#include "VekNumberedValues.h"
#include "VekPtSurSearch.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"
#include "VekTouchingCells.h"

// Whether a cell can hold a foot, or is sure to hold one at most. `steepest` bounds how far the normals in it pass the
// point.
VekPtSurSearch::Verdict VekPtSurSearch::JudgeFeet(const VekSurfacePieces::Cell& cell, const View& view,
                                                  double& steepest) const {
  double slopeError[2], bendError[3], least[3], most[3];
  GetErrors(cell, view, slopeError, bendError);
  const double lengths[2] = {std::sqrt(cell.aa), std::sqrt(cell.bb)};
  const bool isHeld[2] = {view.from[0] == view.to[0], view.from[1] == view.to[1]};
  steepest = 0;
  for (int k = 0; k < 2; ++k) {
    if (isHeld[k]) continue;
    const auto [lowest, highest] = GetSlopes(view, k, slopeError[k]);
    // A foot on a line between patches may lie beyond it for both, but for rounding.
    const double same = 0.01 * epsilon_ * lengths[k];
    if (lowest > same || highest < -same) return Verdict::kEmpty;
    steepest = std::max(steepest, std::max(-lowest, highest) / lengths[k]);
  }
  for (int k = 0; k < 3; ++k) least[k] = view.bend[k] - bendError[k], most[k] = view.bend[k] + bendError[k];
  const auto hasSign = [&](int k) { return least[k] > 0 || most[k] < 0; };
  if (isHeld[0] || isHeld[1])
    return (isHeld[0] || hasSign(0)) && (isHeld[1] || hasSign(2)) ? Verdict::kSingle : Verdict::kSplit;
  // The derivatives take no value twice when no choice of second derivatives, one for each, is singular.
  const auto [leastOwn, mostOwn] =
      std::minmax({least[0] * least[2], least[0] * most[2], most[0] * least[2], most[0] * most[2]});
  const auto [leastTwist, mostTwist] = std::minmax({least[1] * least[1], least[1] * most[1], most[1] * most[1]});
  return leastOwn > mostTwist || mostOwn < leastTwist ? Verdict::kSingle : Verdict::kSplit;
}

// How much rounding of the parameters changes the slope along a tangent: far from the origin, and for points far above
// a sharp bend, that is more than what is asked of a foot.
static double GetSlopeNoise(const double at[2], const double* jet, const VekMathVector& gap, int k) {
  const VekMathVector tangents[2] = {VekMathVector(jet + 3), VekMathVector(jet + 6)};
  const double length = tangents[k].Norm();
  if (!(length > 0)) return 0;
  double noise = gap.Norm() * length;
  for (int j = 0; j < 2; ++j) {
    const VekMathVector bend(jet + 9 + 3 * (j + k));  // half of the second derivative, but for the mixed one
    noise += std::fabs(at[j] * (tangents[j] * tangents[k] + (j == k ? 2 : 1) * (gap * bend)));
  }
  return 2 * std::numeric_limits<double>::epsilon() * noise / length;
}

// Newton steps to a foot in or right beside a rectangle; `units` are lengths for each unit of the parameters. Where
// feet form a line, the steps lead straight to it.
bool VekPtSurSearch::ReachFoot(const double low[2], const double high[2], const double units[2], VekPtSurPlace& place) {
  constexpr int kMaxSteps = 30;
  constexpr double kSingular = 1e-9;
  const bool isHeld[2] = {low[0] == high[0], low[1] == high[1]};
  double last = HUGE_VAL;
  for (int step = 0; step < kMaxSteps; ++step) {
    double jet[3 * VekJetSize(2)];
    Evaluate(place.patch, place.at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_, su(jet + 3), sv(jet + 6);
    double slope[2] = {gap * su / units[0], gap * sv / units[1]};
    double bend[3] = {(su * su + 2 * (gap * VekMathVector(jet + 9))) / (units[0] * units[0]),
                      (su * sv + gap * VekMathVector(jet + 12)) / (units[0] * units[1]),
                      (sv * sv + 2 * (gap * VekMathVector(jet + 15))) / (units[1] * units[1])};
    for (int k = 0; k < 2; ++k)
      if (isHeld[k]) slope[k] = bend[1] = bend[2 * k] = 0;
    const double mean = 0.5 * (bend[0] + bend[2]), reach = std::hypot(0.5 * (bend[0] - bend[2]), bend[1]);
    const double angle = 0.5 * std::atan2(2 * bend[1], bend[0] - bend[2]), c = std::cos(angle), s = std::sin(angle);
    const double values[2] = {mean + reach, mean - reach}, axes[2][2] = {{c, s}, {-s, c}};
    const double largest = std::max(std::fabs(values[0]), std::fabs(values[1]));
    double move[2] = {0, 0};
    for (int a = 0; a < 2; ++a) {
      if (!(std::fabs(values[a]) > kSingular * largest)) continue;
      const double along = -(slope[0] * axes[a][0] + slope[1] * axes[a][1]) / values[a];
      for (int k = 0; k < 2; ++k) move[k] += along * axes[a][k];
    }
    const double shift = std::hypot(move[0], move[1]);
    for (int k = 0; k < 2; ++k) {
      if (isHeld[k]) continue;
      place.at[k] += move[k] / units[k];
      const double room = 2 * (high[k] - low[k]);
      if (!(place.at[k] >= low[k] - room && place.at[k] <= high[k] + room)) return false;
    }
    // Where two feet become one the steps only halve, and far from the origin rounding keeps them from vanishing.
    const bool isLevel = std::hypot(slope[0], slope[1]) <=
                         0.01 * epsilon_ + GetSlopeNoise(place.at, jet, gap, 0) + GetSlopeNoise(place.at, jet, gap, 1);
    if (shift <= 1e-4 * epsilon_ ||
        (isLevel && (step + 1 == kMaxSteps || (shift <= epsilon_ && shift >= 0.4 * last)))) {
      for (int k = 0; k < 2; ++k) {
        const double inside = std::clamp(place.at[k], low[k], high[k]);
        if (std::fabs(place.at[k] - inside) * units[k] > 0.01 * epsilon_) return false;
        place.at[k] = inside;
      }
      Evaluate(place.patch, place.at, jet);
      place.squareDistance = VekMathPoint(jet).SquareDistanceTo(point_);
      return isLevel;
    }
    last = shift;
  }
  return false;
}

bool VekPtSurSearch::IsOneFoot(const VekPtSurPlace& a, const VekPtSurPlace& b, double same) {
  const auto isFoot = [&](double share) {
    const double at[2] = {std::lerp(a.at[0], b.at[0], share), std::lerp(a.at[1], b.at[1], share)};
    int patch[2];
    surface_.GetParamReference()->Locate(at[0], at[1], patch[0], patch[1]);
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_;
    for (int k = 0; k < 2; ++k) {
      const VekMathVector along(jet + 3 + 3 * k);
      constexpr double kStill = 1e-10;  // at a pole a parameter moves nothing, and its tangent is rounding
      if (along.Norm() > kStill && std::fabs(gap * along) > (same + 2 * GetSlopeNoise(at, jet, gap, k)) * along.Norm())
        return false;
    }
    return true;
  };
  return VekHoldsBetween(isFoot) && isFoot(0) && isFoot(1);
}

// Adds, for each group of touching cells, the feet that differ in their distance. Along a line of feet the distance is
// constant, so one is added.
void VekPtSurSearch::AddFlatFeet(std::vector<Flat>& flats) {
  const VekTouchingCells cells(GetCells(flats));
  std::vector<size_t> reached;
  for (size_t first = 0; first < flats.size(); ++first) {
    if (flats[first].isReached) continue;
    flats[first].isReached = true;
    reached.assign(1, first);
    const size_t before = places_.size();
    while (!reached.empty()) {
      VekMathInterruption::Check();
      const size_t cell = reached.back();
      const Flat from = flats[cell];
      reached.pop_back();
      VekPtSurPlace place = from.place;
      double jet[3 * VekJetSize(2)], units[2];
      Evaluate(place.patch, place.at, jet);
      for (int k = 0; k < 2; ++k) units[k] = VekMathVector(jet + 3 + 3 * k).Norm();
      double low[2], high[2];  // the cells are small, and the foot may be in another one
      const VekSurPatchAxis* const axes[2] = {surface_.GetParamReference()->GetAxisU(),
                                              surface_.GetParamReference()->GetAxisV()};
      for (int k = 0; k < 2; ++k) {
        low[k] = place.patch[k] > firstPatch_[k] ? axes[k]->GetLow(place.patch[k]) : limitLow_[k];
        high[k] = place.patch[k] < lastPatch_[k] ? axes[k]->GetLow(place.patch[k] + 1) : limitHigh_[k];
      }
      bool isFound = units[0] > 0 && units[1] > 0 && ReachFoot(low, high, units, place);
      if (!isFound && from.slope <= 0.01 * epsilon_) isFound = true, place = from.place;
      if (isFound &&
          std::none_of(places_.begin() + static_cast<long>(before), places_.end(), [&](const VekPtSurPlace& known) {
            return std::fabs(std::sqrt(known.squareDistance) - std::sqrt(place.squareDistance)) <= epsilon_;
          }))
        places_.push_back(place);
      for (const size_t other : cells.Find(cell))
        if (!std::exchange(flats[other].isReached, true)) reached.push_back(other);
    }
  }
}

const std::vector<VekPtSurPlace>& VekPtSurSearch::FindFeet(const VekMathPoint& point) {
  Prepare(point);
  // Cells that stay undecided before a line of feet is assumed; each patch may have feet of its own.
  const long patience = 3000 + 4 * CountPatches();
  places_.clear();
  const double farthest = 0.5 * maxDistance_ * maxDistance_ * (1 + 1e-12);
  const bool isHeld[2] = {limitLow_[0] == limitHigh_[0], limitLow_[1] == limitHigh_[1]};
  const auto hasNoFeet = [&](int block) {
    return !(isHeld[0] && isHeld[1]) && pieces_.HasNoFeet(block, point, 0, isHeld[0] ? 0 : isHeld[1] ? 1 : -1);
  };
  std::vector<Flat> flats;
  long undecided = 0;
  const auto settle = [&](const VekSurfacePieces::Cell& cell, View& view) {
    double steepest;
    const Verdict verdict = JudgeFeet(cell, view, steepest);
    if (verdict == Verdict::kEmpty) return true;
    VekPtSurPlace place;
    for (int k = 0; k < 2; ++k) {
      place.at[k] = 0.5 * (view.from[k] + view.to[k]);
      place.patch[k] = cell.patch[k];
    }
    const double units[2] = {std::sqrt(cell.aa) / cell.half[0], std::sqrt(cell.bb) / cell.half[1]};
    if (verdict == Verdict::kSingle && units[0] > 0 && units[1] > 0) {
      VekPtSurPlace foot = place;
      if (ReachFoot(view.from, view.to, units, foot)) {
        places_.push_back(foot);
        return true;
      }
    }
    const double height = std::sqrt(2 * view.most) - std::sqrt(2 * std::max(0.0, view.least));
    if (steepest <= 0.01 * epsilon_ || (undecided > patience && height <= 0.3 * resolution_)) {
      double jet[3 * VekJetSize(0)];
      surface_.EvalJet(place.patch[0], place.patch[1], place.at[0], place.at[1], 0, jet);
      place.squareDistance = VekMathPoint(jet).SquareDistanceTo(point_);
      flats.push_back({{view.from[0], view.from[1]}, {view.to[0], view.to[1]}, place, steepest, false});
      return true;
    }
    if (height <= resolution_ && ++undecided > kLevelCellsBeforeExpanding) expands_ = nurbs_ != nullptr;
    return false;
  };
  SettleCells(farthest, settle, hasNoFeet);
  AddFlatFeet(flats);
  std::erase_if(places_, [&](const VekPtSurPlace& place) { return place.squareDistance > 2 * farthest; });
  std::sort(places_.begin(), places_.end(), [](const VekPtSurPlace& a, const VekPtSurPlace& b) {
    return std::tie(a.patch[0], a.patch[1], a.at[0], a.at[1]) < std::tie(b.patch[0], b.patch[1], b.at[0], b.at[1]);
  });
  // Along a line of feet the distance is the same, but for what such slopes add up to.
  const double same = 0.01 * epsilon_, reach = 2 * same * surface_.GetToleranceObject().ModelSize();
  std::vector<VekPtSurPlace> kept;
  VekNumberedValues distances;
  for (const VekPtSurPlace& place : places_) {
    bool isKnown = false;
    distances.VisitNear(place.squareDistance, reach + 1e-12 * place.squareDistance,
                        [&](size_t i) { isKnown = isKnown || IsOneFoot(kept[i], place, same); });
    if (isKnown) continue;
    distances.Add(place.squareDistance, kept.size());
    kept.push_back(place);
  }
  places_ = std::move(kept);
  return places_;
}

#include "VekPtSurSearch.h"

#include <algorithm>
#include <cmath>

#include "VekEquallyNear.h"
#include "VekHoldsBetween.h"
#include "VekIsClosed.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMinimizeQuadratic.h"
#include "VekNurbsSurface.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

constexpr double kNoise = 1e-15;                          // relative, on a difference of coordinates
constexpr long kMaxVisits = 200000, kVisitsOfPatch = 50;  // each patch may have a foot
constexpr int kMostCellsAsNear = 100;                     // and one for each patch

}  // namespace

VekPtSurSearch::VekPtSurSearch(const VekSurface& surface, const VekSurLimits& limits)
    : surface_(surface),
      resolution_(surface.GetToleranceObject().Resolution()),
      epsilon_(surface.GetToleranceObject().Epsg()),
      rounding_(VekGetRoundingOfDistances(surface.GetToleranceObject())),
      maxDistance_(VekMathInfinite * surface.GetToleranceObject().Scale()),
      pieces_(surface, limits),
      nurbs_(surface.IsATypeOf(VekNurbsSurface::kType) ? static_cast<const VekNurbsSurface*>(&surface) : nullptr) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  SetLimits(low, high);
}

void VekPtSurSearch::SetLimits(const double low[2], const double high[2]) {
  for (int k = 0; k < 2; ++k) limitLow_[k] = low[k], limitHigh_[k] = high[k], isClosed_[k].reset();
  pieces_.Cover(low, high);
  const VekSurLimits own(low[0], low[1], high[0], high[1], surface_.GetParamReference());
  double unused[4];
  own.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], firstPatch_[0], firstPatch_[1], lastPatch_[0],
                          lastPatch_[1]);
}

void VekPtSurSearch::Prepare(const VekMathPoint& point) {
  point_ = point;
  pointSize_ = std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]);
  waiting_.clear();
  visits_ = levelPieces_ = 0;
  isComplete_ = true;
  expands_ = false;
  if (pieces_.Prepare()) SetLimits(limitLow_, limitHigh_);  // patches may have been added
}

long VekPtSurSearch::CountPatches() const {
  return (lastPatch_[0] - firstPatch_[0] + 1L) * (lastPatch_[1] - firstPatch_[1] + 1L);
}

bool VekPtSurSearch::Visit() {
  VekMathInterruption::Check();
  if (++visits_ <= kMaxVisits + kVisitsOfPatch * CountPatches()) return true;
  isComplete_ = false;
  return false;
}

double VekPtSurSearch::GetBound(const VekSurfacePieces::Block& block) const {
  double sum = 0;
  for (int k = 0; k < 2; ++k)
    if (block.last[k] < firstPatch_[k] || block.first[k] > lastPatch_[k]) return HUGE_VAL;
  const VekMathVector point(point_[0], point_[1], point_[2]);
  for (int c = 0; c < 3; ++c) {
    const double x = point * block.axes[c], gap = std::max({block.low[c] - x, x - block.high[c], 0.0});
    sum += gap * gap;
  }
  return 0.5 * sum;
}

bool VekPtSurSearch::Look(const VekSurfacePieces::Cell& cell, View& view) const {
  view.edges = cell.edges, view.points = cell.points;
  for (int k = 0; k < 2; ++k) {
    const int lowSide = VekSurfacePieces::kLowU << (2 * k), highSide = VekSurfacePieces::kHighU << (2 * k);
    view.from[k] = cell.low[k], view.to[k] = cell.high[k];
    view.low[k] = -1, view.high[k] = 1;
    if (cell.low[k] <= limitLow_[k]) {
      view.edges |= lowSide;
      if (cell.low[k] < limitLow_[k]) {
        view.points &= ~lowSide;
        view.from[k] = limitLow_[k], view.low[k] = (limitLow_[k] - cell.middle[k]) / cell.half[k];
      }
    }
    if (cell.high[k] >= limitHigh_[k]) {
      view.edges |= highSide;
      if (cell.high[k] > limitHigh_[k]) {
        view.points &= ~highSide;
        view.to[k] = limitHigh_[k], view.high[k] = (limitHigh_[k] - cell.middle[k]) / cell.half[k];
      }
    }
    // What the limits only touch belongs to the neighbour.
    if (view.from[k] > view.to[k] || (view.from[k] == view.to[k] && limitLow_[k] < limitHigh_[k])) return false;
  }
  const VekMathVector gap = cell.c - point_;
  const double square = gap * gap;
  view.distance = std::sqrt(square);
  view.noise = kNoise * (view.distance + 2 * pointSize_);
  view.constant = 0.5 * square;
  view.slope[0] = gap * cell.a, view.slope[1] = gap * cell.b;
  view.bend[0] = cell.aa + 2 * (gap * cell.e);
  view.bend[1] = cell.ab + gap * cell.f;
  view.bend[2] = cell.bb + 2 * (gap * cell.g);
  for (int k = 0; k < 4; ++k) view.cubic[k] = std::fabs(cell.twists[k] + gap * cell.cubic[k]);
  view.rest = cell.value[0] + cell.value[1] * view.distance;
  for (int k = 0; k < 2; ++k) view.restOfSlope[k] = cell.slope[k][0] + cell.slope[k][1] * view.distance;
  for (int k = 0; k < 3; ++k) view.restOfBend[k] = cell.bend[k][0] + cell.bend[k][1] * view.distance;
  double lowest = 0;
  if (expands_) {
    // Rounding of the squares of great distances stays however small the cell is: there the terms above are sharper.
    View expanded = view;
    if (Expand(cell, expanded, lowest) && expanded.GetError() < view.GetError()) view = expanded;
  }
  const double value = view.constant + VekMinimizeQuadratic(view.slope, view.bend, view.low, view.high, view.at);
  const double error = view.GetError() + view.noise * view.distance;
  view.least = std::max(value - error, lowest), view.most = value + error;
  return true;
}

bool VekPtSurSearch::Expand(const VekSurfacePieces::Cell& cell, View& view, double& lowest) const {
  double terms[10];
  VekMathInterval over[10];
  const VekSurPatchArea area{cell.patch[0], cell.patch[1], cell.low[0], cell.low[1], cell.high[0], cell.high[1]};
  if (!nurbs_->ExpandSquareDistance(area, point_, terms, over)) return false;
  double reach[4];  // of the third order
  for (int k = 0; k < 4; ++k) {
    const double middle = terms[6 + k];
    reach[k] = 0.5 * std::max(over[6 + k].GetMax() - middle, middle - over[6 + k].GetMin());
    view.cubic[k] = 0.5 * std::fabs(middle);
  }
  view.constant = 0.5 * terms[0];
  view.slope[0] = 0.5 * terms[1], view.slope[1] = 0.5 * terms[2];
  view.bend[0] = terms[3], view.bend[1] = 0.5 * terms[4], view.bend[2] = terms[5];
  view.rest = reach[0] + reach[1] + reach[2] + reach[3];
  view.restOfSlope[0] = 3 * reach[0] + 2 * reach[1] + reach[2];
  view.restOfSlope[1] = reach[1] + 2 * reach[2] + 3 * reach[3];
  view.restOfBend[0] = 6 * reach[0] + 2 * reach[1], view.restOfBend[1] = 2 * reach[1] + 2 * reach[2];
  view.restOfBend[2] = 2 * reach[2] + 6 * reach[3];
  lowest = 0.5 * over[0].GetMin() - view.noise * view.distance;
  return true;
}

void VekPtSurSearch::GetErrors(const VekSurfacePieces::Cell& cell, const View& view, double slope[2],
                               double bend[3]) const {
  const double* const cubic = view.cubic;
  const double slopes[2] = {3 * cubic[0] + 2 * cubic[1] + cubic[2], cubic[1] + 2 * cubic[2] + 3 * cubic[3]};
  const double bends[3] = {6 * cubic[0] + 2 * cubic[1], 2 * cubic[1] + 2 * cubic[2], 2 * cubic[2] + 6 * cubic[3]};
  const double lengths[2] = {std::sqrt(cell.aa), std::sqrt(cell.bb)};
  for (int k = 0; k < 2; ++k) slope[k] = slopes[k] + view.restOfSlope[k] + view.noise * lengths[k];
  for (int k = 0; k < 3; ++k) bend[k] = bends[k] + view.restOfBend[k];
}

std::pair<double, double> VekPtSurSearch::GetSlopes(const View& view, int k, double error) {
  const double own = view.bend[2 * k], other = view.bend[1];
  const int j = 1 - k;
  return {view.slope[k] - error + std::min(own * view.low[k], own * view.high[k]) +
              std::min(other * view.low[j], other * view.high[j]),
          view.slope[k] + error + std::max(own * view.low[k], own * view.high[k]) +
              std::max(other * view.low[j], other * view.high[j])};
}

// Whether the part holds a place where the distance is least, or is sure to hold one at most. It shrinks to the side
// that the place must lie on.
VekPtSurSearch::Verdict VekPtSurSearch::Judge(const VekSurfacePieces::Cell& cell, View& view) const {
  bool isFixed[2];
  double slopeError[2], bendError[3];
  GetErrors(cell, view, slopeError, bendError);
  const double lengths[2] = {std::sqrt(cell.aa), std::sqrt(cell.bb)};
  for (int k = 0; k < 2; ++k) isFixed[k] = view.from[k] == view.to[k];
  for (int pass = 0; pass < 3; ++pass) {  // a fixed side narrows what the other derivative can be
    const int k = pass % 2, j = 1 - k;
    if (isFixed[k]) continue;
    const auto [lowest, highest] = GetSlopes(view, k, slopeError[k]);
    if (!(lowest > 0) && !(highest < 0)) continue;
    const int side = (lowest > 0 ? VekSurfacePieces::kLowU : VekSurfacePieces::kHighU) << (2 * k);
    if (!(view.edges & side)) return Verdict::kEmpty;
    if (lowest > 0)
      view.to[k] = view.from[k], view.high[k] = view.low[k];
    else
      view.from[k] = view.to[k], view.low[k] = view.high[k];
    isFixed[k] = true;
    if (view.points & side) {
      view.to[j] = view.from[j], view.high[j] = view.low[j];
      return Verdict::kSingle;
    }
  }
  // The second derivatives that are left: convex over the whole part, or nowhere.
  double least[3], most[3];
  for (int k = 0; k < 3; ++k) {
    const double bend = k == 1 ? std::fabs(view.bend[1]) : view.bend[k];
    least[k] = bend - bendError[k], most[k] = bend + bendError[k];
  }
  // A pole is the place itself when along every way from it the distance rises at once, or soon enough. When the
  // distance falls at once, or soon enough, the pole is not the answer and is treated as any other side within the
  // surface.
  int edges = view.edges;
  for (int k = 0; k < 2; ++k) {
    const int j = 1 - k;
    for (const int end : {0, 1}) {
      const int side = (end == 0 ? VekSurfacePieces::kLowU : VekSurfacePieces::kHighU) << (2 * k);
      if (!(view.points & side) || isFixed[k]) continue;
      const double rise =
          (end == 0 ? 1 : -1) * (view.slope[k] + view.bend[2 * k] * (end == 0 ? view.low : view.high)[k]);
      const double doubt = slopeError[k] + std::fabs(view.bend[1]), same = 0.01 * resolution_ / lengths[k];
      if (most[2 * k] < 0 && rise + doubt <= -most[2 * k] * same) edges &= ~side;
      if (!(least[2 * k] > 0 && doubt - rise <= least[2 * k] * same)) continue;
      (end == 0 ? view.to : view.from)[k] = (end == 0 ? view.from : view.to)[k];
      (end == 0 ? view.high : view.low)[k] = (end == 0 ? view.low : view.high)[k];
      view.to[j] = view.from[j], view.high[j] = view.low[j];
      return Verdict::kSingle;
    }
  }
  const bool isFree = !isFixed[0] && !isFixed[1];
  if ((isFixed[0] || least[0] > 0) && (isFixed[1] || least[2] > 0) &&
      (!isFree || least[0] * least[2] > most[1] * most[1]))
    return Verdict::kSingle;
  const bool isInside[2] = {!isFixed[0] && !(edges & (VekSurfacePieces::kLowU | VekSurfacePieces::kHighU)),
                            !isFixed[1] && !(edges & (VekSurfacePieces::kLowV | VekSurfacePieces::kHighV))};
  if ((isInside[0] && most[0] < 0) || (isInside[1] && most[2] < 0) ||
      (isInside[0] && isInside[1] && least[1] > 0 && most[0] * most[2] < least[1] * least[1]))
    return Verdict::kEmpty;
  return Verdict::kSplit;
}

// How much nearer than the answer a place may be and still be missed. About a centre of curvature the distance hardly
// varies, and without an allowance the pieces would become countless. So it grows with the number of pieces that are as
// near as the answer, but stays below the resolution.
double VekPtSurSearch::GetAllowance() const {
  constexpr int kPatience = 300, kDoubling = 200;
  const double least = 0.1 * epsilon_;
  return levelPieces_ < kPatience
             ? least
             : std::min(0.3 * resolution_, least * std::exp2(double(levelPieces_ - kPatience) / kDoubling));
}

// --- Places

void VekPtSurSearch::Evaluate(const int patch[2], const double at[2], double* jet) {
  ++evaluations_;
  surface_.EvalJet(patch[0], patch[1], at[0], at[1], 2, jet);
}

void VekPtSurSearch::Locate(const double at[2], int patch[2]) const {
  surface_.GetParamReference()->Locate(at[0], at[1], patch[0], patch[1]);
  for (int k = 0; k < 2; ++k) patch[k] = std::clamp(patch[k], firstPatch_[k], lastPatch_[k]);
}

// Newton steps to a minimum in the rectangle, each one downhill. False when they do not end.
bool VekPtSurSearch::Descend(const double low[2], const double high[2], bool staysInPatch, VekPtSurPlace& place) {
  constexpr int kMaxSteps = 60;
  double at[2], move[2] = {0, 0}, share = 1;
  double lastSquareShift = HUGE_VAL;  // of a step that gained nothing
  for (int k = 0; k < 2; ++k) at[k] = std::clamp(place.at[k], low[k], high[k]);
  int patch[2] = {place.patch[0], place.patch[1]};
  for (int step = 0; step < kMaxSteps; ++step) {
    if (!staysInPatch && step > 0) Locate(at, patch);  // a start may lie on the upper side of a crease
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_, su(jet + 3), sv(jet + 6);
    const double square = gap * gap;
    if (step > 0 && !(square < place.squareDistance) && lastSquareShift == HUGE_VAL) {  // too far
      share *= 0.25;
      if (share < 1e-8) return true;
      for (int k = 0; k < 2; ++k) at[k] = place.at[k] + share * move[k];
      continue;
    }
    for (int k = 0; k < 2; ++k) place.at[k] = at[k], place.patch[k] = patch[k];
    place.squareDistance = square;
    share = 1;

    const double slope[2] = {gap * su, gap * sv}, metric[3] = {su * su, su * sv, sv * sv};
    double bend[3] = {metric[0] + 2 * (gap * VekMathVector(jet + 9)), metric[1] + gap * VekMathVector(jet + 12),
                      metric[2] + 2 * (gap * VekMathVector(jet + 15))};
    const bool isHeld[2] = {low[0] == high[0], low[1] == high[1]};
    if (!((isHeld[0] || bend[0] > 0) && (isHeld[1] || bend[2] > 0) &&
          (isHeld[0] || isHeld[1] || bend[0] * bend[2] > bend[1] * bend[1]))) {
      // Not convex here: steps as short as the curvature asks for, whatever its sign.
      const double ratio = metric[0] > 0 && metric[2] > 0 ? std::sqrt(metric[0] / metric[2]) : 1;
      const double twist = std::fabs(bend[1] - metric[1]), least = 1e-12 * (metric[0] + metric[2]);
      bend[0] = metric[0] + std::fabs(bend[0] - metric[0]) + twist * ratio + least;
      bend[2] = metric[2] + std::fabs(bend[2] - metric[2]) + twist / ratio + least;
      bend[1] = metric[1];
    }
    const double from[2] = {low[0] - at[0], low[1] - at[1]}, to[2] = {high[0] - at[0], high[1] - at[1]};
    const double gain = -VekMinimizeQuadratic(slope, bend, from, to, move);
    const VekMathVector shift = su * move[0] + sv * move[1];
    const VekMathVector bulge = VekMathVector(jet + 9) * (move[0] * move[0]) +
                                VekMathVector(jet + 12) * (move[0] * move[1]) +
                                VekMathVector(jet + 15) * (move[1] * move[1]);
    for (int k = 0; k < 2; ++k) {  // a bound is reached exactly
      at[k] = move[k] == to[k] ? high[k] : move[k] == from[k] ? low[k] : place.at[k] + move[k];
      at[k] = std::clamp(at[k], low[k], high[k]);
    }
    const double distance = std::sqrt(square);
    if (gain <= kNoise * distance * (distance + 2 * pointSize_) || shift * shift <= 1e-4 * epsilon_ * epsilon_) {
      // The last step needs no look where the surface does not leave its tangent plane on the way.
      if (bulge * bulge > 1e-6 * epsilon_ * epsilon_) {
        // Far from the origin rounding hides the gain, but not the way: it goes on as long as the steps shrink. Where
        // the derivatives vanish, they lead nowhere.
        if (bulge * bulge > 0.01 * (shift * shift) || !(shift * shift < 0.25 * lastSquareShift)) return true;
        lastSquareShift = shift * shift;
        continue;
      }
      for (int k = 0; k < 2; ++k) place.at[k] = at[k];
      place.squareDistance = std::min(square, (gap + shift).SquareNorm());
      return true;
    }
  }
  return false;
}

bool VekPtSurSearch::FindFrom(const VekMathPoint& point, const double start[2], VekPtSurPlace& place) {
  Prepare(point);
  place = {};
  for (int k = 0; k < 2; ++k) place.at[k] = std::clamp(start[k], limitLow_[k], limitHigh_[k]);
  Locate(place.at, place.patch);
  constexpr int kMaxCrossings = 4;
  for (int crossing = 0; crossing <= kMaxCrossings && Descend(limitLow_, limitHigh_, false, place); ++crossing) {
    if (GoesOnAcrossSeam(place)) continue;
    if (IsMinimum(place) && place.squareDistance <= maxDistance_ * maxDistance_ * (1 + 1e-12)) return true;
    break;
  }
  return FindNearest(point, place);
}

// Moves a place at a limit to the opposite one where the surface closes and the distance falls on from there.
bool VekPtSurSearch::GoesOnAcrossSeam(VekPtSurPlace& place) {
  for (int k = 0; k < 2; ++k) {
    if (limitLow_[k] == limitHigh_[k] || (place.at[k] != limitLow_[k] && place.at[k] != limitHigh_[k])) continue;
    const int sign = place.at[k] == limitLow_[k] ? -1 : 1;
    VekPtSurPlace other = place;
    if (!CrossSeam(k, other.at, other.patch) || !FallsAway(other.patch, other.at, k, sign)) continue;
    place = other;
    return true;
  }
  return false;
}

// Returns whether the descent ended at a minimum, not on a ridge, at a saddle or against a crease.
bool VekPtSurSearch::IsMinimum(const VekPtSurPlace& place) {
  double jet[3 * VekJetSize(2)];
  Evaluate(place.patch, place.at, jet);
  const VekMathVector gap = VekMathPoint(jet) - point_, su(jet + 3), sv(jet + 6);
  const double metric[2] = {su * su, sv * sv}, twist = su * sv + gap * VekMathVector(jet + 12);
  const double bend[2] = {metric[0] + 2 * (gap * VekMathVector(jet + 9)),
                          metric[1] + 2 * (gap * VekMathVector(jet + 15))};
  constexpr double kLevel = 1e-9;  // a valley is as good as a pit
  bool isFree[2];
  const VekSurPatchAxis* const axes[2] = {surface_.GetParamReference()->GetAxisU(),
                                          surface_.GetParamReference()->GetAxisV()};
  for (int k = 0; k < 2; ++k) {
    isFree[k] = place.at[k] > limitLow_[k] && place.at[k] < limitHigh_[k];
    if (!isFree[k]) continue;
    if (bend[k] < -kLevel * metric[k]) return false;
    for (const int side : {-1, 1}) {
      int next[2] = {place.patch[0], place.patch[1]};
      const int border = next[k] + (side > 0 ? 1 : 0);
      next[k] += side;
      if (next[k] < firstPatch_[k] || next[k] > lastPatch_[k] || place.at[k] != axes[k]->GetLow(border)) continue;
      if (FallsAway(next, place.at, k, side) || FallsAway(place.patch, place.at, k, -side)) return false;
    }
  }
  return !isFree[0] || !isFree[1] || bend[0] * bend[1] - twist * twist >= -kLevel * metric[0] * metric[1];
}

bool VekPtSurSearch::FindNearest(const VekMathPoint& point, VekPtSurPlace& nearest) {
  Prepare(point);
  places_.clear();
  const double farthest = 0.5 * maxDistance_ * maxDistance_ * (1 + 1e-12);
  double best = farthest;  // half the square of a distance that is reached, or of the largest allowed
  double reach = best;     // and that of places that are as near, but for rounding
  bool isFound = false, isRefined = false;
  int cells = 0, cellsAsNear = 0;
  // As many as patches, for a point in the middle of a gear is as near to each tooth.
  const long mostCellsAsNear =
      kMostCellsAsNear + (lastPatch_[0] - firstPatch_[0] + 1L) * (lastPatch_[1] - firstPatch_[1] + 1L);
  const auto setBest = [&](double value) {
    const double distance = std::sqrt(2 * value) + rounding_;
    best = value, reach = 0.5 * distance * distance;
  };
  const auto push = [&](int index, double inherited) {
    double bound;
    if (index < 0) {
      bound = GetBound(pieces_.GetBlock(index));
    } else {
      View view;
      const VekSurfacePieces::Cell& cell = pieces_.GetCell(index);
      if (!Look(cell, view)) return;
      bound = view.least;
      if (view.most < best) {
        setBest(view.most), isFound = true, isRefined = false;
        for (int k = 0; k < 2; ++k) {
          nearest.at[k] = std::clamp(cell.middle[k] + view.at[k] * cell.half[k], view.from[k], view.to[k]);
          nearest.patch[k] = cell.patch[k];
        }
      }
    }
    bound = std::max(bound, inherited);
    if (bound > reach) return;
    waiting_.push_back({bound, index});
    std::push_heap(waiting_.begin(), waiting_.end());
  };
  push(VekSurfacePieces::kAll, 0);
  while (!waiting_.empty()) {
    std::pop_heap(waiting_.begin(), waiting_.end());
    const Waiting top = waiting_.back();
    waiting_.pop_back();
    if (isFound) {
      const double distance = std::max(0.0, std::sqrt(2 * best) - GetAllowance());
      // What is left may hold other places that are as near. Around a centre there are countless ones.
      if (top.bound >= 0.5 * distance * distance && (top.bound > reach || ++cellsAsNear > mostCellsAsNear)) break;
      const double level = std::max(0.0, distance - resolution_);
      if (top.bound >= 0.5 * level * level) ++levelPieces_;
    }
    if (!Visit()) break;
    if (top.index >= 0) {
      if (++cells == kCellsBeforeExpanding) expands_ = nurbs_ != nullptr;
      View view;
      const VekSurfacePieces::Cell& cell = pieces_.GetCell(top.index);
      if (!Look(cell, view)) continue;
      if (expands_ && isFound) {  // waiting since it was seen less clearly
        const double distance = std::max(0.0, std::sqrt(2 * best) - GetAllowance());
        if (view.least >= 0.5 * distance * distance && view.least > reach) continue;
      }
      const Verdict verdict = Judge(cell, view);
      if (verdict == Verdict::kEmpty) continue;
      if (verdict == Verdict::kSingle) {
        const auto isInside = [&](int k) {
          return view.from[k] == view.to[k] ? nearest.at[k] == view.from[k]
                                            : nearest.at[k] > view.from[k] && nearest.at[k] < view.to[k];
        };
        if (isRefined && nearest.patch[0] == cell.patch[0] && nearest.patch[1] == cell.patch[1] && isInside(0) &&
            isInside(1))
          continue;  // the only minimum, and known
        VekPtSurPlace place;
        for (int k = 0; k < 2; ++k) {
          place.at[k] = cell.middle[k] + view.at[k] * cell.half[k];
          place.patch[k] = cell.patch[k];
        }
        Descend(view.from, view.to, true, place);
        if (0.5 * place.squareDistance <= reach) places_.push_back(place);
        if (0.5 * place.squareDistance <= best)
          setBest(0.5 * place.squareDistance), nearest = place, isFound = isRefined = true;
        continue;
      }
    }
    int parts[2];
    const int count = pieces_.Split(top.index, parts);
    for (int k = 0; k < count; ++k) push(parts[k], top.bound);
  }
  if (!isFound) return false;
  if (!isRefined) isComplete_ = Descend(limitLow_, limitHigh_, false, nearest) && isComplete_;
  if (places_.size() > 1 && cellsAsNear <= mostCellsAsNear) nearest = GetFirstOfEqual(nearest);
  return nearest.squareDistance <= 2 * farthest;
}

bool VekPtSurSearch::ComesFirst(const VekPtSurPlace& place, const VekPtSurPlace& other) const {
  const double widths[2] = {limitHigh_[0] - limitLow_[0], limitHigh_[1] - limitLow_[1]};
  return VekComesFirst(place.at, other.at, widths);
}

VekPtSurPlace VekPtSurSearch::GetFirstOfEqual(const VekPtSurPlace& nearest) {
  const double reach = std::sqrt(nearest.squareDistance) + rounding_;
  VekPtSurPlace first = nearest;
  for (const VekPtSurPlace& place : places_)
    if (place.squareDistance <= reach * reach && ComesFirst(place, first) && !IsOnePlace(place, nearest)) first = place;
  return first;
}

void VekPtSurSearch::SortForLast(std::vector<VekPtSurPlace>& places) const {
  std::sort(places.begin(), places.end(),
            [](const VekPtSurPlace& a, const VekPtSurPlace& b) { return a.squareDistance > b.squareDistance; });
  for (size_t i = 0; i < places.size(); ++i)
    for (size_t k = i;
         k > 0 && std::sqrt(places[k - 1].squareDistance) - std::sqrt(places[k].squareDistance) <= rounding_ &&
         ComesFirst(places[k - 1], places[k]);
         --k)
      std::swap(places[k - 1], places[k]);
}

// Whether the distance gets less from a place on in one direction, on the given patch.
bool VekPtSurSearch::FallsAway(const int patch[2], const double at[2], int direction, int sign) {
  double jet[3 * VekJetSize(2)];
  Evaluate(patch, at, jet);
  const VekMathVector gap = VekMathPoint(jet) - point_, along = VekMathVector(jet + 3 + 3 * direction) * sign;
  const double slope = gap * along, length = along.Norm(), distance = gap.Norm();
  if (slope >= -kNoise * length * (distance + 2 * pointSize_)) return false;
  // A minimum so close that it is this place does not count.
  const double bend = along * along + 2 * (gap * VekMathVector(jet + 9 + 6 * direction));
  return !(bend > 0) || -slope / bend * length > 0.01 * resolution_;
}

// Moves from a limit at which the surface closes to the same place at the opposite limit. False when it does not close
// there.
bool VekPtSurSearch::CrossSeam(int direction, double at[2], int patch[2]) {
  std::optional<bool>& isClosed = isClosed_[direction];
  if (!isClosed)
    isClosed = VekIsClosed(
        surface_, VekSurLimits(limitLow_[0], limitLow_[1], limitHigh_[0], limitHigh_[1], surface_.GetParamReference()),
        direction);
  if (!*isClosed) return false;
  at[direction] = at[direction] == limitLow_[direction] ? limitHigh_[direction] : limitLow_[direction];
  Locate(at, patch);
  return true;
}

bool VekPtSurSearch::IsCutOff(const VekPtSurPlace& place) {
  double jet[3 * VekJetSize(2)];
  Evaluate(place.patch, place.at, jet);
  const VekMathVector gap = VekMathPoint(jet) - point_;
  for (int k = 0; k < 2; ++k) {
    if (place.at[k] > limitLow_[k] && place.at[k] < limitHigh_[k]) continue;
    VekPtSurPlace other = place;
    if (CrossSeam(k, other.at, other.patch)) continue;
    const VekMathVector along(jet + 3 + 3 * k);
    const double length = along.Norm();
    // A limit at which the parameter moves nothing is an end as well.
    if (length * (limitHigh_[k] - limitLow_[k]) <= epsilon_ || std::fabs(gap * along) > epsilon_ * length) return true;
  }
  return false;
}

// Whether a place where the distance is least in its cell is one in the surface as well.
bool VekPtSurSearch::IsLeast(const VekPtSurPlace& place, const VekSurfacePieces::Cell& cell) {
  View view;
  Look(cell, view);
  for (int k = 0; k < 2; ++k) {
    const int j = 1 - k;
    for (const int sign : {-1, 1}) {
      if (view.from[k] == view.to[k] || place.at[k] != (sign < 0 ? view.from[k] : view.to[k])) continue;
      const int side = (sign < 0 ? VekSurfacePieces::kLowU : VekSurfacePieces::kHighU) << (2 * k);
      double at[2] = {place.at[0], place.at[1]};
      int patch[2] = {place.patch[0], place.patch[1]};
      if (view.points & side) {  // all ways lead away from here
        constexpr int kLeastWays = 24, kWaysOfPatch = 2;
        const int ways = std::max(kLeastWays, kWaysOfPatch * (lastPatch_[j] - firstPatch_[j] + 1));
        for (int way = 0; way <= ways; ++way) {
          at[j] = limitLow_[j] + (limitHigh_[j] - limitLow_[j]) * way / ways;
          Locate(at, patch);
          if (FallsAway(patch, at, k, -sign)) return false;
        }
        continue;
      }
      if (at[k] == (sign < 0 ? limitLow_[k] : limitHigh_[k])) {
        if (!CrossSeam(k, at, patch)) continue;  // nothing lies beyond
      } else if (at[k] == (sign < 0 ? cell.low[k] : cell.high[k]) && (view.edges & side)) {
        patch[k] += sign;
      }
      if (FallsAway(patch, at, k, sign)) return false;
    }
  }
  return true;
}

// How steeply the distance falls from a place: the length that is gained for each unit of way.
double VekPtSurSearch::GetSteepness(const VekPtSurPlace& place) {
  double steepness = 0;
  const auto look = [&](const int patch[2], const double at[2], bool isPoint[2]) {
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_;
    for (int k = 0; k < 2; ++k) {
      const VekMathVector along(jet + 3 + 3 * k);
      const double slope = gap * along, length = along.Norm();
      const double room = slope < 0 ? limitHigh_[k] - at[k] : at[k] - limitLow_[k];
      isPoint[k] = (limitHigh_[k] - limitLow_[k]) * length <= epsilon_;
      if (room * length > epsilon_) steepness = std::max(steepness, std::fabs(slope) / (length * gap.Norm()));
    }
  };
  bool isPoint[2], unused[2];
  look(place.patch, place.at, isPoint);
  for (int k = 0; k < 2; ++k) {
    constexpr int kWays = 8;  // lead away from a pole
    for (int way = 0; way < kWays && isPoint[k]; ++way) {
      double at[2] = {place.at[0], place.at[1]};
      at[k] = limitLow_[k] + (limitHigh_[k] - limitLow_[k]) * way / kWays;
      int patch[2];
      Locate(at, patch);
      look(patch, at, unused);
    }
  }
  return steepness;
}

// A minimum on a side shared by two cells is found in both, and so is one so flat that its place is uncertain. The
// distance does not rise between such finds.
bool VekPtSurSearch::IsOnePlace(const VekPtSurPlace& a, const VekPtSurPlace& b) {
  if (std::fabs(a.at[0] - b.at[0]) <= epsilon_ && std::fabs(a.at[1] - b.at[1]) <= epsilon_) return true;
  const double highest = std::sqrt(std::max(a.squareDistance, b.squareDistance)) + epsilon_;
  if (highest - std::sqrt(std::min(a.squareDistance, b.squareDistance)) > 2 * epsilon_) return false;
  return VekHoldsBetween([&](double share) {
    const double at[2] = {std::lerp(a.at[0], b.at[0], share), std::lerp(a.at[1], b.at[1], share)};
    int patch[2];
    Locate(at, patch);
    double jet[3 * VekJetSize(2)];
    Evaluate(patch, at, jet);
    return !(VekMathPoint(jet).DistanceTo(point_) > highest);
  });
}

void VekPtSurSearch::SettleCells(double farthest, const Settle& settle, const std::function<bool(int)>& isEmpty) {
  waiting_.push_back({0, VekSurfacePieces::kAll});
  while (!waiting_.empty()) {
    const int index = waiting_.back().index;
    waiting_.pop_back();
    if (!Visit()) break;
    if (index < 0) {
      if (GetBound(pieces_.GetBlock(index)) > farthest || (isEmpty && isEmpty(index))) continue;
    } else {
      const VekSurfacePieces::Cell& cell = pieces_.GetCell(index);
      View view;
      if (!Look(cell, view) || view.least > farthest || settle(cell, view)) continue;
    }
    int parts[2];
    const int count = pieces_.Split(index, parts);
    for (int k = 0; k < count; ++k) waiting_.push_back({0, parts[k]});
  }
}

const std::vector<VekPtSurPlace>& VekPtSurSearch::FindAll(const VekMathPoint& point) {
  Prepare(point);
  places_.clear();
  const double farthest = 0.5 * maxDistance_ * maxDistance_ * (1 + 1e-12);
  std::vector<Flat> flats;
  int undecided = 0;
  SettleCells(farthest, [&](const VekSurfacePieces::Cell& cell, View& view) {
    VekPtSurPlace place;
    for (int k = 0; k < 2; ++k) {
      place.at[k] = std::clamp(cell.middle[k] + view.at[k] * cell.half[k], view.from[k], view.to[k]);
      place.patch[k] = cell.patch[k];
    }
    place.squareDistance = 2 * std::max(0.0, view.least);
    const double height = std::sqrt(2 * view.most) - std::sqrt(2 * std::max(0.0, view.least));
    const bool isFlat = height <= GetAllowance();
    const Verdict verdict = Judge(cell, view);
    if (verdict == Verdict::kEmpty) return true;
    if (verdict == Verdict::kSingle) {
      isComplete_ = Descend(view.from, view.to, true, place) && isComplete_;
      if (place.squareDistance <= 2 * farthest && IsLeast(place, cell)) places_.push_back(place);
      return true;
    }
    if (isFlat) {
      ++levelPieces_;
      double slope = 0;
      for (int k = 0; k < 2; ++k)
        slope +=
            std::fabs(view.slope[k] + view.bend[2 * k] * view.at[k] + view.bend[1] * view.at[1 - k]) / cell.half[k];
      flats.push_back({{cell.low[0], cell.low[1]}, {cell.high[0], cell.high[1]}, place, slope, false});
      return true;
    }
    if (height <= resolution_ && ++undecided > kLevelCellsBeforeExpanding) expands_ = nurbs_ != nullptr;
    return false;
  });
  AddFlat(flats);
  for (size_t k = 0; k < places_.size(); ++k)
    for (size_t other = places_.size() - 1; other > k; --other)
      if (IsOnePlace(places_[k], places_[other])) {
        if (places_[other].squareDistance < places_[k].squareDistance) places_[k] = places_[other];
        places_.erase(places_.begin() + static_cast<long>(other));
      }
  std::erase_if(places_, [&](const VekPtSurPlace& place) { return place.squareDistance > 2 * farthest; });
  return places_;
}

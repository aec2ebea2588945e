#include "VekCrvSurNearest.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathInterruption.h"
#include "VekMayHoldExtremum.h"
#include "VekPatchBlock.h"
#include "VekPieceForm.h"
#include "VekRestore.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "VekWaysOn.h"

namespace {

// Of pairs of cells, which become countless where both run alongside; those of blocks do not. A turn of a spring in a
// pipe has some twenty straight pieces and takes 1,200 of them.
constexpr long kMaxVisits = 1000000, kVisitsOfPiece = 200;

// By how much the tangent can differ from that in the middle.
double GetBend(const VekCurvePieces::Cell& cell) { return 2 * cell.b.Norm() + 3 * cell.d.Norm() + cell.restOfSlope; }

}  // namespace

VekCrvSurNearest::VekCrvSurNearest(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                                   const VekSurLimits& area, std::vector<double> kinks, Descent descend)
    : curve_(curve),
      surface_(surface),
      resolution_(surface.GetToleranceObject().Resolution()),
      epsilon_(surface.GetToleranceObject().Epsg()),
      surfacePieces_(surface, area),
      kinks_(std::move(kinks)),
      descend_(std::move(descend)) {
  area.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  limits.GetExtremities(onCurve_[0], onCurve_[1]);
  curvePieces_.Set(curve, limits);
  surfacePieces_.Prepare();
  size_ = surface.GetToleranceObject().ModelSize();
  const VekSurfaceFeatures features(surface, area);
  for (const int k : {0, 1})
    for (const int end : {0, 1}) goesOn_[k][end] = features.GoesOn(k, end != 0);
  isClosed_ = VekGoesOnOverEnds(curve, limits);
}

VekPieceExtent VekCrvSurNearest::GetExtentOfSurface(int index, const VekMathVector& direction) const {
  return VekGetExtent(surfacePieces_, index, direction, size_);
}

double VekCrvSurNearest::GetBound(int curve, int surface, double reach) const {
  double square = 0;
  VekMathVector between;
  for (int c = 0; c < 3; ++c) {
    VekMathVector axis;
    axis[c] = 1;
    const VekPieceExtent a = VekGetExtent(curvePieces_, curve, axis), b = GetExtentOfSurface(surface, axis);
    if (!std::isfinite(a.reach + b.reach)) return 0;
    between[c] = a.middle - b.middle;
    const double gap = std::max(0.0, std::fabs(between[c]) - a.reach - b.reach);
    square += gap * gap;
  }
  double bound = std::sqrt(square);
  const auto look = [&](const VekMathVector& direction) {
    const double norm = direction.Norm();
    if (!(norm > 0)) return;
    const VekPieceExtent a = VekGetExtent(curvePieces_, curve, direction), b = GetExtentOfSurface(surface, direction);
    bound = std::max(bound, (std::fabs(a.middle - b.middle) - a.reach - b.reach) / norm);
  };
  look(between);
  if (surface >= 0) look(surfacePieces_.GetCell(surface).a ^ surfacePieces_.GetCell(surface).b);
  // A surface is thin along one axis of a frame of its own.
  if (bound <= reach && (curve < 0 || surface < 0)) {
    VekMathVector axes[3];
    if (surface < 0) {
      std::copy_n(surfacePieces_.GetBlock(surface).axes, 3, axes);
    } else {
      axes[0] = surfacePieces_.GetCell(surface).a, axes[2] = axes[0] ^ surfacePieces_.GetCell(surface).b;
      axes[1] = axes[2] ^ axes[0];
    }
    square = 0;
    for (const VekMathVector& axis : axes) {
      const double norm = axis.Norm();
      const VekPieceExtent a = VekGetExtent(curvePieces_, curve, axis), b = GetExtentOfSurface(surface, axis);
      const double gap = norm > 0 ? std::max(0.0, std::fabs(a.middle - b.middle) - a.reach - b.reach) / norm : 0;
      square += gap * gap;
    }
    bound = std::max(bound, std::sqrt(square));
  }
  if (bound > reach || curve < 0 || surface < 0) return bound;
  return std::max(bound, VekGetLeastDistance(VekPieceForm(curvePieces_.GetCell(curve)),
                                             VekPieceForm(surfacePieces_.GetCell(surface))));
}

bool VekCrvSurNearest::IsOutside(int surface) const {
  if (surface < 0) return false;
  const VekSurfacePieces::Cell& cell = surfacePieces_.GetCell(surface);
  for (int k = 0; k < 2; ++k)
    if (cell.high[k] < low_[k] || cell.low[k] > high_[k]) return true;
  return false;
}

double& VekCrvSurNearest::RequireMost(int curve, int whole) {
  double& most = most_.try_emplace(curve, HUGE_VAL).first->second;
  if (const auto known = most_.find(whole); known != most_.end()) most = std::min(most, known->second);
  return most;
}

double VekCrvSurNearest::GetGreatestDistance(int curve, int surface) const {
  double square = 0;
  for (int c = 0; c < 3; ++c) {
    VekMathVector axis;
    axis[c] = 1;
    const VekPieceExtent a = VekGetExtent(curvePieces_, curve, axis), b = GetExtentOfSurface(surface, axis);
    const double most = std::fabs(a.middle - b.middle) + a.reach + b.reach;
    square += most * most;
  }
  return std::sqrt(square);
}

double VekCrvSurNearest::GetExactGreatestDistance(int curve, int surface) const {
  const double most = GetGreatestDistance(curve, surface);
  if (curve < 0 || surface < 0) return most;
  return std::min(most, VekGetGreatestDistance(VekPieceForm(curvePieces_.GetCell(curve)),
                                               VekPieceForm(surfacePieces_.GetCell(surface))));
}

// Whether a search has visited more pairs of cells than the shapes can account for.
bool VekCrvSurNearest::IsCountless(long visits) {
  if (visits < kMaxVisits) return false;
  if (pieces_ == 0) {
    const VekSurfacePieces::Block& all = surfacePieces_.GetBlock(VekSurfacePieces::kAll);
    pieces_ = CountStraightPieces() + (all.last[0] - all.first[0] + 1L) * (all.last[1] - all.first[1] + 1L);
  }
  return visits >= kMaxVisits + kVisitsOfPiece * pieces_;
}

// One arc may wind thousands of times.
long VekCrvSurNearest::CountStraightPieces() {
  long count = 0;
  for (std::vector<int> left{VekCurvePieces::kAll}; !left.empty();) {
    const int piece = left.back();
    left.pop_back();
    if (piece >= 0) {
      const VekCurvePieces::Cell& cell = curvePieces_.GetCell(piece);
      const double size = cell.a.Norm();
      if (GetBend(cell) <= kFlatPiece * size || size + cell.rest <= resolution_) {
        ++count;
        continue;
      }
    }
    int parts[2];
    for (int k = curvePieces_.Split(piece, parts) - 1; k >= 0; --k) left.push_back(parts[k]);
  }
  return count;
}

void VekCrvSurNearest::Push(int curve, int surface, double reach) {
  const int whole = curve;
  // The cell of a single arc or patch is much smaller than the box around its control points.
  int parts[2];
  if (curve < 0 && curvePieces_.GetBlock(curve).first == curvePieces_.GetBlock(curve).last &&
      curvePieces_.Split(curve, parts) > 0)
    curve = parts[0];
  if (surface < 0 && surfacePieces_.GetBlock(surface).patches->IsSinglePatch() &&
      surfacePieces_.Split(surface, parts) > 0)
    surface = parts[0];
  if (IsOutside(surface)) return;
  const double start = lastOnCurve_ ? GetStartOnCurve(curve) : 0;
  if (lastOnCurve_ && start > *lastOnCurve_) return;
  const double bound = isForFarthest_ ? -GetExactGreatestDistance(curve, surface) : GetBound(curve, surface, reach);
  if (bound > reach) return;
  if (wantsAll_) {
    double& most = RequireMost(curve, whole);
    most = std::min(most, GetGreatestDistance(curve, surface));
    if (bound > most + resolution_) return;
  }
  waiting_.push_back({bound, curve, surface, lastOnCurve_ ? start : bound});
  std::push_heap(waiting_.begin(), waiting_.end());
}

VekCrvSurNearest::Pair VekCrvSurNearest::TakeFirst() {
  VekMathInterruption::Check();
  const Pair pair = waiting_.front();
  std::pop_heap(waiting_.begin(), waiting_.end());
  waiting_.pop_back();
  return pair;
}

void VekCrvSurNearest::Halve(const Pair& pair, double reach, const Flat& flat) {
  const auto getSize = [&](bool ofCurve) {
    double size = 0;
    for (int c = 0; c < 3; ++c) {
      VekMathVector axis;
      axis[c] = 1;
      size += (ofCurve ? VekGetExtent(curvePieces_, pair.curve, axis) : GetExtentOfSurface(pair.surface, axis)).reach;
    }
    return size;
  };
  int parts[2];
  const double sizes[2] = {getSize(true), getSize(false)};
  bool splitsCurve = sizes[0] > sizes[1];
  // The box of a block is too large by a part of its size. Far away that hides how much farther the neighbours of a
  // small cell are: halving the cell leaves nothing out then, before the block is smaller.
  if ((pair.curve < 0) != (pair.surface < 0)) {
    const bool isBlockOfCurve = pair.curve < 0;
    const double block = sizes[!isBlockOfCurve], cell = sizes[isBlockOfCurve];
    if (cell * cell < pair.bound * block) splitsCurve = isBlockOfCurve;
  }
  // Bounds of a flat piece of the surface hardly get better: the turns of a spring would cut the pipe around it into
  // ten times as many.
  splitsCurve = splitsCurve || (flat.surface && !flat.curve);
  for (const bool curve : {splitsCurve, !splitsCurve}) {
    const int count = curve ? curvePieces_.Split(pair.curve, parts) : surfacePieces_.Split(pair.surface, parts);
    for (int k = 0; k < count && curve && wantsAll_; ++k) RequireMost(parts[k], pair.curve);
    for (int k = 0; k < count; ++k) curve ? Push(parts[k], pair.surface, reach) : Push(pair.curve, parts[k], reach);
    if (count > 0) return;
    // Where the surface runs to infinity or is torn, halving the curve does not help.
    if (const VekSurfacePieces::Cell* const cell = curve ? nullptr : &surfacePieces_.GetCell(pair.surface);
        cell && (cell->isRift || cell->GetRest() > size_))
      return;
  }
}

VekCrvSurPair VekCrvSurNearest::GetMiddle(const Pair& pair) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  return {{curve_.CreateParam(on1.middle, on1.arc).GetParam(), std::clamp(on2.middle[0], low_[0], high_[0]),
           std::clamp(on2.middle[1], low_[1], high_[1])},
          on1.c.SquareDistanceTo(on2.c)};
}

VekCrvSurPair VekCrvSurNearest::FindFirst() {
  int curve = VekCurvePieces::kAll, surface = VekSurfacePieces::kAll, parts[2];
  while (curve < 0 || surface < 0) {
    // Halves by turns, and keeps the half that seems nearer.
    for (const bool isCurve : {true, false}) {
      int& piece = isCurve ? curve : surface;
      if (piece >= 0) continue;
      const int count = isCurve ? curvePieces_.Split(piece, parts) : surfacePieces_.Split(piece, parts);
      const auto getBound = [&](int part) {
        return isCurve ? GetBound(part, surface, HUGE_VAL) : GetBound(curve, part, HUGE_VAL);
      };
      piece = count > 1 && getBound(parts[1]) < getBound(parts[0]) ? parts[1] : parts[0];
    }
  }
  VekCrvSurPair places = GetMiddle({0, curve, surface, 0});
  descend_(places, nullptr);
  return places;
}

bool VekCrvSurNearest::FindNearest(double maxDistance, VekCrvSurPair& nearest) {
  if (curvePieces_.IsEmpty()) return false;
  double best = maxDistance;
  bool isFound = false;
  const VekCrvSurPair first = FindFirst();
  const double firstDistance = std::sqrt(first.squareDistance);
  if (firstDistance < maxDistance) best = std::min(best, firstDistance + epsilon_);
  if (firstDistance < std::min(maxDistance, 0.1 * epsilon_)) {  // nothing is nearer
    nearest = first;
    return true;
  }
  waiting_.clear();
  Push(VekCurvePieces::kAll, VekSurfacePieces::kAll, best);
  for (long visits = 0, ofCells = 0; !waiting_.empty() && !IsCountless(ofCells); ++visits) {
    const Pair pair = TakeFirst();
    Flat flat{};
    if (isFound && pair.bound >= best - VekGetAllowance(visits, epsilon_, resolution_)) break;
    if (pair.curve >= 0 && pair.surface >= 0) {
      ++ofCells;
      // Then a pair is not halved either, where a descent finds its only minimum.
      int ends[2];
      if (visits >= kPatience && !MayHoldMinimum(pair, flat, ends)) continue;
      VekCrvSurPair middle = GetMiddle(pair);
      if (middle.squareDistance < best * best || !isFound || flat.IsAll()) {
        descend_(middle, nullptr);
        const double distance = std::sqrt(middle.squareDistance);
        if (distance < best) best = distance, nearest = middle, isFound = true;
      }
      if (flat.IsAll()) continue;
    }
    Halve(pair, best, flat);
  }
  if (firstDistance < maxDistance && (!isFound || firstDistance < best - epsilon_)) nearest = first, isFound = true;
  return isFound;
}

void VekCrvSurNearest::FindFarthest(VekCrvSurPair& farthest) {
  if (curvePieces_.IsEmpty()) return;
  const VekRestore mode(isForFarthest_);
  isForFarthest_ = true;
  double best = std::sqrt(farthest.squareDistance);
  waiting_.clear();
  Push(VekCurvePieces::kAll, VekSurfacePieces::kAll, -best);
  for (long ofCells = 0; !waiting_.empty() && !IsCountless(ofCells);) {
    const Pair pair = TakeFirst();
    // Whole circles and areas may be equally far: a place almost as good as the best is enough.
    if (-pair.bound <= best + resolution_) break;
    if (pair.curve >= 0 && pair.surface >= 0) {
      ++ofCells;
      if (VekCrvSurPair middle = GetMiddle(pair); middle.squareDistance > best * best) {
        descend_(middle, nullptr);
        if (middle.squareDistance > best * best) farthest = middle, best = std::sqrt(middle.squareDistance);
      }
    }
    Halve(pair, -best);
  }
}

bool VekCrvSurNearest::IsAtKink(int arc, double local) const {
  if (kinks_.empty()) return false;
  const double w = curve_.CreateParam(local, arc).GetParam();
  const auto next = std::lower_bound(kinks_.begin(), kinks_.end(), w - epsilon_);
  return next != kinks_.end() && *next <= w + epsilon_;
}

// Returns whether the distance can be least inside the pieces: its slopes must be able to vanish, or to point out of
// the limits or over a crease.
bool VekCrvSurNearest::MayHoldMinimum(const Pair& pair, Flat& flat, int ends[2]) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  const VekMathVector gap = on1.c - on2.c, tangents[3] = {on1.a, -on2.a, -on2.b};
  // By how much the gap and the tangents can differ from their values in the middle.
  double cubic = 0;
  for (const VekMathVector& term : on2.cubic) cubic += term.Norm();
  const double bends[3] = {GetBend(on1), 2 * on2.e.Norm() + on2.f.Norm() + 3 * cubic + on2.GetRestOfSlope(0),
                           on2.f.Norm() + 2 * on2.g.Norm() + 3 * cubic + on2.GetRestOfSlope(1)};
  const double moves = on1.a.Norm() + on2.a.Norm() + on2.b.Norm() + bends[0] + bends[1] + bends[2];
  flat = {true, true};
  bool isLow[3] = {(on1.isFirst && !isClosed_) || IsAtKink(on1.arc, on1.low)};
  bool isHigh[3] = {(on1.isLast && !isClosed_) || IsAtKink(on1.arc, on1.high)};
  VekFindBorders(on2, low_, high_, goesOn_, isLow + 1, isHigh + 1);
  if (on2.points != 0 && !std::any_of(isLow + 1, isLow + 3, std::identity()) &&
      !std::any_of(isHigh + 1, isHigh + 3, std::identity()) &&
      !VekMayHoldFootAtPole(on2, gap, on1.a.Norm() + on1.b.Norm() + on1.rest, goesOn_))
    return false;
  for (int i = 0; i < 3; ++i) {
    const double slope = gap * tangents[i];
    double reach = bends[i] * (gap.Norm() + moves);
    for (const VekMathVector& other : tangents) reach += std::fabs(tangents[i] * other);
    for (const double bend : bends) reach += tangents[i].Norm() * bend;
    if (slope > reach && !isLow[i]) return false;
    if (slope < -reach && !isHigh[i]) return false;
    if (i > 0) ends[i - 1] = slope > reach ? -1 : slope < -reach ? 1 : 0;
    // Between its borders the distance has no least place along a parameter in which it bends the other way.
    if (!isLow[i] && !isHigh[i]) {
      const VekMathVector second = i == 0 ? 2 * on1.b : -2 * (i == 1 ? on2.e : on2.g);
      const double change = i == 0 ? 6 * on1.d.Norm() + 6 * on1.rest
                                   : 6 * on2.cubic[i == 1 ? 0 : 3].Norm() + 2 * on2.cubic[i == 1 ? 1 : 2].Norm() +
                                         on2.bend[2 * (i - 1)][1];
      const double norm = tangents[i].Norm() + bends[i];
      if (norm * norm + gap * second + gap.Norm() * change + moves * (second.Norm() + change) < 0) return false;
    }
    if (bends[i] > kFlatPiece * std::max(tangents[i].Norm(), 1e-3 * moves))
      (i == 0 ? flat.curve : flat.surface) = false;
  }
  bool counts[4];
  for (int i = 0; i < 3; ++i) counts[i] = !isLow[i] && !isHigh[i];
  return VekMayHoldExtremum(VekPieceForm(on1), VekPieceForm(on2), counts, VekBest::kLeast, pair.bound <= epsilon_);
}

void VekCrvSurNearest::AddMinima(VekCrvSurPair middle, const Pair& pair, const int ends[2],
                                 std::vector<VekCrvSurPair>& found) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  double ranges[3][2] = {
      {curve_.CreateParam(on1.low, on1.arc).GetParam(), curve_.CreateParam(on1.high, on1.arc).GetParam()}};
  bool mayStart[3][2] = {{on1.isFirst, on1.isLast}}, isLow[2], isHigh[2];
  bool isEnd[3][2] = {};  // of the surface: the closing point of a curve may have a way on
  VekFindBorders(on2, low_, high_, goesOn_, isLow, isHigh);
  for (int k = 0; k < 2; ++k) {
    ranges[1 + k][0] = std::max(on2.low[k], low_[k]), ranges[1 + k][1] = std::min(on2.high[k], high_[k]);
    isEnd[1 + k][0] = on2.low[k] <= low_[k] && !goesOn_[k][0];
    isEnd[1 + k][1] = on2.high[k] >= high_[k] && !goesOn_[k][1];
    // From the middle the descent might pass a minimum at the border, and end far away.
    if (ends[k] != 0) middle.wuv[1 + k] = ranges[1 + k][ends[k] > 0];
    mayStart[1 + k][0] = ends[k] == 0 && isLow[k], mayStart[1 + k][1] = ends[k] == 0 && isHigh[k];
  }
  constexpr double kInwards = 1e-3, kBeyond = 1e-2;  // of the pieces
  // A border may hold a minimum of its own, that the descent from the middle does not reach.
  std::vector<VekCrvSurPair> starts{middle};
  for (int i = 0; i < 3; ++i)
    for (const int end : {0, 1}) {
      if (!mayStart[i][end]) continue;
      // Only from the best place of the border the slope tells whether a way leads on.
      const double range[2] = {ranges[i][0], ranges[i][1]};
      starts.push_back(middle);
      starts.back().wuv[i] = ranges[i][0] = ranges[i][1] = range[end];
      descend_(starts.back(), ranges);
      std::copy_n(range, 2, ranges[i]);
      // On the border itself all slopes may vanish, though the distance falls beside it.
      if (starts.back().squareDistance > epsilon_ * epsilon_)
        starts.back().wuv[i] += kInwards * (range[1 - end] - range[end]);
    }
  for (VekCrvSurPair& places : starts) {
    // The first steps are long, and might lead past a minimum of these pieces.
    descend_(places, ranges);
    // Several starts often lead to one place.
    const auto isThere = [&](const VekCrvSurPair& other) {
      return std::equal(other.wuv, other.wuv + 3, places.wuv,
                        [&](double a, double b) { return std::fabs(a - b) <= epsilon_; });
    };
    if (std::any_of(starts.data(), &places, isThere)) continue;
    // From the border of the pieces the way may lead on, also where the slopes vanish on it.
    VekCrvSurPair beyond = places;
    bool isInside = true, isAtKink = false;
    for (int i = 0; i < 3; ++i)
      for (const int end : {0, 1}) {
        if (isEnd[i][end] || std::fabs(places.wuv[i] - ranges[i][end]) > epsilon_) continue;
        beyond.wuv[i] += kBeyond * (ranges[i][end] - ranges[i][1 - end]);
        isAtKink = isInside && i == 0 && !mayStart[0][end] && IsAtKink(on1.arc, end ? on1.high : on1.low);
        isInside = false;
      }
    if (isAtKink) {
      // Long steps would lead away from a minimum there.
      const double around[3][2] = {{std::min(places.wuv[0], beyond.wuv[0]), std::max(places.wuv[0], beyond.wuv[0])},
                                   {ranges[1][0], ranges[1][1]},
                                   {ranges[2][0], ranges[2][1]}};
      VekCrvSurPair back = beyond;
      descend_(back, around);
      constexpr double kRounding = 1e-12;
      isInside = back.squareDistance >= (1 - kRounding) * places.squareDistance;
    }
    if (!isInside) {
      descend_(beyond, nullptr);
      if (std::fabs(places.wuv[0] - beyond.wuv[0]) > std::max(epsilon_, 0.5 * (ranges[0][1] - ranges[0][0]))) {
        // Other pieces of the curve hold what is so far away, unless the way has left the limits: then all places along
        // it may be as near.
        const bool isSearched = beyond.wuv[0] >= onCurve_[0] - epsilon_ && beyond.wuv[0] <= onCurve_[1] + epsilon_;
        if (isSearched || std::sqrt(beyond.squareDistance) < std::sqrt(places.squareDistance) - epsilon_) continue;
        isInside = true;
      }
    }
    found.push_back(isInside ? places : beyond);
  }
}

std::vector<VekCrvSurPair> VekCrvSurNearest::FindAll(double maxDistance) {
  std::vector<VekCrvSurPair> found;
  if (curvePieces_.IsEmpty()) return found;
  waiting_.clear(), most_.clear();
  wantsAll_ = true;
  Push(VekCurvePieces::kAll, VekSurfacePieces::kAll, maxDistance);
  for (long ofCells = 0; !waiting_.empty() && !IsCountless(ofCells);) {
    const Pair pair = TakeFirst();
    Flat flat{};
    if (pair.bound > most_[pair.curve] + resolution_) continue;
    if (pair.curve >= 0 && pair.surface >= 0) {
      ++ofCells;
      int ends[2];
      if (!MayHoldMinimum(pair, flat, ends)) continue;
      VekCrvSurPair middle = GetMiddle(pair);
      if (flat.IsAll() || pair.bound + resolution_ > std::sqrt(middle.squareDistance)) {
        AddMinima(middle, pair, ends, found);
        continue;
      }
    }
    Halve(pair, maxDistance, flat);
  }
  // Where the curve runs alongside, pieces become countless. Then some of those that are left stand for all.
  isComplete_ = waiting_.empty();
  constexpr size_t kTries = 200;
  for (size_t i = 0; i < waiting_.size(); i += 1 + waiting_.size() / kTries) {
    const Pair& pair = waiting_[i];
    if (pair.curve < 0 || pair.surface < 0 || pair.bound > most_[pair.curve] + resolution_) continue;
    found.push_back(GetMiddle(pair));
    descend_(found.back(), nullptr);
  }
  std::erase_if(found, [&](const VekCrvSurPair& places) { return places.squareDistance > maxDistance * maxDistance; });
  return found;
}

double VekCrvSurNearest::GetStartOnCurve(int curve) const {
  const auto [arc, low] = curvePieces_.GetStart(curve);
  return curve_.CreateParam(low, arc).GetParam();
}

bool VekCrvSurNearest::IsInside(const Pair& pair, const VekCrvSurPair& places) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  for (int k = 0; k < 2; ++k)
    if (places.wuv[1 + k] < on2.low[k] || places.wuv[1 + k] > on2.high[k]) return false;
  return GetStartOnCurve(pair.curve) <= places.wuv[0] &&
         places.wuv[0] <= curve_.CreateParam(on1.high, on1.arc).GetParam();
}

bool VekCrvSurNearest::FindOthers(const VekCrvSurPair& known, double maxDistance, double lastOnCurve, long mostCells,
                                  const Tell& tell) {
  if (curvePieces_.IsEmpty()) return true;
  const VekRestore givenLast(lastOnCurve_);
  lastOnCurve_ = lastOnCurve;
  waiting_.clear();
  Push(VekCurvePieces::kAll, VekSurfacePieces::kAll, maxDistance);
  std::vector<VekCrvSurPair> found;
  for (long ofCells = 0; !waiting_.empty();) {
    const Pair pair = TakeFirst();
    Flat flat{};
    if (pair.rank > *lastOnCurve_) break;
    if (pair.curve >= 0 && pair.surface >= 0) {
      if (++ofCells > mostCells) return false;
      int ends[2];
      if (!MayHoldMinimum(pair, flat, ends) || (flat.IsAll() && IsInside(pair, known)))
        continue;  // flat pieces have one at most
      VekCrvSurPair middle = GetMiddle(pair);
      if (flat.IsAll() || pair.bound + resolution_ > std::sqrt(middle.squareDistance)) {
        found.clear();
        AddMinima(middle, pair, ends, found);
        for (const VekCrvSurPair& places : found)
          if (places.squareDistance <= maxDistance * maxDistance) lastOnCurve_ = std::min(*lastOnCurve_, tell(places));
        continue;
      }
    }
    Halve(pair, maxDistance, flat);
  }
  return true;
}

// --- Crossings

// Solves for where the tangents meet, and bounds how far that can be from where the pieces do. `sine`: of the angle at
// which the curve pierces the surface, or 0 when it may be bent there.
VekCrvSurNearest::Crossing VekCrvSurNearest::Judge(const Pair& pair, VekCrvSurPair& near, double& sine) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  const VekMathVector gap = on1.c - on2.c, tangents[3] = {on1.a, -on2.a, -on2.b};
  const double volume = (tangents[0] ^ tangents[1]) * tangents[2];
  if (volume == 0) return Crossing::kUnclear;
  bool isSingle = true;
  double x[3];
  for (int i = 0; i < 3; ++i) {
    const VekMathVector solve = (tangents[(i + 1) % 3] ^ tangents[(i + 2) % 3]) * (1 / volume);
    const double norm = solve.Norm();
    const auto along = [&](const VekMathVector& term) { return std::fabs(solve * term); };
    double cubic[4];
    for (int k = 0; k < 4; ++k) cubic[k] = along(on2.cubic[k]);
    const double astray = along(on1.b) + along(on1.d) + along(on2.e) + along(on2.f) + along(on2.g) + cubic[0] +
                          cubic[1] + cubic[2] + cubic[3] + norm * (on1.rest + on2.GetRest());
    const double turn = 2 * (along(on1.b) + along(on2.e) + along(on2.f) + along(on2.g)) + 3 * along(on1.d) +
                        3 * (cubic[0] + cubic[1] + cubic[2] + cubic[3]) +
                        norm * (on1.restOfSlope + on2.GetRestOfSlope(0) + on2.GetRestOfSlope(1));
    x[i] = -(solve * gap);
    constexpr double kMargin = 1e-6;  // what lies on a border is in both pieces
    if (std::fabs(x[i]) > 1 + kMargin + astray) return Crossing::kNone;
    isSingle = isSingle && turn < 1;
  }
  if (!isSingle) return Crossing::kUnclear;
  near.wuv[0] = std::clamp(on1.middle + std::clamp(x[0], -1., 1.) * on1.half, on1.low, on1.high);
  for (int k = 0; k < 2; ++k) near.wuv[1 + k] = on2.middle[k] + std::clamp(x[1 + k], -1., 1.) * on2.half[k];
  const VekMathVector normal = on2.a ^ on2.b;
  const double size1 = on1.a.Norm(), size2 = std::min(on2.a.Norm(), on2.b.Norm());
  sine = std::fabs(normal * on1.a) / (normal.Norm() * size1);
  const double bend = (2 * on1.b.Norm() + 6 * on1.d.Norm() + on1.rest) / (size1 * size1) +
                      2 * (on2.e.Norm() + on2.f.Norm() + on2.g.Norm() + on2.GetRest()) / (size2 * size2);
  if (16 * bend * resolution_ > sine * sine) sine = 0;
  return Crossing::kOneAtMost;
}

bool VekCrvSurNearest::FollowToCrossing(const Pair& pair, VekCrvSurPair& places) const {
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  constexpr int kMostSteps = 12;
  constexpr double kFar = 2;  // in pieces: beyond, it is another one
  double* const x = places.wuv;
  for (int step = 0; step < kMostSteps; ++step) {
    double jet[9], rows[6];
    surface_.EvalJet(on2.patch[0], on2.patch[1], x[1], x[2], 1, jet);
    curve_.EvalLocal(on1.arc, x[0], VekEvalUpToFirst, rows);
    const VekMathVector gap = VekMathPoint(rows) - VekMathPoint(jet);
    places.squareDistance = gap * gap;
    const VekMathVector tangents[3] = {VekMathVector(rows + 3), -VekMathVector(jet + 3), -VekMathVector(jet + 6)};
    const double volume = (tangents[0] ^ tangents[1]) * tangents[2];
    if (volume == 0) return false;
    double moved = 0;
    for (int i = 0; i < 3; ++i) {
      const double move = -((tangents[(i + 1) % 3] ^ tangents[(i + 2) % 3]) * gap) / volume;
      x[i] += move, moved = std::max(moved, std::fabs(move) * tangents[i].Norm());
    }
    if (std::fabs(x[0] - on1.middle) > kFar * on1.half) return false;
    for (int k = 0; k < 2; ++k)
      if (std::fabs(x[1 + k] - on2.middle[k]) > kFar * on2.half[k]) return false;
    if (moved <= 1e-6 * epsilon_) return true;
  }
  return false;
}

std::optional<VekCrvSurPair> VekCrvSurNearest::FindFirstCrossing(const VekCrvSurPair& known, double lastOnCurve) {
  const VekRestore givenLast(lastOnCurve_);
  lastOnCurve_ = lastOnCurve;
  waiting_.clear();
  Push(VekCurvePieces::kAll, VekSurfacePieces::kAll, epsilon_);
  VekCrvSurPair first = known;
  constexpr int kMostCells = 200;  // otherwise the caller searches in another way
  for (int ofCells = 0; !waiting_.empty();) {
    const Pair pair = TakeFirst();
    if (pair.rank > *lastOnCurve_) break;
    if (pair.curve >= 0 && pair.surface >= 0) {
      if (++ofCells > kMostCells) return {};
      VekCrvSurPair places;
      double sine = 0;
      const Crossing crossing = Judge(pair, places, sine);
      if (crossing == Crossing::kNone) continue;
      if (crossing == Crossing::kOneAtMost) {
        if (IsInside(pair, known)) continue;
        if (!FollowToCrossing(pair, places)) return {};
        const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
        const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
        constexpr double kMargin = 1e-5;  // of the pieces
        bool isOutside = std::fabs(places.wuv[0] - on1.middle) > (1 + kMargin) * on1.half;
        places.wuv[0] = curve_.CreateParam(places.wuv[0], on1.arc).GetParam();
        bool isAtEnd = std::min(places.wuv[0] - onCurve_[0], onCurve_[1] - places.wuv[0]) < epsilon_;
        for (int k = 0; k < 2; ++k) {
          const double x = places.wuv[1 + k];
          isOutside = isOutside || std::fabs(x - on2.middle[k]) > (1 + kMargin) * on2.half[k];
          isAtEnd = isAtEnd || std::min(x - low_[k], high_[k] - x) < std::max(epsilon_, kMargin * on2.half[k]);
        }
        if (isOutside) continue;
        if (isAtEnd || sine == 0) return {};
        if (places.wuv[0] < *lastOnCurve_) first = places, lastOnCurve_ = places.wuv[0];
        continue;
      }
    }
    Halve(pair, epsilon_);
  }
  return first;
}

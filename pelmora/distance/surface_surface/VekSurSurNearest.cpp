#include "VekSurSurNearest.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekPieceExtent.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr double kFlat = 0.15;        // a piece bends by less than this part of its size
constexpr long kMaxVisits = 1000000;  // of pairs

}  // namespace

VekSurSurNearest::VekSurSurNearest(const VekSurface& first, const VekSurLimits& onFirst, const VekSurface& second,
                                   const VekSurLimits& onSecond, bool wantsFarthest, Descent descend,
                                   std::function<void()> checkInterrupt)
    : size_(first.GetToleranceObject().ModelSize()),
      resolution_(first.GetToleranceObject().Resolution()),
      epsilon_(first.GetToleranceObject().Epsg()),
      pieces_{VekSurfacePieces(first, onFirst), VekSurfacePieces(second, onSecond)},
      sign_(wantsFarthest ? -1 : 1),
      descend_(std::move(descend)),
      checkInterrupt_(std::move(checkInterrupt)) {
  onFirst.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  onSecond.GetExtremities(low_[2], low_[3], high_[2], high_[3]);
  for (VekSurfacePieces& pieces : pieces_) pieces.Prepare();
}

double VekSurSurNearest::GetCost(const VekSurSurPlaces& places) const {
  return sign_ * std::sqrt(places.squareDistance);
}

double VekSurSurNearest::GetBound(const int pieces[2]) const {
  const bool wantsFarthest = sign_ < 0;
  // How far apart the pieces are along a direction, and how far they can leave that.
  const auto getGap = [&](const VekMathVector& direction) {
    const VekPieceExtent a = VekGetExtent(pieces_[0], pieces[0], direction, size_),
                         b = VekGetExtent(pieces_[1], pieces[1], direction, size_);
    return VekPieceExtent{a.middle - b.middle, a.reach + b.reach};
  };
  const auto getEnd = [&](const VekPieceExtent& gap) {
    return wantsFarthest ? std::fabs(gap.middle) + gap.reach : std::max(0.0, std::fabs(gap.middle) - gap.reach);
  };
  if (only_.SquareNorm() > 0) return sign_ * getEnd(getGap(only_));
  double square = 0;
  VekMathVector between;
  for (int c = 0; c < 3; ++c) {
    VekMathVector axis;
    axis[c] = 1;
    const VekPieceExtent gap = getGap(axis);
    if (!std::isfinite(gap.reach)) return wantsFarthest ? -HUGE_VAL : 0;
    between[c] = gap.middle;
    const double end = getEnd(gap);
    square += end * end;
  }
  double bound = sign_ * std::sqrt(square);
  if (wantsFarthest) return bound;
  const auto look = [&](const VekMathVector& direction) {
    const double norm = direction.Norm();
    if (norm > 0) bound = std::max(bound, getEnd(getGap(direction)) / norm);
  };
  look(between);
  for (int s = 0; s < 2; ++s)
    if (pieces[s] >= 0) look(pieces_[s].GetCell(pieces[s]).a ^ pieces_[s].GetCell(pieces[s]).b);
  return bound;
}

void VekSurSurNearest::Push(int first, int second, double limit) {
  const int pieces[2] = {first, second};
  const double bound = GetBound(pieces);
  if (bound > limit) return;
  waiting_.push_back({bound, {first, second}});
  std::push_heap(waiting_.begin(), waiting_.end());
}

void VekSurSurNearest::Halve(const Pair& pair, double limit) {
  double sizes[2] = {0, 0};
  for (int s = 0; s < 2; ++s)
    for (int c = 0; c < 3; ++c) {
      VekMathVector axis;
      axis[c] = 1;
      if (only_.SquareNorm() > 0) axis = only_;
      sizes[s] += VekGetExtent(pieces_[s], pair.pieces[s], axis, size_).reach;
    }
  const int larger = sizes[0] > sizes[1] ? 0 : 1;
  for (const int s : {larger, 1 - larger}) {
    int parts[2];
    const int count = pieces_[s].Split(pair.pieces[s], parts);
    for (int k = 0; k < count; ++k)
      s == 0 ? Push(parts[k], pair.pieces[1], limit) : Push(pair.pieces[0], parts[k], limit);
    if (count > 0) return;
  }
}

VekSurSurPlaces VekSurSurNearest::GetMiddle(const Pair& pair) const {
  VekSurSurPlaces places{};
  VekMathPoint at[2];
  for (int s = 0; s < 2; ++s) {
    const VekSurfacePieces::Cell& cell = pieces_[s].GetCell(pair.pieces[s]);
    at[s] = cell.c;
    for (int k = 0; k < 2; ++k) places.x[2 * s + k] = std::clamp(cell.middle[k], low_[2 * s + k], high_[2 * s + k]);
  }
  const double along = only_ * (at[0] - at[1]);
  places.squareDistance = only_.SquareNorm() > 0 ? along * along : at[0].SquareDistanceTo(at[1]);
  return places;
}

bool VekSurSurNearest::FindBest(double maxDistance, VekSurSurPlaces& best) {
  double limit = sign_ > 0 ? maxDistance : 0;
  bool isFound = false;
  waiting_.clear();
  Push(VekSurfacePieces::kAll, VekSurfacePieces::kAll, limit);
  for (long visits = 0; !waiting_.empty() && visits < kMaxVisits; ++visits) {
    if (visits % 256 == 0) checkInterrupt_();
    const Pair pair = waiting_.front();
    std::pop_heap(waiting_.begin(), waiting_.end());
    waiting_.pop_back();
    // Where both run alongside, pieces become countless: then a little less than the best will do.
    constexpr long kPatience = 2000;
    const double allowance =
        visits < kPatience ? 0.1 * epsilon_ : std::min(0.1 * resolution_, epsilon_ * double(visits) / kPatience);
    if (isFound && pair.bound >= limit - allowance) break;
    if (pair.pieces[0] >= 0 && pair.pieces[1] >= 0) {
      bool isFlat;
      if (!MayHoldBest(pair, isFlat)) continue;
      VekSurSurPlaces middle = GetMiddle(pair);
      if (GetCost(middle) < limit || !isFound) {
        descend_(middle);
        if (GetCost(middle) <= limit) limit = GetCost(middle), best = middle, isFound = true;
      }
    }
    Halve(pair, limit);
  }
  return isFound;
}

// Whether the distance can be best inside the pieces: its slopes must be able to vanish, or to point over a border or a
// crease.
bool VekSurSurNearest::MayHoldBest(const Pair& pair, bool& isFlat) const {
  const VekSurfacePieces::Cell* const cells[2] = {&pieces_[0].GetCell(pair.pieces[0]),
                                                  &pieces_[1].GetCell(pair.pieces[1])};
  VekMathVector gap = cells[0]->c - cells[1]->c;
  VekMathVector tangents[4] = {cells[0]->a, cells[0]->b, -cells[1]->a, -cells[1]->b};
  if (only_.SquareNorm() > 0) {
    gap = only_ * (only_ * gap);
    for (VekMathVector& tangent : tangents) tangent = only_ * (only_ * tangent);
  }
  // How far the tangents, and with them the gap, can leave what they are in the middle.
  double bends[4], moves = 0;
  for (int i = 0; i < 4; ++i) {
    const VekSurfacePieces::Cell& cell = *cells[i / 2];
    double cubic = 0;
    for (const VekMathVector& term : cell.cubic) cubic += term.Norm();
    bends[i] = 2 * (i % 2 ? cell.g : cell.e).Norm() + cell.f.Norm() + 3 * cubic + cell.GetRestOfSlope(i % 2);
    moves += tangents[i].Norm() + bends[i];
  }
  isFlat = true;
  for (int i = 0; i < 4; ++i) {
    const VekSurfacePieces::Cell& cell = *cells[i / 2];
    const int k = i % 2;
    const bool isLow = cell.low[k] <= low_[i] || (cell.edges & (VekSurfacePieces::kLowU << (2 * k)));
    const bool isHigh = cell.high[k] >= high_[i] || (cell.edges & (VekSurfacePieces::kHighU << (2 * k)));
    const double slope = sign_ * (gap * tangents[i]);
    double reach = bends[i] * (gap.Norm() + moves);
    for (const VekMathVector& other : tangents) reach += std::fabs(tangents[i] * other);
    for (const double bend : bends) reach += tangents[i].Norm() * bend;
    if (slope > reach && !isLow) return false;
    if (slope < -reach && !isHigh) return false;
    isFlat = isFlat && bends[i] <= kFlat * std::max(tangents[i].Norm(), 1e-3 * moves);
  }
  return true;
}

// Whether two flat pieces cross well inside both: the shortest step that closes the gap stays there.
bool VekSurSurNearest::HasCrossing(const Pair& pair) const {
  const VekSurfacePieces::Cell &on1 = pieces_[0].GetCell(pair.pieces[0]), &on2 = pieces_[1].GetCell(pair.pieces[1]);
  const VekMathVector gap = on1.c - on2.c, tangents[4] = {on1.a, on1.b, -on2.a, -on2.b};
  VekMathVector columns[3];  // of the sum of all t t^T
  double size = 0;
  for (const VekMathVector& tangent : tangents) {
    for (int c = 0; c < 3; ++c) columns[c] = columns[c] + tangent * tangent[c];
    size += tangent.SquareNorm();
  }
  const double determinant = columns[0] * (columns[1] ^ columns[2]);
  if (!(determinant > 1e-4 * size * size * size)) return false;
  const VekMathVector pull(gap * (columns[1] ^ columns[2]) / determinant, gap * (columns[2] ^ columns[0]) / determinant,
                           gap * (columns[0] ^ columns[1]) / determinant);
  constexpr double kWellInside = 0.6;
  return std::all_of(tangents, tangents + 4,
                     [&](const VekMathVector& tangent) { return std::fabs(tangent * pull) < kWellInside; });
}

std::vector<VekSurSurPlaces> VekSurSurNearest::FindAll(double maxDistance) {
  std::vector<VekSurSurPlaces> found;
  const double limit = sign_ > 0 ? maxDistance : 0;
  waiting_.clear();
  Push(VekSurfacePieces::kAll, VekSurfacePieces::kAll, limit);
  for (long visits = 0; !waiting_.empty(); ++visits) {
    if (visits % 256 == 0) checkInterrupt_();
    const Pair pair = waiting_.back();  // the order does not matter
    waiting_.pop_back();
    if (pair.pieces[0] >= 0 && pair.pieces[1] >= 0) {
      bool isFlat;
      if (!MayHoldBest(pair, isFlat)) continue;
      if (isFlat && sign_ > 0 && HasCrossing(pair)) continue;
      VekSurSurPlaces middle = GetMiddle(pair);
      if (isFlat || pair.bound + resolution_ > GetCost(middle)) {
        descend_(middle);
        if (GetCost(middle) <= limit) found.push_back(middle);
        continue;
      }
    }
    Halve(pair, limit);
  }
  return found;
}

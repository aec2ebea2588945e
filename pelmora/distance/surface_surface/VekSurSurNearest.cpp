#include "VekSurSurNearest.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>

#include "VekFacingStrips.h"
#include "VekMathBox.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMayHoldExtremum.h"
#include "VekPatchBlock.h"
#include "VekPieceForm.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "VekWaysOn.h"
#include "pelmora/framework/VekPieceExtent.h"

namespace {

constexpr double kFlatAlone = 0.02;  // of its size, against a single place, which has no pieces that get smaller, too
constexpr int kWays = 16;            // out of a tip, evenly spaced around it
constexpr double kClear = 1e-3;  // of the distance: what gains less on the way out of a tip or crease may be rounding

}  // namespace

VekSurSurNearest::VekSurSurNearest(const VekSurface& first, const VekSurLimits& onFirst, const VekSurface& second,
                                   const VekSurLimits& onSecond, bool wantsFarthest, Descent descend)
    : surfaces_{&first, &second},
      size_(first.GetToleranceObject().ModelSize()),
      resolution_(first.GetToleranceObject().Resolution()),
      epsilon_(first.GetToleranceObject().Epsg()),
      pieces_{VekSurfacePieces(first, onFirst), VekSurfacePieces(second, onSecond)},
      sign_(wantsFarthest ? -1 : 1),
      descend_(std::move(descend)) {
  onFirst.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  onSecond.GetExtremities(low_[2], low_[3], high_[2], high_[3]);
  for (VekSurfacePieces& pieces : pieces_) pieces.Prepare();
  for (int s = 0; s < 2; ++s) {
    const VekSurLimits& limits = s ? onSecond : onFirst;
    VekMathBox box;
    surfaces_[s]->GetRoughBox(limits, box);
    double ends[6] = {0, 0, 0, 0, 0, 0};
    if (!box.IsEmpty()) box.GetLimits(ends);
    wholes_[s] = ends[1] - ends[0] + ends[3] - ends[2] + ends[5] - ends[4];
    const VekSurfaceFeatures features(*surfaces_[s], limits);
    for (const int k : {0, 1}) {
      isClosed_[2 * s + k] = features.IsClosed(k);
      for (const int end : {0, 1}) goesOn_[2 * s + k][end] = features.GoesOn(k, end != 0);
    }
  }
  FindTips();
  FindTurns(onFirst, onSecond);
}

void VekSurSurNearest::FindTips() {
  for (size_t k = 0; k < 4; ++k)
    for (const size_t end : {0, 1}) {
      if (goesOn_[k][end]) continue;
      const VekSurface& surface = *surfaces_[k / 2];
      const size_t around = k ^ 1;
      double at[4];
      at[k] = end ? high_[k] : low_[k];
      Tip& tip = tips_[k][end];
      for (int i = 0; i <= kWays; ++i) {
        at[around] = std::lerp(low_[around], high_[around], i / double{kWays});
        VekSurEvalLocal there;
        surface.Eval(
            surface.CreateParam(at[k & 2], at[k | 1]),
            VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv,
            there);
        VekMathPoint place;
        VekMathVector along[2], bends[3];
        there.GetPoint(place), there.GetFirstDeriv(along[0], along[1]),
            there.GetSecondDeriv(bends[0], bends[1], bends[2]);
        if (i == 0) tip.place = place;
        if (place.DistanceTo(tip.place) > epsilon_) {
          tip.ways.clear();
          break;
        }
        const VekMathVector way = (end ? -1 : 1) * along[k & 1];
        if (const double speed = way.Norm(); speed > 0) {
          tip.ways.push_back(way / speed);
          tip.bend = std::max(tip.bend, bends[2 * (k & 1)].Norm() / (speed * speed));
        }
      }
    }
}

bool VekSurSurNearest::LeadsOutOfTip(const Pair& pair, int s, int k, int end) const {
  const Tip& tip = tips_[2 * s + k][end];
  return std::any_of(tip.ways.begin(), tip.ways.end(), [&](const VekMathVector& way) {
    const VekPieceExtent other = VekGetExtent(pieces_[1 - s], pair.pieces[1 - s], way, size_);
    const double rise = sign_ * ((tip.place - VekMathPoint()) * way - other.middle);
    return rise + other.reach < -kClear * std::fabs(pair.bound);
  });
}

bool VekSurSurNearest::IsBestInTip(const Pair& pair, int s, int k, int end) const {
  const Tip& tip = tips_[2 * s + k][end];
  if (tip.ways.size() != kWays + 1) return false;
  double rises[kWays + 1], reach = 0;
  for (int i = 0; i <= kWays; ++i) {
    const VekMathVector& way = tip.ways[static_cast<size_t>(i)];
    const VekPieceExtent other = VekGetExtent(pieces_[1 - s], pair.pieces[1 - s], way, size_);
    rises[i] = sign_ * ((tip.place - VekMathPoint()) * way - other.middle);
    reach = std::max(reach, other.reach);
  }
  // Between the ways it may be a little less.
  double least = std::min(rises[0], rises[kWays]);
  for (int i = 1; i < kWays; ++i) {
    const double slope = 0.5 * (rises[i + 1] - rises[i - 1]), bend = rises[i + 1] - 2 * rises[i] + rises[i - 1];
    least = std::min(least, bend > std::fabs(slope) ? rises[i] - 0.5 * slope * slope / bend : rises[i]);
  }
  // Farther out in the piece, the ways have turned and the gap has changed.
  constexpr double kSafety = 4;  // the bend may grow
  const double length = 2 * GetSize(s, pair.pieces[s]);
  const double distance =
      tip.place.DistanceTo(pieces_[1 - s].GetCell(pair.pieces[1 - s]).c) + GetSize(1 - s, pair.pieces[1 - s]) + length;
  return least - reach > length + (kClear + kSafety * tip.bend * length) * distance;
}

void VekSurSurNearest::FindTurns(const VekSurLimits& onFirst, const VekSurLimits& onSecond) {
  for (const int s : {0, 1}) {
    if (!(wholes_[1 - s] < kTiny * wholes_[s])) continue;
    const VekSurface& surface = *surfaces_[s];
    const std::optional<VekTurningShape> shape = VekFindTurn(surface, s ? onSecond : onFirst);
    if (shape) turns_[s] = {shape->axis.GetOrigin(), shape->axis.GetThirdDirection(), VekGetAround(surface)};
  }
}

double VekSurSurNearest::GetCost(const VekSurSurPlaces& places) const {
  return sign_ * std::sqrt(places.squareDistance);
}

VekPieceForm VekSurSurNearest::GetForm(int surface, int piece) const {
  return piece < 0 ? VekPieceForm(pieces_[surface].GetBlock(piece)) : VekPieceForm(pieces_[surface].GetCell(piece));
}

double VekSurSurNearest::GetBound(const int pieces[2], double limit) const {
  const bool wantsFarthest = sign_ < 0;
  // How far apart the pieces are along a direction, and by how much that can vary over them.
  const auto getGap = [&](const VekMathVector& direction) {
    const VekPieceExtent a = VekGetExtent(pieces_[0], pieces[0], direction, size_),
                         b = VekGetExtent(pieces_[1], pieces[1], direction, size_);
    return VekPieceExtent{a.middle - b.middle, a.reach + b.reach};
  };
  const auto getEnd = [&](const VekPieceExtent& gap) {
    return wantsFarthest ? std::fabs(gap.middle) + gap.reach : std::max(0.0, std::fabs(gap.middle) - gap.reach);
  };
  if (only_.SquareNorm() > 0) {
    const double bound = sign_ * getEnd(getGap(only_));
    if (bound > limit || pieces[0] < 0 || pieces[1] < 0) return bound;
    const VekSurfacePieces::Cell &on1 = pieces_[0].GetCell(pieces[0]), &on2 = pieces_[1].GetCell(pieces[1]);
    const VekPieceForm heights = VekPieceForm(on1).GetAlong(only_);
    const VekPieceForm foot = heights.GetPointAt(on1.c - only_ * (only_ * (on1.c - on2.c)));
    return std::max(bound, wantsFarthest ? -VekGetGreatestDistance(heights, foot) : VekGetLeastDistance(heights, foot));
  }
  double square = 0;
  VekMathVector between;
  VekPieceExtent extents[2][3];
  for (int s = 0; s < 2; ++s) VekGetExtentsAlongAxes(pieces_[s], pieces[s], size_, extents[s]);
  for (int c = 0; c < 3; ++c) {
    const VekPieceExtent gap{extents[0][c].middle - extents[1][c].middle, extents[0][c].reach + extents[1][c].reach};
    if (!std::isfinite(gap.reach)) return wantsFarthest ? -HUGE_VAL : 0;
    between[c] = gap.middle;
    const double end = getEnd(gap);
    square += end * end;
  }
  double bound = sign_ * std::sqrt(square);
  // The box of a block is thin along one of its own axes.
  for (int s = 0; s < 2 && !wantsFarthest && bound <= limit; ++s) {
    if (pieces[s] >= 0) continue;
    square = 0;
    for (const VekMathVector& axis : pieces_[s].GetBlock(pieces[s]).axes) square += std::pow(getEnd(getGap(axis)), 2);
    bound = std::max(bound, std::sqrt(square));
  }
  if (wantsFarthest) {
    if (bound > limit || (pieces[0] < 0 && pieces[1] < 0)) return bound;
    return std::max(bound, -VekGetGreatestDistance(GetForm(0, pieces[0]), GetForm(1, pieces[1])));
  }
  const auto look = [&](const VekMathVector& direction) {
    const double norm = direction.Norm();
    if (norm > 0) bound = std::max(bound, getEnd(getGap(direction)) / norm);
  };
  look(between);
  for (int s = 0; s < 2; ++s)
    if (pieces[s] >= 0) look(pieces_[s].GetCell(pieces[s]).a ^ pieces_[s].GetCell(pieces[s]).b);
  if (bound > limit || pieces[0] < 0 || pieces[1] < 0) return bound;
  return std::max(bound, VekGetLeastDistance(VekPieceForm(pieces_[0].GetCell(pieces[0])),
                                             VekPieceForm(pieces_[1].GetCell(pieces[1]))));
}

void VekSurSurNearest::Push(int first, int second, double limit) {
  int pieces[2] = {first, second}, parts[2];
  // The cell of a single patch is much smaller than the box around its control points.
  for (int s = 0; s < 2; ++s)
    if (pieces[s] < 0 && pieces_[s].GetBlock(pieces[s]).patches->IsSinglePatch() &&
        pieces_[s].Split(pieces[s], parts) > 0)
      pieces[s] = parts[0];
  const double bound = GetBound(pieces, limit);
  if (bound > limit) return;
  waiting_.push_back({bound, {pieces[0], pieces[1]}});
  std::push_heap(waiting_.begin(), waiting_.end());
}

double VekSurSurNearest::GetSize(int surface, int piece) const {
  if (only_.SquareNorm() > 0) return 3 * VekGetExtent(pieces_[surface], piece, only_, size_).reach;
  VekPieceExtent extents[3];
  VekGetExtentsAlongAxes(pieces_[surface], piece, size_, extents);
  return extents[0].reach + extents[1].reach + extents[2].reach;
}

void VekSurSurNearest::Halve(const Pair& pair, double limit, bool wantsAll) {
  const double sizes[2] = {GetSize(0, pair.pieces[0]), GetSize(1, pair.pieces[1])};
  int larger = sizes[0] > sizes[1] ? 0 : 1;
  // Only pieces give places: a surface that is a point is never the larger one, and would stay a group of them.
  if (pair.pieces[1 - larger] < 0 && sizes[1 - larger] < resolution_) larger = 1 - larger;
  // Far apart only slopes leave pieces out, and those of a whole small ball have no bounds: against it, the border of
  // an endless surface would be cut into millions of pieces.
  if (std::fabs(pair.bound) > sizes[larger] && pair.pieces[1 - larger] >= 0 &&
      !pieces_[1 - larger].GetCell(pair.pieces[1 - larger]).HasSlopes() && sizes[1 - larger] > resolution_)
    larger = 1 - larger;
  // Far apart, small pieces may be in doubt for longer than large ones of the other surface: halving these would cut a
  // long rim or the outer turns of a spiral into millions of pieces. A search for the best place alone seldom comes
  // there.
  const bool isTiny = std::min(wholes_[0], wholes_[1]) < kTiny * std::fabs(pair.bound);
  if ((wantsAll || (sign_ < 0 && isTiny) || turns_[0] || turns_[1]) && std::fabs(pair.bound) > sizes[larger]) {
    constexpr double kOfBend = 0.001;  // the expansions have the bends: little of them is in doubt
    const auto getDoubt = [&](int s) {
      if (pair.pieces[s] < 0) return sizes[s];
      return pieces_[s].GetCell(pair.pieces[s]).GetRest() + kOfBend * sizes[s] * sizes[s] / std::fabs(pair.bound);
    };
    if (getDoubt(1 - larger) > getDoubt(larger)) larger = 1 - larger;
  }
  for (const int s : {larger, 1 - larger}) {
    int parts[2];
    const int count = pieces_[s].Split(pair.pieces[s], parts);
    for (int k = 0; k < count; ++k)
      s == 0 ? Push(parts[k], pair.pieces[1], limit) : Push(pair.pieces[0], parts[k], limit);
    // Halving the other piece helps neither where this surface runs to infinity, nor for heights, which depend on the
    // first surface alone. Of a torn piece nothing is left.
    if (count > 0 || only_.SquareNorm() > 0) return;
    if (const VekSurfacePieces::Cell& cell = pieces_[s].GetCell(pair.pieces[s]); cell.isRift || cell.GetRest() > size_)
      return;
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

VekSurSurPlaces VekSurSurNearest::FindFirst() {
  int pieces[2] = {VekSurfacePieces::kAll, VekSurfacePieces::kAll};
  while (pieces[0] < 0 || pieces[1] < 0) {
    const bool isFirst = pieces[0] < 0 && (pieces[1] >= 0 || GetSize(0, pieces[0]) >= GetSize(1, pieces[1]));
    const int s = isFirst ? 0 : 1;
    int parts[2], trial[2] = {pieces[0], pieces[1]};
    const int count = pieces_[s].Split(pieces[s], parts);
    double least = HUGE_VAL;
    for (int k = 0; k < count; ++k) {
      trial[s] = parts[k];
      const double bound = GetBound(trial, least);
      if (k == 0 || bound < least) least = bound, pieces[s] = parts[k];
    }
  }
  VekSurSurPlaces places = GetMiddle({0, {pieces[0], pieces[1]}});
  descend_(places, nullptr);
  return places;
}

bool VekSurSurNearest::FindAbove(const Pair& pair, VekSurSurPlaces& places) const {
  const VekMathPoint& point = pieces_[0].GetCell(pair.pieces[0]).c;
  VekMathPoint foot;
  places = GetMiddle(pair);
  if (!FindFoot(point, places.x + 2, foot)) return false;
  places.squareDistance = point.SquareDistanceTo(foot);
  return true;
}

long VekSurSurNearest::GetNumberOfPatches(int surface) const {
  const VekPatchBlock& all = *pieces_[surface].GetBlock(VekSurfacePieces::kAll).patches;
  return (all.GetLast(0) - all.GetFirst(0) + 1L) * (all.GetLast(1) - all.GetFirst(1) + 1L);
}

bool VekSurSurNearest::FindBest(double maxDistance, VekSurSurPlaces& best) {
  // Pairs of cells without a better place, where surfaces run alongside. Each of thousands of teeth takes some, too.
  constexpr long kMostInVain = 100000, kMostOfPatch = 20;
  const long patches = GetNumberOfPatches(0) + GetNumberOfPatches(1);
  const long mostInVain = kMostInVain + kMostOfPatch * patches, mostVisits = kMaxVisits + 10 * kMostOfPatch * patches;
  const bool isNearest = sign_ > 0 && only_.SquareNorm() == 0;
  double limit = sign_ > 0 ? maxDistance : 0;
  bool isFound = false;
  std::unordered_set<int> known;  // cells of the first surface
  long inVain = 0;
  waiting_.clear(), stretches_.clear(), stretchesOf_.clear();
  const VekSurSurPlaces first = FindFirst();
  const bool isFirstAllowed = GetCost(first) <= limit;
  if (isFirstAllowed) limit = std::min(limit, GetCost(first) + epsilon_);
  Push(VekSurfacePieces::kAll, VekSurfacePieces::kAll, limit);
  for (long visits = 0, ofCells = 0; !waiting_.empty(); ++visits) {
    VekMathInterruption::Check();
    if (ofCells >= mostVisits || (isNearest && isFound && inVain > mostInVain)) {
      if (!TryRest(limit - resolution_)) break;
      ofCells = inVain = 0;
    }
    const Pair pair = waiting_.front();
    std::pop_heap(waiting_.begin(), waiting_.end());
    waiting_.pop_back();
    if (isFound && pair.bound >= limit - VekGetAllowance(visits, epsilon_, resolution_)) break;
    if (pair.pieces[0] >= 0 && pair.pieces[1] >= 0) {
      ++ofCells;
      bool isFlat, isEnd[2][4];
      if (!MayHoldBest(pair, sign_ > 0 && pair.bound <= epsilon_, isFlat, isEnd)) continue;
      // Flat pieces have one minimum at most. When the search is long, they are not halved after a descent to it.
      const bool isDone = isNearest && isFlat && visits >= kPatience;
      if (isFound && visits > kPatience / 10) {
        constexpr double kSlack = 0.05;  // of the resolution: nothing that is better by less is worth a long search
        const double slack = visits < kPatience ? epsilon_ : kSlack * resolution_;
        const Stretch* const stretch = FindStretch(pair, 0.5 * slack, isDone ? limit - slack : HUGE_VAL);
        if (stretch && stretch->cost - 2 * stretch->spread >= limit - slack) continue;
      }
      VekSurSurPlaces middle = GetMiddle(pair);
      if (VekSurSurPlaces above; isNearest && visits > kPatience / 10 && known.insert(pair.pieces[0]).second &&
                                 FindAbove(pair, above) && GetCost(above) < GetCost(middle))
        middle = above;
      ++inVain;
      if (GetCost(middle) < limit || !isFound || isDone) {
        isDone ? DescendIn(pair, middle) : descend_(middle, nullptr);
        if (GetCost(middle) < limit - 0.01 * resolution_) inVain = 0;
        if (GetCost(middle) <= limit) limit = GetCost(middle), best = middle, isFound = true;
      }
      if (isDone) continue;
    }
    Halve(pair, limit, false);
  }
  if (isFirstAllowed && (!isFound || GetCost(first) < GetCost(best) - epsilon_)) best = first, isFound = true;
  return isFound;
}

// A search that has taken long is done when some of the pairs that are left, spread over all of them, lead to nothing
// better.
bool VekSurSurNearest::TryRest(double limit) const {
  constexpr size_t kTries = 500;
  const size_t step = 1 + waiting_.size() / kTries;
  for (size_t i = 0; i < waiting_.size(); i += step) {
    const Pair& pair = waiting_[i];
    if (pair.bound >= limit || pair.pieces[0] < 0 || pair.pieces[1] < 0) continue;
    VekSurSurPlaces places = GetMiddle(pair);
    descend_(places, nullptr);
    if (GetCost(places) < limit) return true;
  }
  return false;
}

// The ways off a crease: into the piece, and over to the other side.
const std::array<VekSurSurNearest::Way, 2>& VekSurSurNearest::GetWaysOffCrease(int s, int piece, int side) {
  const auto [known, isNew] = waysOffCreases_[s].try_emplace(4 * piece + side);
  std::array<Way, 2>& ways = known->second;
  if (!isNew) return ways;
  const VekSurfacePieces::Cell& cell = pieces_[s].GetCell(piece);
  const int k = side / 2, end = side % 2;
  const double border = end ? cell.high[k] : cell.low[k];
  VekMathInterval range[2];
  range[k] = VekMathInterval(border, border), range[1 - k] = VekMathInterval(cell.low[1 - k], cell.high[1 - k]);
  VekMathPoint places[2][2];
  for (const int beyond : {0, 1}) {
    int patch[2] = {cell.patch[0], cell.patch[1]};
    patch[k] += beyond * (end ? 1 : -1);
    for (const int corner : {0, 1}) {
      double at[2], place[3];
      at[k] = border, at[1 - k] = corner ? cell.high[1 - k] : cell.low[1 - k];
      surfaces_[s]->EvalJet(patch[0], patch[1], at[0], at[1], 0, place);
      places[beyond][corner] = VekMathPoint(place);
    }
    VekMathInterval jet[9];
    surfaces_[s]->EvalJet(patch[0], patch[1], range[0], range[1], 1, jet);
    VekMathVector way, reach;
    for (int c = 0; c < 3; ++c) way[c] = jet[3 + 3 * k + c].Middle(), reach[c] = 0.5 * jet[3 + 3 * k + c].Length();
    const double speed = way.Norm();
    if (speed > 0) ways[beyond] = {(end == beyond ? 1 : -1) / speed * way, reach.Norm() / speed};
  }
  for (const int corner : {0, 1})  // a torn surface ends there
    if (places[0][corner].DistanceTo(places[1][corner]) > epsilon_) ways[1] = {};
  return ways;
}

// Whether the distance gets better along one of the ways off a crease, from all of its places.
bool VekSurSurNearest::LeadsOffCrease(const Pair& pair, int s, int side) {
  const VekSurfacePieces::Cell &cell = pieces_[s].GetCell(pair.pieces[s]),
                               &other = pieces_[1 - s].GetCell(pair.pieces[1 - s]);
  const int k = side / 2;
  const double end = side % 2 ? 1 : -1;
  const VekMathVector &across = k ? cell.b : cell.a, &along = k ? cell.a : cell.b;
  const VekMathPoint middle = cell.c + end * across + (k ? cell.g : cell.e);
  const VekMathVector terms[] = {along + end * cell.f, k ? cell.e : cell.g, cell.cubic[0],
                                 cell.cubic[1],        cell.cubic[2],       cell.cubic[3]};
  double size = cell.GetRest() + other.a.Norm() + other.b.Norm() + other.e.Norm() + other.f.Norm() + other.g.Norm() +
                other.GetRest();
  for (const VekMathVector& term : terms) size += term.Norm();
  for (const VekMathVector& term : other.cubic) size += term.Norm();
  const double farthest = middle.DistanceTo(other.c) + size;
  const auto& ways = GetWaysOffCrease(s, pair.pieces[s], side);
  return std::any_of(ways.begin(), ways.end(), [&](const Way& way) {
    if (!(way.reach < 1)) return false;
    const VekPieceExtent there = VekGetExtent(pieces_[1 - s], pair.pieces[1 - s], way.direction, size_);
    double reach = cell.GetRest() + there.reach + (way.reach + kClear) * farthest;
    for (const VekMathVector& term : terms) reach += std::fabs(term * way.direction);
    return sign_ * ((middle - VekMathPoint()) * way.direction - there.middle) + reach < 0;
  });
}

// Returns whether the best distance can lie inside the pieces: there its slopes must be able to vanish, or to point
// over a border or a crease.
bool VekSurSurNearest::MayHoldBest(const Pair& pair, bool mayTouch, bool& isFlat, bool isEnd[2][4],
                                   bool crossesCreases) {
  const VekSurfacePieces::Cell* const cells[2] = {&pieces_[0].GetCell(pair.pieces[0]),
                                                  &pieces_[1].GetCell(pair.pieces[1])};
  VekMathVector gap = cells[0]->c - cells[1]->c;
  VekMathVector tangents[4] = {cells[0]->a, cells[0]->b, -cells[1]->a, -cells[1]->b};
  double sizes[4];
  for (int i = 0; i < 4; ++i) sizes[i] = tangents[i].Norm();
  if (only_.SquareNorm() > 0) {
    gap = only_ * (only_ * gap);
    for (VekMathVector& tangent : tangents) tangent = only_ * (only_ * tangent);
  }
  // By how much the tangents, and with them the gap, can differ from their values in the middle.
  double bends[4], moves = 0;
  for (int i = 0; i < 4; ++i) {
    const VekSurfacePieces::Cell& cell = *cells[i / 2];
    double cubic = 0;
    for (const VekMathVector& term : cell.cubic) cubic += term.Norm();
    bends[i] = 2 * (i % 2 ? cell.g : cell.e).Norm() + cell.f.Norm() + 3 * cubic + cell.GetRestOfSlope(i % 2);
    moves += tangents[i].Norm() + bends[i];
  }
  isFlat = true;
  const Tip* tip[2] = {nullptr, nullptr};  // that stands for the piece
  bool *const isLow = isEnd[0], *const isHigh = isEnd[1];
  for (int s = 0; s < 2; ++s) {
    bool goesOn[2][2];
    for (const int k : {0, 1})
      for (const int end : {0, 1}) {
        const bool isTip = (cells[s]->points & VekSurfacePieces::kLowU << (2 * k + end)) && only_.SquareNorm() == 0;
        goesOn[k][end] = goesOn_[2 * s + k][end] || (isTip && LeadsOutOfTip(pair, s, k, end));
        if (!isTip || goesOn[k][end] || !IsBestInTip(pair, s, k, end)) continue;
        if (cells[s]->low[1 - k] > low_[2 * s + 1 - k]) return false;  // the first piece around the tip has it
        tip[s] = &tips_[2 * s + k][end];
      }
    VekFindBorders(*cells[s], low_ + 2 * s, high_ + 2 * s, goesOn, isLow + 2 * s, isHigh + 2 * s);
  }
  for (int s = 0; s < 2 && crossesCreases && only_.SquareNorm() == 0; ++s)
    for (int side = 0; side < 4 && cells[s]->points == 0; ++side)
      if ((cells[s]->edges & VekSurfacePieces::kLowU << side) && LeadsOffCrease(pair, s, side))
        isEnd[side % 2][2 * s + side / 2] = false;
  for (int s = 0; s < 2 && only_.SquareNorm() == 0; ++s) {
    const VekSurfacePieces::Cell &cell = *cells[s], &other = *cells[1 - s];
    const double reach =
        other.a.Norm() + other.b.Norm() + other.e.Norm() + other.f.Norm() + other.g.Norm() + other.GetRest();
    const bool hasBorder = isLow[2 * s] || isLow[2 * s + 1] || isHigh[2 * s] || isHigh[2 * s + 1];
    if (cell.points != 0 && !hasBorder && !VekMayHoldFootAtPole(cell, gap, reach, goesOn_ + 2 * s)) return false;
  }
  for (int i = 0; i < 4; ++i) {
    const VekSurfacePieces::Cell& cell = *cells[i / 2];
    const int k = i % 2;
    const double slope = sign_ * (gap * tangents[i]);
    double reach = bends[i] * (gap.Norm() + moves);
    for (const VekMathVector& other : tangents) reach += std::fabs(tangents[i] * other);
    for (const double bend : bends) reach += tangents[i].Norm() * bend;
    if (slope > reach && !isLow[i]) return false;
    if (slope < -reach && !isHigh[i]) return false;
    // Between its borders the distance has no best place along a parameter in which it bends the other way.
    if (only_.SquareNorm() == 0 && !isLow[i] && !isHigh[i]) {
      const VekMathVector second = (i < 2 ? 2.0 : -2.0) * (k ? cell.g : cell.e);
      const double change = 6 * cell.cubic[k ? 3 : 0].Norm() + 2 * cell.cubic[k ? 2 : 1].Norm() + cell.bend[2 * k][1];
      const double norm = sign_ > 0 ? tangents[i].Norm() + bends[i] : std::max(0.0, tangents[i].Norm() - bends[i]);
      if (sign_ * (norm * norm + gap * second) + gap.Norm() * change + moves * (second.Norm() + change) < 0)
        return false;
    }
    if (tip[i / 2]) continue;
    // At a pole the tangent around it has no length of its own. A piece that faces a tip is compared with itself alone:
    // several crests of a wave may be as far from there.
    const bool facesTip = tip[1 - i / 2];
    const double around = cell.points != 0 || facesTip ? std::max(cell.a.Norm(), cell.b.Norm()) : 1e-3 * moves;
    isFlat = isFlat && bends[i] <= (IsPlace(1) || facesTip ? kFlatAlone : kFlatPiece) * std::max(sizes[i], around);
  }
  const VekBest best = sign_ > 0 ? VekBest::kLeast : VekBest::kGreatest;
  bool counts[4];
  for (int i = 0; i < 4; ++i) counts[i] = !isLow[i] && !isHigh[i];
  if (only_.SquareNorm() == 0) {
    VekPieceForm forms[2] = {VekPieceForm(*cells[0]), VekPieceForm(*cells[1])};
    for (const int s : {0, 1}) {
      if (!tip[s]) continue;
      forms[s] = forms[s].GetPointAt(tip[s]->place);
      for (const int k : {0, 1}) isLow[2 * s + k] = isHigh[2 * s + k] = false;  // all starts lead there
    }
    return VekMayHoldExtremum(forms[0], forms[1], counts, best, mayTouch);
  }
  counts[2] = counts[3] = false;
  const VekPieceForm heights = VekPieceForm(*cells[0]).GetAlong(only_);
  return VekMayHoldExtremum(heights, heights.GetPointAt(heights.c - gap), counts, best, mayTouch);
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
  constexpr double kWellInside = 0.6;  // of the way from the middle of a piece to its border
  return std::all_of(tangents, tangents + 4,
                     [&](const VekMathVector& tangent) { return std::fabs(tangent * pull) < kWellInside; });
}

// Whether the distance of flat pieces bends down along some way, so that it may be least at several of their ends.
bool VekSurSurNearest::MayBendDown(const Pair& pair) const {
  const VekSurfacePieces::Cell* const cells[2] = {&pieces_[0].GetCell(pair.pieces[0]),
                                                  &pieces_[1].GetCell(pair.pieces[1])};
  const VekMathVector gap = cells[0]->c - cells[1]->c,
                      tangents[4] = {cells[0]->a, cells[0]->b, -cells[1]->a, -cells[1]->b};
  double h[4][4], size = 0;
  for (int i = 0; i < 4; ++i) {
    for (int k = 0; k < 4; ++k) h[i][k] = tangents[i] * tangents[k];
    size += h[i][i];
  }
  for (const int s : {0, 1}) {
    const VekMathVector way = s ? -gap : gap;
    h[2 * s][2 * s] += 2 * (way * cells[s]->e), h[2 * s + 1][2 * s + 1] += 2 * (way * cells[s]->g);
    h[2 * s][2 * s + 1] += way * cells[s]->f, h[2 * s + 1][2 * s] += way * cells[s]->f;
  }
  // Along shapes that run alongside it is level, but for rounding and errors of approximation.
  constexpr double kLevel = 1e-4;
  bool isDone[4] = {false, false, false, false};
  for (int step = 0; step < 4; ++step) {
    int steepest = -1;
    for (int i = 0; i < 4; ++i) {
      if (isDone[i]) continue;
      if (h[i][i] < -kLevel * size) return true;
      if (steepest < 0 || h[i][i] > h[steepest][steepest]) steepest = i;
    }
    const int p = steepest;
    isDone[p] = true;
    if (h[p][p] <= kLevel * size) return false;
    for (int i = 0; i < 4; ++i)
      for (int k = 0; k < 4 && !isDone[i]; ++k)
        if (!isDone[k]) h[i][k] -= h[i][p] * h[p][k] / h[p][p];
  }
  return false;
}

// Returns the middle of both pieces. Flat pieces are farthest apart at several of their ends, and may be nearest there,
// too. Each start leads to one of these, so there is a start for each. These starts lie unevenly, because from exactly
// opposite places of equal shapes no direction leads on.
std::vector<VekSurSurPlaces> VekSurSurNearest::GetStarts(const Pair& pair, const bool isEnd[2][4]) const {
  std::vector<VekSurSurPlaces> starts{GetMiddle(pair)};
  const bool areEndsApart = sign_ < 0 || (only_.SquareNorm() == 0 && MayBendDown(pair));
  for (int i = 0; i < 4 && areEndsApart; ++i) {
    const VekSurfacePieces::Cell& cell = pieces_[i / 2].GetCell(pair.pieces[i / 2]);
    // Seams and poles end nothing, and around one axis they are as near as countless others.
    if (sign_ > 0 && (isClosed_[i] || cell.points != 0)) continue;
    const double low = std::max(cell.low[i % 2], low_[i]), high = std::min(cell.high[i % 2], high_[i]);
    const double aside = 1e-4 * (i + 1);
    const size_t count = starts.size();
    for (size_t k = 0; k < count; ++k) {
      for (const int end : {0, 1}) {
        if (!isEnd[end][i]) continue;
        starts.push_back(starts[k]);
        starts.back().x[i] = std::lerp(low, high, end ? 1 - aside : aside);
      }
      starts[k].x[i] = std::lerp(low, high, 0.5 + 100 * aside);
    }
  }
  return starts;
}

void VekSurSurNearest::DescendIn(const Pair& pair, VekSurSurPlaces& places) const {
  constexpr double kBeside = 0.25, kNearEnd = 0.001;  // of half the piece
  Box box, beside;
  bool isAtEnd = false;
  for (int i = 0; i < 4; ++i) {
    const VekSurfacePieces::Cell& cell = pieces_[i / 2].GetCell(pair.pieces[i / 2]);
    const double reach = (1 + kBeside) * cell.half[i % 2];
    beside.low[i] = box.low[i] = std::max(low_[i], cell.middle[i % 2] - reach);
    beside.high[i] = box.high[i] = std::min(high_[i], cell.middle[i % 2] + reach);
    // From near one end, a long step would lead past the extreme there to a better one far away.
    const double low = cell.low[i % 2], high = cell.high[i % 2], near = kNearEnd * cell.half[i % 2];
    const bool isAtLow = places.x[i] - low <= near, isAtHigh = high - places.x[i] <= near;
    if (isAtLow) beside.high[i] = std::min(box.high[i], std::max(box.low[i], low + near));
    if (isAtHigh) beside.low[i] = std::max(box.low[i], std::min(beside.high[i], high - near));
    isAtEnd = isAtEnd || isAtLow || isAtHigh;
  }
  if (isAtEnd) descend_(places, &beside);
  descend_(places, &box);  // also from a saddle at the end
  // Out of a pole ways lead in all directions, also beside the piece. The other place stays where it is best.
  bool isFree[2] = {false, false};
  for (int i = 0; i < 4; ++i) {
    const int points = pieces_[i / 2].GetCell(pair.pieces[i / 2]).points >> (2 * (i % 2));
    const bool isAtPole = (places.x[i] <= box.low[i] && (points & VekSurfacePieces::kLowU)) ||
                          (places.x[i] >= box.high[i] && (points & VekSurfacePieces::kHighU));
    isFree[i / 2] = isFree[i / 2] || (isAtPole && low_[i] < high_[i]);
  }
  for (int i = 0; i < 4; ++i)
    if (isFree[i / 2]) box.low[i] = low_[i], box.high[i] = high_[i];
  if (isFree[0] || isFree[1]) descend_(places, &box);
  bool isHeld = true;
  for (int i = 0; i < 4 && isHeld; ++i) {
    if (low_[i] == high_[i] || isFree[i / 2]) continue;
    const bool isAtLow = places.x[i] <= box.low[i], isAtHigh = places.x[i] >= box.high[i];
    isHeld =
        !(isAtLow && (box.low[i] > low_[i] || isClosed_[i])) && !(isAtHigh && (box.high[i] < high_[i] || isClosed_[i]));
  }
  if (!isHeld) descend_(places, nullptr);
}

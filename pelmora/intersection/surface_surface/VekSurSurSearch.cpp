#include "VekSurSurSearch.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCellGap.h"
#include "VekFoldTest.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// Parts that are smaller than this are not halved any more. In resolutions.
constexpr double kSmallest = 4;
// With more pairs of small parts than these, the places are not isolated but fill a curve. On a line few places are
// isolated, and the callers can do without this search.
constexpr size_t kMostSmallPairs = 1000, kMostSmallPairsOnLine = 200;
// Where surfaces touch along a curve, parts of this share of the smaller surface show it. Smaller ones would be as many
// as the curve has resolutions.
constexpr double kContactShare = 0.005;
constexpr double kUnknown = 1e300;

void RaiseDegenerate() {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekIntersectionSurSur: degenerate surfaces");
}

}  // namespace

VekSurSurSearch::VekSurSurSearch(const VekSurSurPair& pair)
    : pair_(pair),
      smallest_(kSmallest * pair.resolution),
      contactSize_(std::max(100 * smallest_, kContactShare * pair.reach)),
      margin_(pair.tolerance.Epsg()) {
  for (int i = 0; i < 2; ++i) {
    sheets_[i] = std::make_unique<Sheet>(pair.surface[i], pair.limits[i], -1, 0);
    sheets_[i]->HalveBends();
  }
  SetSlant(pair.speed);
}

VekSurSurSearch::~VekSurSurSearch() = default;

// The curves of solutions often run along parameter lines. This direction is slanted against these.
void VekSurSurSearch::SetSlant(const double* speed) {
  constexpr double kSlant = 0.50660591821168885722;
  slant_[0] = 1 / speed[0], slant_[1] = kSlant / speed[1];
}

void VekSurSurSearch::SetFoldTest(std::shared_ptr<const VekFoldTest> test) {
  foldTest_ = std::move(test);
  // An offset nearly stands still where it folds. A slant by its own speeds would run along a parameter line, and all
  // turns would lie beside the tips of folds, where they can't be told from these.
  const double speed[2] = {foldTest_->GetSpeedOfReference(0), foldTest_->GetSpeedOfReference(1)};
  SetSlant(speed);
}

VekSurSurSearch::Sheet& VekSurSurSearch::GetLine(int k, double value) {
  if (!line_ || lineUnknown_ != k || lineValue_ != value) {
    line_ = std::make_unique<Sheet>(pair_.surface[k / 2], pair_.limits[k / 2], k % 2, value);
    nearLine_ = nearPatches_ ? FindNearInRow(k) : Sheet::FindNear(*line_, *sheets_[1 - k / 2], pair_.resolution);
    nearLength_ = kUnknown;
  }
  lineUnknown_ = k, lineValue_ = value;
  return *line_;
}

// What comes near the line is among what comes near the patches that it passes. There may be hundreds of lines.
std::vector<VekBoxTree::Pair> VekSurSurSearch::FindNearInRow(int k) {
  const int side = k / 2, across = k % 2;
  Sheet &line = *line_, &other = *sheets_[1 - side];
  std::vector<VekBoxTree::Pair> found;
  if (line.GetSize() == 0) return found;
  const auto getIndex = [](const Cell& cell, int d) { return d == 0 ? cell.i : cell.j; };
  std::vector<std::vector<VekBoxTree::Pair>>& rows = nearRows_[k];
  if (rows.empty())
    for (const VekBoxTree::Pair& near : *nearPatches_) {
      const Cell& own = (*sheets_[side])[side == 0 ? near.first : near.second];
      const size_t row = static_cast<size_t>(getIndex(own, across));
      if (row >= rows.size()) rows.resize(row + 1);
      rows[row].push_back({getIndex(own, 1 - across), side == 0 ? near.second : near.first});
    }
  const size_t row = static_cast<size_t>(getIndex(line[0], across));
  const int first = getIndex(line[0], 1 - across);
  if (row >= rows.size()) return found;
  for (const auto& [index, patch] : rows[row])
    if (const int rank = index - first;
        rank >= 0 && rank < line.GetSize() && !AreApart(line[rank], other[patch], pair_.resolution))
      found.push_back({rank, patch});
  std::sort(found.begin(), found.end(), [](const VekBoxTree::Pair& a, const VekBoxTree::Pair& b) {
    return a.first != b.first ? a.first < b.first : a.second < b.second;
  });
  return found;
}

std::vector<VekSurSurSearch::Find> VekSurSurSearch::FindOnLine(int k, double value) {
  const int side = k / 2;
  Sheet& line = GetLine(k, value);
  std::vector<Pair> pairs;
  for (const VekBoxTree::Pair& near : nearLine_)
    pairs.push_back(side == 0 ? Pair{near.first, near.second} : Pair{near.second, near.first});
  return side == 0 ? Search(line, *sheets_[1], pairs, {k, value}) : Search(*sheets_[0], line, pairs, {k, value});
}

bool VekSurSurSearch::RunsAlong(int k, double value, std::vector<std::array<double, 4>>* places, double leastLength) {
  if (foldTest_) return false;
  const int side = k / 2;
  Sheet &line = GetLine(k, value), &other = *sheets_[1 - side];
  if (nearLine_.empty()) return false;
  std::vector<Pair> pairs, next;  // of the line and the other surface
  for (const VekBoxTree::Pair& near : nearLine_) pairs.push_back({near.first, near.second});
  double whole = 0;
  for (int i = 0; i < line.GetSize(); ++i) whole += 2 * std::max(line[i].size[0], line[i].size[1]);
  // Shorter stretches are mostly where a border crosses the other surface at a small angle, or touches it. But there
  // the surfaces part slowly, up to the resolution, while neighbours stay close until one of them ends.
  constexpr double kSure = 0.5, kLeastShare = 0.1;    // of the line
  constexpr double kLeastLength = 300, kClose = 0.5;  // in resolutions
  const double sure = std::min(kSure * whole, leastLength * pair_.resolution),
               least = std::min({kLeastShare * whole, kLeastLength * pair_.resolution, sure});
  if (nearLength_ < least) return false;
  const double smallSize = std::min(100 * smallest_, 0.05 * least);
  VekSurParam there;
  double widest = 0;  // gap
  const auto isOn = [&](const Cell& cell, double ratio) {
    const double x[2] = {cell.c[0] + ratio * cell.h[0], cell.c[1] + ratio * cell.h[1]};
    const VekMathPoint place = pair_.surface[side]->EvalPoint(pair_.surface[side]->CreateParam(x[0], x[1]));
    if (!pair_.surface[1 - side]->InvertPoint(place, pair_.limits[1 - side], there)) return false;
    widest = std::max(widest, place.DistanceTo(pair_.surface[1 - side]->EvalPoint(there)));
    return true;
  };
  const size_t mostPairs = std::max<size_t>(4000, 64 * pairs.size());
  std::vector<int> cells;  // of the line, that are near the other surface
  for (size_t most = 60; pairs.size() <= mostPairs;) {
    bool isDone = true;
    ForgetOthers(line, other, pairs);
    next.clear(), cells.clear();
    for (const Pair& pair : pairs) {
      const Cell &a = line[pair.a], &b = other[pair.b];
      if (AreApart(a, b, pair_.resolution) || CrossesSteeply(a, b, {k, value}, smallSize)) continue;
      cells.push_back(pair.a);
      const double sizeA = std::max(a.size[0], a.size[1]), sizeB = std::max(b.size[0], b.size[1]);
      if (std::max(sizeA, sizeB) <= smallSize) {
        next.push_back(pair);
        continue;
      }
      isDone = false;
      const int child = sizeA >= sizeB ? line.GetChildren(pair.a) : other.GetChildren(pair.b);
      for (const int half : {child, child + 1})
        next.push_back(sizeA >= sizeB ? Pair{half, pair.b} : Pair{pair.a, half});
    }
    pairs.swap(next);
    std::sort(cells.begin(), cells.end());
    cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
    const auto sum = [&](const auto& counts) {
      double length = 0;
      for (const int i : cells)
        if (counts(line[i])) length += 2 * std::max(line[i].size[0], line[i].size[1]);
      return length;
    };
    if (sum([](const Cell&) { return true; }) < least) return false;
    if (!isDone && pairs.size() <= most) continue;
    most *= 4;
    std::vector<std::array<double, 4>> shared;  // middles of cells that lie on the other surface
    const auto isAllOn = [&](const Cell& cell) {
      if (!isOn(cell, -1) || !isOn(cell, 1) || !isOn(cell, 0)) return false;
      double s, t;
      there.GetParams(s, t);
      shared.push_back(side == 0 ? std::array{cell.c[0], cell.c[1], s, t} : std::array{s, t, cell.c[0], cell.c[1]});
      return true;
    };
    widest = 0;
    const double length = sum(isAllOn);
    if (length >= sure || (isDone && length >= least && widest <= kClose * pair_.resolution)) {
      if (places) *places = std::move(shared);
      return true;
    }
    if (isDone) break;
  }
  return false;
}

// Whether a part of a line leaves the other surface so steeply that no stretch of the length lies on it there, nor from
// there on into the next part.
bool VekSurSurSearch::CrossesSteeply(const Cell& line, const Cell& other, const Condition& condition,
                                     double length) const {
  double x[4];
  Room room;
  const bool isFirst = condition.fixed < 2;
  const Verdict verdict = JudgeStep(isFirst ? line : other, isFirst ? other : line, condition, x, room);
  const double half = line.h[1 - condition.fixed % 2], size = std::max(line.size[0], line.size[1]);
  return verdict == kNothing || room.mostOfLine * size <= 0.5 * half * std::min(length, size);
}

const std::vector<VekBoxTree::Pair>& VekSurSurSearch::FindNearPatches() {
  if (!nearPatches_) nearPatches_ = Sheet::FindNear(*sheets_[0], *sheets_[1], pair_.resolution);
  return *nearPatches_;
}

std::vector<VekSurSurSearch::Find> VekSurSurSearch::FindTurns() {
  std::vector<Pair> pairs;
  for (const VekBoxTree::Pair& near : FindNearPatches()) pairs.push_back({near.first, near.second});
  return Search(*sheets_[0], *sheets_[1], pairs, {});
}

struct VekSurSurSearch::Descent {
  Sheet &first, &second;
  const Condition& condition;
  const bool seesApproaches;
  double smallSize;
  double countedSize;  // pairs of smaller parts are counted
  size_t mostSmall;
  std::vector<Find> finds = {};
  VekPlacesInSpace places = {};             // of the finds: there may be thousands
  std::vector<Pair> next = {}, close = {};  // the latter come near each other and don't meet
  size_t small = 0;                         // counted pairs of this round that are not cut up yet
  double nearLength =
      0;  // of a line, how much of its part in a pair may come within the resolution of the other surface

  void AddNear(const Cell& a, const Cell& b, const Room& room) {
    if (condition.fixed < 0) return;
    const Cell& part = condition.fixed < 2 ? a : b;
    const int along = condition.fixed ^ 1;
    const double c = part.c[along % 2], h = part.h[along % 2];
    const double width =
        std::min(std::min(room.high[along], c + h) - std::max(room.low[along], c - h), room.mostOfLine);
    if (width > 0) nearLength += width / h * std::max(part.size[0], part.size[1]);
  }
  // The halves of the larger part, each with the other part, as far as they reach into the room.
  void Halve(const Pair& pair, const Room& room) {
    const Cell &a = first[pair.a], &b = second[pair.b];
    const bool halvesFirst =
        a.isTube != b.isTube ? a.isTube : std::max(a.need[0], a.need[1]) >= std::max(b.need[0], b.need[1]);
    const int child = halvesFirst ? first.GetChildren(pair.a) : second.GetChildren(pair.b);
    for (const int half : {child, child + 1})
      if (halvesFirst ? first.Reaches(half, room.low, room.high) : second.Reaches(half, room.low + 2, room.high + 2))
        next.push_back(halvesFirst ? Pair{half, pair.b} : Pair{pair.a, half});
  }
};

// Whether one parameter leads nowhere on all of a surface, and the other one along a curve.
bool VekSurSurSearch::HasNoWidth(int side) {
  if (hasNoWidth_[side]) return *hasNoWidth_[side];
  constexpr double kRounding = 1e-6;  // in resolutions
  double ends[4], most[2] = {};
  pair_.surface[side]->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  const auto isWide = [&](int d) { return most[d] > kRounding * pair_.resolution; };
  for (int patch = 0; patch < sheets_[side]->GetSize() && !(isWide(0) && isWide(1)); ++patch)
    for (int d = 0; d < 2; ++d)
      for (const VekRange& speed : (*sheets_[side])[patch].first[d].c)
        most[d] = std::max(most[d], (std::fabs(speed.m) + speed.r) * (ends[d + 2] - ends[d]));
  return *(hasNoWidth_[side] = isWide(0) != isWide(1));
}

std::vector<VekSurSurSearch::Find> VekSurSurSearch::Search(Sheet& first, Sheet& second, std::vector<Pair> pairs,
                                                           const Condition& condition) {
  touches_.clear(), approaches_.clear();
  hasContinuum_ = false;
  const bool isOnLine = condition.fixed >= 0;
  // Where a surface is a line, a line of it can meet the other one in places without number.
  if (isOnLine && !pairs.empty() && (HasNoWidth(0) || HasNoWidth(1))) RaiseDegenerate();
  // For lines "small" is a part of the whole, so that a border along the other surface is noticed at once.
  double smallSize = 100 * smallest_;
  for (const Pair& pair : pairs)
    if (isOnLine) smallSize = std::max({smallSize, 0.02 * first[pair.a].size[0], 0.02 * first[pair.a].size[1]});
  Descent descent{first,
                  second,
                  condition,
                  !isOnLine && !foldTest_,
                  smallSize,
                  isOnLine || foldTest_ ? smallSize : contactSize_,
                  isOnLine ? kMostSmallPairsOnLine : kMostSmallPairs};
  // So many only where a surface is nearly a line or a point, or where the search sees neither that the surfaces touch
  // along a curve or over an area, nor that they don't. It would go on until the memory is full.
  const size_t mostPairs = std::max<size_t>(isOnLine ? 100000 : 1000000, 1000 * pairs.size());
  while (!pairs.empty()) {
    descent.next.clear(), descent.small = 0;
    for (const Pair& pair : pairs) {
      VekMathInterruption::Check();
      Examine(pair, descent);
    }
    if (EndsAtContinuum(descent)) break;
    if (descent.next.size() > mostPairs) RaiseDegenerate();
    pairs.swap(descent.next);
    ForgetOthers(first, second, pairs, descent.close);
  }
  if (!descent.close.empty()) FindApproaches(first, second, std::move(descent.close));
  if (isOnLine) nearLength_ = hasContinuum_ ? kUnknown : descent.nearLength;
  return std::move(descent.finds);
}

void VekSurSurSearch::ForgetOthers(Sheet& first, Sheet& second, const std::vector<Pair>& open,
                                   const std::vector<Pair>& close) {
  for (Sheet* const sheet : {&first, &second}) {
    if (!sheet->HasMany()) continue;
    std::vector<int> needed;
    for (const std::vector<Pair>* const pairs : {&open, &close})
      for (const Pair& pair : *pairs) needed.push_back(sheet == &first ? pair.a : pair.b);
    sheet->KeepOnly(needed);
  }
}

// Drops the pair, adds the place that it holds, or leaves its halves to the next round.
void VekSurSurSearch::Examine(const Pair& pair, Descent& descent) {
  const Condition& condition = descent.condition;
  const Cell &a = descent.first[pair.a], &b = descent.second[pair.b];
  const double distance = GetLeastDistance(a, b, foldTest_ ? margin_ : pair_.resolution);
  if (distance > pair_.resolution) return;
  if (distance > margin_) {
    if (descent.seesApproaches && MayHaveOneNormal(a, b)) descent.close.push_back(pair);
    return descent.AddNear(a, b, {});
  }
  const Kinship kinship = Compare(a, b);
  if (kinship == kSame) return;
  const double size = std::max({a.size[0], a.size[1], b.size[0], b.size[1]});
  int shared = -1;  // 1 when one part belongs to a shared area as a whole, 0 when both reach into it
  if (isKnown_) {
    const int inA = isKnown_(0, a.c, a.h), inB = isKnown_(1, b.c, b.h);
    if ((inA > 0 && inB > 0) || (inA >= 0 && inB >= 0 && size < descent.smallSize)) return;
    shared = inA + inB > 0 ? 1 : std::min(inA, inB);
  }
  double x[4];
  Room room;
  Verdict verdict = Judge(a, b, condition, x, room);
  if (verdict == kOpen && VekCellGap::MayTell(a, b))
    verdict = JudgeGap(descent.first, descent.second, pair, condition, shared, x, room);
  if (verdict == kOne) Add(descent.finds, x, false, &descent.places);
  if (verdict == kNone && descent.seesApproaches && MayHaveOneNormal(a, b)) descent.close.push_back(pair);
  if (verdict == kNothing) return;
  if (verdict != kOpen || size < smallest_ || a.isRift || b.isRift) {
    descent.AddNear(a, b, room);
    if (verdict == kOpen) AddPlaceOfSmallest(a, b, condition, descent.finds);
    return;
  }
  descent.small += kinship == kStrangers && size < descent.countedSize;
  // Where the surfaces may touch, the number of parts shows whether they do so along a curve.
  if (descent.seesApproaches && MayHaveOneNormal(a, b)) room = {};
  descent.Halve(pair, room);
}

// Whether the pairs left after a round hold an area or a curve of solutions, and the search gives up there.
bool VekSurSurSearch::EndsAtContinuum(Descent& descent) {
  const Condition& condition = descent.condition;
  if (descent.small <= descent.mostSmall) return false;
  std::vector<Find> places;
  if (IsContinuum(descent.first, descent.second, descent.next, condition, places)) {
    hasContinuum_ = true;
    for (const Find& place : places)
      Add(descent.finds, place.x, place.isContact);  // starts for a march along the curve
    if (condition.fixed >= 0 || !DropContacts(descent.first, descent.second, descent.next, descent.finds)) return true;
    descent.mostSmall = std::max(kMostSmallPairs, descent.next.size());
  } else if (condition.fixed < 0 && !foldTest_) {
    std::erase_if(descent.next, [&](const Pair& pair) { return GoOnInEachOther(descent.first, descent.second, pair); });
  }
  descent.mostSmall *= 4;
  return false;
}

// Parts that are too small to be cut have one place at most.
void VekSurSurSearch::AddPlaceOfSmallest(const Cell& a, const Cell& b, const Condition& condition,
                                         std::vector<Find>& finds) {
  double x[4];
  const auto isTrivial = [&] { return foldTest_ && foldTest_->IsTrivial(x); };  // the tip of a fold beside the place
  if (FindContact(a, b, condition, 100 * smallest_, x) && !isTrivial())  // what lies farther off is found from there
    Add(finds, x, true);
  else if (condition.fixed < 0 && FindNear(a, b, x))
    Add(finds, x, false);
  else if (condition.fixed >= 0 && CrossesLine(a, b, condition, x))
    Add(finds, x, false);
  else if (condition.fixed >= 0 && !foldTest_ && TouchesLine(a, b, condition, x))
    Add(touches_, x, false);
}

void VekSurSurSearch::Add(std::vector<Find>& finds, const double* x, bool isContact, VekPlacesInSpace* places) const {
  if (foldTest_ && foldTest_->IsTrivial(x)) return;
  const VekMathPoint place = pair_.EvalPoint(x);
  const double near = 1.001 * pair_.resolution;  // along a curve of contact there are many places: most are far off
  const auto isIt = [&](const Find& known) {
    return known.place.DistanceTo(place) <= near && pair_.IsSamePlace(known.x, x);
  };
  bool isKnown = false;
  if (places) {
    while (places->GetSize() < finds.size()) places->Add(finds[places->GetSize()].place);
    places->VisitNear(place, near, [&](size_t i) { isKnown = isKnown || isIt(finds[i]); });
  } else {
    isKnown = std::ranges::any_of(finds, isIt);
  }
  if (isKnown) return;
  finds.push_back({{x[0], x[1], x[2], x[3]}, isContact, place});
}

#include "VekSurSurSearch.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <map>
#include <set>

#include "VekCellGap.h"
#include "VekCommonNormal.h"
#include "VekFoldTest.h"
#include "VekGenericFillet.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekOzmOperator.h"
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
// With more pairs than these, a curve of contact has not been seen.
constexpr size_t kFarTooMany = 8000;

bool MayHaveOneNormal(const VekSurfaceCell& a, const VekSurfaceCell& b) {
  const VekRange3 normals[2] = {Cross(a.first[0], a.first[1]), Cross(b.first[0], b.first[1])},
                  across = Cross(normals[0], normals[1]);
  double rounding = 1e-12;  // of the product of both lengths: normals of pipes and planes have exact coordinates
  for (const VekRange3& normal : normals)
    rounding *= std::max({std::fabs(normal.c[0].m), std::fabs(normal.c[1].m), std::fabs(normal.c[2].m)});
  return std::all_of(across.c, across.c + 3, [&](const VekRange& c) { return std::fabs(c.m) <= c.r + rounding; });
}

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
  // The curves of solutions often run along parameter lines. This direction is slanted against these.
  constexpr double kSlant = 0.50660591821168885722;
  slant_[0] = 1 / pair.speed[0], slant_[1] = kSlant / pair.speed[1];
}

VekSurSurSearch::~VekSurSurSearch() = default;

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

std::vector<VekCrease> VekSurSurSearch::FindTurningLines(int side, const std::vector<VekCrease>& lines) {
  std::vector<VekCrease> found;
  if (lines.empty()) return found;
  struct Slopes {
    double low = kUnknown, high = -kUnknown;
    void Add(double from, double to) { low = std::min(low, from), high = std::max(high, to); }
  };
  std::map<std::array<int, 2>, Slopes> patches;  // that come near the other surface
  for (const VekBoxTree::Pair& near : FindNearPatches()) {
    const Cell &a = (*sheets_[0])[near.first], &b = (*sheets_[1])[near.second], &own = side ? b : a;
    const VekRange3 normal = Cross(b.first[0], b.first[1]), along = Mix(slant_[0], a.first[0], slant_[1], a.first[1]);
    const VekRange slope = Dot(normal, along);
    double rounding = 0;
    for (int c = 0; c < 3; ++c) rounding += 1e-9 * std::fabs(normal.c[c].m);
    rounding *= std::max({std::fabs(along.c[0].m), std::fabs(along.c[1].m), std::fabs(along.c[2].m)});
    if (std::fabs(slope.m) + slope.r <= rounding) continue;  // both lie in one plane
    patches[{own.i, own.j}].Add(slope.m - slope.r, slope.m + slope.r);
  }
  std::set<std::array<int, 2>> turning;  // the unknown, and the patch that begins at the line
  for (const auto& [patch, slopes] : patches)
    for (const int k : {0, 1}) {
      std::array<int, 2> before = patch;
      --before[k];
      const auto neighbour = patches.find(before);
      if (neighbour == patches.end()) continue;
      Slopes both = slopes;
      both.Add(neighbour->second.low, neighbour->second.high);
      if (both.low <= 0 && both.high >= 0) turning.insert({k, patch[k]});
    }
  const VekSurParamReference& reference = *pair_.surface[side]->GetParamReference();
  for (const VekCrease& line : lines) {
    int patch[2];
    reference.Locate(line.value, line.value, patch[0], patch[1]);
    if (turning.contains({line.k, patch[line.k]})) found.push_back(line);
  }
  return found;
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
  size_t before = 0;                        // pairs at the start of this round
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
  hasContinuum_ = hasArea_ = false;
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
    descent.next.clear(), descent.small = 0, descent.before = pairs.size();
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
  if (verdict == kContactLine) {
    hasContinuum_ = true;
    return AddPlaceOfLine(x, 2 * size, descent.finds);
  }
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
  constexpr size_t kMostPairs = 3000;
  if (descent.seesApproaches && !isThorough_ && descent.small == 0 && descent.next.size() > kMostPairs &&
      FindArea(descent.first, descent.next, descent.finds))
    return hasContinuum_ = hasArea_ = true;
  if (descent.small <= descent.mostSmall) return false;
  std::vector<Find> places;
  if (IsContinuum(descent.first, descent.second, descent.next, condition, places) &&
      !(descent.seesApproaches && AreAlone(places, descent.next.size() > descent.before))) {
    hasContinuum_ = true;
    for (const Find& place : places)
      Add(descent.finds, place.x, place.isContact);  // starts for a march along the curve
    if (condition.fixed >= 0 || !DropContacts(descent.first, descent.second, descent.next, descent.finds)) return true;
    descent.mostSmall = std::max(kMostSmallPairs, descent.next.size());
  }
  descent.mostSmall *= 4;
  return false;
}

// Parts that are too small to be cut have one place at most.
void VekSurSurSearch::AddPlaceOfSmallest(const Cell& a, const Cell& b, const Condition& condition,
                                         std::vector<Find>& finds) {
  double x[4];
  if (FindContact(a, b, condition, 100 * smallest_, x))  // what lies farther off is found from there
    Add(finds, x, true);
  else if (condition.fixed < 0 && FindNear(a, b, x))
    Add(finds, x, false);
  else if (condition.fixed >= 0 && CrossesLine(a, b, condition, x))
    Add(finds, x, false);
  else if (condition.fixed >= 0 && !foldTest_ && TouchesLine(a, b, condition, x))
    Add(touches_, x, false);
}

// A few places on a line of contact are enough for the march. Those with one common normal start it best.
void VekSurSurSearch::AddPlaceOfLine(const double* x, double near, std::vector<Find>& finds) const {
  const VekMathPoint place = pair_.EvalPoint(x);
  if (std::any_of(finds.begin(), finds.end(),
                  [&](const Find& find) { return find.isContact && find.place.DistanceTo(place) <= near; }))
    return;
  double y[4];
  std::copy_n(x, 4, y);
  VekMoveToCommonNormal(pair_, y, -1, 0, true);
  const bool isContact = pair_.ComputeGap(y) <= pair_.resolution && pair_.system->IsInSingularNeighbourhood(y);
  Add(finds, isContact ? y : x, true);
}

// Whether so many small pairs hold a curve of solutions, and not only a place that is hard to judge: a few of them show
// it. `places`: what these have found.
bool VekSurSurSearch::IsContinuum(Sheet& first, Sheet& second, const std::vector<Pair>& pairs,
                                  const Condition& condition, std::vector<Find>& places) const {
  constexpr size_t kFew = 16, kMany = 1000;
  constexpr size_t kFewest = 3;  // one or two contacts may lie alone
  std::vector<Pair> candidates;
  for (const Pair& pair : pairs)
    if (Compare(first[pair.a], second[pair.b]) == kStrangers) candidates.push_back(pair);
  if (candidates.empty()) return false;
  const bool isOnLine = condition.fixed >= 0;
  // Each part of a line comes with several parts of the surface beside it, and lies on one of them at most.
  std::vector<size_t> starts;
  const auto getPart = [&](const Pair& pair) { return condition.fixed < 2 ? pair.a : pair.b; };
  if (isOnLine)
    std::stable_sort(candidates.begin(), candidates.end(),
                     [&](const Pair& a, const Pair& b) { return getPart(a) < getPart(b); });
  for (size_t i = 0; i < candidates.size(); ++i)
    if (!isOnLine || i == 0 || getPart(candidates[i]) != getPart(candidates[i - 1])) starts.push_back(i);
  starts.push_back(candidates.size());
  const size_t parts = starts.size() - 1, samples = foldTest_ ? std::min(kMany, parts) : kFew;
  size_t hits = 0;
  for (size_t i = 0; i < samples; ++i) {
    VekMathInterruption::Check();
    const size_t part = i * parts / samples;
    bool isHit = false;
    for (size_t k = starts[part]; k < starts[part + 1] && !isHit; ++k) {
      const Cell &a = first[candidates[k].a], &b = second[candidates[k].b];
      double x[4];
      isHit = isOnLine ? LiesOnLine(a, b, condition, x)
                       : FindContact(a, b, condition, foldTest_ ? 100 * smallest_ : contactSize_, x, true,
                                     pairs.size() > kFarTooMany);
      if (isHit && (!isOnLine || foldTest_)) Add(places, x, !isOnLine);
    }
    hits += isHit;
  }
  return isOnLine ? 4 * hits >= 3 * samples : places.size() >= kFewest;
}

// Continues from parts that do not meet to the places where the surfaces are nearest.
void VekSurSurSearch::FindApproaches(Sheet& first, Sheet& second, std::vector<Pair> pairs) {
  FindApproachesOnBorders(first, second, pairs);
  // When there are more parts than this, and halving does not reduce them, they hold curves of such places. One place
  // on the piece of a curve in each part is enough.
  constexpr size_t kFewPairs = 64;
  const double smallSize = 100 * smallest_;
  // Parts beside each other hold the same curve, but for those on both sides of a seam or crease: there marches end. So
  // each place is only compared with what began the curves of its neighbours, however far that is: a plane is one part,
  // and may lie over thousands of curves.
  VekPlacesInSpace places;
  struct Station {
    VekMathPoint place;
    size_t begin;  // of its curve: an approach
  };
  std::vector<Station> stations;
  const auto addStation = [&](const VekMathPoint& place, size_t begin) {
    places.Add(place), stations.push_back({place, begin});
  };
  size_t seen = 0;
  const auto addToCurve = [&](const double* x, double near, double beside) {
    for (; seen < approaches_.size(); ++seen) addStation(approaches_[seen].place, seen);
    const VekMathPoint place = pair_.EvalPoint(x);
    std::map<size_t, double> nearest;  // of each curve: how near it comes
    places.VisitNear(place, std::min(near, beside), [&](size_t i) {
      double& least = nearest.try_emplace(stations[i].begin, kUnknown).first->second;
      least = std::min(least, stations[i].place.DistanceTo(place));
    });
    const auto known = std::ranges::find_if(nearest, [&](const auto& curve) {
      const double* const begin = approaches_[curve.first].x;
      const double way[4] = {x[0] - begin[0], x[1] - begin[1], x[2] - begin[2], x[3] - begin[3]};
      return pair_.ComputeLength(way) <= near && AreOnOneContact(begin, x) &&
             std::ranges::none_of(pair_.creases, [&](const VekCrease& crease) {
               return (x[crease.k] < crease.value) != (begin[crease.k] < crease.value);
             });
    });
    if (known == nearest.end())
      Add(approaches_, x, true);
    else if (known->second > 0.25 * beside)
      addStation(place, known->first);
  };
  std::vector<Pair> next;
  while (!pairs.empty()) {
    next.clear();
    for (const Pair& pair : pairs) {
      VekMathInterruption::Check();
      const Cell &a = first[pair.a], &b = second[pair.b];
      double x[4];
      const Verdict verdict = JudgeApproach(first, second, pair, x);
      if (verdict == kOne) Add(approaches_, x, true);
      if (verdict != kOpen || std::max({a.size[0], a.size[1], b.size[0], b.size[1]}) < smallest_) continue;
      if (std::max(a.need[0], a.need[1]) >= std::max(b.need[0], b.need[1])) {
        const int child = first.GetChildren(pair.a);
        next.push_back({child, pair.b}), next.push_back({child + 1, pair.b});
      } else {
        const int child = second.GetChildren(pair.b);
        next.push_back({pair.a, child}), next.push_back({pair.a, child + 1});
      }
    }
    pairs.swap(next);
    ForgetOthers(first, second, pairs);
    if (pairs.size() <= kFewPairs || pairs.size() < next.size()) continue;
    std::erase_if(pairs, [&](const Pair& pair) {
      VekMathInterruption::Check();
      const Cell &a = first[pair.a], &b = second[pair.b];
      if (AreApart(a, b, pair_.resolution) || !MayHaveOneNormal(a, b)) return true;
      double x[4] = {a.c[0], a.c[1], b.c[0], b.c[1]}, away[4];
      VekMoveToCommonNormal(pair_, x);
      if (pair_.ComputeGap(x) > pair_.resolution) {
        StartFromSmaller(a, b, x);
        VekMoveToCommonNormal(pair_, x);
      }
      for (int k = 0; k < 4; ++k) away[k] = x[k] - (k < 2 ? a.c[k] : b.c[k - 2]);
      const double size = std::max({a.size[0], a.size[1], b.size[0], b.size[1]});
      const bool isInReach = pair_.ComputeLength(away) <= 2 * size;
      if (isInReach && pair_.ComputeGap(x) <= pair_.resolution &&
          pair_.system->JudgeMeeting(x) == VekFunctionIntersectionSurSur::Touching)
        addToCurve(x, 2 * size, 4 * std::min(std::max(a.size[0], a.size[1]), std::max(b.size[0], b.size[1])));
      return IsSettled(first, second, pair, isInReach || size < smallSize);
    });
  }
}

// Whether halves of a pair have no further curves or regions where the surfaces are nearest within the resolution.
// `isAsked`: the search from the middle of the pair has ended there.
bool VekSurSurSearch::IsSettled(Sheet& first, Sheet& second, const Pair& pair, bool isAsked) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  if (a.continuity < 2 || b.continuity < 2) return true;  // nothing is known of how the gap bends
  VekCellGap gap;
  if (!gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), pair_.resolution)) return false;
  constexpr double kRegion = 2;  // in resolutions: at one, rounding would decide
  if (gap.IsApart(pair_.resolution) || gap.KeepsWithin(kRegion * pair_.resolution)) return true;
  // Where the gap bends to one side there is one curve at most.
  double across[2];
  const VekRange most = gap.GetGreatestBend(across);
  return isAsked && std::fabs(most.m) > most.r;
}

// Along a line the surfaces may come nearer and nearer until one of them ends. Gives places of such lines on borders.
void VekSurSurSearch::FindApproachesOnBorders(Sheet& first, Sheet& second, const std::vector<Pair>& pairs) {
  const auto add = [&](const Cell& a, const Cell& b, const Condition& border) {
    constexpr double kNear = 4;  // along a border that both surfaces share a few places are enough
    const double reach = 2 * std::max({a.size[0], a.size[1], b.size[0], b.size[1]}),
                 near = std::max(reach, kNear * contactSize_);
    const VekMathPoint centre(a.P[0], a.P[1], a.P[2]);
    if (std::ranges::any_of(approaches_, [&](const Find& find) { return find.place.DistanceTo(centre) <= near; }))
      return;
    VekMathInterruption::Check();
    double x[4], tangents[4 * 3];
    int n = 0;
    if (!FindContact(a, b, border, reach, x) ||
        pair_.system->JudgeMeeting(x) != VekFunctionIntersectionSurSur::Touching)
      return;
    pair_.system->EvalTangents(x, n, tangents, 1);
    if (pair_.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::OneTangent)
      Add(approaches_, x, true);
  };
  for (const Pair& pair : pairs)
    for (int k = 0; k < 4; ++k) {
      const Cell &a = first[pair.a], &b = second[pair.b], &own = k < 2 ? a : b;
      for (const double border : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)})
        if (std::fabs(border - own.c[k % 2]) <= own.h[k % 2] + margin_ / pair_.speed[k]) add(a, b, {k, border});
    }
}

// Whether the pair holds no place where the surfaces are nearest within the resolution, exactly one, or perhaps more.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeApproach(Sheet& first, Sheet& second, const Pair& pair,
                                                        double* x) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  if (AreApart(a, b, pair_.resolution) || !MayHaveOneNormal(a, b)) return kNone;
  VekCellGap gap;
  if (!VekCellGap::MayTell(a, b) || !gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), pair_.resolution))
    return kOpen;
  if (gap.IsApart(pair_.resolution)) return kNone;
  constexpr double kLevel = 1e-12;  // rounding of slopes: along a line of contact they vanish
  for (int p = 0; p < 2; ++p)
    if (std::fabs(gap.GetSlope(p).m) > gap.GetSlope(p).r + kLevel) return kNone;
  const VekRange J[2][2] = {{gap.GetBend(0, 0), gap.GetBend(0, 1)}, {gap.GetBend(1, 0), gap.GetBend(1, 1)}};
  const double determinant = J[0][0].m * J[1][1].m - J[0][1].m * J[1][0].m;
  const double* const half = gap.GetHalfWidths();
  // Along a line of contact the gap stays the same, but for rounding.
  constexpr double kRounding = 1e-9;
  double most = 0;
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) most = std::max(most, std::fabs(J[i][k].m) * half[i] * half[k]);
  if (std::fabs(determinant) * std::pow(half[0] * half[1], 2) <= kRounding * most * most) return kOpen;
  const double inverse[2][2] = {{J[1][1].m / determinant, -J[0][1].m / determinant},
                                {-J[1][0].m / determinant, J[0][0].m / determinant}};
  double t[2] = {};
  for (int i = 0; i < 2; ++i) {
    double error = 0, spread = 0;
    for (int k = 0; k < 2; ++k) {
      const VekRange slope = gap.GetSlopeAtCentre(k);
      t[i] -= inverse[i][k] * slope.m, error += std::fabs(inverse[i][k]) * slope.r;
      spread += std::fabs(inverse[i][k]) * (J[k][0].r * half[0] + J[k][1].r * half[1]);
    }
    if (std::fabs(t[i]) > half[i] + error + spread + margin_) return kNone;
    if (spread > 0.5 * half[i]) return kOpen;
  }
  gap.Locate(0, t, x), gap.Locate(1, t, x + 2);
  VekMoveToCommonNormal(pair_, x);
  return pair_.system->JudgeMeeting(x) == VekFunctionIntersectionSurSur::Touching ? kOne : kNone;
}

// Whether most parts of the first surface lie on the second one with all their corners. Along a curve of contact they
// don't, as long as they are wide.
bool VekSurSurSearch::FindArea(Sheet& first, const std::vector<Pair>& pairs, std::vector<Find>& finds) const {
  constexpr size_t kSamples = 16, kFewest = 4;
  constexpr double kMost = 0.75;
  size_t asked = 0;
  std::vector<Find> places;
  for (size_t i = 0; i < kSamples; ++i) {
    VekMathInterruption::Check();
    const Cell& a = first[pairs[i * pairs.size() / kSamples].a];
    if (isKnown_ && isKnown_(0, a.c, a.h) >= 0) continue;  // beside a known area there may be no other one
    ++asked;
    bool isOn = true;
    Find find{{a.c[0], a.c[1], 0, 0}, true, {}};
    for (int corner = 0; corner < 5 && isOn; ++corner) {  // the middle last
      const double x[2] = {a.c[0] + (corner == 4  ? 0
                                     : corner % 2 ? a.h[0]
                                                  : -a.h[0]),
                           a.c[1] + (corner == 4  ? 0
                                     : corner / 2 ? a.h[1]
                                                  : -a.h[1])};
      VekSurParam there;
      const VekMathPoint place = pair_.EvalPoint(0, x);
      isOn = pair_.surface[1]->InvertPoint(place, pair_.limits[1], there) != 0;
      there.GetParams(find.x[2], find.x[3]);
      constexpr double kOne = 0.01;  // in resolutions: surfaces that bend apart slowly are farther from each other
      isOn = isOn && pair_.EvalPoint(1, find.x).DistanceTo(place) <= kOne * pair_.resolution;
    }
    if (isOn) places.push_back(find);
  }
  if (asked < kFewest || static_cast<double>(places.size()) < kMost * static_cast<double>(asked)) return false;
  for (const Find& place : places) Add(finds, place.x, true);
  return true;
}

VekSurSurSearch::Kinship VekSurSurSearch::Compare(const Cell& a, const Cell& b) const {
  if (!foldTest_) return kStrangers;
  switch (foldTest_->Compare({a.c, a.h, std::max(a.size[0], a.size[1])}, {b.c, b.h, std::max(b.size[0], b.size[1])})) {
    case VekFoldTest::kFlat:
    case VekFoldTest::kClose:
      return kSame;
    case VekFoldTest::kNear:
      return kNeighbours;
    default:
      return kStrangers;
  }
}

// Whether contacts are no part of a curve of them. Surfaces that nearly coincide have many such places. With
// `mustPart`, the surfaces must also have parted all around each, as they do beside the tops of an egg box.
bool VekSurSurSearch::AreAlone(const std::vector<Find>& contacts, bool mustPart) const {
  return std::all_of(contacts.begin(), contacts.end(), [&](const Find& find) { return IsAlone(find.x, mustPart); });
}
bool VekSurSurSearch::IsAlone(const double* x, bool mustPart) const {
  double tangents[4 * 3];
  int n = 0;
  pair_.system->EvalTangents(x, n, tangents, 1);
  const int kind = pair_.system->GetLastSingularPointClassification();
  if (mustPart) {
    constexpr double kFirst = 30, kGrowth = 4;  // the first in resolutions
    bool havePart = false;
    if (kind == VekFunctionIntersectionSurSur::Isolated)
      for (double reach = kFirst * pair_.resolution; reach <= contactSize_ && !havePart; reach *= kGrowth)
        havePart = pair_.GetGapsAround(x, reach).GetMin() > pair_.resolution;
    return havePart;
  }
  return kind == VekFunctionIntersectionSurSur::Isolated || kind == VekFunctionIntersectionSurSur::TwoTangents ||
         kind == VekFunctionIntersectionSurSur::ThreeTangents;
}

// Whether the surfaces keep touching between two contacts. Their parameters need not run alike: then what comes nearest
// on the second surface shows it.
bool VekSurSurSearch::AreOnOneContact(const double* x, const double* y) const {
  if (pair_.KeepsTouching(x, y)) return true;
  const auto eval = [&](int k, double share) { return std::lerp(x[k], y[k], share); };
  const auto meets = [&](double share) {
    double between[4];
    for (int k = 0; k < 4; ++k) between[k] = eval(k, share);
    return pair_.Project(0, between);
  };
  return std::ranges::all_of(std::array{0.2437, 0.6367, 0.4713, 0.8893}, meets) &&
         std::ranges::all_of(pair_.patches.Find(1, eval), [&](const auto& patch) { return meets(patch.middle); });
}

// Takes the parts along curves of contact away, so that what lies elsewhere can still be found, single contacts, too.
// False when most parts are of another kind.
bool VekSurSurSearch::DropContacts(Sheet& first, Sheet& second, std::vector<Pair>& pairs, std::vector<Find>& finds) {
  const size_t before = pairs.size(), known = contacts_.size();
  size_t alone = 0;
  const bool goesOn = before > kFarTooMany;
  std::erase_if(pairs, [&](const Pair& pair) {
    const Cell &a = first[pair.a], &b = second[pair.b];
    const double size = std::max({a.size[0], a.size[1], b.size[0], b.size[1]});
    constexpr double kReach = 8;  // the steps slide along the curve
    Contact contact{{pair.a, pair.b, goesOn}, false, {}};
    const auto end = contacts_.begin() + static_cast<long>(known);
    const auto same = std::lower_bound(contacts_.begin(), end, contact);
    if (same != end && same->key == contact.key) {
      contact = *same;
    } else {
      contact.isFound = FindContact(a, b, {}, kReach * size, contact.x, true, goesOn);
      constexpr size_t kMostKept = 200000;
      if (contacts_.size() < kMostKept) contacts_.push_back(contact);
    }
    const double* const x = contact.x;
    if (!contact.isFound || (foldTest_ && foldTest_->IsTrivial(x))) return false;
    if (!foldTest_ && IsAlone(x, true)) return ++alone, false;
    constexpr double kNear = 10;
    double least = kNear * (foldTest_ ? 100 * smallest_ : contactSize_);
    const Find* nearest = nullptr;
    for (const Find& find : finds) {
      double away[4];
      for (int k = 0; k < 4; ++k) away[k] = find.x[k] - x[k];
      if (const double length = pair_.ComputeLength(away); find.isContact && length < least)
        least = length, nearest = &find;
    }
    // The surfaces may touch along many curves side by side.
    const bool isNear = nearest && (foldTest_ || least <= 2 * size || AreOnOneContact(nearest->x, x));
    if (!isNear) Add(finds, x, true);
    return true;
  });
  std::sort(contacts_.begin(), contacts_.end());
  return 2 * (pairs.size() - alone) < before;
}

// Whether the pair holds no solution, exactly one, or perhaps more: by a step of Newton's method whose error is known.
VekSurSurSearch::Verdict VekSurSurSearch::Judge(const Cell& a, const Cell& b, const Condition& condition, double* x,
                                                Room& room) const {
  const Verdict verdict = JudgeStep(a, b, condition, x, room);
  return verdict == kOne ? Settle(a, b, condition, x) : verdict;
}

// With `kOne` there may still be none, and `x` is near the place.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeStep(const Cell& a, const Cell& b, const Condition& condition, double* x,
                                                    Room& room) const {
  VekRange J[4][4], f[4];
  for (int i = 0; i < 3; ++i) {
    J[i][0] = a.first[0].c[i], J[i][1] = a.first[1].c[i];
    J[i][2] = -1. * b.first[0].c[i], J[i][3] = -1. * b.first[1].c[i];
    f[i].m = a.P[i] - b.P[i];
  }
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]}, h[4] = {a.h[0], a.h[1], b.h[0], b.h[1]};
  if (condition.fixed >= 0) {
    J[3][condition.fixed].m = 1;
  } else {
    const VekRange3 along = Mix(slant_[0], a.first[0], slant_[1], a.first[1]), normal = Cross(b.first[0], b.first[1]);
    const VekRange turn = Dot(normal, along);
    constexpr double kRounding = 1 + 1e-9;
    // Of flat parts the tangents have no range, but rounding.
    double lengths[2] = {};
    for (int k = 0; k < 3; ++k) lengths[0] += std::fabs(normal.c[k].m), lengths[1] += std::fabs(along.c[k].m);
    const double rounding = 1e-10 * lengths[0] * lengths[1];
    if (std::fabs(turn.m) > turn.r * kRounding + rounding) return kNothing;
    J[3][0] = Dot(normal, Mix(slant_[0], a.second[0], slant_[1], a.second[1]));
    J[3][1] = Dot(normal, Mix(slant_[0], a.second[1], slant_[1], a.second[2]));
    J[3][2] = Dot(Cross(b.second[0], b.first[1]) + Cross(b.first[0], b.second[1]), along);
    J[3][3] = Dot(Cross(b.second[1], b.first[1]) + Cross(b.first[0], b.second[2]), along);
    f[3].m = turn.m;
    double reach = 0;
    for (int k = 0; k < 4; ++k) reach += (std::fabs(J[3][k].m) + J[3][k].r) * h[k];
    if (std::fabs(turn.m) > reach * kRounding + rounding) return kNothing;
  }
  double matrix[16], inverse[16], step[4];
  for (int i = 0; i < 4; ++i)
    for (int k = 0; k < 4; ++k) matrix[4 * i + k] = J[i][k].m;
  VekMathSmallLu lu;
  constexpr double kLostRank = 1e-8;  // beyond it rounding errors would decide
  if (!lu.Factor(4, matrix) || lu.PivotRatio() < kLostRank) return kOpen;
  for (int k = 0; k < 4; ++k) {
    double unit[4] = {}, column[4];
    unit[k] = 1;
    lu.Solve(unit, column);
    for (int i = 0; i < 4; ++i) inverse[4 * i + k] = column[i];
  }
  double radii[4];
  for (int i = 0; i < 4; ++i) {
    radii[i] = 0;
    for (int k = 0; k < 4; ++k) radii[i] += J[i][k].r * h[k];
  }
  bool isOneAtMost = true, hasNone = false;
  double mostApart = 0;  // in half widths
  for (int i = 0; i < 4; ++i) {
    double error = 0, apart = 0;
    step[i] = 0;
    if (i == condition.fixed) continue;  // it has its value: where a line hardly rises, rounding would move it
    for (int k = 0; k < 4; ++k)
      step[i] -= inverse[4 * i + k] * f[k].m, error += std::fabs(inverse[4 * i + k]) * radii[k];
    // Where the surfaces only come near each other they have one normal, too, and a gap of up to a resolution.
    for (int k = 0; k < 3; ++k) apart += std::fabs(inverse[4 * i + k]) * pair_.resolution;
    const double reach = error + 1e-9 * (std::fabs(c[i]) + h[i]) + margin_ / pair_.speed[i];
    if (std::fabs(step[i]) > h[i] + reach + apart) return kNothing;
    hasNone |= std::fabs(step[i]) > h[i] + reach;
    room.low[i] = c[i] + step[i] - reach - apart, room.high[i] = c[i] + step[i] + reach + apart;
    isOneAtMost &= error <= 0.5 * h[i] || i == condition.fixed;
    mostApart = std::max(mostApart, apart / h[i]);
  }
  // Then a step from one place to another is at most twice as long as the tangents tell.
  if (isOneAtMost && condition.fixed >= 0) room.mostOfLine = 4 * mostApart * h[condition.fixed ^ 1];
  if (hasNone) return kNone;
  if (!isOneAtMost) return kOpen;
  for (int i = 0; i < 4; ++i) x[i] = c[i] + std::clamp(step[i], -h[i], h[i]);
  return kOne;
}

// The same for parts that lie side by side, by how the gap between them changes. What lies in a shared area as a whole
// has nothing else in common with the other part, however far that reaches; nor have parts beside such an area that
// have not come a resolution apart yet.
VekSurSurSearch::Verdict VekSurSurSearch::JudgeGap(Sheet& first, Sheet& second, const Pair& pair,
                                                   const Condition& condition, int shared, double* x,
                                                   Room& room) const {
  const Cell &a = first[pair.a], &b = second[pair.b];
  VekCellGap gap;
  if (!gap.Set(a, first.GetBend(pair.a), b, second.GetBend(pair.b), margin_)) return kOpen;
  if (shared > 0 || (shared == 0 && gap.KeepsWithin(pair_.resolution))) return kNothing;
  if (gap.IsApart(margin_)) return gap.IsApart(pair_.resolution) ? kNothing : kNone;
  const bool isLine = condition.fixed >= 0;
  const double line[2] = {condition.fixed % 2 ? 1. : 0., condition.fixed % 2 ? 0. : 1.};
  const VekCellGap::Slope slope = gap.GetSlopeAlong(isLine ? condition.fixed / 2 : 0, isLine ? line : slant_);
  const bool isSteep = std::fabs(slope.value.m) > slope.value.r;
  if (isLine != isSteep) return isLine ? kOpen : kNothing;  // on a line a steep gap vanishes once at most
  constexpr double kSlanted = 2;                            // the gap is not measured quite along the normals
  if (isLine) room.mostOfLine = 2 * kSlanted * pair_.resolution / (std::fabs(slope.value.m) - slope.value.r);
  double t[2] = {};
  if (!isLine) {
    const double* half = gap.GetHalfWidths();
    const VekRange J[2][2] = {{gap.GetSlope(0), gap.GetSlope(1)}, {slope.change[0], slope.change[1]}};
    const VekRange f[2] = {gap.GetGapAtCentre(), {slope.atCentre, slope.centreError}};
    const double determinant = J[0][0].m * J[1][1].m - J[0][1].m * J[1][0].m;
    const auto leaveOpen = [&] { return HoldsContactOnly(a, b, gap, x) ? kContactLine : kOpen; };
    // Where both parts lie in one plane, all slopes are rounding. Side by side they share a piece of border at most.
    constexpr double kLevel = 1e-10;
    const auto isLevel = [](const VekRange& slope) { return std::fabs(slope.m) + slope.r <= kLevel; };
    const bool areInOnePlane = isLevel(J[0][0]) && isLevel(J[0][1]);
    if (areInOnePlane && std::min(half[0], half[1]) <= margin_) return kNothing;
    if (determinant == 0 || areInOnePlane) return leaveOpen();
    const double inverse[2][2] = {{J[1][1].m / determinant, -J[0][1].m / determinant},
                                  {-J[1][0].m / determinant, J[0][0].m / determinant}};
    bool isOneAtMost = true;
    for (int i = 0; i < 2; ++i) {
      double error = 0, spread = 0;
      for (int k = 0; k < 2; ++k) {
        t[i] -= inverse[i][k] * f[k].m, error += std::fabs(inverse[i][k]) * f[k].r;
        spread += std::fabs(inverse[i][k]) * (J[k][0].r * half[0] + J[k][1].r * half[1]);
      }
      if (std::fabs(t[i]) > half[i] + error + spread + margin_) return kNone;
      isOneAtMost &= spread <= 0.5 * half[i];
    }
    if (!isOneAtMost) return leaveOpen();
  }
  gap.Locate(0, t, x), gap.Locate(1, t, x + 2);
  return Settle(a, b, condition, x);
}

// Whether the surfaces touch along a line through both parts and meet nowhere else there, because across the line the
// gap between them bends to one side. `x`: a place on the line.
bool VekSurSurSearch::HoldsContactOnly(const Cell& a, const Cell& b, const VekCellGap& gap, double* x) const {
  // Where a ring touches a tube other curves cross the contact, and the march needs more starts. A blend has one line.
  const auto isBlend = [](const VekSurface* surface) {
    return surface->GetBasicSurface()->IsATypeOf(VekGenericFillet::kType);
  };
  if (foldTest_ || isKnown_ || std::none_of(pair_.surface, pair_.surface + 2, isBlend)) return false;
  // In small parts the narrow end of a loop looks like a contact.
  if (std::max({a.size[0], a.size[1], b.size[0], b.size[1]}) < 0.25 * contactSize_) return false;
  // The direction in which the gap bends most, and the one along the line.
  double across[2];
  const VekRange most = gap.GetGreatestBend(across);
  const double along[2] = {-across[1], across[0]};
  double mixed = 0, slope = 0, reach = 1e300;
  const double* const half = gap.GetHalfWidths();
  for (int p = 0; p < 2; ++p) {
    for (int q = 0; q < 2; ++q) mixed += across[p] * along[q] * gap.GetBend(p, q).m;
    slope += across[p] * gap.GetSlopeAtCentre(p).m;
    if (along[p] != 0) reach = std::min(reach, half[p] / std::fabs(along[p]));
  }
  constexpr double kSurely = 2;  // so it does a little way beside the parts, too, where the line may be
  if (std::fabs(most.m) <= kSurely * most.r) return false;
  constexpr double kExact = 0.1;  // in resolutions: as a blend is made
  const double length = half[0] + half[1];
  // A parameter of the first surface that changes across the line.
  double ends[2][2];
  for (const int end : {0, 1}) {
    const double way = end ? reach : -reach, t[2] = {way * along[0], way * along[1]};
    gap.Locate(0, t, ends[end]);
  }
  const int moved =
      std::fabs(ends[1][0] - ends[0][0]) * pair_.speed[0] >= std::fabs(ends[1][1] - ends[0][1]) * pair_.speed[1];
  for (const int end : {-1, 1, 0}) {
    const double way = end * reach, offset = -(slope + mixed * way) / most.m;
    if (std::fabs(offset) > 2 * length) return false;
    const double t[2] = {way * along[0] + offset * across[0], way * along[1] + offset * across[1]};
    double start[4];
    gap.Locate(0, t, start), gap.Locate(1, t, start + 2);
    std::copy_n(start, 4, x);
    if (!MoveAcross(a, b, moved, x) || pair_.ComputeGap(x) > kExact * pair_.resolution || !IsNear(start, x, length) ||
        !pair_.system->IsInSingularNeighbourhood(x) ||
        pair_.system->MeasureToCrossing(x) > kBesideContact * pair_.resolution)
      return false;
    // The surfaces may also touch in that place alone, or two curves may cross there.
    double tangents[4 * 3];
    int n = 0;
    pair_.system->EvalTangents(x, n, tangents, 1);
    if (pair_.system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::OneTangent) return false;
  }
  return true;
}

// Moves a place beside a contact onto it, along a parameter line of the first surface that crosses it.
bool VekSurSurSearch::MoveAcross(const Cell& a, const Cell& b, int moved, double* x) const {
  constexpr int kSteps = 8;
  for (int n = 0; n < kSteps; ++n) {
    double p[18], q[18];
    pair_.surface[0]->EvalJet(a.i, a.j, x[0], x[1], 2, p);
    pair_.surface[1]->EvalJet(b.i, b.j, x[2], x[3], 2, q);
    // Jets hold half of the second derivatives by one parameter.
    const VekMathVector away(p[0] - q[0], p[1] - q[1], p[2] - q[2]), along(p + 3 + 3 * moved),
        bend = VekMathVector(p + 9 + 6 * moved) * 2, u(q + 3), v(q + 6), uu = VekMathVector(q + 9) * 2, uv(q + 12),
        vv = VekMathVector(q + 15) * 2, normal = u ^ v;
    // The second surface has its foot there, and its normal is that of the line.
    const double f[3] = {-(away * u), -(away * v), -(normal * along)};
    const double J[9] = {along * u,
                         away * uu - u * u,
                         away * uv - u * v,
                         along * v,
                         away * uv - u * v,
                         away * vv - v * v,
                         normal * bend,
                         ((uu ^ v) + (u ^ uv)) * along,
                         ((uv ^ v) + (u ^ vv)) * along};
    VekMathSmallLu lu;
    double step[3];
    if (!lu.Factor(3, J)) return false;
    lu.Solve(f, step);
    const double way[4] = {moved ? 0 : step[0], moved ? step[0] : 0, step[1], step[2]};
    for (int k = 0; k < 4; ++k) x[k] += way[k];
    const double length = pair_.ComputeLength(way);
    if (!(length < pair_.reach)) return false;
    if (length > margin_) continue;
    for (int k = 0; k < 4; ++k) x[k] = std::clamp(x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
    return true;
  }
  return false;
}

// Where the surfaces hardly part, rounding moves a place along them, and one at a corner may come to lie outside. It is
// moved back when the surfaces meet there, too.
void VekSurSurSearch::MoveInside(double* x) const {
  double inside[4], way[4];
  for (int i = 0; i < 4; ++i) {
    inside[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
    way[i] = inside[i] - x[i];
  }
  const double length = pair_.ComputeLength(way);
  if (length == 0 || length > pair_.resolution) return;
  VekMathPoint places[2];
  VekMathVector u, v;
  for (int side = 0; side < 2; ++side) places[side] = pair_.EvalPoint(side, inside);
  pair_.surface[0]->EvalFirstDeriv(pair_.surface[0]->CreateParam(inside[0], inside[1]), u, v);
  const VekMathVector normal = u ^ v;
  constexpr double kOperations = 8;  // of each coordinate, on both surfaces
  const double farthest = std::max({std::fabs(places[0][0]), std::fabs(places[0][1]), std::fabs(places[0][2])});
  if (std::fabs((places[1] - places[0]) * normal) <= kOperations * DBL_EPSILON * farthest * normal.Norm())
    std::copy_n(inside, 4, x);
}

// Finds the only place that a pair may hold.
VekSurSurSearch::Verdict VekSurSurSearch::Settle(const Cell& a, const Cell& b, const Condition& condition,
                                                 double* x) const {
  if (!Polish(a, b, condition, x)) return kOpen;
  MoveInside(x);
  for (int i = 0; i < 4; ++i) {
    const Cell& cell = i < 2 ? a : b;
    const double c = cell.c[i % 2], h = cell.h[i % 2];
    const double slack = 1e-9 * (std::fabs(c) + h) + margin_ / pair_.speed[i];
    if (std::fabs(x[i] - c) > h + slack) return kNone;
    x[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
  }
  // Where a surface stands still on its border, steps there end without a solution.
  return pair_.ComputeGap(x) <= pair_.resolution ? kOne : kNone;
}

// Newton's method to rounding.
bool VekSurSurSearch::Polish(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  double last = 1e300;
  for (int n = 0; n < 20; ++n) {
    double p[18], q[18], f[4], J[16] = {}, step[4];
    pair_.surface[0]->EvalJet(a.i, a.j, x[0], x[1], 2, p);
    pair_.surface[1]->EvalJet(b.i, b.j, x[2], x[3], 2, q);
    for (int i = 0; i < 3; ++i) {
      f[i] = q[i] - p[i];
      J[4 * i] = p[3 + i], J[4 * i + 1] = p[6 + i], J[4 * i + 2] = -q[3 + i], J[4 * i + 3] = -q[6 + i];
    }
    if (condition.fixed >= 0) {
      J[12 + condition.fixed] = 1;
      f[3] = condition.value - x[condition.fixed];
    } else {
      const auto vector = [](const double* jet, int k, double factor) {
        return VekMathVector(factor * jet[3 * k], factor * jet[3 * k + 1], factor * jet[3 * k + 2]);
      };
      const double s = slant_[0], t = slant_[1];
      const VekMathVector along = vector(p, 1, s) + vector(p, 2, t), u = vector(q, 1, 1), v = vector(q, 2, 1);
      const VekMathVector normal = u ^ v;
      f[3] = -(normal * along);
      J[12] = normal * (vector(p, 3, 2 * s) + vector(p, 4, t)),
      J[13] = normal * (vector(p, 4, s) + vector(p, 5, 2 * t));
      J[14] = ((vector(q, 3, 2) ^ v) + (u ^ vector(q, 4, 1))) * along;
      J[15] = ((vector(q, 4, 1) ^ v) + (u ^ vector(q, 5, 2))) * along;
    }
    VekMathSmallLu lu;
    if (!lu.Factor(4, J)) return false;
    lu.Solve(f, step);
    for (int i = 0; i < 4; ++i) x[i] += step[i];
    const double length = pair_.ComputeLength(step);
    if (!(length < 1e300)) return false;
    if (length <= 1e-3 * margin_ && length > 0.25 * last) return true;  // rounding reached
    // On surfaces of large radii, rounding of the gap moves the place farther. Steps to a contact shrink, if slowly,
    // and where the surfaces go on in each other behind it, there is no gap to speak of.
    constexpr int kMany = 8;
    constexpr double kNoGap = 0.01;  // roundings
    if (n >= kMany && length <= margin_ && length >= last &&
        VekMathVector(f[0], f[1], f[2]).Norm() > kNoGap * pair_.system->GetRounding())
      return true;
    if (length == 0) return true;
    last = length;
  }
  return last <= 1e-3 * margin_;
}

// A turning point in or beside a pair too small to be halved, where a surface is almost singular and its bounds wide.
bool VekSurSurSearch::FindNear(const Cell& a, const Cell& b, double* x) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  if (!Polish(a, b, {}, x)) return false;
  double away[4];
  for (int i = 0; i < 4; ++i) {
    x[i] = std::clamp(x[i], pair_.domain.GetMin(i), pair_.domain.GetMax(i));
    away[i] = x[i] - c[i];
  }
  return pair_.ComputeLength(away) <= 4 * smallest_ && pair_.ComputeGap(x) <= pair_.resolution;
}

// Whether the line keeps within the resolution of the other surface at the middle of its part: that place stays.
bool VekSurSurSearch::LiesOnLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr int kSteps = 12;  // on a large surface each only takes a third of the way
  return FindOnPart(a, b, condition, kSteps, true, x);
}

// Whether it plainly crosses the other surface there. Bounds can't show that in a patch between two knots that are
// nearly equal, where the surface speeds up or bends at once.
bool VekSurSurSearch::CrossesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr double kLeastSine = 0.05;
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  if (Settle(a, b, condition, x) != kOne) return false;
  const int side = condition.fixed / 2;
  VekMathVector along[2], across[2];
  pair_.surface[side]->EvalFirstDeriv(pair_.surface[side]->CreateParam(x[2 * side], x[2 * side + 1]), along[0],
                                      along[1]);
  pair_.surface[1 - side]->EvalFirstDeriv(pair_.surface[1 - side]->CreateParam(x[2 - 2 * side], x[3 - 2 * side]),
                                          across[0], across[1]);
  const VekMathVector &line = along[1 - condition.fixed % 2], normal = across[0] ^ across[1];
  return std::fabs(line * normal) > kLeastSine * line.Norm() * normal.Norm();
}

// Whether it comes as near anywhere on its part. Where it touches, each step only halves the way.
bool VekSurSurSearch::TouchesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const {
  constexpr int kSteps = 24;
  if (!FindOnPart(a, b, condition, kSteps, false, x)) return false;
  for (int k = 0; k < 4; ++k) x[k] = std::clamp(x[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
  return pair_.ComputeGap(x) <= pair_.resolution;
}

bool VekSurSurSearch::FindOnPart(const Cell& a, const Cell& b, const Condition& condition, int steps, bool keepsPlace,
                                 double* x) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  constexpr double kLostRank = 1e-6;
  const int rows = keepsPlace ? 5 : 4;
  // Steps are lengths as most parameters are, but knots may be of any size.
  constexpr double kAlike = 10;
  double speed[4];
  for (int k = 0; k < 4; ++k) speed[k] = pair_.speed[k] < kAlike && pair_.speed[k] * kAlike > 1 ? 1 : pair_.speed[k];
  for (int n = 0; n < steps; ++n) {
    VekMathNxNFullMatrix J(4);
    double f[5], step[4], matrix[20] = {};
    pair_.system->Eval(x, f, &J);
    const double* const slopes = J.GetData();
    for (int k = 0; k < 4; ++k)  // far out on a cone, a turn is much longer than in its middle
      if (const double here = std::hypot(slopes[k], slopes[4 + k], slopes[8 + k]); here > kAlike * speed[k])
        speed[k] = here;
    for (int i = 0; i < 12; ++i) matrix[i] = slopes[i] / speed[i % 4];
    // Where the surfaces touch in a plane of two axes, the third coordinate says nothing but rounding.
    for (int i = 0; i < 3; ++i) {
      double* const row = matrix + 4 * i;
      if (std::all_of(row, row + 4, [](double value) { return std::fabs(value) <= kLostRank; }))
        std::fill_n(row, 4, 0.), f[i] = 0;
    }
    const int on = condition.fixed, along = on ^ 1;
    matrix[12 + on] = 1, f[3] = (x[on] - condition.value) * speed[on];
    if (keepsPlace) matrix[16 + along] = 1, f[4] = (x[along] - c[along]) * speed[along];
    for (double& value : f) value = -value;
    VekMathLeastNorm(rows, 4, matrix, f, step, kLostRank, true);
    for (int k = 0; k < 4; ++k) x[k] += step[k] / speed[k];
  }
  const double reach = 2 * (std::max(a.size[0], a.size[1]) + std::max(b.size[0], b.size[1])) + pair_.resolution;
  return pair_.ComputeGap(x) <= pair_.resolution && IsNear(c, x, reach);
}

// In space: beside a pole parameters are far apart.
bool VekSurSurSearch::IsNear(const double* x, const double* y, double reach) const {
  return pair_.EvalPoint(0, x).DistanceTo(pair_.EvalPoint(0, y)) <= reach &&
         pair_.EvalPoint(1, x).DistanceTo(pair_.EvalPoint(1, y)) <= reach;
}

// The middle of a much larger part may lie far off. On the way from there, borders of the other surface hold up.
void VekSurSurSearch::StartFromSmaller(const Cell& a, const Cell& b, double* x) const {
  const int smaller = std::max(a.size[0], a.size[1]) <= std::max(b.size[0], b.size[1]) ? 0 : 1;
  for (int k = 0; k < 4; ++k) x[k] = k < 2 ? a.c[k] : b.c[k - 2];
  pair_.Project(smaller, x);
}

// The place nearest to both parts where the surfaces touch.
bool VekSurSurSearch::FindContact(const Cell& a, const Cell& b, const Condition& condition, double reach, double* x,
                                  bool isOnCurve, bool goesOn) const {
  const double c[4] = {a.c[0], a.c[1], b.c[0], b.c[1]};
  std::copy_n(c, 4, x);
  VekMoveToCommonNormal(pair_, x, condition.fixed, condition.value, isOnCurve);
  // Surfaces that bend almost alike in all directions are not there yet.
  if (goesOn && pair_.ComputeGap(x) > pair_.resolution)
    VekMoveToCommonNormal(pair_, x, condition.fixed, condition.value);
  const auto isHeld = [&] {
    for (int k = 0; k < 4; ++k)
      if (x[k] == pair_.domain.GetMin(k) || x[k] == pair_.domain.GetMax(k)) return true;
    return false;
  };
  if (condition.fixed < 0 && isHeld() && pair_.ComputeGap(x) > pair_.resolution) {
    StartFromSmaller(a, b, x);
    VekMoveToCommonNormal(pair_, x, -1, 0, isOnCurve);
  }
  return pair_.ComputeGap(x) <= pair_.resolution && IsNear(c, x, reach) &&
         (condition.fixed < 0 ||
          std::fabs(x[condition.fixed] - condition.value) * pair_.speed[condition.fixed] <= pair_.resolution) &&
         pair_.system->IsInSingularNeighbourhood(x);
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

#include "VekSectionSearch.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurface.h"

namespace {

// Where the normals of both cells are nearly parallel, sections change quickly, or do not exist. Limits the time spent
// there.
constexpr int kMostParallelCuts = 12;
constexpr int kMostFurtherCuts = 5;  // a blend may just cut a corner
constexpr int kMostCutsAtGraze = 8;  // it may leave nearly along a border, and come back soon
// The search also gives up after this many pairs without a blend. Where supports have many patches, there may be a
// blend on each. Where it gives up before it insists, another search looks for the rest; while it insists, fifteen
// times as many pairs led to no other blend between random surfaces.
constexpr long kMostPairs = 100000, kPairsOfPatch = 4;
// It insists for at least so many places for each pair that is left. A place in vain may leave two pairs: below 1,
// there is an end.
constexpr double kPlacesOfPair = 0.5;
// Unless more than this part of the places led to where the supports touch each other: along a line they do so in any
// number of pairs.
constexpr double kMostTouches = 0.95;

}  // namespace

VekSectionSearch::VekSectionSearch(const VekBlendSide* sides, const std::vector<VekMathIntervalND>& parts, double size,
                                   VekSectionTest mayHold, int patience)
    : sides_(sides),
      parts_(parts),
      size_(size),
      patience_(patience),
      mostPairs_(kMostPairs),
      mayHold_(std::move(mayHold)) {
  for (int i = 0; i < 2; ++i) {
    int rows[2];
    sides[i].GetSurface()->GetNumberOfPatches(rows[0], rows[1]);
    mostPairs_ += kPairsOfPatch * (long{rows[0]} * rows[1] - 1);
  }
  for (const VekMathIntervalND& part : parts) {
    Pair pair = {};
    for (int i = 0; i < 2; ++i) pair.cells[i] = FindRoot(i, part);
    Add(pair);
  }
}

// Parts have cells in common.
int VekSectionSearch::FindRoot(int side, const VekMathIntervalND& part) {
  VekBallCell whole;
  for (int k = 0; k < 2; ++k) whole.low[k] = part.GetMin(2 * side + k), whole.high[k] = part.GetMax(2 * side + k);
  const std::deque<VekBallCell>& tree = trees_[side];
  const auto known = std::find_if(tree.begin(), tree.end(), [&](const VekBallCell& cell) {
    return std::equal(cell.low, cell.low + 2, whole.low) && std::equal(cell.high, cell.high + 2, whole.high);
  });
  return known == tree.end() ? Measure(side, whole) : static_cast<int>(known - tree.begin());
}

int VekSectionSearch::Measure(int side, VekBallCell cell) {
  cell.halves = -1;
  cell.Measure(sides_[side], 0, true, 0);
  trees_[side].push_back(cell);
  return static_cast<int>(trees_[side].size()) - 1;
}

void VekSectionSearch::Cut(const Pair& pair, int side) {
  const size_t index = size_t(pair.cells[side]);
  if (trees_[side][index].halves < 0) {
    VekBallCell halves[2] = {trees_[side][index], trees_[side][index]};
    halves[0].high[halves[0].axis] = halves[1].low[halves[0].axis] = halves[0].cut;
    const int first = Measure(side, halves[0]);
    Measure(side, halves[1]);
    trees_[side][index].halves = first;
  }
  for (int k = 0; k < 2; ++k) {
    Pair half = pair;
    half.cells[side] = trees_[side][index].halves + k;
    Add(half);
  }
}

int VekSectionSearch::FindLarger(const Pair& pair) const { return GetCell(pair, 1).reach > GetCell(pair, 0).reach; }

// Returns -1 when they are small enough.
int VekSectionSearch::ChooseCut(Pair& pair, const VekSectionCells& cells) const {
  constexpr double kBulge = 0.5;    // of a section, by which a cell may rise above its tangent plane
  constexpr double kUnclear = 0.5;  // of the angle between the normals
  const VekBallCell &a = GetCell(pair, 0), &b = GetCell(pair, 1);
  if (!a.isFlat || !b.isFlat) return a.isFlat ? 1 : b.isFlat ? 0 : FindLarger(pair);
  const double bulges[2] = {a.reach * a.turn, b.reach * b.turn};
  if (std::max(bulges[0], bulges[1]) > kBulge * size_) return bulges[1] > bulges[0];
  if (a.turn + b.turn <= kUnclear * std::max(cells.leastAngle, 0.5 * cells.mostAngle) ||
      pair.parallelCuts >= kMostParallelCuts)
    return -1;
  ++pair.parallelCuts;
  return b.turn > a.turn;
}

// Moves a place on a surface by a way in its tangent plane, within a cell.
static void Move(const VekBlendContact& from, const VekMathVector& way, const VekBallCell& cell, double* uv) {
  double steps[2];
  if (!from.FindMove(way, steps)) return;
  for (int k = 0; k < 2; ++k) uv[k] = std::clamp(uv[k] + steps[k], cell.low[k], cell.high[k]);
}

// In a much larger cell, takes the place below the middle of the other one. In cells larger than a section, both stand
// on its side of the line where the surfaces meet.
void VekSectionSearch::FindMiddles(double* x) const {
  constexpr double kMuchLarger = 2;
  for (int k = 0; k < 4; ++k) {
    const VekBallCell& cell = GetCell(current_, k / 2);
    x[k] = 0.5 * (cell.low[k % 2] + cell.high[k % 2]);
  }
  VekBlendContact contacts[2];
  const int larger = FindLarger(current_);
  if (GetCell(current_, larger).reach > kMuchLarger * GetCell(current_, 1 - larger).reach) {
    sides_[larger].Eval(x + 2 * larger, false, contacts[larger]);
    Move(contacts[larger], GetCell(current_, 1 - larger).middle - contacts[larger].P, GetCell(current_, larger),
         x + 2 * larger);
  }
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, false, contacts[i]);
  for (int i = 0; i < 2; ++i) {
    const VekMathVector own = contacts[i].N * sides_[i].GetSide(), other = contacts[1 - i].N * sides_[1 - i].GetSide(),
                        inwards = other - own * (own * other);
    const double sine = inwards.Norm();
    if (GetCell(current_, i).reach > size_ && sine > 0)
      Move(contacts[i], inwards * (0.5 * size_ / sine), GetCell(current_, i), x + 2 * i);
  }
}

// Where the spine comes back, or a size turns back along it, each of its places gives a pair of its own.
bool VekSectionSearch::CutSpine() {
  const std::vector<VekMathInterval>& places = places_.stretches;
  if (places.size() < 2) return false;
  const auto isJoint = [&](size_t i) {
    return i > 0 && i < places.size() && places[i - 1].GetMax() >= places[i].GetMin();
  };
  for (size_t i = 0; i < places.size(); ++i) {
    current_.onSpine = places[i], current_.isBesideTurn = isJoint(i) || isJoint(i + 1);
    Add(current_);
  }
  return true;
}

void VekSectionSearch::KeepOnSpine(double& place) const {
  if (current_.isRest || !current_.onSpine.Contains(place)) place = current_.onSpine.Middle();
}

void VekSectionSearch::MoveContacts(const VekMathVector& way, double* x) const {
  for (int i = 0; i < 2; ++i) {
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, false);
    Move(contact, way, GetCell(current_, i), x + 2 * i);
  }
}

// Between flat cells, too, a blend may end on a border as its size grows, and come back there.
void VekSectionSearch::LeaveRestOfSpine(double end, bool isLow) {
  constexpr double kAside = 0.01;  // of a section
  if (places_.stretches.empty()) return;
  Pair rest = current_;
  rest.isRest = true, rest.furtherCuts = kMostFurtherCuts;
  rest.onSpine = isLow ? VekMathInterval(current_.onSpine.GetMin(), end - kAside * size_)
                       : VekMathInterval(end + kAside * size_, current_.onSpine.GetMax());
  if (rest.onSpine.GetMin() < rest.onSpine.GetMax()) Add(rest);
}

// A cell whose normals turn within less than this length is never flat, and no support.
bool VekSectionSearch::IsEdge(const VekBallCell& cell) const {
  constexpr double kSharp = 1e-6;  // of a section
  return !cell.isFlat && cell.high[cell.axis] - cell.low[cell.axis] < kSharp * size_;
}

bool VekSectionSearch::TakeNext() {
  const bool insists = pairs_.empty();
  std::deque<Pair>& pairs = insists ? insisting_ : pairs_;
  if (!insists) easy_ = done_;
  const Effort last = {std::max(atBlend_.pairs, insists ? easy_.pairs : 0),
                       std::max(atBlend_.places, insists ? easy_.places : 0),
                       std::max(atBlend_.touches, insists ? easy_.touches : 0)};
  const bool isTouch = double(done_.touches - last.touches) > kMostTouches * double(done_.places - last.places);
  const Effort most = {insists ? std::max(kMostPairs, easy_.pairs) : mostPairs_,
                       std::max({long{patience_}, insists ? easy_.places : 0,
                                 insists && !isTouch ? static_cast<long>(kPlacesOfPair * double(pairs.size())) : 0})};
  if (pairs.empty() || done_.pairs - last.pairs >= most.pairs || done_.places - last.places >= most.places)
    return false;
  current_ = pairs.front();
  pairs.pop_front();
  return true;
}

bool VekSectionSearch::Next(double* x) {
  while (TakeNext()) {
    VekMathInterruption::Check();
    ++done_.pairs;
    const VekBallCell* const both[2] = {&GetCell(current_, 0), &GetCell(current_, 1)};
    VekSectionCells cells(sides_, both);
    places_.stretches.clear(), places_.areSeveral = false;
    cells.onSpine = current_.onSpine, cells.places = &places_;
    if (IsEdge(*both[0]) || IsEdge(*both[1]) || !mayHold_(cells)) continue;
    const std::vector<VekMathInterval>& stretches = places_.stretches;
    if (!stretches.empty()) current_.onSpine = {stretches.front().GetMin(), stretches.back().GetMax()};
    if (const int cut = ChooseCut(current_, cells); cut >= 0) {
      Cut(current_, cut);
      continue;
    }
    if (CutSpine()) continue;
    if (known_.PassThrough(*both[0], *both[1], current_.onSpine)) {
      if (MayHoldMore()) CutFurther();
      continue;
    }
    FindMiddles(x);
    ++done_.places;
    return true;
  }
  return false;
}

bool VekSectionSearch::IsInside(const VekMathIntervalND& part, const double* x, int k) {
  constexpr double kHair = 1e-6;  // of a surface
  return part.GetInterval(k).Contains(x[k], -kHair * part.GetInterval(k).Length());
}

// Whether a contact reaches a border nearly along it at this end of a blend.
bool VekSectionSearch::IsGrazing(const double* end, const double* next) const {
  constexpr double kNearlyAlong = 0.3;  // sine of the angle
  for (int i = 0; i < 2; ++i) {
    const VekBlendContact contact = sides_[i].Eval(end + 2 * i, false);
    const double move[2] = {next[2 * i] - end[2 * i], next[2 * i + 1] - end[2 * i + 1]};
    const double across[2] = {contact.Pu.Norm() * std::fabs(move[0]), contact.Pv.Norm() * std::fabs(move[1])};
    for (int k = 0; k < 2; ++k)
      if (across[k] < kNearlyAlong * contact.GetWay(move).Norm() &&
          std::none_of(parts_.begin(), parts_.end(), [&](const auto& part) { return IsInside(part, end, 2 * i + k); }))
        return true;
  }
  return false;
}

void VekSectionSearch::AddKnown(const VekMathSetOfPointsND& track) {
  known_.Add(track);
  atBlend_ = done_;
  const int last = track.GetNumberOfPoints() - 1;
  if (std::equal(track[0], track[0] + 4, track[last])) return;
  for (const int k : {0, last}) {
    const double* const x = track[k];
    const bool isInside = std::any_of(parts_.begin(), parts_.end(), [&](const VekMathIntervalND& part) {
      return IsInside(part, x, 0) && IsInside(part, x, 1) && IsInside(part, x, 2) && IsInside(part, x, 3);
    });
    const bool isGrazing = !isInside && IsGrazing(x, track[k == 0 ? 1 : last - 1]);
    if (isInside || isGrazing) ends_.push_back({{x[0], x[1], x[2], x[3]}, isGrazing});
    if (!isInside && track.GetDimension() > 4) LeaveRestOfSpine(x[4], x[4] < track[last - k][4]);
  }
}

bool VekSectionSearch::IsBesideEnd(bool mustGraze) const {
  constexpr double kSlack = 0.1;  // of a cell
  return std::any_of(ends_.begin(), ends_.end(),
                     [&](const End& end) { return (end.isGrazing || !mustGraze) && IsBeside(end.x, kSlack); });
}

bool VekSectionSearch::MayHoldMore() const { return places_.areSeveral || IsBesideEnd(false); }

bool VekSectionSearch::IsBeside(const double* x) const {
  constexpr double kSlack = 3;  // of a cell: farther away another pair is nearer
  return IsBeside(x, kSlack);
}

bool VekSectionSearch::IsBeside(const double* x, double slack) const {
  for (int k = 0; k < 4; ++k) {
    const VekBallCell& cell = GetCell(current_, k / 2);
    const double most = slack * (cell.high[k % 2] - cell.low[k % 2]);
    if (x[k] < cell.low[k % 2] - most || x[k] > cell.high[k % 2] + most) return false;
  }
  return true;
}

void VekSectionSearch::CutFurther() {
  if (current_.furtherCuts >= (IsBesideEnd(true) ? kMostCutsAtGraze : kMostFurtherCuts)) return;
  ++current_.furtherCuts;
  Cut(current_, FindLarger(current_));
}

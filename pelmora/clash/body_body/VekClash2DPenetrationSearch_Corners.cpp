// Ways out that lead into a notch, or past other edges than those of the common area.

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <queue>

#include "VekClash2DContext.h"
#include "VekClash2DFreeMoves.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DPenetrationSearch.h"
#include "VekClash2DStretches.h"
#include "VekClash2DStrips.h"
#include "VekClash2DTouch.h"
#include "VekClash2DTouchCollector.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"
#include "VekMathNxNFullMatrix.h"

constexpr double kBeside = VekClash2DTouch::kBeside;

// Moves of the first body: a square in the plane of all of them.
struct VekClash2DPenetrationSearch::Square {
  VekMathVector2D middle;
  double half, least;     // the shortest move in it
  bool isOfMany = false;  // cut from one after whose moves many touch

  double GetRadius() const { return std::numbers::sqrt2 * half; }
  std::array<double, 3> GetKey() const { return {middle[0], middle[1], half}; }
  bool Has(const VekMathVector2D& move, double near) const {
    return std::fabs(move[0] - middle[0]) <= half + near && std::fabs(move[1] - middle[1]) <= half + near;
  }
  double GetLongest() const { return std::hypot(std::fabs(middle[0]) + half, std::fabs(middle[1]) + half); }
  Square GetQuarter(int i) const {
    const double quarter = half / 2;
    const VekMathVector2D between = middle + VekMathVector2D(i % 2 ? quarter : -quarter, i / 2 ? quarter : -quarter);
    return {between, quarter,
            std::hypot(std::max(0.0, std::fabs(between[0]) - quarter), std::max(0.0, std::fabs(between[1]) - quarter)),
            true};
  }
  bool operator<(const Square& other) const { return least > other.least; }  // the shortest move comes first
};

// Which places come to touch an edge after moves from a square. With slides, of those that do so after the same moves
// one is taken. Returns false when there are more than `most`. `within`: only what touches there.
bool VekClash2DPenetrationSearch::CollectTouches(const Square& square, size_t most, std::vector<Touch>& touches,
                                                 std::vector<Slide>* slides, const VekMathBox* within) const {
  VekClash2DTouchCollector collector(*bodies_[0]->GetContext().tolerance, square.middle, square.half, touches, slides);
  const auto mayTouch = [&](const VekMathBox& a, const VekMathBox& b) { return collector.MayTouch(a, b, within); };
  using Part = VekClashBody::Part;
  const auto addBoth = [&](const Part& first, const Part& second) {
    collector.AddBoth(first, second);
    return touches.size() <= most;
  };
  const std::vector<Part>&first = bodies_[0]->GetParts(), &second = bodies_[1]->GetParts();
  const VekBoxTree &firstBoxes = bodies_[0]->GetPartBoxes(), &secondBoxes = bodies_[1]->GetPartBoxes();
  // Common areas may end on an edge.
  const auto visitPlaces = [&](const VekClash2DNewOverlaps::Places& ofFirst,
                               const VekClash2DNewOverlaps::Places& ofSecond) {
    const auto addEnd = [&](const VekClash2DNewOverlaps::Edge& one, const Part& part) {
      collector.AddPlace(*one.edge, one.low, one.edge->EvalPoint2D(one.low), part, one.body == 0 ? 1 : -1);
      return touches.size() <= most;
    };
    return VekBoxTree::VisitPairsWhere(*ofFirst.boxes, secondBoxes, mayTouch,
                                       [&](int i, int k) {
                                         return addEnd(ofFirst.all[static_cast<size_t>(i)],
                                                       second[static_cast<size_t>(k)]);
                                       }) &&
           VekBoxTree::VisitPairsWhere(firstBoxes, *ofSecond.boxes, mayTouch, [&](int i, int k) {
             return addEnd(ofSecond.all[static_cast<size_t>(k)], first[static_cast<size_t>(i)]);
           });
  };
  if (!looksNear_)
    return (!mayOthersGrow_ || visitPlaces(newOverlaps_->GetEnds(0), newOverlaps_->GetEnds(1))) &&
           VekBoxTree::VisitPairsWhere(firstBoxes, secondBoxes, mayTouch, [&](int i, int k) {
             return addBoth(first[static_cast<size_t>(i)], second[static_cast<size_t>(k)]);
           });
  // What lies on the border of the region, with all of the other body.
  if (!visitPlaces(ownPlaces_[0], ownPlaces_[1])) return false;
  const std::vector<size_t>* const own = own_;
  return VekBoxTree::VisitPairsWhere(*ownBoxes_[0], secondBoxes, mayTouch,
                                     [&](int i, int k) {
                                       return addBoth(first[own[0][static_cast<size_t>(i)]],
                                                      second[static_cast<size_t>(k)]);
                                     }) &&
         VekBoxTree::VisitPairsWhere(firstBoxes, *ownBoxes_[1], mayTouch, [&](int i, int k) {
           return std::ranges::binary_search(own[0], static_cast<size_t>(i)) ||
                  addBoth(first[static_cast<size_t>(i)], second[own[1][static_cast<size_t>(k)]]);
         });
}

void VekClash2DPenetrationSearch::AddParts(const VekClashEdge& edge, double low, double high) {
  const size_t k = &edge.GetBody() != bodies_[0];
  const std::vector<VekClashBody::Part>& parts = bodies_[k]->GetParts();
  for (auto i =
           std::ranges::lower_bound(parts, edge.GetIndex(), {}, [](const auto& one) { return one.edge->GetIndex(); });
       i != parts.end() && i->edge == &edge; ++i) {
    const VekClashEdge::Mark* const ends = &edge.GetMarks()[i->mark];
    if (ends[0].t <= high && ends[1].t >= low) own_[k].push_back(static_cast<size_t>(i - parts.begin()));
  }
}

void VekClash2DPenetrationSearch::CollectOwnParts() {
  for (const size_t k : {0, 1}) {
    for (const Piece& piece : pieces_[k]) {
      if (&piece.edge->GetBody() != bodies_[k]) continue;
      AddParts(*piece.edge, piece.low, piece.high);
      for (const double t : {piece.low, piece.high})
        ownPlaces_[k].all.push_back({static_cast<int>(k), piece.edge, t, t});
    }
    for (const int i : corners_[k]) {
      const VekClashEdge& edge = *bodies_[k]->GetEdges()[static_cast<size_t>(i)];
      AddParts(edge, edge.GetFrom(), edge.GetFrom());
    }
    std::ranges::sort(own_[k]);
    own_[k].erase(std::ranges::unique(own_[k]).begin(), own_[k].end());
    std::vector<VekMathBox> boxes;
    for (const size_t i : own_[k]) boxes.push_back(bodies_[k]->GetPartBoxes()[static_cast<int>(i)]);
    ownBoxes_[k] = std::make_unique<VekBoxTree>(boxes);
    ownPlaces_[k].Sort();
  }
}

// Moves places along their curves until they touch exactly. Returns false when they do not.
bool VekClash2DPenetrationSearch::Settle(Touch* touches, int count, VekMathVector2D& move) const {
  constexpr int kSteps = 12;
  const double near = 0.1 * bodies_[0]->GetContext().tolerance->Epsg();
  if (touches[0].IsExact() && touches[count - 1].IsExact()) return true;
  // Unknowns: the move, and for each touch u, and t where it slides.
  int size = 2;
  for (int i = 0; i < count; ++i) size += 1 + touches[i].Slides();
  for (int step = 0; step < kSteps; ++step) {
    VekMathNxNFullMatrix J(size);
    double f[6], gap = 0;
    for (int row = 0; row < size; ++row)
      for (int column = 0; column < size; ++column) J.SetCoef(row, column, 0);
    for (int i = 0, row = 0, column = 2; i < count; ++i) {
      const Touch& touch = touches[i];
      const VekClashEdge &edge = *touch.edge, &other = *touch.other;
      const double t = touch.t[0], u = touch.u[0];
      const VekMathVector2D miss = edge.EvalPoint2D(t) + touch.sense * move - other.EvalPoint2D(u),
                            along = other.EvalTangent2D(u);
      VekMathVector2D own, bend;  // asked of tangents and feet only: they cost as much again
      if (touch.Slides()) own = edge.EvalTangent2D(t);
      if (touch.Slides() || count == 1) bend = other.EvalSecondDerivative2D(u);
      gap = std::max(gap, miss.Norm());
      for (int c = 0; c < 2; ++c, ++row) {
        f[row] = -miss[c], J.SetCoef(row, c, touch.sense), J.SetCoef(row, column, -along[c]);
        if (touch.Slides()) J.SetCoef(row, column + 1, own[c]);
      }
      if (touch.Slides()) {  // tangent
        f[row] = -(own ^ along), J.SetCoef(row, column, own ^ bend);
        J.SetCoef(row++, column + 1, edge.EvalSecondDerivative2D(t) ^ along);
      }
      if (count == 1) {  // square to the outline
        f[row] = -(move * along), J.SetCoef(row, 0, along[0]), J.SetCoef(row, 1, along[1]);
        J.SetCoef(row++, column, move * bend);
      }
      column += 1 + touch.Slides();
    }
    if (J.Solve(f) != VekMathOK) return false;
    double change = std::hypot(f[0], f[1]);
    move += VekMathVector2D(f[0], f[1]);
    for (int i = 0, column = 2; i < count; ++i) {
      Touch& touch = touches[i];
      change = std::max(change, std::fabs(f[column]) * touch.other->GetSpeed());
      touch.u[0] = std::clamp(touch.u[0] + f[column++], touch.other->GetLow(), touch.other->GetHigh());
      if (touch.Slides()) touch.t[0] = std::clamp(touch.t[0] + f[column++], touch.low, touch.high);
    }
    if (gap <= near && change <= near) return true;
  }
  return false;
}

// The same for two touches from which that does not lead to a move: where a round outline rolls along one that is about
// as round, the touch runs far for a short move. The parts of both that cross are looked at.
std::optional<VekClash2DPenetrationSearch::Way> VekClash2DPenetrationSearch::SettleInParts(const Touch& first,
                                                                                           const Touch& second) const {
  constexpr int kHalvings = 4;  // they cost less than to settle, and nearly all touches turn out not to cross
  const double near = bodies_[0]->GetContext().tolerance->Resolution();
  struct Pair {
    std::array<Touch, 2> touches;
    int halvings;
  };
  std::vector<Pair> open = {{{first, second}, 0}};
  while (!open.empty()) {
    const auto [whole, halvings] = open.back();
    open.pop_back();
    const double lengths[2] = {(whole[0].move[1] - whole[0].move[0]).Norm(),
                               (whole[1].move[1] - whole[1].move[0]).Norm()};
    const size_t longer = lengths[1] > lengths[0];
    if (lengths[longer] <= near || (whole[longer].u[1] - whole[longer].u[0]) * whole[longer].other->GetSpeed() <= near)
      continue;
    for (const Touch& half : whole[longer].Halve()) {
      std::array<Touch, 2> parts = whole;
      parts[longer] = half;
      const VekMathVector2D way = parts[0].move[1] - parts[0].move[0], other = parts[1].move[1] - parts[1].move[0],
                            apart = parts[1].move[0] - parts[0].move[0];
      const double sine = way ^ other, s = (apart ^ other) / sine, r = (apart ^ way) / sine;
      if (!(s >= -kBeside && s <= 1 + kBeside && r >= -kBeside && r <= 1 + kBeside)) continue;
      open.push_back({parts, halvings + 1});
      if (open.back().halvings % kHalvings != 0) continue;
      Way found{parts[0].move[0] + s * way, {parts[0], parts[1]}, false};
      for (const int i : {0, 1})
        found.touch[i].t[0] = std::lerp(parts[size_t(i)].t[0], parts[size_t(i)].t[1], std::clamp(i ? r : s, 0., 1.)),
        found.touch[i].u[0] = std::lerp(parts[size_t(i)].u[0], parts[size_t(i)].u[1], std::clamp(i ? r : s, 0., 1.));
      if (Settle(found.touch, 2, found.move)) return found;
    }
  }
  return std::nullopt;
}

// Whether a move leaves nothing of the region in the other body, also between the places that are compared first, takes
// nothing else into it, and does not take both bodies to the same side of an outline.
bool VekClash2DPenetrationSearch::LeavesNothing(const VekMathVector2D& move) const {
  for (const int k : {0, 1})
    if (border_[k]->FindWhere((k ? -1 : 1) * move, newOverlaps_->GetLeastDepth(), [&](const auto& one) {
          return newOverlaps_->IsInside(k, *one.edge, one.low, one.high, move, false);
        }))
      return false;
  return countsOnlyRegion_ || !newOverlaps_->Has(move);
}

bool VekClash2DPenetrationSearch::AreKnownRefuted(const VekMathVector2D& move, double radius) {
  const double depth = radius + bodies_[0]->GetContext().tolerance->Epsg();
  if (witnesses_.HaveRefuted(move, depth)) return true;
  if (places_[0].empty() && places_[1].empty()) CollectPlaces();
  for (const int k : {0, 1})
    if (!places_[k].empty() && witnesses_.Refutes(k, hull_[k][GetHindmost(k, move)].place, move, depth)) return true;
  return witnesses_.Refute(move, depth);
}

// Whether each move within a radius of this one leaves a place of the region in the other body.
bool VekClash2DPenetrationSearch::LeaveBorder(const VekMathVector2D& move, double radius) {
  const double depth = radius + bodies_[0]->GetContext().tolerance->Epsg();
  return witnesses_.Hear(0, border_[0]->FindInside(move, depth, false)) ||
         witnesses_.Hear(1, border_[1]->FindInside(-1 * move, depth, false));
}

// The same for places inside the region. Only these refute moves that lay outlines upon each other.
bool VekClash2DPenetrationSearch::LeaveInside(const VekMathVector2D& move, double radius) {
  const double depth = radius + bodies_[0]->GetContext().tolerance->Epsg();
  return witnesses_.Hear(0, border_[0]->FindBesideInside(move, depth)) ||
         witnesses_.Hear(1, border_[1]->FindBesideInside(-1 * move, depth));
}

std::optional<VekClash2DFreeMoves> VekClash2DPenetrationSearch::FindFreeMoves(const Square& square, bool isStrict,
                                                                              bool isForAll,
                                                                              const VekClash2DStrips* strips,
                                                                              std::vector<Slide>& slides,
                                                                              std::vector<Touch>& touches) const {
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  VekClash2DFreeMoves free(square.middle, square.half + near, strips);
  std::ranges::sort(slides, {}, &Slide::edge);
  std::vector<bool> isKept(touches.size(), true);
  for (size_t i = 0, next; i < slides.size(); i = next) {
    const Slide& slide = slides[i];
    for (next = i + 1; next < slides.size() && slides[next].edge == slide.edge;) ++next;
    // Where a second edge passes, the corner may lie in a notch or behind the body.
    if (next > i + 1 || !slide.isPassing) continue;
    const int body = &slide.edge->GetBody() == bodies_[0] ? 0 : 1;
    if ((isForAll || !std::ranges::binary_search(corners_[body], slide.edge->GetIndex())) &&
        (!isStrict || !newOverlaps_->IsCornerOutside(*slide.edge)))
      continue;
    if (!free.Keep(slide.on - near * slide.free, slide.free, static_cast<int>(slide.touch))) return std::nullopt;
    isKept[slide.touch] = false;
  }
  size_t kept = 0;
  for (size_t i = 0; i < touches.size(); ++i)
    if (!touches[i].IsStraight() ||
        (isKept[i] ? free.IsReached(touches[i].move[0], touches[i].move[1], near) : free.IsBorder(static_cast<int>(i))))
      touches[kept++] = touches[i];
  touches.resize(kept);
  return free;
}

// Where on the chord of a touch the move is square to it. A curve may turn much faster than its chord tells.
static double FindFoot(const VekClash2DTouch& touch) {
  const VekMathVector2D chord = touch.move[1] - touch.move[0];
  if (touch.IsExact()) return -(touch.move[0] * chord) / chord.SquareNorm();
  double rise[2];
  for (int end = 0; end < 2; ++end) rise[end] = touch.move[end] * touch.other->EvalAround2D(touch.u[end]);
  return rise[0] / (rise[0] - rise[1]);
}

// Where the chords of two touches cross, or where one is square to its move; the shortest move comes first.
std::vector<VekClash2DPenetrationSearch::Seed> VekClash2DPenetrationSearch::GetSeeds(const Square& square,
                                                                                     const VekClash2DFreeMoves& free,
                                                                                     const std::vector<Touch>& touches,
                                                                                     double shortest,
                                                                                     double longest) const {
  // Sines. Chords of one curve cross flatly again and again.
  constexpr double kParallel = 1e-6, kFlat = 0.05, kFlattest = 0.002;
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double near = tolerance.Epsg();
  shortest = std::max(shortest, tolerance.Resolution());
  std::vector<Seed> seeds;
  const auto add = [&](const VekMathVector2D& move, const Touch& a, const Touch& b, double s, double r, double beside) {
    const double length = move.Norm();
    const bool isExact = a.IsExact() && b.IsExact(), isStraight = a.IsStraight() && b.IsStraight();
    const double slack = isStraight ? near : beside;
    if (length >= shortest - slack && length <= longest + slack &&
        (!isStraight || (square.Has(move, near) && free.Has(move, near))))
      seeds.push_back(
          {length - slack, move, {&a, &b}, {std::clamp(s, 0.0, 1.0), std::clamp(r, 0.0, 1.0)}, isExact, slack});
  };
  // Of many waves that leave as many teeth, the touches run nearly square to the way out, and cross flatly there. Moves
  // in one direction to each of them hold a way out that is hardly longer than the one where two cross.
  const bool areWaved = newOverlaps_->AreMany() && !looksNear_ && !mayOthersGrow_ &&
                        std::ranges::any_of(touches, [](const Touch& one) { return !one.IsStraight(); });
  const auto addAhead = [&](const Touch& a) {
    const VekMathVector2D way = a.move[1] - a.move[0];
    const double sine = way ^ square.middle;
    if ((a.Slides() && !a.IsStraight()) || std::fabs(way * square.middle) > kFlat * std::fabs(sine)) return;
    const double part = -(a.move[0] ^ square.middle) / sine;
    if (!(part >= 0 && part <= 1)) return;
    const VekMathVector2D move =
        a.sense * (a.other->EvalPoint2D(std::lerp(a.u[0], a.u[1], part)) - a.edge->EvalPoint2D(a.t[0]));
    const double length = move.Norm();
    if (length < shortest || length > longest) return;
    seeds.push_back({length, move, {&a, &a}, {part, part}, false, near});
    seeds.back().isAhead = true;
  };
  for (size_t i = 0; i < touches.size(); ++i) {
    const Touch& a = touches[i];
    const VekMathVector2D way = a.move[1] - a.move[0];
    const double length = way.Norm();
    if (!(length > near)) continue;
    if (areWaved) addAhead(a);
    const double slack = a.IsStraight() ? near / length : kBeside, foot = FindFoot(a);
    if (foot > -slack && foot < 1 + slack) add(a.move[0] + foot * way, a, a, foot, foot, 2 * kBeside * length);
    for (size_t k = 0; k < i; ++k) {
      const Touch& b = touches[k];
      const VekMathVector2D other = b.move[1] - b.move[0], apart = b.move[0] - a.move[0];
      const double otherLength = other.Norm(), sine = way ^ other,
                   flat = a.IsStraight() && b.IsStraight() ? kParallel
                          : crossesFlatly_                 ? kFlattest
                                                           : kFlat;
      if (!(std::fabs(sine) > flat * length * otherLength)) continue;
      const double s = (apart ^ other) / sine, r = (apart ^ way) / sine;
      // Where chords cross flatly, the curves do so farther away.
      const double beside = a.IsStraight() && b.IsStraight()
                                ? near
                                : kBeside * (length + otherLength) * length * otherLength / std::fabs(sine);
      if (s >= -beside / length && s <= 1 + beside / length && r >= -beside / otherLength &&
          r <= 1 + beside / otherLength)
        add(a.move[0] + s * way, a, b, s, r, beside);
    }
  }
  std::ranges::sort(seeds, {}, &Seed::least);
  return seeds;
}

// Looks at all moves shorter than a length, the shortest first: squares of them are cut into quarters until a place
// refutes them all, or few places touch an edge.
class VekClash2DPenetrationSearch::MoveSearch {
 public:
  MoveSearch(VekClash2DPenetrationSearch& region, double longest)
      : in_(region),
        newOverlaps_(*region.newOverlaps_),
        tolerance_(*region.bodies_[0]->GetContext().tolerance),
        near_(tolerance_.Epsg()),
        mayEnd_(region.mayOthersGrow_ || (region.looksNear_ && !region.countsOnlyRegion_)),
        isStrict_(!region.looksNear_ && !region.mayOthersGrow_),
        shortest_(longest - tolerance_.Resolution()) {
    if (in_.looksNear_ && !in_.ownBoxes_[0]) in_.CollectOwnParts();
    const VekClashBody *const first = in_.bodies_[0], *const second = in_.bodies_[1];
    // A sieve may touch a bar with thousands of corners. Then only those beside the region count, unless others are
    // looked at.
    constexpr size_t kFewParts = 200;
    isLocal_ = in_.looksNear_ && !in_.pieces_[0].empty() && !in_.pieces_[1].empty() &&
               first->GetParts().size() + second->GetParts().size() > kFewParts;
    // Bodies of many sides touch each other with many at once. To compare more than some hundred costs more than to
    // cut.
    constexpr size_t kFewTouches = 32, kOfTouches = 32;
    most_ = kFewTouches;
    if (!in_.looksNear_ && !in_.mayOthersGrow_)
      most_ += static_cast<size_t>(first->GetNumberOfEdges() + second->GetNumberOfEdges()) / kOfTouches;
    // All regions cut the same squares.
    const double past = std::max(longest, in_.GetWayPastOutline() + 2 * tolerance_.Resolution());
    open_.push({{0, 0}, std::ldexp(past, -static_cast<int>(std::log2(past / longest))), 0});
  }

  std::vector<Candidate> Run() {
    // Many regions have the same way out, each with touches of its own.
    const bool isShared = newOverlaps_.AreMany() && !in_.countsOnlyRegion_;
    if (isShared)
      for (const Way& way : newOverlaps_.GetWays())
        if (way.move.Norm() <= GetMost() && in_.LeadsOut(way.move)) Keep(way, lent_);
    while (!open_.empty() && !IsDone(open_.top().least)) {
      const Square square = open_.top();
      open_.pop();
      if (mayEnd_) newOverlaps_.AddWork(kOfSquare);
      VekMathInterruption::Check();
      if (square.GetLongest() < in_.leastDepth_ - near_) continue;
      in_.looksNear_ ? LookNear(square) : LookEverywhere(square);
    }
    std::vector<Candidate> found;
    for (const Way& way : ways_.empty() ? lent_ : ways_) {
      if (isShared) newOverlaps_.AddWay(way);
      in_.AddTouches(way, found);
    }
    return found;
  }

 private:
  static constexpr size_t kOfSquare = 32, kOfTest = 2;  // steps along an outline that take as long

  void LookNear(const Square& square) {
    if (in_.AreKnownRefuted(square.middle, square.GetRadius()) || LeaveSome(square)) return;
    const VekMathBox beside = isLocal_ ? in_.GetBoxAfter(square.middle) : VekMathBox();
    if (!in_.CollectTouches(square, most_, touches_, &slides_, isLocal_ ? &beside : nullptr) && square.half > near_) {
      Cut(square);
    } else if (const auto free = in_.FindFreeMoves(square, false, false, nullptr, slides_, touches_)) {
      std::vector<Seed> seeds = in_.GetSeeds(square, *free, touches_, in_.leastDepth_, GetMost());
      Test(seeds);
    }
  }

  // What makes the bodies overlap anew does so for each region: from the second one on, a square keeps only the moves
  // that don't.
  void LookEverywhere(const Square& square) {
    VekClash2DMoves own;  // what only holds for this region is not kept
    const bool isOwn = in_.mayOthersGrow_ && !newOverlaps_.MayOthersGrow(square.middle, square.GetRadius());
    isStrict_ = isOwn || !in_.mayOthersGrow_;
    VekClash2DMoves& here = isOwn ? own : newOverlaps_.GetMoves(square.GetKey(), in_.mayOthersGrow_);
    std::optional<VekClash2DStrips> strips;
    if (AreRefuted(square, here) || AreRefutedInStrips(square, here, strips)) return;
    const bool isKnownSquare = here.visits++ > 0;
    constexpr size_t kOfNeedles = 160;  // where these refute moves together, it pays to cut sooner
    const size_t few = asked_ > kSeldom && DoStripsHelp() ? std::min(most_, kOfNeedles) : most_;
    if (!isKnownSquare) here.areMany = !in_.CollectTouches(square, few, touches_, &slides_) && square.half > near_;
    if (here.areMany) {
      if (isKnownSquare) here.areHarmful = AreQuartersHarmful(square);
      if (!*here.areHarmful && !LeaveSome(square)) Cut(square);
      return;
    }
    if (here.visits == 2) KeepSeeds(square, here);
    if (isKnownSquare) return Test(here.seeds);
    if (const auto free = in_.FindFreeMoves(square, isStrict_, false, strips ? &*strips : nullptr, slides_, touches_)) {
      std::vector<Seed> seeds = in_.GetSeeds(square, *free, touches_, in_.leastDepth_, GetMost());
      Test(seeds);
    }
  }

  // Whether each move of the square leaves some of the region in the other body.
  bool LeaveSome(const Square& square) {
    return in_.LeaveBorder(square.middle, square.GetRadius()) || in_.LeaveInside(square.middle, square.GetRadius());
  }

  bool AreRefuted(const Square& square, VekClash2DMoves& here) {
    const double radius = square.GetRadius();
    if (here.areHarmful.value_or(false) || in_.AreKnownRefuted(square.middle, radius)) return true;
    if (!here.areHarmful && isStrict_)
      here.areHarmful =
          newOverlaps_.AreEnlarging(square.middle, radius) || newOverlaps_.AreHarmful(square.middle, radius);
    if (!here.areHarmful) {
      if (LeaveSome(square)) return true;
      bool isForAll = true;
      const bool areBarred = newOverlaps_.AreBarred(square.middle, radius, isForAll);
      if (areBarred && !isForAll) return true;
      here.areHarmful = areBarred;
    }
    return *here.areHarmful;
  }

  // Needles refute moves together that none of them refutes alone. Strips cost more than to cut a square. They are
  // looked for once a search has cut more squares than most ever do, and seldom as long as they refute hardly any.
  bool AreRefutedInStrips(const Square& square, VekClash2DMoves& here, std::optional<VekClash2DStrips>& strips) {
    constexpr size_t kFewSquares = 500;
    if (!square.isOfMany || ++squares_ <= kFewSquares || !(DoStripsHelp() || squares_ % kSeldom == 0)) return false;
    ++asked_;
    if (!here.strips) {
      const double length = square.middle.Norm();
      here.strips.emplace(square.middle, square.half);
      if (isStrict_)
        here.areHarmful = here.strips->Refute(
            {{&newOverlaps_.GetOutside(0, length), 0, true}, {&newOverlaps_.GetOutside(1, length), 1, true}});
    }
    strips = here.strips;
    if (!*here.areHarmful && !strips->Refute({{in_.border_[0].get(), 0, false}, {in_.border_[1].get(), 1, false}}))
      return false;
    ++refuted_;
    return true;
  }
  bool DoStripsHelp() const { return kSeldom * refuted_ >= asked_; }

  void Cut(const Square& square) {
    for (int i = 0; i < 4; ++i) open_.push(square.GetQuarter(i));
  }
  bool AreQuartersHarmful(const Square& square) const {
    for (int i = 0; i < 4; ++i) {
      const VekClash2DMoves* const quarter = newOverlaps_.FindMoves(square.GetQuarter(i).GetKey(), in_.mayOthersGrow_);
      if (!quarter || !quarter->areHarmful.value_or(false)) return false;
    }
    return true;
  }

  // Those that may be ways out of any region.
  void KeepSeeds(const Square& square, VekClash2DMoves& here) {
    in_.CollectTouches(square, most_, touches_, &slides_);
    if (const auto free =
            in_.FindFreeMoves(square, isStrict_, true, here.strips ? &*here.strips : nullptr, slides_, touches_))
      here.seeds = in_.GetSeeds(square, *free, touches_, 0, HUGE_VAL);
    // What costs less is asked first.
    std::erase_if(here.seeds, [&](const Seed& seed) {
      if (in_.mayOthersGrow_) return seed.isExact && newOverlaps_.HasMostly() && newOverlaps_.Has(seed.move);
      return seed.isExact && (newOverlaps_.AreEnlarging(seed.move, 0) || newOverlaps_.AreKnownHarmful(seed.move, 0) ||
                              newOverlaps_.HasLarger(seed.move) || newOverlaps_.AreHarmful(seed.move, 0) ||
                              newOverlaps_.Has(seed.move));
    });
    // Of thousands hardly one is left.
    here.seeds.shrink_to_fit();
    here.areHarmful = here.seeds.empty();
    here.touches.reserve(2 * here.seeds.size());
    for (Seed& seed : here.seeds) {
      const bool isOne = seed.touch[0] == seed.touch[1];
      for (const Touch*& touch : seed.touch) {
        if (!isOne || &touch == &seed.touch[0]) here.touches.push_back(*touch);
        touch = &here.touches.back();
      }
    }
    newOverlaps_.Keep(here.touches.size() + here.seeds.size());
  }

  void Test(std::vector<Seed>& seeds) {
    for (Seed& seed : seeds) {
      if (IsDone(seed.least)) break;
      Test(seed);
    }
  }
  void Test(Seed& seed) {
    if (seed.isRefuted) return;
    if (mayEnd_) newOverlaps_.AddWork(kOfTest);
    const double slack = seed.isExact ? 0 : seed.slack;
    seed.isRefuted = isStrict_ && newOverlaps_.AreEnlarging(seed.move, slack);
    if (seed.isRefuted || in_.AreKnownRefuted(seed.move, slack)) return;
    if (isStrict_ && newOverlaps_.AreKnownHarmful(seed.move, slack)) return;
    if (seed.isExact && IsKnown(seed.move)) return;  // a known move beside a curve tells nothing of the exact one
    std::optional<Way> way;
    if (!seed.settled) {
      way = Settle(seed);
      seed.isRefuted = !way;
      if (!way) return;
      seed.settled = way->move;
    }
    const VekMathVector2D& move = *seed.settled;
    const double length = move.Norm();
    if (!(length <= GetMost() + near_ && length >= in_.leastDepth_ - near_ && length > tolerance_.Resolution()) ||
        IsKnown(move))
      return;
    seed.isRefuted = isStrict_ && newOverlaps_.HasLarger(move);
    if (seed.isRefuted || !in_.LeadsOut(move)) {
      refused_[next_++ % kRefused] = move;
      return;
    }
    if (!way) way = Settle(seed);
    Keep(*way, ways_);
  }

  std::optional<Way> Settle(const Seed& seed) const {
    const int count = seed.touch[0] == seed.touch[1] ? 1 : 2;
    std::optional<Way> way = Way{seed.move, {*seed.touch[0], *seed.touch[1]}, seed.isExact};
    for (int i = 0; i < 2; ++i)
      way->touch[i].t[0] = std::lerp(way->touch[i].t[0], way->touch[i].t[1], seed.part[i]),
      way->touch[i].u[0] = std::lerp(way->touch[i].u[0], way->touch[i].u[1], seed.part[i]);
    const bool slides = seed.touch[0]->Slides() || seed.touch[1]->Slides();
    if (seed.isAhead) return way;  // it touches already
    if (!in_.Settle(way->touch, count, way->move))
      way = count == 2 && slides ? in_.SettleInParts(*seed.touch[0], *seed.touch[1]) : std::nullopt;
    else if (count == 1)
      way->touch[1] = way->touch[0];
    return way;
  }

  bool IsKnown(const VekMathVector2D& move) const {
    const auto isSame = [&](const VekMathVector2D& other) {
      return (other - move).SquareNorm() <= tolerance_.SquareEpsg();
    };
    return std::ranges::any_of(refused_, isSame) ||
           std::ranges::any_of(ways_, [&](const Way& way) { return way.isExact && isSame(way.move); });
  }
  void Keep(const Way& way, std::vector<Way>& kept) {
    const double length = way.move.Norm();
    if (length < shortest_ - near_) ways_.clear(), lent_.clear();
    shortest_ = std::min(shortest_, length);
    kept.push_back(way);
  }
  // Gears have thousands of ways out that are equally long. After so many, others count when they are clearly shorter.
  double GetMost() const {
    constexpr size_t kMany = 16;
    constexpr double kGain = 1e-3;
    return ways_.size() >= kMany ? (1 - kGain) * shortest_ : shortest_ + (ways_.empty() && lent_.empty() ? 0 : near_);
  }
  bool IsDone(double least) const { return least > GetMost() || (mayEnd_ && newOverlaps_.IsWorkDone()); }

  VekClash2DPenetrationSearch& in_;
  VekClash2DNewOverlaps& newOverlaps_;
  const VekTolerance& tolerance_;
  const double near_;
  const bool mayEnd_;     // when it has worked enough
  bool isStrict_;         // no overlap may grow
  bool isLocal_ = false;  // only what touches beside the region counts
  size_t most_ = 0;       // touches that are compared
  std::priority_queue<Square> open_;
  double shortest_;
  std::vector<Way> ways_, lent_;  // the latter by other regions
  static constexpr size_t kRefused = 16;
  VekMathVector2D refused_[kRefused];  // the last ones
  size_t next_ = 0;
  std::vector<Touch> touches_;
  std::vector<Slide> slides_;
  static constexpr size_t kSeldom = 8;
  size_t squares_ = 0, asked_ = 0, refuted_ = 0;  // how often strips were, and did so
};

std::vector<VekClash2DPenetrationSearch::Candidate> VekClash2DPenetrationSearch::FindShorter(double longest,
                                                                                             bool looksNear,
                                                                                             bool countsOnlyRegion) {
  looksNear_ = looksNear, countsOnlyRegion_ = countsOnlyRegion;
  tested_.reset();
  return MoveSearch(*this, longest).Run();
}

// Of many directions the one in which the first body leaves the second one soonest. Where the places that part last lie
// on straight edges, these slide along each other to the shortest move.
VekClash2DPenetrationSearch::Candidate VekClash2DPenetrationSearch::GetPast() const {
  constexpr int kDirections = 64, kExactly = 12;
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  struct Place {
    const VekClashEdge* edge;
    double t, height;
  };
  const auto getFarthest = [&](int body, const VekMathVector2D& way) {
    const VekMathVector2D across(-way[1], way[0]);
    const auto getHeight = [&](const VekMathPoint2D& place) { return way[0] * place[0] + way[1] * place[1]; };
    Place most{nullptr, 0, -HUGE_VAL};
    const auto look = [&](const VekClashEdge& edge, double t, const VekMathPoint2D& place) {
      if (const double height = getHeight(place); height > most.height) most = {&edge, t, height};
    };
    const std::vector<VekClashBody::Part>& parts = bodies_[body]->GetParts();
    for (const VekClashBody::Part& part : parts)
      for (const size_t end : {0, 1}) {
        const VekClashEdge::Mark& mark = part.edge->GetMarks()[part.mark + end];
        look(*part.edge, mark.t, mark.place);
      }
    for (const VekClashBody::Part& part : parts) {
      const VekClashEdge::Mark* const ends = &part.edge->GetMarks()[part.mark];
      if (std::max(getHeight(ends[0].place), getHeight(ends[1].place)) + ends[0].beside <= most.height) continue;
      const double t = part.edge->FindAgainst(ends[0].t, ends[1].t, across, kExactly);
      look(*part.edge, t, part.edge->EvalPoint2D(t));
    }
    return most;
  };
  Candidate past{};
  past.depth = HUGE_VAL;
  for (int i = 0; i < kDirections; ++i) {
    const double angle = 2 * std::numbers::pi * i / kDirections;
    const VekMathVector2D way(std::cos(angle), std::sin(angle));
    const Place last = getFarthest(0, -1 * way), passed = getFarthest(1, way);
    const double length = last.height + passed.height;
    if (length >= past.depth) continue;
    const auto add = [&](double t, double u) {
      const VekMathPoint2D from = last.edge->EvalPoint2D(t), to = passed.edge->EvalPoint2D(u);
      const double depth = from.DistanceTo(to);
      if (depth < past.depth && (to - from) * way >= length - near)
        past = {{last.edge, passed.edge}, {t, u}, {from, to}, depth, {false, false}};
    };
    add(last.t, passed.t);
    add(last.t, GetNearest(GetWhole({passed.edge, 0, 0}), last.edge->EvalPoint2D(last.t) + length * way));
    add(GetNearest(GetWhole({last.edge, 0, 0}), passed.edge->EvalPoint2D(passed.t) - length * way), passed.t);
  }
  return past;
}

VekMathBox VekClash2DPenetrationSearch::GetBoxAfter(const VekMathVector2D& move) const {
  VekMathBox box = borderBoxes_[1];
  VekMathPoint ends[2];
  borderBoxes_[0].GetLow(ends[0]), borderBoxes_[0].GetHigh(ends[1]);
  for (const VekMathPoint& end : ends) box.AddInside(VekMathPoint(end[0] + move[0], end[1] + move[1], 0));
  return box;
}

// All places that touch after a move, those of the region if there are any. A sieve on a bar touches it with thousands,
// which all regions would tell: then only what lies beside the region is looked at.
void VekClash2DPenetrationSearch::AddTouches(const Way& way, std::vector<Candidate>& found) const {
  std::vector<Touch> touches(way.touch, way.touch + 2);
  // Of curves that are copies of each other one was looked at: it may lie beside another region.
  const bool isStraight = way.touch[0].IsStraight() && way.touch[1].IsStraight();
  if (isStraight || (newOverlaps_->AreMany() && !pieces_[0].empty() && !pieces_[1].empty())) {
    const double near = bodies_[0]->GetContext().tolerance->Epsg();
    constexpr size_t kMany = 100;
    const Square exact{way.move, near, 0};
    if (!isStraight || !CollectTouches(exact, kMany, touches)) {
      const VekMathBox beside = GetBoxAfter(way.move);
      CollectTouches(exact, SIZE_MAX, touches, nullptr, pieces_[0].empty() || pieces_[1].empty() ? nullptr : &beside);
    }
    std::erase_if(touches, [&](Touch& touch) {
      const VekMathVector2D chord = touch.move[1] - touch.move[0];
      const double part = (way.move - touch.move[0]) * chord / chord.SquareNorm();
      touch.u[0] = std::lerp(touch.u[0], touch.u[1], std::clamp(part, 0.0, 1.0));
      if (touch.IsExact() || (touch.IsStraight() && !way.isExact)) return false;
      if (touch.Slides() && !isStraight) {
        touch.t[0] = std::lerp(touch.t[0], touch.t[1], std::clamp(part, 0.0, 1.0));
        touch.Measure();
        return (touch.move[0] - way.move).Norm() > near;
      }
      // A curve may only come near.
      const VekMathPoint2D place = touch.edge->EvalPoint2D(touch.t[0]) + touch.sense * way.move;
      touch.u[0] = GetNearest(GetWhole({touch.other, 0, 0}), place);
      return touch.Slides() || touch.other->EvalPoint2D(touch.u[0]).DistanceTo(place) > near;
    });
    if (touches.empty()) touches.assign(way.touch, way.touch + 2);
  }
  const auto isOnBorder = [&](const VekClashEdge* edge) {
    return std::ranges::any_of(pieces_[&edge->GetBody() != bodies_[0]],
                               [&](const Piece& piece) { return piece.edge == edge; });
  };
  const auto isOfRegion = [&](const Touch& touch) { return isOnBorder(touch.edge) || isOnBorder(touch.other); };
  for (Touch& touch : touches) {
    if (touch.Slides() || touch.t[0] != touch.edge->GetFrom() || isOnBorder(touch.edge)) continue;
    // A corner also belongs to the edge that ends there.
    const auto& edges = touch.edge->GetBody().GetEdges();
    const size_t n = edges.size(), last = (static_cast<size_t>(touch.edge->GetIndex()) + n - 1) % n;
    if (isOnBorder(edges[last].get())) touch.edge = edges[last].get(), touch.t[0] = touch.edge->GetTo();
  }
  const bool isBeside = std::ranges::none_of(touches, isOfRegion);
  for (const Touch& touch : touches) {
    if (!isBeside && !isOfRegion(touch)) continue;
    const bool isFirst = touch.sense > 0;
    const VekClashEdge &first = isFirst ? *touch.edge : *touch.other, &second = isFirst ? *touch.other : *touch.edge;
    const double t1 = isFirst ? touch.t[0] : touch.u[0], t2 = isFirst ? touch.u[0] : touch.t[0];
    const VekMathPoint2D from = first.EvalPoint2D(t1), to = second.EvalPoint2D(t2);
    AddNew({{&first, &second}, {t1, t2}, {from, to}, from.DistanceTo(to), {false, false}}, found);
  }
}

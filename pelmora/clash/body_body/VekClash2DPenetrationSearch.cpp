/*
 * Finds how far the first body must move to leave a common area, and reports the places that touch
 * after the shortest such moves as contacts. Run is the entry: FindExit sets a lower bound for the
 * depth, then the search goes past the outline or, if a body is around the other, out of a hole,
 * and GetContacts turns the ways into pairs of points. Bounds and flags such as leastDepth_ and
 * crossesFlatly_ carry over from one search to the next, so the order of the steps matters. The
 * object for new overlaps is shared, and ways found for one area can help later ones.
 */
#include "VekClash2DPenetrationSearch.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VekBisect.h"
#include "VekClash2DContext.h"
#include "VekClash2DStretches.h"
#include "VekClash2DTouchCollector.h"
#include "VekClashBody.h"

VekClash2DPenetrationSearch::Square::Square(const VekMathVector2D& middle, double half, double from)
    : middle(middle),
      half(half),
      least(std::max(
          from, std::hypot(std::max(0.0, std::fabs(middle[0]) - half), std::max(0.0, std::fabs(middle[1]) - half)))),
      band(std::floor(std::log(least) / kGain)) {}

double VekClash2DPenetrationSearch::Square::GetRadius() const { return std::numbers::sqrt2 * half; }

VekClash2DPenetrationSearch::VekClash2DPenetrationSearch(const Region& region, const VekClashBody& first,
                                                         const VekClashBody& second, VekClash2DNewOverlaps& newOverlaps)
    : region_(region), bodies_{&first, &second}, newOverlaps_(&newOverlaps), witnesses_(first, second) {
  for (const int k : {0, 1}) {
    for (const Region::BorderPiece& one : region.GetBorders())
      if (&one.edge->GetBody() == bodies_[k]) pieces_[k].push_back({one.edge, one.low, one.high});
    // A body inside another one that touches it leaves through the contacts.
    if (pieces_[k].empty())
      for (const Region::Crossing& one : region.GetCrossings())
        pieces_[k].push_back({one.clashEdges[k], one.t[k], one.t[k]});
  }
  // The width is the smaller side of a box around the ends and middles of the pieces. It is an
  // estimate, as a curve may reach beyond these three places.
  double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};
  for (const std::vector<Piece>& pieces : pieces_)
    for (const Piece& piece : pieces)
      for (const double t : {piece.low, std::midpoint(piece.low, piece.high), piece.high}) {
        const VekMathPoint2D place = piece.edge->EvalPoint2D(t);
        for (int c = 0; c < 2; ++c) low[c] = std::min(low[c], place[c]), high[c] = std::max(high[c], place[c]);
      }
  width_ = std::min(high[0] - low[0], high[1] - low[1]);
}
VekClash2DPenetrationSearch::~VekClash2DPenetrationSearch() = default;

std::vector<VekClash2DPenetrationSearch::Contact> VekClash2DPenetrationSearch::Run(double maxDepth, bool& isExceeded) {
  FindExit();
  // The margin lets the search reach a little farther than the move that just parts the boxes.
  const double past = GetWayPastOutline() + 2 * bodies_[0]->GetContext().tolerance->Resolution();
  const bool isHeld = bodies_[0]->IsAround() || bodies_[1]->IsAround();
  if (newOverlaps_->AreMany() || isHeld) CollectOwn();
  const std::vector<Way> ways = isHeld ? FindOutOfHole(past) : FindPastOutline(past, maxDepth);
  // Only the first way is shared, for FindOut to try on the other areas of this pair.
  if (!ways.empty()) newOverlaps_->AddWay(ways.front());
  std::vector<Contact> contacts = GetContacts(ways);
  if (contacts.empty() && isHeld)
    if (const auto deepest = GetDeepest()) contacts.push_back(*deepest);
  // Finding nothing means too deep, except in a hole, where there may just be no contact to
  // report. The first contact stands for the depth of all.
  isExceeded = contacts.empty() ? !isHeld : contacts.front().depth > maxDepth;
  if (isExceeded) contacts.clear();
  return contacts;
}

// What a hole holds on all sides may get deeper into it elsewhere by any move. Then only the region counts.
std::vector<VekClash2DPenetrationSearch::Way> VekClash2DPenetrationSearch::FindOutOfHole(double past) {
  // The answer holds for the pair and not just for this area, so it is kept in the shared object
  // and searched for once.
  if (!newOverlaps_->canPart) newOverlaps_->canPart = !FindShortest(past, Rest::MustLeave, false).empty();
  return *newOverlaps_->canPart ? FindOut(past) : FindShortest(past, Rest::MayBeAnything, true);
}

// Nothing: the way out is longer than the largest depth. Else there is one past the whole outline.
std::vector<VekClash2DPenetrationSearch::Way> VekClash2DPenetrationSearch::FindPastOutline(double past,
                                                                                           double maxDepth) {
  // If the largest depth is the smaller limit, an empty result already says that it is exceeded,
  // and the costlier attempts below are skipped.
  std::vector<Way> ways = FindOut(std::min(past, maxDepth));
  if (!ways.empty() || maxDepth < past) return ways;
  if (newOverlaps_->AreMany()) ways = FindShortest(past, Rest::MustLeave, false);
  // Two places may touch after it where the outlines are nearly parallel. To look for these costs more.
  crossesFlatly_ = true;
  if (ways.empty()) ways = FindShortest(past, Rest::MustLeave, false);
  if (ways.empty()) ways.push_back(GetPast());
  return ways;
}

std::vector<VekClash2DPenetrationSearch::Way> VekClash2DPenetrationSearch::FindOut(double longest) {
  // Needle gears have areas of thousands of sides, which are left by moves that part all others, too.
  constexpr size_t kMany = 400;
  if (!newOverlaps_->AreMany() || pieces_[0].size() + pieces_[1].size() > kMany)
    return FindShortest(longest, Rest::MustLeave, false);
  // What touches elsewhere counts only when shorter moves leave the region, but make the bodies overlap anew.
  std::vector<Way> ways = FindShortest(longest, Rest::MayGrow, true);
  // No shorter move was turned down, so the first result needs no second search over the whole
  // outlines.
  if (leastRefused_ == HUGE_VAL) return ways;
  if (!ways.empty()) longest = ways.front().move.Norm();
  // A way that parted another area is good here if it leaves this border, too. The list begins
  // with the shortest, so the first that fits is the best, and the loop can stop at one that is no
  // improvement.
  for (const Way& way : newOverlaps_->GetWays()) {
    if (way.move.Norm() >= longest) break;
    if (!LeavesBorder(way.move)) continue;
    ways = {way}, longest = way.move.Norm();
    break;
  }
  // Moves below the shortest refused one did not even leave this region, so the second search need
  // not look at them again.
  leastDepth_ = std::max(leastDepth_, leastRefused_);
  newOverlaps_->StartWork();
  const std::vector<Way> others = FindShortest(longest, Rest::MayGrow, false);
  return others.empty() ? ways : others;
}

// Thousands of moves part such bodies about equally soon. The discs within both rule out all shorter ones together.
double VekClash2DPenetrationSearch::GetLeastPastCores() const {
  VekMathPoint2D middles[2];
  double least = -bodies_[0]->GetContext().tolerance->Resolution();
  for (const int k : {0, 1}) {
    VekMathPoint low, high;
    bodies_[k]->GetBox().GetLow(low), bodies_[k]->GetBox().GetHigh(high);
    middles[k] = {std::midpoint(low[0], high[0]), std::midpoint(low[1], high[1])};
    // Without matter in the middle there is no disc to use, and 0 states no bound.
    if (!bodies_[k]->IsInMatter(middles[k])) return 0;
    least += VekBisect(0, low.DistanceTo(high), [&](double radius) {
               return !bodies_[k]->IsNearLoop(middles[k], radius);
             }).inside;
  }
  const double apart = middles[0].DistanceTo(middles[1]);
  // Two discs are apart once their middles are as far from each other as the sum of the radii.
  // With radii 5 and 4 and middles 1 apart, a move must be at least 8 long, less the resolution.
  return apart < kGain * least ? least - apart : 0;
}

double VekClash2DPenetrationSearch::GetWayPastOutline() const {
  VekMathPoint low[2], high[2];
  for (int k = 0; k < 2; ++k) bodies_[k]->GetBox().GetLow(low[k]), bodies_[k]->GetBox().GetHigh(high[k]);
  if (bodies_[0]->IsAround() || bodies_[1]->IsAround())  // nothing leads past a hole: its body ends nowhere
    return std::hypot(std::max(high[0][0], high[1][0]) - std::min(low[0][0], low[1][0]),
                      std::max(high[0][1], high[1][1]) - std::min(low[0][1], low[1][1]));
  // One of four moves along the axes parts the boxes soonest. If the first box spans 0 to 4 in x
  // and the second 3 to 10, the first must go 4 - 3 = 1 to the left or 10 - 0 = 10 to the right.
  double way = HUGE_VAL;
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i < 2; ++i) way = std::min(way, high[k][i] - low[1 - k][i]);
  return way;
}

// A place inside the other body must move at least to that body's outline.
void VekClash2DPenetrationSearch::FindExit() {
  for (const int k : {0, 1})
    for (const Piece& piece : pieces_[k])
      for (const double t : {piece.low, piece.high}) {
        const VekMathPoint2D place = piece.edge->EvalPoint2D(t);
        const auto [distance, edge, u] = bodies_[1 - k]->FindNearest(place);
        // Every such place must get out, so the largest of the nearest distances is the bound, and
        // the touch that belongs to it is kept as the exit.
        if (distance <= leastDepth_) continue;
        leastDepth_ = distance;
        // Only the first body moves. For a place on the second one the way to the outline is
        // therefore reversed.
        const int sense = k == 0 ? 1 : -1;
        const VekMathVector2D move = sense * (edge->EvalPoint2D(u) - place);
        const Touch touch{piece.edge, edge, t, t, sense, {t, t}, {u, u}, {move, move}};
        exit_ = Way{move, {touch, touch}, 1};
      }
}

// Of many directions the one in which the first body leaves the second one soonest. Where the places that part last lie
// on straight edges, these slide along each other to the shortest move.
VekClash2DPenetrationSearch::Way VekClash2DPenetrationSearch::GetPast() const {
  constexpr int kDirections = 64;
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
      // The ends of all parts were looked at before, so a part whose bulge cannot rise above the
      // highest of them is skipped without the exact search.
      if (std::max(getHeight(ends[0].place), getHeight(ends[1].place)) + ends[0].beside <= most.height) continue;
      const double t = part.edge->FindAgainst(ends[0].t, ends[1].t, across, VekClashEdge::kExactly);
      look(*part.edge, t, part.edge->EvalPoint2D(t));
    }
    return most;
  };
  Way past{};
  double shortest = HUGE_VAL;
  for (int i = 0; i < kDirections; ++i) {
    const double angle = 2 * std::numbers::pi * i / kDirections;
    const VekMathVector2D way(std::cos(angle), std::sin(angle));
    const Place last = getFarthest(0, -1 * way), passed = getFarthest(1, way);
    // The first height is measured against the way, so the sum is a difference along it: if the
    // first body ends at 2 and the second at 7, this gives -2 + 7 = 5. A move that parts them in
    // this direction is at least that long.
    const double length = last.height + passed.height;
    if (length >= shortest) continue;
    const auto add = [&](double t, double u) {
      const VekMathVector2D move = passed.edge->EvalPoint2D(u) - last.edge->EvalPoint2D(t);
      // A shorter move counts only if it still goes the full length along the way; otherwise
      // sliding would leave the bodies overlapping.
      if (!(move.Norm() < shortest && move * way >= length - near)) return;
      const Touch touch{last.edge, passed.edge, t, t, 1, {t, t}, {u, u}, {move, move}};
      past = {move, {touch, touch}, 1}, shortest = move.Norm();
    };
    // The farthest places may lie aside from each other: 3 across and 5 along make a move of 5.83.
    // Sliding one of them to the place nearest to the straight way can bring that down to 5.
    add(last.t, passed.t);
    add(last.t, passed.edge->GetNearest(last.edge->EvalPoint2D(last.t) + length * way));
    add(last.edge->GetNearest(passed.edge->EvalPoint2D(passed.t) - length * way), passed.t);
  }
  return past;
}

// At one of two crossings, what leads along an outline there does not count.
bool VekClash2DPenetrationSearch::LeadsAlong(const Contact& contact) const {
  constexpr double kAlong = std::numbers::pi / 90;
  if (region_.GetCrossings().size() != 2) return false;
  const double near = bodies_[0]->GetContext().tolerance->Resolution();
  const VekMathVector2D way = contact.point[1] - contact.point[0];
  for (const Region::Crossing& crossing : region_.GetCrossings())
    for (const int k : {0, 1}) {
      const VekClashEdge& edge = *crossing.clashEdges[k];
      // The distance in parameters times the speed is a length, as the resolution is. The angle
      // allowed to the tangent is 2 degrees.
      if (contact.edge[k] == &edge && std::fabs(contact.t[k] - crossing.t[k]) * edge.GetSpeed() <= near &&
          way.IsParallel(edge.EvalTangent2D(crossing.t[k]), std::sin(kAlong)))
        return true;
    }
  return false;
}

// Of the ends of all pieces, the one that is farthest from a piece of the other border.
std::optional<VekClash2DPenetrationSearch::Contact> VekClash2DPenetrationSearch::GetDeepest() const {
  std::optional<Contact> deepest;
  for (const size_t k : {0, 1})
    for (const Piece& from : pieces_[k])
      for (const Piece& to : pieces_[1 - k])
        for (const double t : {from.low, from.high}) {
          Contact one{};
          one.edge[k] = from.edge, one.t[k] = t, one.point[k] = from.edge->EvalPoint2D(t);
          // The nearest place is sought within the piece only, so both ends of the contact stay on
          // the border of the region.
          one.edge[1 - k] = to.edge, one.t[1 - k] = to.edge->GetNearest(one.point[k], to.low, to.high);
          one.point[1 - k] = to.edge->EvalPoint2D(one.t[1 - k]);
          one.depth = one.point[0].DistanceTo(one.point[1]);
          if ((!deepest || one.depth > deepest->depth) && !LeadsAlong(one)) deepest = one;
        }
  return deepest;
}

// Those on the border of the region, if there are any.
std::vector<VekClash2DPenetrationSearch::Contact> VekClash2DPenetrationSearch::GetContacts(
    const std::vector<Way>& ways) {
  looksNear_ = ownBoxes_[0] != nullptr;
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  std::vector<Contact> all, onBorder;
  const auto isOnBorder = [&](const Contact& one, int k) {
    return std::ranges::any_of(pieces_[k], [&](const Piece& piece) {
      return piece.edge == one.edge[k] && one.t[k] >= piece.low && one.t[k] <= piece.high;
    });
  };
  const auto add = [&](const Touch& touch) {
    const int k = touch.sense > 0 ? 0 : 1;
    Contact one{};
    one.edge[k] = touch.edge, one.t[k] = touch.t[0], one.edge[1 - k] = touch.other, one.t[1 - k] = touch.u[0];
    for (const int i : {0, 1}) one.point[i] = one.edge[i]->EvalPoint2D(one.t[i]);
    one.depth = one.point[0].DistanceTo(one.point[1]);
    const auto isSame = [&](const Contact& other) {
      return one.point[0].DistanceTo(other.point[0]) <= near && one.point[1].DistanceTo(other.point[1]) <= near;
    };
    // A contact is the same only if both its points agree, so one corner may touch at several
    // places. The touches of the way itself are added first and win over equal ones collected
    // later.
    if (std::ranges::any_of(all, isSame)) return;
    all.push_back(one);
    if (isOnBorder(one, 0) || isOnBorder(one, 1)) onBorder.push_back(one);
  };
  for (const Way& way : ways) {
    for (int i = 0; i < way.count; ++i) add(way.touch[i]);
    std::vector<Touch> touches;
    Collect({way.move, near}, SIZE_MAX, true, touches);
    for (Touch& touch : touches) {
      if (!touch.IsExact()) continue;
      const VekMathVector2D chord = touch.move[1] - touch.move[0];
      const double square = chord.SquareNorm();  // 0 for two corners
      // A touch covers a range of moves, and the projection on the chord tells which part belongs
      // to this one. For moves from (0, 0) to (4, 0) and a way of (1, 0) it is 4 / 16 = 0.25.
      if (square > 0) touch.KeepPart((way.move - touch.move[0]) * chord / square);
      add(touch);
    }
  }
  return onBorder.empty() ? all : onBorder;
}

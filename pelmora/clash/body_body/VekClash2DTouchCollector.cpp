/*
 * Finds the moves of the first body, out of a square around middle_ with half side half_, after
 * which a corner or a curve of one outline touches an edge of the other. MayTouch rules out pairs
 * by their boxes; AddBoth then tries the corners of two parts on each other, and the more bent
 * part along the other one. Touches on curves pass through AddCurved, which halves them until
 * their chords are fine enough. Add drops those that miss the square and appends the rest to the
 * caller's vector. Unless isEach_ is set, chords_ and heights_ remember which moves are already
 * there.
 */
#include "VekClash2DTouchCollector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VekMathDirection2D.h"
#include "VekTolerance.h"

// The corners of the square lie sqrt(2) * half from its middle, so a circle of radius_ covers it:
// about 14.14 for a half of 10. The tolerance and the vector are held by reference and have to
// outlive the collector.
VekClash2DTouchCollector::VekClash2DTouchCollector(const VekTolerance& tolerance, const VekMathVector2D& middle,
                                                   double half, bool isEach, std::vector<VekClash2DTouch>& touches)
    : tolerance_(tolerance),
      near_(tolerance.Epsg()),
      middle_(middle),
      half_(half),
      radius_(std::numbers::sqrt2 * half),
      isEach_(isEach),
      touches_(touches) {}

bool VekClash2DTouchCollector::MayTouch(const VekMathBox& first, const VekMathBox& second,
                                        const VekMathBox* within) const {
  // A move differs from middle_ by up to half_ along each axis. A first box from 0 to 1, with a
  // middle of 5 and a half of 2, may so meet whatever has a place between 3 and 8.
  const double reach = half_ + near_;
  VekMathPoint low[3], high[3];
  first.GetLow(low[0]), first.GetHigh(high[0]), second.GetLow(low[1]), second.GetHigh(high[1]);
  for (int c = 0; c < 2; ++c)
    if (low[0][c] + middle_[c] > high[1][c] + reach || high[0][c] + middle_[c] < low[1][c] - reach) return false;
  if (!within) return true;
  within->GetLow(low[2]), within->GetHigh(high[2]);
  // What both boxes share begins at the larger low and ends at the smaller high; this has to come
  // within reach of the third box.
  for (int c = 0; c < 2; ++c)
    if (std::max(low[0][c] + middle_[c], low[1][c]) > high[2][c] + reach ||
        std::min(high[0][c] + middle_[c], high[1][c]) < low[2][c] - reach)
      return false;
  return true;
}

// Of two parts the one that turns more slides with its tangent along the other one, which may be straight.
void VekClash2DTouchCollector::AddBoth(const Part& first, const Part& second) {
  AddCorner(first, second, 1), AddCorner(second, first, -1);
  // The sine of the angle between the tangents at the ends: 0.5 for a turn by 30 degrees.
  const auto getTurn = [](const Part& part) {
    const VekClashEdge::Mark* const ends = &part.edge->GetMarks()[part.mark];
    return part.edge->GetType() == VekClashEdge::Line
               ? 0
               : std::fabs(ends[0].around ^ ends[1].around) / (ends[0].around.Norm() * ends[1].around.Norm());
  };
  const double turns[2] = {getTurn(first), getTurn(second)};
  // On equal turns the first part slides. Two straight parts get here with 0 and 0 and add nothing
  // more than their corners.
  if (turns[0] > 0 && turns[0] >= turns[1])
    AddBent(first, second, 1);
  else if (turns[1] > 0)
    AddBent(second, first, -1);
}

void VekClash2DTouchCollector::AddCorner(const Part& part, const Part& on, int sense) {
  const VekClashEdge& edge = *part.edge;
  // Each edge gives only the corner where the loop enters it, so that two neighbours do not both
  // add the same one. An edge that runs against the loop begins at its last mark: of 5 marks that
  // is number 4, the end of part 3.
  const size_t first = edge.GetSense() > 0 ? 0 : edge.GetMarks().size() - 1;
  if (part.mark == first || part.mark + 1 == first)
    AddPlace(edge, edge.GetFrom(), edge.GetMarks()[first].place, on, sense);
}

void VekClash2DTouchCollector::AddPlace(const VekClashEdge& edge, double t, const VekMathPoint2D& place, const Part& on,
                                        int sense) {
  const VekClashEdge& other = *on.edge;
  const VekClashEdge::Mark &from = other.GetMarks()[on.mark], &to = other.GetMarks()[on.mark + 1];
  // The moves that bring the place to either end of the part. For a place (2, 0) and a mark at (5,
  // 1) that is (3, 1); if the place belongs to the second body, the edge moves instead, by (-3,
  // -1).
  const VekClash2DTouch touch{
      &edge, &other, t, t, sense, {t, t}, {from.t, to.t}, {sense * (from.place - place), sense * (to.place - place)}};
  touch.IsExact() ? Add(touch) : AddCurved(touch);
}

void VekClash2DTouchCollector::AddBent(const Part& part, const Part& on, int sense) {
  constexpr double kParallel = 1e-9;
  const VekClashEdge &bent = *part.edge, &other = *on.edge;
  const VekClashEdge::Mark *const bends = &bent.GetMarks()[part.mark], *const places = &other.GetMarks()[on.mark];
  bool turnsLeft = false, turnsRight = false;
  for (const VekMathVector2D& along : {places[0].around, places[1].around})
    for (const VekMathVector2D& way : {bends[0].around, bends[1].around}) {
      if (way * along > 0) return;  // both bodies would lie on one side
      // Where both are parallel at the end of a part, one of the two parts there has the touch.
      ((way ^ along) > -kParallel * way.Norm() * along.Norm() ? turnsLeft : turnsRight) = true;
    }
  // Only when the directions of one part lie on both sides of those of the other are they parallel
  // somewhere in between.
  if (!turnsLeft || !turnsRight) return;
  VekClash2DTouch touch{&bent, &other, bent.GetLow(), bent.GetHigh(), sense, {}, {places[0].t, places[1].t}};
  for (size_t end = 0; end < 2; ++end) {
    touch.t[end] = bent.FindAgainst(bends[0].t, bends[1].t, places[end].around);
    // The parts may turn together for a while only: then the touch ends there on both.
    const VekMathVector2D &along = places[end].around, reached = bent.EvalAround2D(touch.t[end]);
    // With both end tangents of the bent part on one side of this one, no place of it runs against
    // this end. Unless what was reached is parallel all the same, the touch ends earlier on the
    // other edge.
    if ((bends[0].around ^ along) * (bends[1].around ^ along) >= 0 &&
        std::fabs(reached ^ along) > kParallel * reached.Norm() * along.Norm())
      touch.u[end] = other.FindAgainst(places[0].t, places[1].t, reached);
  }
  if (touch.IsStraight()) {
    // One place of the curve slides along all of the edge.
    touch.Measure();
    const VekMathVector2D& along = places[0].around;
    // The distance of the middle from the line of moves. The chord of the bent part is added as
    // slack, because its touching place is searched exactly only after this test.
    const double apart = std::fabs((middle_ - touch.move[0]) ^ along) / along.Norm();
    if (apart > radius_ + bends[0].place.DistanceTo(bends[1].place)) return;
    touch.t[0] = touch.t[1] = bent.FindAgainst(bends[0].t, bends[1].t, along, VekClashEdge::kExactly);
  }
  // Measured again, since the straight case has just changed t.
  touch.Measure();
  AddCurved(touch);
}

// Curves lie beside the chord of a touch. In a square that is smaller than that, only a shorter one tells which moves
// pass it.
void VekClash2DTouchCollector::AddCurved(const VekClash2DTouch& whole) {
  std::vector<VekClash2DTouch> open = {whole};
  while (!open.empty()) {
    const VekClash2DTouch touch = open.back();
    open.pop_back();
    const VekMathVector2D chord = touch.move[1] - touch.move[0], way = middle_ - touch.move[0];
    const double length = chord.Norm(), beside = kBesideTouch * length;
    // With a half_ of 8, a curve that lies up to 2 beside its chord is fine enough. The bound by
    // the resolution ends the halving where the chords stay too coarse.
    if (4 * beside <= half_ || (touch.u[1] - touch.u[0]) * touch.other->GetSpeed() <= tolerance_.Resolution() ||
        touch.other->GetType() == VekClashEdge::Line) {
      Add(touch);
      continue;
    }
    // The place on the chord nearest to the middle. A chord of length 0 does not get to this
    // division, as it has nothing beside it and passes the test above.
    const double part = std::clamp(way * chord / (length * length), 0.0, 1.0);
    if ((way - part * chord).Norm() > radius_ + beside) continue;
    const auto halves = touch.Halve();
    // The second half goes below the first on the stack, so touches are added in their order along
    // the edge.
    open.push_back(halves[1]), open.push_back(halves[0]);
  }
}

void VekClash2DTouchCollector::Add(const VekClash2DTouch& touch) {
  const VekMathVector2D chord = touch.move[1] - touch.move[0], way = middle_ - touch.move[0];
  const bool isStraight = touch.IsStraight();
  const double length = chord.Norm(), reach = radius_ + (isStraight ? near_ : kBesideTouch * length);
  if (!(length > 0)) return;
  // Where the circle cuts the chord: for one from (0, 0) to (10, 0), a middle of (4, 3) and a
  // reach of 5, foot is 4, apart is -3 and half is 16, which leaves the stretch from 0 to 8.
  const double foot = way * chord / length, apart = (way ^ chord) / length, half = reach * reach - apart * apart;
  if (!(half > 0)) return;
  const double low = std::max(0.0, foot - std::sqrt(half)), high = std::min(length, foot + std::sqrt(half));
  if (low > high) return;
  size_t same = touches_.size();
  if (!isEach_) {
    Chord part{touch.move[0], touch.move[1], same, {}};
    // Lines are compared by their stretch within the circle only, so edges of different lengths
    // can count as the same there. The touch itself is stored uncut.
    if (isStraight) part.from = touch.move[0] + low / length * chord, part.to = touch.move[0] + high / length * chord;
    same = FindSame(part, touch);
  }
  if (same == touches_.size()) touches_.push_back(touch);
}

// The first touch after the same moves, or the next number, which is that of this one then.
size_t VekClash2DTouchCollector::FindSame(Chord chord, const VekClash2DTouch& touch) {
  const bool isStraight = touch.IsStraight();
  const VekMathVector2D middle = 0.5 * (chord.from + chord.to);
  // Chords that are the same have middles at most near_ apart on each axis, so their heights
  // differ by no more than 0.6 + 0.8 = 1.4 times near_, and a search within 2 * near_ finds them.
  const double height = 0.6 * middle[0] + 0.8 * middle[1];
  size_t same = touches_.size();
  heights_.VisitNear(height, 2 * near_, [&](size_t i) {
    Chord& other = chords_[i];
    const VekClash2DTouch& known = touches_[other.touch];
    // A straight chord may also match in reverse; curves have to run the same way and agree in
    // shape. The smallest number wins, whatever the order of the visit.
    if (known.Slides() == touch.Slides() && known.IsStraight() == isStraight &&
        ((IsSame(chord.from, other.from) && IsSame(chord.to, other.to) &&
          (isStraight || AreCopies(chord, touch, other, known))) ||
         (isStraight && IsSame(chord.from, other.to) && IsSame(chord.to, other.from))))
      same = std::min(same, other.touch);
  });
  // The number is read before the chord is pushed. Its touch member already names the place in
  // touches_ that Add fills next.
  if (same == touches_.size()) heights_.Add(height, chords_.size()), chords_.push_back(chord);
  return same;
}

bool VekClash2DTouchCollector::IsSame(const VekMathVector2D& a, const VekMathVector2D& b) const {
  return std::fabs(a[0] - b[0]) <= near_ && std::fabs(a[1] - b[1]) <= near_;
}

// The flanks of thousands of teeth or slots may be copies of one curve.
bool VekClash2DTouchCollector::AreCopies(Chord& a, const VekClash2DTouch& first, Chord& b,
                                         const VekClash2DTouch& second) const {
  // Shapes are worked out when first needed and kept: that of b in chords_, that of a in the copy
  // that FindSame may store.
  for (const auto& [chord, touch] : {std::pair(&a, &first), {&b, &second}})
    if (!chord->shape)
      chord->shape = {touch->Halve()[0].move[1], VekMathDirection2D(touch->other->EvalAround2D(touch->u[0])),
                      VekMathDirection2D(touch->other->EvalAround2D(touch->u[1]))};
  return std::ranges::equal(*a.shape, *b.shape, [&](const auto& one, const auto& other) { return IsSame(one, other); });
}

/*
 * Finds moves after which one or two places of the bodies touch, first roughly from chords, then
 * exactly. Find crosses the chords of the touches and looks for the feet on them, and stores each
 * hit as a seed with a bound for its length. Settle of a seed starts from the shares of the chords
 * stored there and solves for the exact move by Newton steps. If two touches do not settle and one
 * of them slides, SettleInParts halves them and tries the parts that still cross.
 */
#include "VekClash2DTouch.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekClash2DContext.h"
#include "VekClashBody.h"
#include "VekMathNxNFullMatrix.h"

std::array<VekClash2DTouch, 2> VekClash2DTouch::Halve() const {
  // A sliding place has to be found anew for the middle, as the touching point shifts along its
  // curve. A fixed place keeps its t.
  const double middle = std::midpoint(u[0], u[1]),
               place = Slides() ? edge->FindAgainst(t[0], t[1], other->EvalAround2D(middle)) : t[0];
  const VekMathVector2D way = sense * (other->EvalPoint2D(middle) - edge->EvalPoint2D(place));
  std::array<VekClash2DTouch, 2> halves = {*this, *this};
  // The first half gets the middle as its end, the second one as its start.
  for (const size_t end : {0, 1})
    halves[end].u[1 - end] = middle, halves[end].t[1 - end] = place, halves[end].move[1 - end] = way;
  return halves;
}

void VekClash2DTouch::KeepPart(double part) {
  part = std::clamp(part, 0.0, 1.0);
  // Only the starts change and move stays as it was: Settle reads nothing but t[0] and u[0].
  t[0] = std::lerp(t[0], t[1], part), u[0] = std::lerp(u[0], u[1], part);
}

bool VekClash2DWay::Settle() {
  constexpr int kSteps = 12;
  const double near = 0.1 * touch[0].edge->GetBody().GetContext().tolerance->Epsg();
  // The moves of straight touches lie on their chords, so the crossing or foot is exact already.
  if (touch[0].IsStraight() && touch[count - 1].IsStraight()) return true;
  // Unknowns: the move, and for each touch u, and t where it slides.
  int size = 2;
  // At most 6: the move has two, and each of two sliding touches adds two more. The equations
  // below come to the same number.
  for (int i = 0; i < count; ++i) size += 1 + touch[i].Slides();
  for (int step = 0; step < kSteps; ++step) {
    VekMathNxNFullMatrix J(size);
    double f[6], gap = 0;
    for (int row = 0; row < size; ++row)
      for (int column = 0; column < size; ++column) J.SetCoef(row, column, 0);
    for (int i = 0, row = 0, column = 2; i < count; ++i) {
      const VekClash2DTouch& one = touch[i];
      const VekClashEdge &edge = *one.edge, &other = *one.other;
      const double t = one.t[0], u = one.u[0];
      // The place after the move less the point it should meet: both parts of it have to become 0.
      const VekMathVector2D miss = edge.EvalPoint2D(t) + one.sense * move - other.EvalPoint2D(u),
                            along = other.EvalTangent2D(u);
      VekMathVector2D own, bend;  // asked of tangents and feet only: they cost as much again
      if (one.Slides()) own = edge.EvalTangent2D(t);
      if (one.Slides() || count == 1) bend = other.EvalSecondDerivative2D(u);
      gap = std::max(gap, miss.Norm());
      for (int c = 0; c < 2; ++c, ++row) {
        f[row] = -miss[c], J.SetCoef(row, c, one.sense), J.SetCoef(row, column, -along[c]);
        if (one.Slides()) J.SetCoef(row, column + 1, own[c]);
      }
      if (one.Slides()) {  // tangent
        // Two curves touch when their tangents are parallel, so that the cross product is 0. The
        // coefficients are its derivatives by u and by t.
        f[row] = -(own ^ along), J.SetCoef(row, column, own ^ bend);
        J.SetCoef(row++, column + 1, edge.EvalSecondDerivative2D(t) ^ along);
      }
      if (count == 1) {  // square to the outline
        // With one touch the move is still free along the outline. Asking for a right angle to the
        // tangent picks the shortest one nearby.
        f[row] = -(move * along), J.SetCoef(row, 0, along[0]), J.SetCoef(row, 1, along[1]);
        J.SetCoef(row++, column, move * bend);
      }
      column += 1 + one.Slides();
    }
    // Solve puts the steps into f in place of the right side. It fails where the equations do not
    // fix a single move.
    if (J.Solve(f) != VekMathOK) return false;
    double change = std::hypot(f[0], f[1]);
    move += VekMathVector2D(f[0], f[1]);
    for (int i = 0, column = 2; i < count; ++i) {
      VekClash2DTouch& one = touch[i];
      // A step in u is turned into a length, to compare it with the tolerance. It is measured
      // before clamping, so a touch that wants to leave its curve does not count as settled.
      change = std::max(change, std::fabs(f[column]) * one.other->GetSpeed());
      one.u[0] = std::clamp(one.u[0] + f[column++], one.other->GetLow(), one.other->GetHigh());
      if (one.Slides()) one.t[0] = std::clamp(one.t[0] + f[column++], one.low, one.high);
    }
    // The gap is that from before this step, so both have to be small.
    if (gap <= near && change <= near) return true;
  }
  return false;
}

// Where a round outline rolls along one that is about as round, the touch runs far for a short move. Then the parts of
// both touches that cross are looked at.
static std::optional<VekClash2DWay> SettleInParts(const VekClash2DTouch& first, const VekClash2DTouch& second) {
  constexpr int kRough = 6,
                kHalvings = 4;  // they cost less than to settle, and nearly all touches turn out not to cross
  const double near = first.edge->GetBody().GetContext().tolerance->Resolution();
  struct Pair {
    std::array<VekClash2DTouch, 2> touches;
    int halvings;
  };
  // Where both curves bend alike, a touch turns back: it then lies far beside its chord.
  const auto turnsBack = [](const VekClash2DTouch& touch) {
    const auto halves = touch.Halve();
    // The moves of both halves then point against each other.
    return touch.Slides() && (halves[0].move[1] - halves[0].move[0]) * (halves[1].move[1] - halves[1].move[0]) < 0;
  };
  const int rough = turnsBack(first) || turnsBack(second) ? kRough : 0;
  std::vector<Pair> open = {{{first, second}, 0}};
  while (!open.empty()) {
    // A copy, since adding to the list below may move its elements.
    const auto [whole, halvings] = open.back();
    open.pop_back();
    const double lengths[2] = {(whole[0].move[1] - whole[0].move[0]).Norm(),
                               (whole[1].move[1] - whole[1].move[0]).Norm()};
    const size_t longer = lengths[1] > lengths[0];
    // Parts this short are given up, which also ends the search.
    if (lengths[longer] <= near || (whole[longer].u[1] - whole[longer].u[0]) * whole[longer].other->GetSpeed() <= near)
      continue;
    for (const VekClash2DTouch& half : whole[longer].Halve()) {
      std::array<VekClash2DTouch, 2> parts = whole;
      parts[longer] = half;
      const VekMathVector2D way = parts[0].move[1] - parts[0].move[0], other = parts[1].move[1] - parts[1].move[0],
                            apart = parts[1].move[0] - parts[0].move[0];
      // Shares of the way along both chords to their crossing: parts[0].move[0] + s * way equals
      // parts[1].move[0] + r * other.
      const double sine = way ^ other, s = (apart ^ other) / sine, r = (apart ^ way) / sine;
      // Parallel chords make s and r infinite or undefined, and the test is written so that these
      // drop out too. Touches that turn back are not judged by their chords for the first 6
      // halvings.
      if (halvings >= rough &&
          !(s >= -kBesideTouch && s <= 1 + kBesideTouch && r >= -kBesideTouch && r <= 1 + kBesideTouch))
        continue;
      open.push_back({parts, halvings + 1});
      // Parts are settled after 4, 8, 12 halvings and so on. They are already in the list, so a
      // failure only means that they are halved further.
      if (open.back().halvings % kHalvings != 0) continue;
      VekClash2DWay found{parts[0].move[0] + s * way, {parts[0], parts[1]}, 2};
      found.touch[0].KeepPart(s), found.touch[1].KeepPart(r);
      if (found.Settle()) return found;
    }
  }
  return std::nullopt;
}

std::optional<VekClash2DWay> VekClash2DSeed::Settle() const {
  // A seed that names the same touch twice is a foot and has one touch, not two.
  VekClash2DWay way{move, {*touch[0], *touch[1]}, touch[0] == touch[1] ? 1 : 2};
  for (const int i : {0, 1}) way.touch[i].KeepPart(part[i]);
  if (way.Settle()) return way;
  // The failed try has changed way, so this begins again from the whole touches.
  return way.count == 2 && (touch[0]->Slides() || touch[1]->Slides()) ? SettleInParts(*touch[0], *touch[1])
                                                                      : std::nullopt;
}

// Where on the chord of a touch the move is square to it. A curve may turn much faster than its chord tells.
static double FindFoot(const VekClash2DTouch& touch) {
  const VekMathVector2D chord = touch.move[1] - touch.move[0];
  // For moves from (-1, 2) to (3, 2) this gives 4 / 16 = 0.25, which is the move (0, 2). The chord
  // must have a length: Find leaves out shorter ones first.
  if (touch.IsStraight()) return -(touch.move[0] * chord) / chord.SquareNorm();
  double rise[2];
  for (int end = 0; end < 2; ++end) rise[end] = touch.move[end] * touch.other->EvalAround2D(touch.u[end]);
  // Taken as linear between the ends: -1 and 3 give 0.25. Equal values give no finite number,
  // which the comparisons in Find reject.
  return rise[0] / (rise[0] - rise[1]);
}

void VekClash2DSeeds::Find(const VekMathVector2D& middle, double half, double shortest, double longest,
                           bool crossFlatly) {
  if (touches.empty()) return;
  // Sines. Chords of one curve cross flatly again and again.
  constexpr double kParallel = 1e-6, kFlat = 0.05, kFlattest = 0.002;
  const double near = touches[0].edge->GetBody().GetContext().tolerance->Epsg();
  // Drops moves that lie outside the square or the range of lengths even with their slack. The
  // seeds point into touches, which must not grow or move while they are in use.
  const auto add = [&](const VekMathVector2D& move, const VekClash2DTouch& a, const VekClash2DTouch& b, double s,
                       double r, double beside) {
    const bool isStraight = a.IsStraight() && b.IsStraight();
    const double slack = isStraight ? 0 : beside, reach = half + near + slack;
    const double length = move.Norm();
    if (std::fabs(move[0] - middle[0]) <= reach && std::fabs(move[1] - middle[1]) <= reach &&
        length >= shortest - slack - near && length <= longest + slack)
      all.push_back({length - slack, move, {&a, &b}, {s, r}, slack});
  };
  for (size_t i = 0; i < touches.size(); ++i) {
    const VekClash2DTouch& a = touches[i];
    const VekMathVector2D way = a.move[1] - a.move[0];
    const double length = way.Norm();
    // All moves of so short a touch count as one, and it has no direction to cross others with.
    if (!(length > near)) {
      add(a.move[0], a, a, 0, 0, near);
      continue;
    }
    const double slack = a.IsStraight() ? near / length : kBesideTouch, foot = FindFoot(a);
    if (foot > -slack && foot < 1 + slack) add(a.move[0] + foot * way, a, a, foot, foot, 2 * kBesideTouch * length);
    for (size_t k = 0; k < i; ++k) {
      const VekClash2DTouch& b = touches[k];
      const VekMathVector2D other = b.move[1] - b.move[0], apart = b.move[0] - a.move[0];
      const bool isStraight = a.IsStraight() && b.IsStraight();
      const double otherLength = other.Norm(), sine = way ^ other;
      // The sine still holds both lengths, so the limit is multiplied by them. A chord without
      // length fails as well, which keeps the divisions below from zero.
      if (!(std::fabs(sine) > (isStraight ? kParallel : crossFlatly ? kFlattest : kFlat) * length * otherLength))
        continue;
      const double s = (apart ^ other) / sine, r = (apart ^ way) / sine;
      // Where chords cross flatly, the curves do so farther away.
      const double beside =
          isStraight ? near : kBesideTouch * (length + otherLength) * length * otherLength / std::fabs(sine);
      // The slack is a length and becomes a share of each chord. Two curves with chords of length
      // 1 that cross with a sine of 0.5 get 0.05 * 2 / 0.5 = 0.2, so s and r may run from -0.2 to
      // 1.2.
      if (s >= -beside / length && s <= 1 + beside / length && r >= -beside / otherLength &&
          r <= 1 + beside / otherLength)
        add(a.move[0] + s * way, a, b, s, r, beside);
    }
  }
}

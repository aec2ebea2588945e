// Ways over a surface, in lengths on it, and strips between them and the surface that cuts.

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekFindSignChange.h"
#include "VekHeightPatches.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurface.h"

// Moves between places on the surface and measures what lies around them. A place counts in pieces
// along each parameter, so 2.25 is a quarter into piece 2, and a step past a piece's end has to go
// through the parameter, since pieces differ in speed. GetSteps turns a direction into steps of
// length 1 along and across it. GoOn follows such steps, and the searches for lower ground, strips
// and the cutting surface evaluate the height where these lead. All of them only read the shared
// pieces, which must not be empty.
VekHeightPatches::Place VekHeightPatches::GetBetween(const Place& from, const Place& to, double share) const {
  Place x = VekLerp(from, to, share);
  // The share holds for places only within one piece. Between pieces of different length it would
  // shift the result, so there the parameters are interpolated and the place is looked up again.
  for (const int d : {0, 1})
    if (const size_t k = static_cast<size_t>(d); from[k] != to[k] && FindPiece(d, from[k]) != FindPiece(d, to[k]))
      x[k] = FindPlace(d, std::lerp(GetParam(d, from[k]), GetParam(d, to[k]), share));
  return x;
}

// The result is in units of the piece that holds `at`, so it fits steps taken from there. If
// either end lies in another piece, the difference of the parameters is divided by the speed at
// `at`.
VekHeightPatches::Place VekHeightPatches::GetWay(const Place& from, const Place& to, const Place& at) const {
  Place way{to[0] - from[0], to[1] - from[1]};
  for (const int d : {0, 1}) {
    const size_t k = static_cast<size_t>(d);
    const int i = FindPiece(d, at[k]);
    if (FindPiece(d, from[k]) != i || FindPiece(d, to[k]) != i)
      way[k] = (GetParam(d, to[k]) - GetParam(d, from[k])) / pieces_[d][static_cast<size_t>(i)].GetSpeed(at[k] - i);
  }
  return way;
}

// Brings a parameter of a closed direction back into its range, from any number of turns away.
// From 0 to 4, 5 becomes 1 and -1 becomes 3, while the upper end 4 itself becomes 0. In an open
// direction the parameter stays as it is, even beyond the border.
double VekHeightPatches::Wrap(int d, double param) const {
  const double low = pieces_[d].front().low, turn = pieces_[d].back().high - low;
  return isClosed_[d] ? param - turn * std::floor((param - low) / turn) : param;
}

// From a place on a side, by a step of the parameter that leads so far before it. Behind it the parameter may have
// another speed, as between an arc and a line. Behind a crease it is another way.
double VekHeightPatches::GoBehindSide(int d, double side, double other, double step) const {
  const auto getFirst = [&](double at) {
    const Place uv = OnLine(d, at, other);
    VekMathVector first[2];
    surface_.EvalFirstDeriv(surface_.CreateParam(uv[0], uv[1]), first[0], first[1]);
    return first[d];
  };
  constexpr double kSmooth = 0.999;  // a cosine
  // Only the sign of the step counts here: the neighbouring doubles just before and just behind
  // the side give the derivative of either part, where the side itself would give only one of
  // them.
  const double ahead = std::copysign(HUGE_VAL, step);
  const VekMathVector before = getFirst(std::nextafter(side, -ahead)),
                      after = getFirst(Wrap(d, std::nextafter(side, ahead)));
  const double lengths[2] = {before.Norm(), after.Norm()};
  // If the directions agree, the step is scaled to cover the same length: with speeds 2 before and
  // 4 behind, 0.1 becomes 0.05. A vanishing derivative makes the product 0, which fails the strict
  // comparison, so there is no division by 0.
  return side + (before * after > kSmooth * lengths[0] * lengths[1] ? lengths[0] / lengths[1] : 1) * step;
}

// Each parameter goes on by itself. Within the piece, the place moves linearly; what is left
// beyond its side is turned into a parameter step with the speed at that side. From 2.8 by 0.5,
// 0.3 is left behind side 3 and starts from the end of piece 2. The result may lie beyond the
// border, so callers test it with IsInside or clamp it.
VekHeightPatches::Place VekHeightPatches::GoOn(const Place& x, const Place& way, double length, bool wraps) const {
  Place to{x[0] + length * way[0], x[1] + length * way[1]};
  for (const int d : {0, 1}) {
    const size_t k = static_cast<size_t>(d);
    const int i = FindPiece(d, x[k]), side = to[k] < i ? i : i + 1;
    constexpr double kRounding = 1e-10;  // in pieces: a way along a side keeps to it
    if (const double inside = std::clamp<double>(to[k], i, i + 1); std::abs(to[k] - inside) <= kRounding) {
      // Taking the side itself, not a place a rounding error behind it, also keeps errors from
      // adding up over many steps.
      to[k] = inside;
      continue;
    }
    const Piece& piece = pieces_[d][static_cast<size_t>(i)];
    const double end = side == i ? piece.low : piece.high, step = (to[k] - side) * piece.GetSpeed(side - i),
                 param = isUneven_ ? GoBehindSide(d, end, GetParam(1 - d, x[1 - k]), step) : end + step;
    to[k] = FindPlace(d, wraps ? Wrap(d, param) : param);
  }
  return to;
}

bool VekHeightPatches::KeepsWithin(double length, const Place& from, const Place& to) const {
  const Place start = GetParams(from), end = GetParams(to);
  return VekHoldsBetween([&](double share) {
    Place uv;
    for (const int d : {0, 1}) {
      const size_t k = static_cast<size_t>(d);
      const double turn = pieces_[d].back().high - pieces_[d].front().low, way = end[k] - start[k];
      // In a closed direction the remainder picks the shorter way around: with a turn of 4, from
      // 3.5 to 0.5 is -3, which becomes 1 and leads over the seam.
      uv[k] = Wrap(d, start[k] + share * (isClosed_[d] ? std::remainder(way, turn) : way));
    }
    return std::abs(Eval(FindPlace(uv))) <= length;
  });
}

VekMathPoint VekHeightPatches::EvalPoint(const Place& x) const {
  const Place uv = GetParams(x);
  return surface_.EvalPoint(surface_.CreateParam(uv[0], uv[1]));
}

// Gives the neighbours on both sides of the piece at `x`; with `goesOn`, slim ones are passed
// over. If piece 6 is slim and 7 is not, piece 5 gets 4 and 7. At the ends the result may be -1 or
// the number of pieces, so it needs a check before it serves as an index.
VekHeightPatches::Patch VekHeightPatches::FindNearPieces(int d, double x, bool goesOn) const {
  const double middle = 0.5 * static_cast<double>(pieces_[1 - d].size());
  const int last = static_cast<int>(pieces_[d].size()) - 1;
  const auto isSlim = [&](int i) {
    // The first and last piece never count as slim, which also ends the loops below before they
    // leave the range.
    return i > 0 && i < last && GetLength(OnLine(1 - d, middle, i), OnLine(1 - d, middle, i + 1)) <= GetNarrow();
  };
  Patch near{FindPiece(d, x) - 1, FindPiece(d, x) + 1};
  while (goesOn && isSlim(near[0])) --near[0];
  while (goesOn && isSlim(near[1])) ++near[1];
  return near;
}

bool VekHeightPatches::IsInside(const Place& x) const {
  return x[0] >= 0 && x[1] >= 0 && x[0] <= static_cast<double>(pieces_[0].size()) &&
         x[1] <= static_cast<double>(pieces_[1].size());
}

// Also true beyond the border, so it is not the opposite of IsInside. The ends of a closed
// direction count as border, too.
bool VekHeightPatches::IsOnBorder(const Place& x) const {
  return x[0] <= 0 || x[1] <= 0 || x[0] >= static_cast<double>(pieces_[0].size()) ||
         x[1] >= static_cast<double>(pieces_[1].size());
}

bool VekHeightPatches::GetSteps(const Place& x, const Place& way, Place& along, Place& across) const {
  constexpr double kLeast = 1e-9;  // of the squares of the speeds: at a pole there are no such steps
  const Place uv = GetParams(x);
  VekMathVector d[2];
  surface_.EvalFirstDeriv(surface_.CreateParam(uv[0], uv[1]), d[0], d[1]);
  for (const int k : {0, 1}) {
    const double at = x[static_cast<size_t>(k)];
    const int i = FindPiece(k, at);
    // From here on the derivatives are per piece, as places are, not per parameter.
    d[k] = d[k] * pieces_[k][static_cast<size_t>(i)].GetSpeed(at - i);
  }
  // Compares the area with the greater square, so it finds both a vanishing derivative and two
  // that are nearly parallel. Written with a negation, it also holds for NaN.
  const auto isStill = [&] { return !((d[0] ^ d[1]).Norm() > kLeast * std::max(d[0] * d[0], d[1] * d[1])); };
  for (const size_t k : {0, 1}) {  // beside repeated control points the surface moves
    if (!isStill()) break;
    constexpr double kBeside = 0.05;  // of a piece
    Place ends[2] = {x, x};
    ends[0][k] = std::max(x[k] - kBeside, 0.),
    ends[1][k] = std::min(x[k] + kBeside, static_cast<double>(pieces_[k].size()));
    // A chord to both sides stands in for the derivative. The ends are cut off at the border, so
    // the division uses their actual distance. The second direction is replaced only if the first
    // chord was not enough.
    d[k] = (EvalPoint(ends[1]) - EvalPoint(ends[0])) * (1 / (ends[1][k] - ends[0][k]));
  }
  const VekMathVector t = d[0] * way[0] + d[1] * way[1];
  const double length = t.Norm(), area = (d[0] ^ d[1]).Norm();
  if (!(length > 0) || !(area > kLeast * std::max(d[0] * d[0], d[1] * d[1]))) return false;
  along = {way[0] / length, way[1] / length};
  // At right angles: what is along d[0] a + d[1] b has the product 0 with t.
  const double a = d[0] * t, b = d[1] * t, scale = 1 / (area * length);
  // The vector d[1] a - d[0] b is as long as area times length, hence the scale. With d[0] = (2,
  // 0, 0), d[1] = (0, 1, 0) and the way (1, 0), `along` is (0.5, 0) and `across` is (0, 1), both
  // of length 1 on the surface.
  across = {-b * scale, a * scale};
  return true;
}

// Whether the surface comes closer to the cutting surface on just one side of a line, without
// passing through it by more than a dip. Heights are taken with the sign of the one at `x`, so
// that smaller means nearer on either side of the cutting surface.
bool VekHeightPatches::IsLowerBeside(const Place& x, int fixed) const {
  const double own = Eval(x), side = own < 0 ? -1 : 1;
  Place along, across;
  if (!GetSteps(x, {static_cast<double>(fixed), 1. - fixed}, along, across)) return false;
  // The end of the part that cuts may run along the line, too: that doesn't make one side of it nearer.
  const double allowed = IsOnBorder(x) ? resolution_ : 2 * GetNarrow();
  const auto eval = [&](double s) {
    const Place there = GoOn(x, across, s);
    // An infinite height rules a side out: it can't be the lower one, but still counts as the
    // higher one.
    return IsInside(there) && cutter_.MayBeNear(EvalPoint(there), allowed) ? side * Eval(there) : HUGE_VAL;
  };
  const double low = eval(-GetNarrow()), high = eval(GetNarrow()), rise = 0.5 * (high - low),
               bend = low + high - 2 * std::abs(own);
  // The least value of the parabola through the three heights, if its lowest point lies between
  // the outer two. With 3 at `x`, 2 and 8 beside it, rise is 3 and bend 4, so least is 3 - 4.5 / 4
  // = 1.875. An infinite height fails the comparison, and the lower side is taken as it is.
  const double least = bend > std::abs(rise) ? std::abs(own) - 0.5 * rise * rise / bend : std::min(low, high);
  return least >= -GetDip() && least < std::abs(own) - GetDip() && std::max(low, high) > std::abs(own);
}

// Widens the search from `x` until both ends of some way have left its side of the level. It gives
// up, with an infinite width, once the ground at an end is higher than the resolution on the side
// of `x`, or once every way has both ends beyond the border.
VekHeightPatches::Strip VekHeightPatches::MeasureStrip(const Place& x, std::span<const Place> ways, double times,
                                                       double level) const {
  constexpr double kGrowth = 1.05;
  const double own = Eval(x) - level;
  const auto eval = [&](const Place& from, const Place& way, double s) {  // 0 beyond a border
    const Place there = GoOnBehindSeam(from, way, s);
    return IsInside(there) ? Eval(there) - level : 0;
  };
  bool isInside = true, hasRisen = false;
  Strip nearest;
  for (double length = GetNarrow(); isInside && !hasRisen && nearest.width == HUGE_VAL; length *= kGrowth) {
    isInside = false;
    for (const Place& way : ways) {
      const double heights[2] = {eval(x, way, -length), eval(x, way, length)};
      if (heights[0] == 0 && heights[1] == 0) continue;  // it leads along the shores
      isInside = true;
      if (own * heights[0] <= 0 && own * heights[1] <= 0) {
        const bool isOnBorder = heights[0] == 0 || heights[1] == 0;
        // Narrows down where the height changes sign, between `x`, which is on its own side, and
        // an end that is not.
        const auto findShore = [&](double end) {
          return VekBisect<10>(0, end, [&](double s) { return own * eval(x, way, s) > 0; }).inside;
        };
        const auto getMost = [&](const Place& from, const Place& step, double far) {
          return std::max(std::abs(eval(from, step, -far)), std::abs(eval(from, step, far)));
        };
        // A border may hide one of the shores, or cut a little off steep ground.
        const double shore = findShore(heights[1] == 0 ? -length : length),
                     other = isOnBorder ? -shore : findShore(-length),
                     half = std::max(0.5 * std::abs(shore - other), isOnBorder ? GetNarrow() / times : 0);
        const Place middle = GoOnBehindSeam(x, way, 0.5 * (shore + other));
        // In a corner between level patches, the shores are nearer than the strip is wide.
        const bool isFlat = cutter_.GetKind() == VekCuttingSurface::Flat;
        // Of several ways that succeed at the same length, a plane keeps the first and the other
        // surfaces the one with the smallest half width.
        if (nearest.width < HUGE_VAL && (isFlat || half >= nearest.half)) continue;
        double around = 0;
        for (const Place& step : ways) around = std::max(around, getMost(middle, step, times * half));
        nearest = {length, getMost(x, way, times * length), half, around, isOnBorder};
      }
      // Dividing both sides by the size of `own` leaves the height at an end, counted on the side
      // of `x`, against the resolution. The remaining ways of this length are still tried.
      hasRisen |= std::max(own * heights[0], own * heights[1]) > std::abs(own) * resolution_;
    }
  }
  return nearest;
}

VekHeightPatches::Spot VekHeightPatches::EvalSpot(const Place& x) const {
  constexpr double kLeastSine = 1e-4;
  const Place uv = GetParams(x);
  VekSurEvalLocal at;
  surface_.Eval(surface_.CreateParam(uv[0], uv[1]), VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv,
                at);
  Spot spot;
  VekMathVector u, v;
  at.GetPoint(spot.point), at.GetFirstDeriv(u, v);
  const VekMathVector normal = cutter_.GetNormal(spot.point);
  // These factors make u and v cancel along the normal: (u n)(v n) - (v n)(u n) = 0. So the way
  // stays in the surface and keeps its distance from the cutting surface to first order.
  const double step[2] = {v * normal, -(u * normal)};
  const VekMathVector way = u * step[0] + v * step[1];
  const double length = way.Norm();
  // Where the two surfaces nearly touch, no direction is reliable, and the spot returns with its
  // point alone set.
  if (!(length > kLeastSine * (u ^ v).Norm())) return spot;
  spot.way = way * (1 / length);
  for (const int d : {0, 1}) {
    const size_t k = static_cast<size_t>(d);
    const int i = FindPiece(d, x[k]);
    // Divided by the same length as the way, and by the speed of the piece, so that one unit of
    // `step` moves a place by length 1.
    spot.step[k] = step[k] / (length * pieces_[k][static_cast<size_t>(i)].GetSpeed(x[k] - i));
  }
  return spot;
}

// Moves `x` across the way to where the distance equals `level`, trying both directions at growing
// lengths up to `most`. `x` changes only on success; it stays where it is, with true, if rounding
// hides its height already.
bool VekHeightPatches::MoveToPlane(Place& x, const Place& way, double most, double level) const {
  Place along, across;
  const auto measure = [&](const Place& at) {
    // Subtracting the level times the weight keeps the sign of the distance without dividing by
    // the weight, and so stays comparable with `noise_`.
    return level == 0 ? EvalWeighted(at) : EvalWeighted(at) - level * EvalWeight(at);
  };
  const double own = measure(x);
  if (std::abs(own) <= noise_) return true;
  if (!GetSteps(x, way, along, across)) return false;
  const Place ends{static_cast<double>(pieces_[0].size()), static_cast<double>(pieces_[1].size())};
  double ways[2] = {HUGE_VAL, HUGE_VAL};  // back and forth up to the border: along that it would come to other lines
  for (const size_t d : {0, 1}) {
    constexpr double kRounding = 1e-6;
    const int i = FindPiece(static_cast<int>(d), x[d]);
    const Piece &piece = pieces_[d][static_cast<size_t>(i)], &first = pieces_[d].front(), &last = pieces_[d].back();
    const double speed = std::abs(across[d]),  // in pieces as long as this one
        low = std::max(x[d] - i + (piece.low - first.low) / piece.GetSpeed(0), 0.) / speed,
                 high = std::max(i + 1 - x[d] + (last.high - piece.high) / piece.GetSpeed(1), 0.) / speed;
    most = std::min(most, 0.25 * (low + high));  // just beside a pole, the same length leads around it many times
    // A parameter that hardly changes on this way sets no limit, as its border is not what the way
    // runs into.
    if (speed > kRounding * std::abs(across[1 - d]))
      ways[0] = std::min(ways[0], across[d] > 0 ? low : high), ways[1] = std::min(ways[1], across[d] > 0 ? high : low);
  }
  const auto move = [&](double s) {
    const Place to = GoOn(x, across, s);
    return Place{std::clamp(to[0], 0., ends[0]), std::clamp(to[1], 0., ends[1])};
  };
  const auto eval = [&](double s) {  // 0 where the side is unclear
    const double height = measure(move(s));
    return std::abs(height) <= noise_ ? 0 : height;
  };
  const double least = 0.5 * std::abs(EvalDistance(x) - level);  // it cannot be nearer, nor half as far on a bent way
  // Doubling from the least possible distance finds a near crossing before a far one: with 0.1 and
  // at most 1, it tries 0.1, 0.2, 0.4, 0.8 and 1.
  for (double far = std::min(std::max(1e-3 * resolution_, least), most);; far = std::min(2 * far, most)) {
    for (const double s : {std::min(far, ways[1]), -std::min(far, ways[0])}) {
      const double height = eval(s);
      // On the same side there is no crossing to narrow down. A height of 0 passes, and its place
      // is taken without a search.
      if (height * own > 0) continue;
      const auto evalShare = [&](double share, double& value) {
        value = eval(share * s);
        return true;
      };
      constexpr double kBent = 2;  // times as far: where the surface hardly moves at the start, it may leap
      const Place found = move(height == 0 ? s : s * VekFindSignChange({0, own}, {1, height}, evalShare));
      if (GetLength(x, found) > kBent * most) continue;
      x = found;
      return true;
    }
    if (far >= most) return false;
  }
}

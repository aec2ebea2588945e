/*
 * Searches curves for the places nearest to a point or to another curve, by sampling each arc
 * evenly and refining locally. For a point, samples that are least among their neighbours are
 * narrowed by golden sections. For two curves, DensePieces builds a binary tree of balls over
 * each; pairs of nodes are split down to single pieces, and Descend refines several starts within
 * such a pair. StayTogether then decides whether a new place belongs to a passage already found.
 */
#include "DenseSearch.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekCurve.h"
#include "VekMathPoint.h"

namespace {

// Even steps over each arc, so that short arcs are seen as well as long ones.
std::vector<double> Spread(const VekCurve* curve, const VekCrvLimits& limits, int samplesPerArc) {
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  std::vector<double> t = {low};
  double local[2];
  int first, last;
  limits.GetLocalExtremities(local[0], local[1], first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits span;
    curve->GetInternalArcLimits(arc, span);
    const double from = std::max(low, span.GetLowParam());
    const double to = arc == last ? high : std::min(high, span.GetHighParam());
    // Counting from 1 leaves out the start of the arc, which is already there as low or as the end
    // of the arc before.
    for (int i = 1; i <= samplesPerArc; ++i) t.push_back(from + (to - from) * i / samplesPerArc);
  }
  // Rounding may have missed the limit by a little, and the last value has to be the limit itself.
  t.back() = high;
  return t;
}

}  // namespace

std::vector<DenseFoot> FindFeetDensely(const VekCurve* curve, const VekCrvLimits& limits, const VekMathPoint& point,
                                       int samplesPerArc) {
  const auto distance = [&](double t) { return curve->EvalPoint(curve->CreateParam(t)).DistanceTo(point); };
  const std::vector<double> t = Spread(curve, limits, samplesPerArc);
  std::vector<double> d;
  for (const double value : t) d.push_back(distance(value));

  std::vector<DenseFoot> feet;
  constexpr double kGolden = 0.381966011250105;
  for (size_t i = 0; i < t.size(); ++i) {
    // The test is strict on one side only, so a run of equal distances gives just its last sample:
    // 3, 2, 2, 4 yields one foot, from the second 2. At the ends the missing neighbour is not
    // asked.
    if ((i > 0 && d[i - 1] < d[i]) || (i + 1 < t.size() && d[i + 1] <= d[i])) continue;
    double a = t[i > 0 ? i - 1 : i], b = t[i + 1 < t.size() ? i + 1 : i], x = t[i], fx = d[i];
    for (int k = 0; k < 60; ++k) {
      // The probe goes into the longer side of the bracket. With a = 0, x = 1, b = 3 it is about
      // 1.76: if nearer, a becomes 1 and x moves there, otherwise b becomes 1.76.
      const double y = x - a > b - x ? x - kGolden * (x - a) : x + kGolden * (b - x), fy = distance(y);
      if (fy < fx)
        (y < x ? b : a) = x, x = y, fx = fy;
      else
        (y < x ? a : b) = y;
    }
    feet.push_back({x, fx});
  }
  return feet;
}

DenseFoot GetNearest(const std::vector<DenseFoot>& feet) {
  // The list must not be empty, as the result is dereferenced. Among equal distances the first one
  // wins.
  return *std::min_element(feet.begin(), feet.end(),
                           [](const DenseFoot& a, const DenseFoot& b) { return a.distance < b.distance; });
}

namespace {

// A curve as many short pieces, with balls around runs of them.
struct DensePieces {
  const VekCurve* curve;
  std::vector<double> t;
  std::vector<VekMathPoint> at;
  struct Ball {
    VekMathPoint centre;
    double radius;
  };
  std::vector<Ball> balls;  // a heap over 2^k pieces: children of i are 2 i and 2 i + 1
  // A power of two, not less than the number of pieces; piece i has the ball leaves + i.
  size_t leaves = 1;

  DensePieces(const VekCurve* c, const VekCrvLimits& limits, int samplesPerArc)
      : curve(c), t(Spread(c, limits, samplesPerArc)) {
    for (const double value : t) at.push_back(Point(value));
    const size_t n = t.size() - 1;
    while (leaves < n) leaves *= 2;
    // A negative radius marks a ball without pieces. With 5 pieces there are 8 leaves, and balls
    // 13 to 15 stay empty.
    balls.assign(2 * leaves, {VekMathPoint(), -1});
    for (size_t i = 0; i < n; ++i) {
      const VekMathPoint middle = at[i] + (at[i + 1] - at[i]) * 0.5, bent = Point(0.5 * (t[i] + t[i + 1]));
      // Half the chord reaches both ends, and twice the offset at the middle parameter allows for
      // the bend: a chord of 2 with an offset of 0.1 gives 1.2.
      balls[leaves + i] = {middle, 0.5 * at[i].DistanceTo(at[i + 1]) + 2 * middle.DistanceTo(bent)};
    }
    for (size_t i = leaves - 1; i > 0; --i) {
      const Ball &a = balls[2 * i], &b = balls[2 * i + 1];
      // Pieces fill the leaves from the left, so only the right child can be empty alone. If both
      // are, the copy hands the mark on.
      if (b.radius < 0) {
        balls[i] = a;
        continue;
      }
      const double apart = a.centre.DistanceTo(b.centre);
      // One ball already holds the other. This also catches equal centres, so the division by
      // apart below never meets zero.
      if (apart + std::min(a.radius, b.radius) <= std::max(a.radius, b.radius)) {
        balls[i] = a.radius > b.radius ? a : b;
        continue;
      }
      // The smallest ball around both: radii 1 and 2 at a distance of 4 give the radius 3.5, with
      // the centre 2.5 away from that of a.
      const double radius = 0.5 * (apart + a.radius + b.radius);
      balls[i] = {a.centre + (b.centre - a.centre) * ((radius - a.radius) / apart), radius};
    }
  }
  VekMathPoint Point(double value) const { return curve->EvalPoint(curve->CreateParam(value)); }
};

// Walks down to where two curves are nearest, from a start, inside two ranges: one curve after the other and both
// together, always to a smaller distance.
DenseMeeting Descend(const VekCurve* const curves[2], const double low[2], const double high[2], double x, double y) {
  double w[2] = {x, y};
  VekMathPoint p[2];
  VekMathVector d[2];
  const auto eval = [&](const double at[2]) {
    for (int i = 0; i < 2; ++i)
      curves[i]->Eval(curves[i]->CreateParam(at[i]), VekCrvEvalCommand::EvalUpToFirstDerivative, &p[i], &d[i]);
    return p[0].DistanceTo(p[1]);
  };
  double best = eval(w);
  for (int iteration = 0; iteration < 60; ++iteration) {
    const VekMathVector r = p[0] - p[1];
    const double a = d[0] * d[0], b = -(d[0] * d[1]), c = d[1] * d[1], g0 = r * d[0], g1 = -(r * d[1]),
                 det = a * c - b * b;
    // The first move solves for both parameters together and is zero where the tangents are nearly
    // parallel. The other two each move along one curve and can still make progress there.
    const double moves[3][2] = {
        {det > 1e-14 * a * c ? -(c * g0 - b * g1) / det : 0, det > 1e-14 * a * c ? -(a * g1 - b * g0) / det : 0},
        {a > 0 ? -g0 / a : 0, 0},
        {0, c > 0 ? -g1 / c : 0}};
    const double before = best, start[2] = {w[0], w[1]};
    double chosen[2] = {w[0], w[1]};
    // Each move is tried from the same start at full, half, quarter and eighth length. As best
    // carries over, a later move is taken only if it beats the earlier ones.
    for (const auto& move : moves)
      for (double part = 1; part > 0.1; part *= 0.5) {
        const double next[2] = {std::clamp(start[0] + part * move[0], low[0], high[0]),
                                std::clamp(start[1] + part * move[1], low[1], high[1])};
        const double distance = eval(next);
        if (distance >= best) continue;
        best = distance, chosen[0] = next[0], chosen[1] = next[1];
        break;
      }
    w[0] = chosen[0], w[1] = chosen[1];
    // The trials have overwritten p and d, which the next iteration needs at the chosen place.
    eval(w);
    if (before - best <= 1e-12 * before || best < 1e-13) break;
  }
  return {{w[0], w[1]}, best};
}

}  // namespace

bool StayTogether(const VekCurve* const curves[2], const double from[2], const double to[2], double reach) {
  constexpr int kSteps = 24;
  const double low[2] = {std::min(from[0], to[0]), std::min(from[1], to[1])},
               high[2] = {std::max(from[0], to[0]), std::max(from[1], to[1])};
  // Along the curve that moves more.
  for (int i = 1; i < kSteps; ++i) {
    const double ratio = i / static_cast<double>(kSteps), x = from[0] + ratio * (to[0] - from[0]),
                 y = from[1] + ratio * (to[1] - from[1]);
    // Equal limits pin the first curve to x, so Descend moves only on the second, between its two
    // given values.
    const double fixLow[2] = {x, low[1]}, fixHigh[2] = {x, high[1]};
    if (Descend(curves, fixLow, fixHigh, x, y).distance > reach) return false;
  }
  return true;
}

std::vector<DenseMeeting> FindMeetingsDensely(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                              double reach, int samplesPerArc) {
  const DensePieces a(curves[0], limits[0], samplesPerArc), b(curves[1], limits[1], samplesPerArc);
  std::vector<DenseMeeting> found;
  std::vector<std::pair<size_t, size_t>> open = {{1, 1}};
  while (!open.empty()) {
    const auto [i, j] = open.back();
    open.pop_back();
    const DensePieces::Ball &p = a.balls[i], &q = b.balls[j];
    // Balls further apart than the reach rule out all pieces below both nodes at once.
    if (p.radius < 0 || q.radius < 0 || p.centre.DistanceTo(q.centre) > p.radius + q.radius + reach) continue;
    // The larger ball is split first, unless it is a leaf; the pair is refined once both are
    // leaves.
    if (i < a.leaves && (j >= b.leaves || p.radius > q.radius)) {
      open.push_back({2 * i, j}), open.push_back({2 * i + 1, j});
      continue;
    }
    if (j < b.leaves) {
      open.push_back({i, 2 * j}), open.push_back({i, 2 * j + 1});
      continue;
    }
    const size_t k = i - a.leaves, m = j - b.leaves;
    const double low[2] = {a.t[k], b.t[m]}, high[2] = {a.t[k + 1], b.t[m + 1]};
    // One pair of pieces can hold several minima, so the descent starts from the middle and from
    // near each corner.
    for (const auto& start : {std::pair{0.5, 0.5}, {0.1, 0.1}, {0.9, 0.9}, {0.1, 0.9}, {0.9, 0.1}}) {
      const DenseMeeting meeting = Descend(curves, low, high, low[0] + start.first * (high[0] - low[0]),
                                           low[1] + start.second * (high[1] - low[1]));
      if (meeting.distance > reach) continue;
      const auto known = std::find_if(found.begin(), found.end(), [&](const DenseMeeting& other) {
        return StayTogether(curves, other.w, meeting.w, reach);
      });
      // A passage is represented by the nearest place seen so far.
      if (known == found.end())
        found.push_back(meeting);
      else if (meeting.distance < known->distance)
        *known = meeting;
    }
  }
  return found;
}

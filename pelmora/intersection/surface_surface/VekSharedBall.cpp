/*
 * Finds the areas, lines and points that two pieces of one sphere have in common by cutting the
 * sphere along the borders of both. Each border becomes a ring, which is cut where it enters or
 * leaves the other piece, and the stretches inside that piece become edges between numbered
 * corners. The edges are then followed into closed loops, and a loop with both pieces on its left
 * bounds a shared face. The steps work on common lists of corners, edges and loops that refer to
 * each other by index, so edges come first, then loops, then the result.
 */
#include "VekSharedBall.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekBallMap.h"
#include "VekFaceLoops.h"
#include "VekFlatCell.h"
#include "VekMathConstants.h"
#include "VekSurSurPair.h"

namespace {

struct Part : VekBallMap {
  double low[2], high[2];  // longitude and latitude
  bool isRound;

  Part(const VekSurSurPair& pair, int side) : VekBallMap(*Find(pair, side)) {
    for (int d = 0; d < 2; ++d) {
      low[d] = maps[d].ToNatural(pair.domain.GetMin(2 * side + order[d]));
      high[d] = maps[d].ToNatural(pair.domain.GetMax(2 * side + order[d]));
      // A map may run against the natural angle, and the tests and borders below rely on low being
      // under high.
      if (low[d] > high[d]) std::swap(low[d], high[d]);
    }
    // The missing longitude is measured as a length on the equator, so a gap shorter than one
    // resolution still counts as a full turn.
    isRound = (high[0] - low[0] - Vek2PI) * radius > -pair.resolution;
  }
  bool Holds(const VekMathPoint& place) const {
    const VekMathVector away = place - centre;
    const double latitude = std::atan2(away * z, std::hypot(away * x, away * y));
    double longitude = std::atan2(away * y, away * x);
    // Adds the whole turns that bring the longitude nearest to the middle of the range. With a
    // range of 3 to 5, atan2 gives about -2 for a place at 4.28; round((4 + 2) / 6.28) is 1, which
    // leads back to 4.28.
    longitude += Vek2PI * std::round((0.5 * (low[0] + high[0]) - longitude) / Vek2PI);
    // The limits are strict, so a place on a border is outside, while the seam of a round part is
    // no limit.
    return latitude > low[1] && latitude < high[1] && (isRound || (longitude > low[0] && longitude < high[0]));
  }
  std::vector<VekSharedBall::Edge> GetBorders(double least) const {  // narrower ones are poles
    std::vector<VekSharedBall::Edge> borders;
    for (const double t : {low[0], high[0]}) {
      const VekMathVector aside = x * std::cos(t) + y * std::sin(t);
      // On a meridian the angle is the latitude, on the parallels below it is the longitude. Both
      // meridians of a round part are the same seam, so one is enough.
      if (!isRound || t == low[0]) borders.push_back({{centre, aside * radius, z * radius}, low[1], high[1]});
    }
    for (const double w : {low[1], high[1]}) {
      const double r = radius * std::cos(w);
      if (r > least) borders.push_back({{centre + z * (radius * std::sin(w)), x * r, y * r}, low[0], high[0]});
    }
    return borders;
  }
};

VekMathPoint Eval(const VekRing& ring, double angle) {
  return ring.centre + ring.first * std::cos(angle) + ring.second * std::sin(angle);
}

// Whether a place lies on the left of a loop: the way there from a place that does crosses it an even number of times.
bool IsOnLeft(const std::vector<VekSharedBall::Edge>& edges, const VekMathPoint& centre,
              const std::vector<VekSharedBall::Use>& loop, const VekMathPoint& place) {
  // The way is an arc of the great circle in the plane with this normal, from the place beside the
  // first edge, which is known to be on the left.
  const VekMathVector from = loop[0].inside - centre, to = place - centre, normal = from ^ to;
  int crossings = 0;
  for (const VekSharedBall::Use& use : loop) {
    const VekSharedBall::Edge& edge = edges[use.edge];
    const double cosine = edge.ring.first * normal, sine = edge.ring.second * normal,
                 constant = (edge.ring.centre - centre) * normal, size = std::hypot(cosine, sine);
    // The ring misses the plane or just touches it. This also catches a size of zero before the
    // division below.
    if (std::fabs(constant) >= size) continue;
    // Points of the ring in the plane satisfy constant + size * cos(angle - phase) = 0, which has
    // one solution on either side of the phase.
    const double phase = std::atan2(sine, cosine), away = std::acos(-constant / size);
    for (double angle : {phase + away, phase - away}) {
      // Goes to the first equal angle from the start on: with a start of 6, an angle of 1 becomes
      // 7.28.
      angle += Vek2PI * std::ceil((edge.start - angle) / Vek2PI);
      const VekMathVector at = Eval(edge.ring, angle) - centre;
      // Both products are positive only between the two places: with these at 0 and 90 degrees, a
      // crossing at 30 counts and one at 210 doesn't. A seam is in the loop twice, so it doesn't
      // change whether the sum is even.
      crossings += angle < edge.end && (from ^ at) * normal > 0 && (at ^ to) * normal > 0;
    }
  }
  return crossings % 2 == 0;
}

// The ball, divided by the borders and seams of both parts. Each edge is part of two loops, one on either side.
class DividedBall {
 public:
  explicit DividedBall(const VekSurSurPair& pair)
      : pair_(pair), parts_{Part(pair, 0), Part(pair, 1)}, near_(kOneCorner * pair.resolution) {}

  bool FindEdges();  // false where a border can't be followed
  void FindLoops();
  VekSharedBall TellShared() const;

 private:
  // Around a shared area, which lies on its left.
  struct Loop {
    std::vector<VekSharedBall::Use> uses;
    size_t component;
    bool isSlit;  // nothing but seams

    bool HasSeam(size_t edge) const { return std::ranges::count(uses, edge, &VekSharedBall::Use::edge) > 1; }
  };

  size_t FindCorner(const VekMathPoint& place);
  void AddEdge(const VekSharedBall::Edge& edge);
  double FindDirection(const VekMathPoint& corner, const VekMathPoint& beside) const;
  std::vector<size_t> FindComponents() const;
  VekMathPoint FindLeftOf(size_t way) const;
  bool IsInner(const Loop& loop) const;

  const VekSurSurPair& pair_;
  const Part parts_[2];
  const double near_;
  std::vector<VekSharedBall::Edge> edges_;
  std::vector<VekWay> ways_;  // edge i is followed by way 2 i, and back by way 2 i + 1
  std::vector<VekMathPoint> corners_, touches_;
  std::vector<Loop> loops_;
};

size_t DividedBall::FindCorner(const VekMathPoint& place) {
  const auto known = std::find_if(corners_.begin(), corners_.end(),
                                  [&](const VekMathPoint& p) { return p.DistanceTo(place) <= near_; });
  if (known != corners_.end()) return static_cast<size_t>(known - corners_.begin());
  corners_.push_back(place);
  return corners_.size() - 1;
}

// An edge is a stretch of a border of one part that lies inside the other one.
bool DividedBall::FindEdges() {
  for (int side = 0; side < 2; ++side)
    for (const VekSharedBall::Edge& border : parts_[side].GetBorders(pair_.resolution)) {
      const std::optional<VekRingOnSurface> on = VekRingOnSurface::Find(pair_, 1 - side, border.ring);
      if (!on) return false;
      std::vector<double> angles = {border.start, border.end};
      // The border's angles needn't lie in the same turn as the cuts, so each cut is also tried
      // one turn lower and higher.
      for (const double cut : on->GetCuts())
        for (const int turn : {-1, 0, 1})
          if (const double at = cut + turn * Vek2PI; at > border.start && at < border.end) angles.push_back(at);
      // The tolerance is a length divided by the ring's radius, so an angle. A merged cut spans
      // first to last, and edges run from one span to the next.
      const std::vector<VekRingCut> cuts = VekMergeRingCuts(angles, near_ / border.ring.first.Norm());
      for (size_t i = 0; i < cuts.size(); ++i) {
        // This also collects places where edges end; TellShared sorts those out once all corners
        // are known.
        if (on->IsInside(cuts[i].first)) touches_.push_back(Eval(border.ring, cuts[i].first));
        if (i + 1 < cuts.size() && on->IsInside(0.5 * (cuts[i].last + cuts[i + 1].first)))
          AddEdge({border.ring, cuts[i].last, cuts[i + 1].first});
      }
    }
  return true;
}

// Both parts may have it.
void DividedBall::AddEdge(const VekSharedBall::Edge& edge) {
  const VekMathPoint middle = Eval(edge.ring, 0.5 * (edge.start + edge.end));
  const size_t start = FindCorner(Eval(edge.ring, edge.start)), end = FindCorner(Eval(edge.ring, edge.end));
  if (std::any_of(edges_.begin(), edges_.end(), [&](const VekSharedBall::Edge& known) {
        return Eval(known.ring, 0.5 * (known.start + known.end)).DistanceTo(middle) <= near_;
      }))
    return;
  // Compared a little way along the edges, where edges that touch have parted.
  const double step = std::min(0.01, 0.3 * (edge.end - edge.start));
  // Both directions point away from their corner: the arriving one looks back from the end. An
  // edge 0.02 long is sampled 0.006 from its ends, longer ones from about 0.033 on at 0.01.
  const double leaving = FindDirection(corners_[start], Eval(edge.ring, edge.start + step)),
               arriving = FindDirection(corners_[end], Eval(edge.ring, edge.end - step));
  ways_.push_back({start, end, leaving, arriving}), ways_.push_back({end, start, arriving, leaving});
  edges_.push_back(edge);
}

// Around the outward normal.
double DividedBall::FindDirection(const VekMathPoint& corner, const VekMathPoint& beside) const {
  VekMathVector normal = corner - parts_[0].centre, axis = parts_[0].x;
  normal.Normalize();
  // An axis almost along the normal would make the cross product vanish. The choice depends on the
  // corner alone, so all directions there are measured from the same zero.
  if (std::fabs(axis * normal) > 0.8) axis = parts_[0].y;
  const VekMathVector first = axis ^ normal, second = normal ^ first, way = beside - corner;
  return std::atan2(way * second, way * first);
}

// Edges that hang together are one component. Of each corner: the first corner of its own.
std::vector<size_t> DividedBall::FindComponents() const {
  std::vector<size_t> components(corners_.size());
  std::iota(components.begin(), components.end(), size_t{0});
  // Lower numbers spread along the edges until nothing changes. As ways run in both directions,
  // each component ends up with its lowest corner number.
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    for (const VekWay& way : ways_)
      if (components[way.from] < components[way.to]) components[way.to] = components[way.from], isChanged = true;
  }
  return components;
}

// A place beside the middle of the edge.
VekMathPoint DividedBall::FindLeftOf(size_t way) const {
  constexpr double kBeside = 20;  // in resolutions
  const VekSharedBall::Edge& edge = edges_[way / 2];
  const double angle = 0.5 * (edge.start + edge.end), sense = way % 2 ? -1 : 1;
  const VekMathPoint middle = Eval(edge.ring, angle);
  VekMathVector along = edge.ring.second * std::cos(angle) - edge.ring.first * std::sin(angle),
                normal = middle - parts_[0].centre;
  along.Normalize(), normal.Normalize();
  return middle + (normal ^ along) * (sense * kBeside * pair_.resolution);
}

void DividedBall::FindLoops() {
  const std::vector<size_t> components = FindComponents();
  for (const std::vector<size_t>& ways : VekFindFaceLoops(ways_)) {
    Loop loop{{}, components[ways_[ways[0]].from], true};
    for (const size_t way : ways) loop.uses.push_back({way / 2, way % 2 == 0, FindLeftOf(way)});
    // The limits of both parts are edges themselves, so places beside the edges are enough to
    // judge the area within the loop.
    if (!std::ranges::all_of(loop.uses, [&](const VekSharedBall::Use& use) {
          return parts_[0].Holds(use.inside) && parts_[1].Holds(use.inside);
        }))
      continue;
    loop.isSlit = std::ranges::all_of(loop.uses, [&](const VekSharedBall::Use& use) { return loop.HasSeam(use.edge); });
    loops_.push_back(loop);
  }
}

// A face may have several loops. The borders of the first part come first and stand for it. Seams in it divide nothing.
// All other loops go around holes.
bool DividedBall::IsInner(const Loop& loop) const {
  // Only a loop that is earlier in this order can make another one inner, so the earliest loop of
  // a face remains to stand for it. Of two loops with components 0 and 5 on each other's left, the
  // second is inner.
  return std::any_of(loops_.begin(), loops_.end(), [&](const Loop& other) {
    return std::pair(other.isSlit, other.component) < std::pair(loop.isSlit, loop.component) &&
           IsOnLeft(edges_, parts_[0].centre, other.uses, loop.uses[0].inside);
  });
}

VekSharedBall DividedBall::TellShared() const {
  VekSharedBall shared;
  // All edges are handed over in their order, because faces and lines refer to them by index.
  shared.edges = edges_;
  std::vector<bool> isUsed(edges_.size(), false);
  for (const Loop& loop : loops_) {
    for (const VekSharedBall::Use& use : loop.uses) isUsed[use.edge] = true;
    if (!IsInner(loop)) {
      shared.faces.push_back(loop.uses);
      continue;
    }
    for (const VekSharedBall::Use& use : loop.uses)
      if (!loop.HasSeam(use.edge)) shared.lines.push_back(use.edge);
  }
  for (size_t i = 0; i < edges_.size(); ++i)
    if (!isUsed[i]) shared.lines.push_back(i);
  for (const VekMathPoint& touch : touches_) {
    const auto isNear = [&](const VekMathPoint& known) { return known.DistanceTo(touch) <= near_; };
    if (std::none_of(corners_.begin(), corners_.end(), isNear) &&
        std::none_of(shared.points.begin(), shared.points.end(), isNear))
      shared.points.push_back(touch);
  }
  return shared;
}

}  // namespace

// A result with empty lists means that the parts have nothing in common, unlike nullopt, which
// means that it is unknown.
std::optional<VekSharedBall> VekFindSharedBall(const VekSurSurPair& pair) {
  DividedBall ball(pair);
  if (!ball.FindEdges()) return std::nullopt;
  ball.FindLoops();
  return ball.TellShared();
}

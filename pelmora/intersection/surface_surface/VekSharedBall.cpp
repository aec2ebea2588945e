#include "VekSharedBall.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"

namespace {

struct Part {
  VekMathPoint centre;
  VekMathVector x, y, z;
  double radius, low[2], high[2];  // longitude and latitude
  bool isRound;

  Part(const VekSurSurPair& pair, int side) {
    const auto& ball = *static_cast<const VekSphere*>(pair.surface[side]->GetBasicSurface());
    VekMathAxis axis;
    ball.GetAxis(axis), axis.GetDirections(x, y, z);
    centre = axis.GetOrigin(), radius = ball.GetRadius();
    for (int d = 0; d < 2; ++d) {
      low[d] = ball.GetMap(d + 1).ToNatural(pair.domain.GetMin(2 * side + d));
      high[d] = ball.GetMap(d + 1).ToNatural(pair.domain.GetMax(2 * side + d));
      if (low[d] > high[d]) std::swap(low[d], high[d]);
    }
    isRound = (high[0] - low[0] - Vek2PI) * radius > -pair.resolution;
  }
  bool Holds(const VekMathPoint& place) const {
    const VekMathVector away = place - centre;
    const double latitude = std::atan2(away * z, std::hypot(away * x, away * y));
    double longitude = std::atan2(away * y, away * x);
    longitude += Vek2PI * std::round((0.5 * (low[0] + high[0]) - longitude) / Vek2PI);
    return latitude > low[1] && latitude < high[1] && (isRound || (longitude > low[0] && longitude < high[0]));
  }
  std::vector<VekSharedBall::Edge> GetBorders() const {
    std::vector<VekSharedBall::Edge> borders;
    for (const double t : {low[0], high[0]}) {
      const VekMathVector aside = x * std::cos(t) + y * std::sin(t);
      if (!isRound || t == low[0]) borders.push_back({{centre, aside * radius, z * radius}, low[1], high[1]});
    }
    constexpr double kPole = 1e-9;
    for (const double w : {low[1], high[1]}) {
      const double r = radius * std::cos(w);
      if (std::fabs(w) < VekPIBY2 - kPole)
        borders.push_back({{centre + z * (radius * std::sin(w)), x * r, y * r}, low[0], high[0]});
    }
    return borders;
  }
};

VekMathPoint Eval(const VekRing& ring, double angle) {
  return ring.centre + ring.first * std::cos(angle) + ring.second * std::sin(angle);
}

struct HalfEdge {
  size_t edge, from, to;
  double direction;  // of leaving `from`, around the outward normal
  size_t component = 0;
  int loop = -1;
};

// Whether a place lies on the left of a loop: the way there from a place that does crosses it an even number of times.
bool IsOnLeft(const VekSharedBall& shared, const VekMathPoint& centre, const std::vector<VekSharedBall::Use>& loop,
              const VekMathPoint& place) {
  const VekMathVector from = loop[0].inside - centre, to = place - centre, normal = from ^ to;
  int crossings = 0;
  for (const VekSharedBall::Use& use : loop) {
    const VekSharedBall::Edge& edge = shared.edges[use.edge];
    const double cosine = edge.ring.first * normal, sine = edge.ring.second * normal,
                 constant = (edge.ring.centre - centre) * normal, size = std::hypot(cosine, sine);
    if (std::fabs(constant) >= size) continue;
    const double phase = std::atan2(sine, cosine), away = std::acos(-constant / size);
    for (double angle : {phase + away, phase - away}) {
      angle += Vek2PI * std::ceil((edge.start - angle) / Vek2PI);
      const VekMathVector at = Eval(edge.ring, angle) - centre;
      crossings += angle < edge.end && (from ^ at) * normal > 0 && (at ^ to) * normal > 0;
    }
  }
  return crossings % 2 == 0;
}

}  // namespace

std::optional<VekSharedBall> VekFindSharedBall(const VekSurSurPair& pair) {
  const Part parts[2] = {Part(pair, 0), Part(pair, 1)};
  const double near = 4 * pair.resolution;  // as for cuts of rings
  VekSharedBall shared;
  std::vector<VekMathPoint> corners, touches;
  std::vector<HalfEdge> halves;  // both uses of edge i at 2i and 2i + 1
  const auto findCorner = [&](const VekMathPoint& place) {
    const auto known = std::find_if(corners.begin(), corners.end(),
                                    [&](const VekMathPoint& p) { return p.DistanceTo(place) <= near; });
    if (known != corners.end()) return static_cast<size_t>(known - corners.begin());
    corners.push_back(place);
    return corners.size() - 1;
  };
  for (int side = 0; side < 2; ++side)
    for (const VekSharedBall::Edge& border : parts[side].GetBorders()) {
      const std::optional<VekRingOnSurface> on = VekRingOnSurface::Find(pair, 1 - side, border.ring);
      if (!on) return std::nullopt;
      std::vector<double> angles = {border.start, border.end};
      for (const double cut : on->GetCuts())
        for (const int turn : {-1, 0, 1})
          if (const double at = cut + turn * Vek2PI; at > border.start && at < border.end) angles.push_back(at);
      const std::vector<VekRingCut> cuts = VekMergeRingCuts(angles, near / border.ring.first.Norm());
      for (size_t i = 0; i < cuts.size(); ++i) {
        if (on->IsInside(cuts[i].first)) touches.push_back(Eval(border.ring, cuts[i].first));
        if (i + 1 == cuts.size() || !on->IsInside(0.5 * (cuts[i].last + cuts[i + 1].first))) continue;
        const VekSharedBall::Edge edge{border.ring, cuts[i].last, cuts[i + 1].first};
        const VekMathPoint middle = Eval(edge.ring, 0.5 * (edge.start + edge.end));
        const size_t ends[2] = {findCorner(Eval(edge.ring, edge.start)), findCorner(Eval(edge.ring, edge.end))};
        // Both parts may have it.
        const bool isKnown =
            std::any_of(shared.edges.begin(), shared.edges.end(), [&](const VekSharedBall::Edge& known) {
              return Eval(known.ring, 0.5 * (known.start + known.end)).DistanceTo(middle) <= near;
            });
        if (isKnown) continue;
        for (const bool isForward : {true, false}) {
          // A little way along it: edges that touch part there.
          const double step = std::min(0.01, 0.3 * (edge.end - edge.start));
          const VekMathPoint &corner = corners[ends[isForward ? 0 : 1]],
                             beside = Eval(edge.ring, isForward ? edge.start + step : edge.end - step);
          VekMathVector normal = corner - parts[0].centre, axis = parts[0].x;
          normal.Normalize();
          if (std::fabs(axis * normal) > 0.8) axis = parts[0].y;
          const VekMathVector first = axis ^ normal, second = normal ^ first, way = beside - corner;
          halves.push_back({shared.edges.size(), ends[isForward ? 0 : 1], ends[isForward ? 1 : 0],
                            std::atan2(way * second, way * first)});
        }
        shared.edges.push_back(edge);
      }
    }
  // Edges that hang together.
  for (size_t i = 0; i < halves.size(); ++i) halves[i].component = i;
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    for (HalfEdge& a : halves)
      for (const HalfEdge& b : halves)
        if ((a.from == b.from || a.from == b.to) && b.component < a.component)
          a.component = b.component, isChanged = true;
  }
  // Around a face on its left an edge is followed by the next one clockwise from where it came.
  struct Loop {
    std::vector<VekSharedBall::Use> uses;
    size_t component;
    bool isSlit;
  };
  std::vector<Loop> loops;
  for (size_t start = 0; start < halves.size(); ++start) {
    if (halves[start].loop >= 0) continue;
    Loop loop{{}, halves[start].component, true};
    bool isShared = true;
    const int number = static_cast<int>(start);
    for (size_t i = start; halves[i].loop < 0;) {
      halves[i].loop = number;
      const VekSharedBall::Edge& edge = shared.edges[halves[i].edge];
      const double angle = 0.5 * (edge.start + edge.end), sense = i % 2 ? -1 : 1;
      const VekMathPoint middle = Eval(edge.ring, angle);
      VekMathVector along = edge.ring.second * std::cos(angle) - edge.ring.first * std::sin(angle),
                    normal = middle - parts[0].centre;
      along.Normalize(), normal.Normalize();
      constexpr double kBeside = 20;  // in resolutions
      const VekMathPoint inside = middle + (normal ^ along) * (sense * kBeside * pair.resolution);
      isShared = isShared && parts[0].Holds(inside) && parts[1].Holds(inside);
      loop.uses.push_back({halves[i].edge, i % 2 == 0, inside});
      const HalfEdge& back = halves[i ^ 1];
      size_t next = i ^ 1;
      double least = 1e300;
      for (size_t k = 0; k < halves.size(); ++k) {
        if (halves[k].from != back.from || k == (i ^ 1)) continue;
        double turn = back.direction - halves[k].direction;
        turn -= Vek2PI * std::floor(turn / Vek2PI);
        if (turn < least) least = turn, next = k;
      }
      i = next;
    }
    if (isShared) loops.push_back(loop);
  }
  const auto isSeam = [&](size_t edge) { return halves[2 * edge].loop == halves[2 * edge + 1].loop; };
  for (Loop& loop : loops)
    for (const VekSharedBall::Use& use : loop.uses) loop.isSlit = loop.isSlit && isSeam(use.edge);
  // A face may have several loops. The borders of the first part come first and stand for it. Seams in it divide
  // nothing, what else there is goes around holes.
  const auto isInner = [&](const Loop& loop) {
    return std::any_of(loops.begin(), loops.end(), [&](const Loop& other) {
      return std::pair(other.isSlit, other.component) < std::pair(loop.isSlit, loop.component) &&
             IsOnLeft(shared, parts[0].centre, other.uses, loop.uses[0].inside);
    });
  };
  std::vector<bool> isUsed(shared.edges.size(), false);
  for (const Loop& loop : loops) {
    for (const VekSharedBall::Use& use : loop.uses) isUsed[use.edge] = true;
    if (!isInner(loop)) {
      shared.faces.push_back(loop.uses);
      continue;
    }
    for (const VekSharedBall::Use& use : loop.uses)
      if (!isSeam(use.edge)) shared.lines.push_back(use.edge);
  }
  for (size_t i = 0; i < shared.edges.size(); ++i)
    if (!isUsed[i]) shared.lines.push_back(i);
  for (const VekMathPoint& touch : touches) {
    const auto isNear = [&](const VekMathPoint& known) { return known.DistanceTo(touch) <= near; };
    if (std::none_of(corners.begin(), corners.end(), isNear) &&
        std::none_of(shared.points.begin(), shared.points.end(), isNear))
      shared.points.push_back(touch);
  }
  return shared;
}

#include "VekSharedBall.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "VekBallMap.h"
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
  std::vector<VekSharedBall::Edge> GetBorders(double least) const {  // narrower ones are poles
    std::vector<VekSharedBall::Edge> borders;
    for (const double t : {low[0], high[0]}) {
      const VekMathVector aside = x * std::cos(t) + y * std::sin(t);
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
  const VekMathVector from = loop[0].inside - centre, to = place - centre, normal = from ^ to;
  int crossings = 0;
  for (const VekSharedBall::Use& use : loop) {
    const VekSharedBall::Edge& edge = edges[use.edge];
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

// The ball, divided by the borders and seams of both parts. Each edge is part of two loops, one on either side.
class DividedBall {
 public:
  explicit DividedBall(const VekSurSurPair& pair)
      : pair_(pair), parts_{Part(pair, 0), Part(pair, 1)}, near_(kOneCorner * pair.resolution) {}

  bool FindEdges();  // false where a border can't be followed
  void FindComponents();
  void FindLoops();
  VekSharedBall TellShared() const;

 private:
  // An edge as it leaves one of its ends. Edge i has the halves 2i and 2i + 1.
  struct Half {
    size_t from, to;   // corners
    double direction;  // of leaving `from`, around the outward normal
    size_t component = 0;
    int loop = -1;
  };
  // Around a shared area, which lies on its left.
  struct Loop {
    std::vector<VekSharedBall::Use> uses;
    size_t component;
    bool isSlit;  // nothing but seams
  };

  size_t FindCorner(const VekMathPoint& place);
  void AddEdge(const VekSharedBall::Edge& edge);
  double FindDirection(const VekMathPoint& corner, const VekMathPoint& beside) const;
  size_t FindNext(size_t half) const;
  VekMathPoint FindLeftOf(size_t half) const;
  bool IsSeam(size_t edge) const { return halves_[2 * edge].loop == halves_[2 * edge + 1].loop; }
  bool IsInner(const Loop& loop) const;

  const VekSurSurPair& pair_;
  const Part parts_[2];
  const double near_;
  std::vector<VekSharedBall::Edge> edges_;
  std::vector<Half> halves_;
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
      for (const double cut : on->GetCuts())
        for (const int turn : {-1, 0, 1})
          if (const double at = cut + turn * Vek2PI; at > border.start && at < border.end) angles.push_back(at);
      const std::vector<VekRingCut> cuts = VekMergeRingCuts(angles, near_ / border.ring.first.Norm());
      for (size_t i = 0; i < cuts.size(); ++i) {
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
  halves_.push_back({start, end, FindDirection(corners_[start], Eval(edge.ring, edge.start + step))});
  halves_.push_back({end, start, FindDirection(corners_[end], Eval(edge.ring, edge.end - step))});
  edges_.push_back(edge);
}

double DividedBall::FindDirection(const VekMathPoint& corner, const VekMathPoint& beside) const {
  VekMathVector normal = corner - parts_[0].centre, axis = parts_[0].x;
  normal.Normalize();
  if (std::fabs(axis * normal) > 0.8) axis = parts_[0].y;
  const VekMathVector first = axis ^ normal, second = normal ^ first, way = beside - corner;
  return std::atan2(way * second, way * first);
}

// Edges that hang together are one component.
void DividedBall::FindComponents() {
  for (size_t i = 0; i < halves_.size(); ++i) halves_[i].component = i;
  for (bool isChanged = true; isChanged;) {
    isChanged = false;
    for (Half& a : halves_)
      for (const Half& b : halves_)
        if ((a.from == b.from || a.from == b.to) && b.component < a.component)
          a.component = b.component, isChanged = true;
  }
}

// Around an area on its left an edge is followed by the next one clockwise from where it came.
size_t DividedBall::FindNext(size_t half) const {
  const size_t back = half ^ 1;
  size_t next = back;
  double least = std::numeric_limits<double>::infinity();
  for (size_t k = 0; k < halves_.size(); ++k) {
    if (halves_[k].from != halves_[back].from || k == back) continue;
    double turn = halves_[back].direction - halves_[k].direction;
    turn -= Vek2PI * std::floor(turn / Vek2PI);
    if (turn < least) least = turn, next = k;
  }
  return next;
}

// A place beside the middle of the edge.
VekMathPoint DividedBall::FindLeftOf(size_t half) const {
  constexpr double kBeside = 20;  // in resolutions
  const VekSharedBall::Edge& edge = edges_[half / 2];
  const double angle = 0.5 * (edge.start + edge.end), sense = half % 2 ? -1 : 1;
  const VekMathPoint middle = Eval(edge.ring, angle);
  VekMathVector along = edge.ring.second * std::cos(angle) - edge.ring.first * std::sin(angle),
                normal = middle - parts_[0].centre;
  along.Normalize(), normal.Normalize();
  return middle + (normal ^ along) * (sense * kBeside * pair_.resolution);
}

void DividedBall::FindLoops() {
  for (size_t start = 0; start < halves_.size(); ++start) {
    if (halves_[start].loop >= 0) continue;
    Loop loop{{}, halves_[start].component, true};
    bool isShared = true;
    for (size_t i = start; halves_[i].loop < 0; i = FindNext(i)) {
      halves_[i].loop = static_cast<int>(start);
      const VekMathPoint inside = FindLeftOf(i);
      isShared = isShared && parts_[0].Holds(inside) && parts_[1].Holds(inside);
      loop.uses.push_back({i / 2, i % 2 == 0, inside});
    }
    if (isShared) loops_.push_back(loop);
  }
  for (Loop& loop : loops_)
    for (const VekSharedBall::Use& use : loop.uses) loop.isSlit = loop.isSlit && IsSeam(use.edge);
}

// A face may have several loops. The borders of the first part come first and stand for it. Seams in it divide nothing.
// All other loops go around holes.
bool DividedBall::IsInner(const Loop& loop) const {
  return std::any_of(loops_.begin(), loops_.end(), [&](const Loop& other) {
    return std::pair(other.isSlit, other.component) < std::pair(loop.isSlit, loop.component) &&
           IsOnLeft(edges_, parts_[0].centre, other.uses, loop.uses[0].inside);
  });
}

VekSharedBall DividedBall::TellShared() const {
  VekSharedBall shared;
  shared.edges = edges_;
  std::vector<bool> isUsed(edges_.size(), false);
  for (const Loop& loop : loops_) {
    for (const VekSharedBall::Use& use : loop.uses) isUsed[use.edge] = true;
    if (!IsInner(loop)) {
      shared.faces.push_back(loop.uses);
      continue;
    }
    for (const VekSharedBall::Use& use : loop.uses)
      if (!IsSeam(use.edge)) shared.lines.push_back(use.edge);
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

std::optional<VekSharedBall> VekFindSharedBall(const VekSurSurPair& pair) {
  DividedBall ball(pair);
  if (!ball.FindEdges()) return std::nullopt;
  ball.FindComponents();
  ball.FindLoops();
  return ball.TellShared();
}

#include "VekTurnSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekMathInterruption.h"

constexpr double kMostLeap = 0.1;  // of an unknown's range, between attempts that go on with each other

// Of the unknowns behind the surface's own.
double VekTurnSearch::MeasureLeap(const Attempt& a, const Attempt& b) const {
  double most = 0;
  for (int k = 0; k < domain_.GetDimension(); ++k)
    if (k != from_ && k != from_ + 1)
      most = std::max(most, std::fabs(a.x[size_t(k)] - b.x[size_t(k)]) / domain_.GetInterval(k).Length());
  return most;
}

const VekTurnSearch::Attempt* VekTurnSearch::FindNext(const Attempt& from, const Attempts& among) const {
  const Attempt* next = nullptr;
  double least = kMostLeap;
  for (const Attempt& one : among)
    if (const double leap = MeasureLeap(from, one); leap <= least) least = leap, next = &one;
  return next;
}

void VekTurnSearch::AddBetween(const Attempt& a, const Attempt& b) {
  const double part = a.miss == b.miss ? 0 : a.miss / (a.miss - b.miss);
  turns_.push_back(a.x);
  for (size_t k = 0; k < a.x.size(); ++k) turns_.back()[k] = std::lerp(a.x[k], b.x[k], part);
}

// The miss in the middle is the least of three. Follows it to where it is least, and adds what lies on both sides of
// there when it changes its sign.
void VekTurnSearch::SearchBeside(const Attempt& low, const Attempt& middle, const Attempt& high) {
  constexpr int kSteps = 6;
  constexpr double kHope = 0.5;  // of the least miss that is known: what is expected to stay above is no turn
  const Attempt* known[3] = {&low, &middle, &high};
  Attempt made[kSteps];
  const auto place = [&](const Attempt& one) {
    return std::hypot(one.x[size_t(from_)] - middle.x[size_t(from_)],
                      one.x[size_t(from_) + 1] - middle.x[size_t(from_) + 1]);
  };
  double at[3] = {-place(low), 0, place(high)};
  for (Attempt& next : made) {
    const double a = at[0] - at[1], b = at[2] - at[1], own = known[1]->miss, ya = known[0]->miss - own,
                 yb = known[2]->miss - own;
    const double square = (ya / a - yb / b) / (a - b), slope = ya / a - square * a;
    if (!(square * own > 0)) return;
    const double step = std::clamp(-slope / (2 * square), a, b), expected = own + (slope + square * step) * step;
    if (expected * own > kHope * own * own && std::fabs(expected) > least_) return;
    const int side = step < 0 ? 0 : 2;
    const double part = step / (at[side] - at[1]);
    double uv[2];
    for (const size_t k : {0, 1})
      uv[k] = std::lerp(known[1]->x[size_t(from_) + k], known[side]->x[size_t(from_) + k], part);
    const Attempts there = attempt_(uv, std::lerp(known[1]->x.back(), known[side]->x.back(), part));
    const Attempt* const one = FindNext(*known[1], there);
    if (!one) return;
    next = *one;
    if ((next.miss < 0) != (own < 0)) {
      AddBetween(*known[1], next), AddBetween(next, *known[side]);
      return;
    }
    if (std::fabs(next.miss) <= least_) return turns_.push_back(next.x);
    if (!(std::fabs(next.miss) < std::fabs(own))) return;
    known[2 - side] = known[1], at[2 - side] = at[1];
    known[1] = &next, at[1] += step;
  }
}

std::vector<VekTurnSearch::Unknowns> VekTurnSearch::Run(const VekSideSamples& surface) {
  const size_t columns = size_t(surface.columns), rows = surface.places.size() / columns, strides[2] = {columns, 1};
  struct Bend {
    double plane, value;
  };
  std::vector<std::vector<Bend>> bends;
  bends.reserve(surface.places.size());
  for (const VekSideSamples::Place& place : surface.places) {
    bends.emplace_back();
    for (const double plane : planes_(place.P)) bends.back().push_back({plane, bend_(place.param, plane)});
  }
  const double range = domain_.GetInterval(domain_.GetDimension() - 1).Length();
  std::vector<Node> nodes;
  std::vector<Crossing> crossings;
  std::vector<std::array<size_t, 2>> onEdges(2 * surface.places.size());  // those between a place and the next one
  for (size_t i = 0; i < surface.places.size(); ++i)
    for (const size_t k : {0, 1}) {
      std::array<size_t, 2>& own = onEdges[2 * i + k];
      own = {crossings.size(), crossings.size()};
      if (k == 0 ? i / columns + 1 == rows : i % columns + 1 == columns) continue;
      const size_t next = i + strides[k];
      for (const Bend& a : bends[i])
        for (const Bend& b : bends[next]) {
          if ((a.value < 0) == (b.value < 0) || std::fabs(a.plane - b.plane) > kMostLeap * range) continue;
          VekMathInterruption::Check();
          const double part = a.value / (a.value - b.value);
          Crossing crossing = {{}, std::lerp(a.plane, b.plane, part), nodes.size(), 0};
          for (const size_t c : {0, 1})
            crossing.uv[c] = std::lerp(surface.places[i].param[c], surface.places[next].param[c], part);
          for (Attempt& one : attempt_(crossing.uv, crossing.plane)) nodes.push_back({std::move(one), {}});
          crossing.end = nodes.size();
          crossings.push_back(crossing);
        }
      own[1] = crossings.size();
    }
  // Joins what lies on the border of one cell.
  struct End {
    size_t node, towards;  // a crossing where it does not go on
  };
  std::vector<End> ends;
  const auto findNext = [&](size_t node, const Crossing& among) {
    size_t best = nodes.size();
    double least = kMostLeap;
    for (size_t m = among.first; m < among.end; ++m)
      if (const double leap = MeasureLeap(nodes[node].own, nodes[m].own); leap <= least) least = leap, best = m;
    return best;
  };
  const auto join = [&](size_t a, size_t b) {
    if (std::fabs(crossings[a].plane - crossings[b].plane) > kMostLeap * range) return;
    for (size_t n = crossings[a].first; n < crossings[a].end; ++n) {
      const size_t next = findNext(n, crossings[b]);
      if (next < nodes.size() && findNext(next, crossings[a]) == n)
        nodes[n].beside.push_back(next), nodes[next].beside.push_back(n);
      else
        ends.push_back({n, b});
    }
    for (size_t n = crossings[b].first; n < crossings[b].end; ++n) {
      const size_t next = findNext(n, crossings[a]);
      if (next == nodes.size() || findNext(next, crossings[b]) != n) ends.push_back({n, a});
    }
  };
  for (size_t i = 0; i + columns < surface.places.size(); ++i) {
    if (i % columns + 1 == columns) continue;
    const size_t edges[4] = {2 * i, 2 * i + 1, 2 * (i + 1), 2 * (i + columns) + 1};
    for (size_t a = 0; a < 4; ++a)
      for (size_t b = a + 1; b < 4; ++b)
        for (size_t p = onEdges[edges[a]][0]; p < onEdges[edges[a]][1]; ++p)
          for (size_t q = onEdges[edges[b]][0]; q < onEdges[edges[b]][1]; ++q) join(p, q);
  }
  turns_.clear();
  for (size_t n = 0; n < nodes.size(); ++n) {
    const Attempt& own = nodes[n].own;
    bool isLeast = nodes[n].beside.size() > 1;
    for (const size_t m : nodes[n].beside) {
      const Attempt& other = nodes[m].own;
      const bool isBetween = (own.miss < 0) != (other.miss < 0);
      if (isBetween && m > n) AddBetween(own, other);
      isLeast = isLeast && !isBetween && std::fabs(own.miss) <= std::fabs(other.miss);
    }
    if (isLeast) SearchBeside(nodes[nodes[n].beside[0]].own, own, nodes[nodes[n].beside[1]].own);
  }
  constexpr double kSteeper = 2;  // than before: that may a line become towards its end
  for (const End& end : ends) {
    const Node& node = nodes[end.node];
    const Crossing& towards = crossings[end.towards];
    const auto measure = [&](const double* uv) {
      return std::hypot(uv[0] - node.own.x[size_t(from_)], uv[1] - node.own.x[size_t(from_) + 1]);
    };
    double slope = node.beside.empty() ? std::numeric_limits<double>::infinity() : 0;
    for (const size_t m : node.beside)
      slope = std::max(slope, std::fabs(nodes[m].own.miss - node.own.miss) / measure(&nodes[m].own.x[size_t(from_)]));
    if (std::fabs(node.own.miss) > kSteeper * slope * measure(towards.uv)) continue;
    SearchTowards(node.own, towards);
  }
  return std::move(turns_);
}

// Somewhere on the way a line ends, as where the other surface has no such place any more.
void VekTurnSearch::SearchTowards(Attempt last, const Crossing& towards) {
  constexpr int kHalvings = 8;
  double to[3] = {towards.uv[0], towards.uv[1], towards.plane};
  for (int k = 0; k < kHalvings; ++k) {
    const double middle[3] = {std::midpoint(last.x[size_t(from_)], to[0]),
                              std::midpoint(last.x[size_t(from_) + 1], to[1]), std::midpoint(last.x.back(), to[2])};
    const Attempts there = attempt_(middle, middle[2]);
    const Attempt* const next = FindNext(last, there);
    if (!next) {
      std::copy_n(middle, 3, to);
      continue;
    }
    if ((next->miss < 0) != (last.miss < 0)) return AddBetween(last, *next);
    last = *next;
  }
}

#include "VekLineSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekFollowMiss.h"
#include "VekMathInterruption.h"

constexpr double kMostLeap = 0.1;  // of an unknown's range, between attempts that go on with each other

void VekLineSearch::AddPlace(const double* uv, double plane) {
  VekMathInterruption::Check();
  Place place = {{uv[0], uv[1]}, plane, nodes_.size(), 0};
  for (Attempt& one : attempt_(uv, plane)) nodes_.push_back({std::move(one), {}});
  place.end = nodes_.size();
  places_.push_back(place);
}

void VekLineSearch::Join(size_t a, size_t b) {
  if (!AreNear(places_[a].plane, places_[b].plane)) return;
  for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)})
    for (size_t n = places_[from].first; n < places_[from].end; ++n) {
      const size_t next = FindNext(n, places_[to]);
      if (next == nodes_.size() || FindNext(next, places_[from]) != n)
        ends_.push_back({n, to});
      else
        nodes_[n].beside.push_back(next);
    }
}

bool VekLineSearch::AreNear(double plane, double other) const {
  return std::fabs(plane - other) <= kMostLeap * domain_.GetInterval(domain_.GetDimension() - 1).Length();
}

// Of the unknowns behind the surface's own.
double VekLineSearch::MeasureLeap(const Attempt& a, const Attempt& b) const {
  double most = 0;
  for (int k = 0; k < domain_.GetDimension(); ++k)
    if (k != from_ && k != from_ + 1)
      most = std::max(most, std::fabs(a.x[size_t(k)] - b.x[size_t(k)]) / domain_.GetInterval(k).Length());
  return most;
}

size_t VekLineSearch::FindNext(size_t node, const Place& among) const {
  size_t next = nodes_.size();
  double least = kMostLeap;
  for (size_t n = among.first; n < among.end; ++n)
    if (const double leap = MeasureLeap(nodes_[node].own, nodes_[n].own); leap <= least) least = leap, next = n;
  return next;
}

const VekLineSearch::Attempt* VekLineSearch::FindNext(const Attempt& from, const Attempts& among) const {
  const Attempt* next = nullptr;
  double least = kMostLeap;
  for (const Attempt& one : among)
    if (const double leap = MeasureLeap(from, one); leap <= least) least = leap, next = &one;
  return next;
}

std::vector<VekLineSearch::Unknowns> VekLineSearch::Run() {
  found_.clear();
  for (size_t n = 0; n < nodes_.size(); ++n) {
    const Attempt& own = nodes_[n].own;
    bool isLeast = nodes_[n].beside.size() > 1;
    for (const size_t m : nodes_[n].beside) {
      const Attempt& other = nodes_[m].own;
      const bool isBetween = (own.miss < 0) != (other.miss < 0);
      if (isBetween && m > n) found_.push_back(VekGuessBetween(own, other));
      isLeast = isLeast && !isBetween && std::fabs(own.miss) <= std::fabs(other.miss);
    }
    if (isLeast) SearchBeside(nodes_[nodes_[n].beside[0]].own, own, nodes_[nodes_[n].beside[1]].own);
  }
  for (const End& end : ends_)
    if (MayReach(end)) SearchTowards(nodes_[end.node].own, places_[end.towards]);
  return std::move(found_);
}

void VekLineSearch::SearchBeside(const Attempt& low, const Attempt& middle, const Attempt& high) {
  const size_t u = size_t(from_), v = u + 1;
  const auto measure = [&](const Attempt& one) { return std::hypot(one.x[u] - middle.x[u], one.x[v] - middle.x[v]); };
  const double lowest = -measure(low), highest = measure(high);
  VekFollowMiss({{{low, lowest}, {middle, 0}, {high, highest}}}, least_, found_, [&](const Attempt& near, double at) {
    const Attempt& side = at < 0 ? low : high;
    const double part = at / (at < 0 ? lowest : highest),
                 uv[2] = {std::lerp(middle.x[u], side.x[u], part), std::lerp(middle.x[v], side.x[v], part)};
    const Attempts there = attempt_(uv, std::lerp(middle.x.back(), side.x.back(), part));
    const Attempt* const next = FindNext(near, there);
    return next ? std::optional<Attempt>(*next) : std::nullopt;
  });
}

// Whether the miss may come to nothing before the line ends.
bool VekLineSearch::MayReach(const End& end) const {
  constexpr double kSteeper = 2;  // than before: that may it become towards its end
  const Node& node = nodes_[end.node];
  if (node.beside.empty()) return true;
  const size_t u = size_t(from_), v = u + 1;
  const auto measure = [&](double a, double b) { return std::hypot(a - node.own.x[u], b - node.own.x[v]); };
  double slope = 0;
  for (const size_t n : node.beside) {
    const Attempt& other = nodes_[n].own;
    slope = std::max(slope, std::fabs(other.miss - node.own.miss) / measure(other.x[u], other.x[v]));
  }
  const double* const uv = places_[end.towards].uv;
  return std::fabs(node.own.miss) <= kSteeper * slope * measure(uv[0], uv[1]);
}

// Somewhere on the way the line ends, as where the other surface has no such place any more.
void VekLineSearch::SearchTowards(Attempt last, const Place& towards) {
  constexpr int kHalvings = 8;
  const size_t u = size_t(from_), v = u + 1;
  double to[3] = {towards.uv[0], towards.uv[1], towards.plane};
  for (int k = 0; k < kHalvings; ++k) {
    const double middle[3] = {std::midpoint(last.x[u], to[0]), std::midpoint(last.x[v], to[1]),
                              std::midpoint(last.x.back(), to[2])};
    const Attempts there = attempt_(middle, middle[2]);
    const Attempt* const next = FindNext(last, there);
    if (!next) {
      std::copy_n(middle, 3, to);
      continue;
    }
    if ((next->miss < 0) != (last.miss < 0)) return found_.push_back(VekGuessBetween(last, *next));
    last = *next;
  }
}

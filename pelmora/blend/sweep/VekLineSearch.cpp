/*
 * Links attempts at neighbouring places into a graph and looks there for misses that pass through
 * zero. AddPlace stores the attempts of a place as consecutive nodes, Join links those that go on
 * with each other, and Run visits the nodes. A change of sign along a link gives a guess at once,
 * while a least miss is followed by SearchBeside. Places must be added before they are joined, and
 * joined before Run.
 */
#include "VekLineSearch.h"

#include <algorithm>
#include <cmath>

#include "VekFollowMiss.h"
#include "VekMathInterruption.h"

void VekLineSearch::AddPlace(const double* uv, double plane) {
  VekMathInterruption::Check();
  Place place = {{uv[0], uv[1]}, plane, nodes_.size(), 0};
  for (Attempt& one : attempt_(uv, plane)) nodes_.push_back({std::move(one), {}});
  place.end = nodes_.size();
  places_.push_back(place);
}

// Two attempts are linked only if each is the nearest to the other. Both directions are stored,
// and Run relies on that symmetry.
void VekLineSearch::Join(size_t a, size_t b) {
  if (!AreNear(places_[a].plane, places_[b].plane)) return;
  for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)})
    for (size_t n = places_[from].first; n < places_[from].end; ++n) {
      const size_t next = FindNext(n, places_[to]);
      if (next < nodes_.size() && FindNext(next, places_[from]) == n) nodes_[n].beside.push_back(next);
    }
}

bool VekLineSearch::AreNear(double plane, double other) const {
  const VekMathIntervalND& domain = leaps_.domain;
  return std::fabs(plane - other) <= VekAttemptLeaps::kMost * domain.GetInterval(domain.GetDimension() - 1).Length();
}

size_t VekLineSearch::FindNext(size_t node, const Place& among) const {
  size_t next = nodes_.size();
  // Starting at the limit rules out attempts that leap farther. If none is left, the number of
  // nodes is returned, which is no valid index.
  double least = VekAttemptLeaps::kMost;
  for (size_t n = among.first; n < among.end; ++n)
    if (const double leap = leaps_.Measure(nodes_[node].own, nodes_[n].own); leap <= least) least = leap, next = n;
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
      // Both ends store the link, so m > n reports it once.
      if (isBetween && m > n) found_.push_back(VekGuessBetween(own, other));
      isLeast = isLeast && !isBetween && std::fabs(own.miss) <= std::fabs(other.miss);
    }
    // All neighbours take part in the test, but only the first two give the line to follow.
    if (isLeast) SearchBeside(nodes_[nodes_[n].beside[0]].own, own, nodes_[nodes_[n].beside[1]].own);
  }
  return std::move(found_);
}

void VekLineSearch::SearchBeside(const Attempt& low, const Attempt& middle, const Attempt& high) {
  const size_t u = size_t(from_), v = u + 1;
  const auto measure = [&](const Attempt& one) { return std::hypot(one.x[u] - middle.x[u], one.x[v] - middle.x[v]); };
  // Places on the line are signed distances in the parameters, from the middle. With lowest at -2,
  // a place at -0.5 gives the part 0.25 towards low.
  const double lowest = -measure(low), highest = measure(high);
  VekFollowMiss({{{low, lowest}, {middle, 0}, {high, highest}}}, least_, found_, [&](const Attempt& near, double at) {
    const Attempt& side = at < 0 ? low : high;
    const double part = at / (at < 0 ? lowest : highest),
                 uv[2] = {std::lerp(middle.x[u], side.x[u], part), std::lerp(middle.x[v], side.x[v], part)};
    const Attempts there = attempt_(uv, std::lerp(middle.x.back(), side.x.back(), part));
    const Attempt* const next = leaps_.FindNext(near, there);
    return next ? std::optional<Attempt>(*next) : std::nullopt;
  });
}

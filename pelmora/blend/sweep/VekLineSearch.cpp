#include "VekLineSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekFollowMiss.h"
#include "VekMathInterruption.h"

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
      if (next < nodes_.size() && FindNext(next, places_[from]) == n) nodes_[n].beside.push_back(next);
    }
}

bool VekLineSearch::AreNear(double plane, double other) const {
  return std::fabs(plane - other) <=
         VekBorderSearch::kMostLeap * domain_.GetInterval(domain_.GetDimension() - 1).Length();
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
  double least = VekBorderSearch::kMostLeap;
  for (size_t n = among.first; n < among.end; ++n)
    if (const double leap = MeasureLeap(nodes_[node].own, nodes_[n].own); leap <= least) least = leap, next = n;
  return next;
}

const VekLineSearch::Attempt* VekLineSearch::FindNext(const Attempt& from, const Attempts& among) const {
  const Attempt* next = nullptr;
  double least = VekBorderSearch::kMostLeap;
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

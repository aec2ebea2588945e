#include "VekBorderSearch.h"

#include <algorithm>
#include <cmath>

std::vector<VekBorderSearch::Unknowns> VekBorderSearch::Run(const std::vector<double>& places) {
  constexpr int kHalvings = 9;  // only where attempts begin, end or leap
  sections_.clear();
  Attempts last = AttemptFrom(places[0]);
  for (size_t k = 1; k < places.size(); ++k) {
    Attempts next = AttemptFrom(places[k]);
    Compare(places[k - 1], last, places[k], next, kHalvings);
    last = std::move(next);
  }
  return std::move(sections_);
}

VekBorderSearch::Attempts VekBorderSearch::AttemptFrom(double along) const {
  const double uv[2] = {held_ < free_ ? end_ : along, held_ < free_ ? along : end_};
  return attempt_(uv);
}

// The largest difference of an unknown, as a part of its range.
double VekBorderSearch::MeasureLeap(const Attempt& a, const Attempt& b) const {
  double most = 0;
  for (int k = 0; k < domain_.GetDimension(); ++k)
    if (k != held_) most = std::max(most, std::fabs(a.x[size_t(k)] - b.x[size_t(k)]) / domain_.GetInterval(k).Length());
  return most;
}

// Adds the sections between two places of the border: there a miss changes its side.
void VekBorderSearch::Compare(double low, const Attempts& before, double high, const Attempts& behind, int halvings) {
  constexpr double kMostLeap = 0.1;
  std::vector<Unknowns> found;
  bool isClear = before.size() == behind.size();
  for (const Attempt& a : behind) {
    const auto b = std::min_element(before.begin(), before.end(), [&](const Attempt& one, const Attempt& other) {
      return MeasureLeap(a, one) < MeasureLeap(a, other);
    });
    if (b == before.end()) break;
    isClear = isClear && MeasureLeap(a, *b) <= kMostLeap;
    if ((a.miss < 0) == (b->miss < 0)) continue;
    found.push_back(a.x);
    for (size_t k = 0; k < a.x.size(); ++k) found.back()[k] = std::lerp(a.x[k], b->x[k], a.miss / (a.miss - b->miss));
  }
  if (isClear || halvings == 0) {
    sections_.insert(sections_.end(), found.begin(), found.end());
    return;
  }
  const double middle = 0.5 * (low + high);
  const Attempts between = AttemptFrom(middle);
  Compare(low, before, middle, between, halvings - 1), Compare(middle, between, high, behind, halvings - 1);
}

/*
 * Numbers are never reused, so a box in reaches_ still leads to its stretch, or to null, after
 * removals.
 */
#include "VekKnownStretches.h"

#include <algorithm>
#include <utility>

void VekKnownStretches::Clear() { *this = VekKnownStretches(); }

void VekKnownStretches::Add(std::unique_ptr<VekConfusionStretch> stretch) {
  stretch->number = byNumber_.size();
  reaches_.Add(stretch->reach);
  byNumber_.push_back(stretch.get());
  all_.push_back(std::move(stretch));
}

void VekKnownStretches::Remove(const VekConfusionStretch& stretch) {
  byNumber_[stretch.number] = nullptr;
  // The list stays sorted by number, which makes this binary search valid.
  all_.erase(std::lower_bound(all_.begin(), all_.end(), stretch.number,
                              [](const auto& known, size_t number) { return known->number < number; }));
}

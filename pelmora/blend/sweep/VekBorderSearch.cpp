/*
 * Samples the border at the given places and looks for where a miss passes through zero. Run first
 * compares neighbouring places, halving the steps that are unclear, then goes through everything
 * sampled so far, three places at a time, for misses that shrink in the middle and may change sign
 * twice. Both passes get their attempts from AttemptFrom, whose map keeps them sorted and spares a
 * second evaluation of the same place.
 */
#include "VekBorderSearch.h"

#include <algorithm>
#include <cmath>

#include "VekFollowMiss.h"

std::vector<VekBorderSearch::Unknowns> VekBorderSearch::Run(const std::vector<double>& places) {
  constexpr int kHalvings = 9;  // only where attempts begin, end or leap
  sections_.clear(), attempts_.clear();
  for (size_t k = 0; k < places.size(); ++k) {
    AttemptFrom(places[k]);
    if (k > 0) Compare(places[k - 1], places[k], kHalvings);
  }
  // A copy, because SearchBeside adds places to the map while the triples are visited. It includes
  // the middles that Compare added.
  std::vector<Known> known(attempts_.begin(), attempts_.end());
  for (size_t k = 2; k < known.size(); ++k) SearchBeside(&known[k - 2]);
  return std::move(sections_);
}

// Of three places: adds what crosses the border twice between them.
void VekBorderSearch::SearchBeside(const Known* places) {
  for (const Attempt& own : places[1].second) {
    const auto findFarther = [&](const Attempts& among) {
      const Attempt* const next = leaps_.FindNext(own, among);
      // All three must miss to one side, with the least miss in the middle; a change of sign
      // between neighbours is left to Compare.
      return next && (next->miss < 0) == (own.miss < 0) && std::fabs(own.miss) <= std::fabs(next->miss) ? next
                                                                                                        : nullptr;
    };
    const Attempt* const before = findFarther(places[0].second);
    const Attempt* const behind = before ? findFarther(places[2].second) : nullptr;  // there may be many attempts
    if (!behind) continue;
    VekFollowMiss({{{*before, places[0].first}, {own, places[1].first}, {*behind, places[2].first}}}, least_, sections_,
                  [&](const Attempt& near, double at) {
                    const Attempt* const next = leaps_.FindNext(near, AttemptFrom(at));
                    return next ? std::optional<Attempt>(*next) : std::nullopt;
                  });
  }
}

const VekBorderSearch::Attempts& VekBorderSearch::AttemptFrom(double along) {
  const auto [known, isNew] = attempts_.try_emplace(along);
  // The smaller unknown goes first: with held 3 and free 2 this is {along, end_}.
  const double uv[2] = {held_ < free_ ? end_ : along, held_ < free_ ? along : end_};
  if (isNew) known->second = attempt_(uv);
  return known->second;
}

// Adds the sections between two places of the border: there a miss changes its side.
void VekBorderSearch::Compare(double low, double high, int halvings) {
  // The second call may insert an entry, but references into a std::map stay valid.
  const Attempts &before = AttemptFrom(low), &behind = AttemptFrom(high);
  std::vector<Unknowns> found;
  bool isClear = before.size() == behind.size();
  for (const Attempt& a : behind) {
    const auto b = std::min_element(before.begin(), before.end(), [&](const Attempt& one, const Attempt& other) {
      return leaps_.Measure(a, one) < leaps_.Measure(a, other);
    });
    if (b == before.end()) break;
    isClear = isClear && leaps_.Measure(a, *b) <= VekAttemptLeaps::kMost;
    if ((a.miss < 0) == (b->miss < 0)) continue;
    found.push_back(VekGuessBetween(a, *b));
  }
  // An unclear step drops what it found, because its halves look again. After nine halvings, at
  // 1/512 of the step, the guesses are taken as they are.
  if (isClear || halvings == 0) {
    sections_.insert(sections_.end(), found.begin(), found.end());
    return;
  }
  const double middle = 0.5 * (low + high);
  Compare(low, middle, halvings - 1), Compare(middle, high, halvings - 1);
}

#include "VekTrackEndContacts.h"

#include <algorithm>

#include "VekConnectComputer.h"
#include "VekMathSetOfPointsND.h"

void VekTrackEndContacts::Update(const VekConnectComputer& blend, const VekMathSetOfPointsND& track) {
  const size_t dimension = size_t(track.GetDimension());
  const double* const ends[2] = {track[0], track[track.GetNumberOfPoints() - 1]};
  if (ends_.size() == 2 * dimension && std::equal(ends[0], ends[0] + dimension, ends_.begin()) &&
      std::equal(ends[1], ends[1] + dimension, ends_.begin() + std::ptrdiff_t(dimension)))
    return;
  ends_.assign(ends[0], ends[0] + dimension);
  ends_.insert(ends_.end(), ends[1], ends[1] + dimension);
  for (int i = 0; i < 2; ++i) contacts_[i] = blend.GetContacts(ends[i]);
}

bool VekTrackEndContacts::MayBe(const VekTrackEndContacts& other, double near) const {
  const auto areSame = [&](int i, int j) {
    return std::equal(contacts_[i].begin(), contacts_[i].end(), other.contacts_[j].begin(),
                      [&](const VekMathPoint& a, const VekMathPoint& b) { return a.DistanceTo(b) <= near; });
  };
  return (areSame(0, 0) && areSame(1, 1)) || (areSame(0, 1) && areSame(1, 0));
}

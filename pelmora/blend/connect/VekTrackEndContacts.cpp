/*
 * Reads the contacts at a track's first and last point once, when it is made, so that tracks can
 * then be compared by their ends without asking the blend again.
 */
#include "VekTrackEndContacts.h"

#include <algorithm>

#include "VekConnectComputer.h"
#include "VekMathSetOfPointsND.h"

VekTrackEndContacts::VekTrackEndContacts(const VekConnectComputer& blend, const VekMathSetOfPointsND& track)
    : contacts_{blend.GetContacts(track[0]), blend.GetContacts(track[track.GetNumberOfPoints() - 1])} {}

bool VekTrackEndContacts::MayBe(const VekTrackEndContacts& other, double near) const {
  const auto areSame = [&](int i, int j) {
    return std::equal(contacts_[i].begin(), contacts_[i].end(), other.contacts_[j].begin(),
                      [&](const VekMathPoint& a, const VekMathPoint& b) { return a.DistanceTo(b) <= near; });
  };
  // A track marched the other way has them swapped.
  return (areSame(0, 0) && areSame(1, 1)) || (areSame(0, 1) && areSame(1, 0));
}

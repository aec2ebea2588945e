#pragma once

#include <array>

#include "VekMathPoint.h"

class VekConnectComputer;
class VekMathSetOfPointsND;

// The contacts at both ends of a track. Comparisons of many tracks need them again and again.
class VekTrackEndContacts {
 public:
  VekTrackEndContacts(const VekConnectComputer& blend, const VekMathSetOfPointsND& track);
  // Whether both tracks end in the same contacts, in either sense.
  bool MayBe(const VekTrackEndContacts& other, double near) const;
  const VekMathPoint& GetFirst(int end) const { return contacts_[end][0]; }  // on the first support

 private:
  std::array<VekMathPoint, 3> contacts_[2];
};

#pragma once

#include <array>
#include <vector>

#include "VekMathPoint.h"

class VekConnectComputer;
class VekMathSetOfPointsND;

// The contacts at both ends of a track. Comparisons of many tracks need them again and again.
class VekTrackEndContacts {
 public:
  // Evaluates them unless the track still ends where it did.
  void Update(const VekConnectComputer& blend, const VekMathSetOfPointsND& track);
  // Whether both tracks end in the same contacts, in either sense.
  bool MayBe(const VekTrackEndContacts& other, double near) const;

 private:
  std::vector<double> ends_;
  std::array<VekMathPoint, 3> contacts_[2];
};

#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekPlacesInSpace.h"

class VekSurSurPair;
struct VekSurSurState;

// Numbers the ends of intersection curves: those that are one point get one number. Regions keep the numbers of their
// borders, so a place on a border shares its number, and no other place gets it.
//
// While regions are stored one after the other, one object for all of them remembers those that it knows. None may be
// removed meanwhile.
class VekEndNumbers {
 public:
  VekEndNumbers(VekSurSurState& state, const VekSurSurPair& pair) : state_(state), pair_(pair) {}
  void Renew();  // for all curves that belong to no region

 private:
  struct End {
    double x[4];
    int index;
    VekMathPoint place;
  };
  struct Table {
    std::vector<End> ends;
    VekPlacesInSpace places;
    void Add(const End& end) { places.Add(end.place), ends.push_back(end); }
  };
  const End* Find(const Table& table, const double* x, const VekMathPoint& place) const;

  VekSurSurState& state_;
  const VekSurSurPair& pair_;
  Table ofRegions_;
  size_t known_ = 0;  // regions
};

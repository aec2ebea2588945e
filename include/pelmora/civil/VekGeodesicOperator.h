#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

// Finds the places of a surface at a given geodesic distance from a point or from a curve. Created by
// CreateGeodesicCircle or CreateGeodesicParallel (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekGeodesicOperator : public VekOzmVirtual {
 public:
  virtual void Run() = 0;  // each run adds its curves to the results
  // Returns curves as new geometry of the container: several ones where the places at that distance leave the surface
  // and come back, or leap behind a peak of folded sheets. Behind many hills geodesics part so far that the curve may
  // get too long to be followed: a null stands for what is missing.
  virtual VekListPtrVekPCurve GetResult() = 0;
};

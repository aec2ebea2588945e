#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

// Finds the places of a surface at one geodesic distance from a point or from a curve. Made by CreateGeodesicCircle and
// CreateGeodesicParallel.
class PELMORA_EXPORT VekGeodesicOperator : public VekOzmVirtual {
 public:
  virtual void Run() = 0;  // each run adds its curves to the results
  // New geometry of the container. Where places at that distance lie outside the surface, the curve ends, and another
  // one starts behind them.
  virtual VekListPtrVekPCurve GetResult() = 0;
};

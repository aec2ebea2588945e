#pragma once

#include "VekLists.h"
#include "VekOzmOperator.h"

// Projects a chain of curves on a grid of surfaces, along the normals or along a direction.
//
// Each input curve gives a list of p-curves, each on one surface of the grid, in the order in which the curve passes
// over the surfaces. Pieces close beside the grid are projected on its border. After a curve that leaves the grid for
// good, there are no more results. The first curve must be projected without a gap. Created by VekCreateProjection
// (pelmora/factories/ProjectionFactories.h).
class PELMORA_EXPORT VekListOfProjectionCrvSur : public VekOzmOperator {
 public:
  explicit VekListOfProjectionCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Returns the number of p-curves in all lists. There is one list for each input curve, null when it gave nothing. The
  // caller deletes the array and the lists. Without a result the array is null.
  virtual int GetResult(VekListPtrVekPCurve**& lists) = 0;
  // Sets how far a curve may be from its projection; 200 resolutions by default.
  virtual void SetMaxDistance(double distance) = 0;
  // Return the largest distance that was found, also when it was too large for a projection, and the curve and surface
  // where it occurs, counted from 1. They return -1 before a run and when nothing was measured.
  virtual double GetMaxDistance(int& curve, int& surface) = 0;
  virtual double GetMaxDistance(int& curve) = 0;
  virtual double GetMaxDistance() = 0;
};

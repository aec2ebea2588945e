#pragma once

#include "VekLists.h"
#include "VekOzmOperator.h"

// The projection of a chain of curves on a grid of surfaces, along the normals or along a direction.
//
// Every curve gives a list of curves, each on one surface of the grid, in the order in which the curve passes over them
// and in its sense. What lies close beside the grid is projected on its border. A curve that leaves the grid for good
// ends the chain: those after it give nothing. The first one must be projected without a gap, else there is no result.
class PELMORA_EXPORT VekListOfProjectionCrvSur : public VekOzmOperator {
 public:
  explicit VekListOfProjectionCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Returns the number of curves in all lists. There is one list for each input curve, null where it gave nothing. The
  // caller deletes the array and the lists. Without a result the array is null.
  virtual int GetResult(VekListPtrVekPCurve**& lists) = 0;
  // How far a curve may be from its projection: 200 resolutions until it is set.
  virtual void SetMaxDistance(double distance) = 0;
  // The largest distance that was met, also of what was therefore not projected, with the curve and the surface, from
  // 1. Before a run, and where nothing was measured, -1.
  virtual double GetMaxDistance(int& curve, int& surface) = 0;
  virtual double GetMaxDistance(int& curve) = 0;
  virtual double GetMaxDistance() = 0;
};

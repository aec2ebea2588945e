#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekGeometry;

// Takes back what extensions have added to a NURBS curve, a p-NURBS or a NURBS surface.
//
// The limits asked for lie on knots of the extension, or leave nothing of it; then the degree from before comes back,
// too, and the result is what was there before it grew, to rounding. An extension is taken whole or down to at least
// two of its arcs. Other geometry, and limits that fit no knot, raise VekGeoObInError.
class PELMORA_EXPORT VekDesextrapolator : public VekGeoOperator {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekGeometry* GetResult() = 0;  // the input itself or, when asked for a duplicate, a new object
  // Moves the limits asked for outwards to the next possible ones. Call it before the run.
  virtual void AdjustLimits() = 0;

 protected:
  explicit VekDesextrapolator(VekGeoFactory* factory);
};

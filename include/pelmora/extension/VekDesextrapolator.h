#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekGeometry;

// Removes what extensions have added to a NURBS curve, a p-NURBS or a NURBS surface.
//
// The requested limits must lie on knots of the extension, of which at least two arcs remain, or at its start. In the
// latter case the former degree comes back, too, and the result is the geometry before its extension, within rounding.
// Other geometry, and limits that fit no knot, raise VekGeoObInError. Created by VekCreateDesextrapolator
// (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekDesextrapolator : public VekGeoOperator {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekGeometry* GetResult() = 0;  // the input itself, or a new object in duplicate mode
  // Moves the requested limits outwards to the next possible ones. Call it before the run.
  virtual void AdjustLimits() = 0;

 protected:
  explicit VekDesextrapolator(VekGeoFactory* factory);
};

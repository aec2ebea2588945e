#pragma once

#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekGeoFactory;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;

// Computes first derivatives of a limited surface for measuring curvature. Where a border has shrunk to a point, it
// evaluates the surface a little inside.
class PELMORA_EXPORT VekConnectCheckerSurUtilities : public VekOzmVirtual {
 public:
  VekConnectCheckerSurUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekSurface* surface, const VekSurLimits& limits);
  // `used`: the place that was evaluated. On a border of the limits, this is done on the patch inside them. A null
  // surface is reported (VekOzmnull), and the result is false.
  bool ComputeFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv, VekSurParam& used) const;

  // Makes a place on a border of the limits belong to the patch inside them.
  void AttachInside(VekSurParam& param) const;

 private:
  const VekGeoFactory* factory_;
  const VekSurface* surface_;
  VekSurLimits limits_;
};

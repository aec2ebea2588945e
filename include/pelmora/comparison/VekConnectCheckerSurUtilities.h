#pragma once

#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekGeoFactory;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;

// Computes first derivatives of a limited surface for measuring curvature: where a border has shrunk to a point, they
// are taken a little inside.
class PELMORA_EXPORT VekConnectCheckerSurUtilities : public VekOzmVirtual {
 public:
  VekConnectCheckerSurUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekSurface* surface, const VekSurLimits& limits);
  // `used`: where they were taken. On a border of the limits, the patch inside them is evaluated. Without a surface a
  // null fault and false.
  bool ComputeFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv, VekSurParam& used) const;

  // Attaches a place on a border of the limits to the patch inside them.
  void AttachInside(VekSurParam& param) const;

 private:
  const VekGeoFactory* factory_;
  const VekSurface* surface_;
  VekSurLimits limits_;
};

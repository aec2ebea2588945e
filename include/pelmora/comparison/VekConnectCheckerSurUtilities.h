#pragma once

#include "VekOzmVirtual.h"
#include "VekSurLimits.h"

class VekGeoFactory;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;

// First derivatives of a limited surface that are fit for measuring curvature: where a border has shrunk to a point
// they are taken a little inside.
class PELMORA_EXPORT VekConnectCheckerSurUtilities : public VekOzmVirtual {
 public:
  VekConnectCheckerSurUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekSurface* surface, const VekSurLimits& limits);
  // `used` is where they were taken; on a border of the limits the patch inside answers. Without a surface a null fault
  // and false.
  bool ComputeFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv, VekSurParam& used) const;

  // Lets the patch inside the limits answer for a place on their border.
  void AttachInside(VekSurParam& param) const;

 private:
  const VekGeoFactory* factory_;
  const VekSurface* surface_;
  VekSurLimits limits_;
};

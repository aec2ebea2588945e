/*
 * Adds only a constructor to the shared reflect-line search, which does the work for parallel
 * light.
 */
#pragma once

#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"

// Finds reflect lines in parallel light: normal * direction = cos(angle).
class PELMORA_EXPORT VekCylindricalReflectCurveCx2 : public VekReflectCurveBaseCx2 {
 public:
  // Reversing the direction flips the cosine's sign: lines found at 87 degrees are then found at
  // 93.
  VekCylindricalReflectCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                                const VekMathDirection& direction, double angle)
      : VekReflectCurveBaseCx2(factory, configuration, surface, direction, angle) {}
};

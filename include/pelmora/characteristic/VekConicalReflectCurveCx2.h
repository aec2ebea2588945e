#pragma once

#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"

// Finds reflect lines seen from a point: the normal makes the given angle with the line from the surface to the eye.
class PELMORA_EXPORT VekConicalReflectCurveCx2 : public VekReflectCurveBaseCx2 {
 public:
  VekConicalReflectCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                            VekPoint* eye, double angle)
      : VekReflectCurveBaseCx2(factory, configuration, surface, eye, angle) {}
};

#pragma once

#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"

// Reflect lines seen from a point: the normal makes the angle with the line of sight from the surface to the eye.
class PELMORA_EXPORT VekConicalReflectCurveCx2 : public VekReflectCurveBaseCx2 {
 public:
  VekConicalReflectCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                            VekPoint* eye, double angle)
      : VekReflectCurveBaseCx2(factory, configuration, surface, eye, angle) {}
};

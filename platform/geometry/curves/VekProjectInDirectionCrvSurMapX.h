/*
 * Declares the projection map that works along a direction: the constructor hands the direction to
 * the base class, which does the mapping, and the overrides supply its identity and copying.
 */
#pragma once

#include "VekProjectCrvSurMapX.h"

class VekMathDirection;

// A curve and its projection onto a surface along a direction.
class PELMORA_EXPORT VekProjectInDirectionCrvSurMapX : public VekProjectCrvSurMapX {
 public:
  VekProjectInDirectionCrvSurMapX(const VekCurve* curve, const VekCrvLimits& onCurve, const VekPCurve* projection,
                                  const VekCrvLimits& onProjection, const VekMathDirection& direction,
                                  double maxDistance, int n, const double* curveParams, const double* projectionParams,
                                  int mode, VekSoftwareConfiguration* configuration);
  int GetMapType() const override { return VekMapXDirectionalProjection; }
  const char* IsA() const override { return "VekProjectInDirectionCrvSurMapX"; }
  // The base version would create a base object, with another map type.
  VekMapX* Duplicate() const override;
};

/*
 * Describes a surface by its support, a map of the parameters and limits on the support. The three
 * are set at construction and only read afterwards.
 */
#pragma once

#include "VekGeometryUse.h"
#include "VekMathTransformation2D.h"
#include "VekProcSurfaceDef.h"
#include "VekSurLimits.h"

class VekSurface;

// A surface seen through other parameters: S(u, v) = support(T(u, v)).
class PELMORA_EXPORT VekProcSurfaceLinear2D : public VekProcSurfaceDef {
 public:
  VekProcSurfaceLinear2D(VekSurface* support, const VekMathTransformation2D& map, const VekSurLimits& limits);
  int GetKind() const override { return 2; }
  VekSurface* GetSupport() const { return support_; }
  // With a map that exchanges the parameters, the point at (1, 2) is the support's point at (2,
  // 1).
  const VekMathTransformation2D& GetTransformation2D() const { return map_; }
  const VekSurLimits& GetLimits() const { return limits_; }  // of the support

 private:
  VekGeometryUse<VekSurface> support_;
  VekMathTransformation2D map_;
  VekSurLimits limits_;
};

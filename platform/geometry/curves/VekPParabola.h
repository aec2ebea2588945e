/*
 * Narrows VekPConic to a parabola whose vertex is the center of the frame, with the first
 * direction as axis and the second as tangent.
 */
#pragma once

#include "VekPConic.h"

// A parabola in the parameter plane of a surface.
class PELMORA_EXPORT VekPParabola : public VekPConic {
 public:
  static constexpr unsigned kType = 0x3790004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPParabola"; }
  VekPParabola(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double focalParam, double start,
               double end);

  double GetFocalParam() const { return shape_.GetA(); }
  // Returns null when the map flattens the parabola; otherwise paramMap leads from old parameters
  // to new ones.
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
};

/*
 * Declares the hyperbola branch as a conic whose frame and shape are kept by the base class,
 * adding its type, its radii and its own way through a transformation.
 */
#pragma once

#include "VekPConic.h"

// One branch of a hyperbola in the parameter plane of a surface.
class PELMORA_EXPORT VekPHyperbola : public VekPConic {
 public:
  static constexpr unsigned kType = 0x3780004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPHyperbola"; }
  VekPHyperbola(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double a, double b,
                double start, double end);

  void GetRadii(double& a, double& b) const { a = shape_.GetA(), b = shape_.GetB(); }
  // Returns null when the image is flattened to a line, and paramMap is then left as it was.
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
};

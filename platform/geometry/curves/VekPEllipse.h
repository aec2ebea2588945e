#pragma once

#include "VekPConic.h"

// An ellipse or an arc of one in the parameter plane of a surface.
class PELMORA_EXPORT VekPEllipse : public VekPConic {
 public:
  static constexpr unsigned kType = 0x3730004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPEllipse"; }
  VekPEllipse(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double a, double b,
              double startAngle, double endAngle);

  void GetRadii(double& a, double& b) const { a = shape_.GetA(), b = shape_.GetB(); }
  VekCurve* Create3DCurve(VekGeoFactory* factory) const override;
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
  // center + first * cos x + second * sin x for x in [start, end], the two vectors oblique perhaps; null when they are
  // parallel. paramMap leads from unit * x to the parameter of the result.
  static VekPCurve* CreateFromAxes(VekGeoFactory* factory, VekSurface* target, const VekPConicFrame& axes, double start,
                                   double end, double unit, VekMathTransformation1D& paramMap);
};

#pragma once

#include "VekPConic.h"

// An ellipse or an arc of one in the parameter plane of a surface.
class PELMORA_EXPORT VekPEllipse : public VekPConic {
 public:
  static constexpr unsigned kType = 0x3730004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPEllipse"; }
  VekPEllipse(VekGeoFactory* holder, VekSurface* surface, const VekMathAxis2D& axis, double a, double b,
              double startAngle, double endAngle);

  void GetRadii(double& a, double& b) const { a = shape_.GetA(), b = shape_.GetB(); }
  VekCurve* Create3DCurve(VekGeoFactory* factory) const override;
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
};

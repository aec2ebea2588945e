#pragma once

#include "VekPConic.h"

// A circle or arc in the parameter plane of a surface: t = r * angle. SetLimits makes an arc longer at its end only, as
// that of a VekCircle.
class PELMORA_EXPORT VekPCircle : public VekPConic {
 public:
  static constexpr unsigned kType = 0x3710004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPCircle"; }
  VekPCircle(VekGeoFactory* holder, VekSurface* surface, const VekPConicFrame& frame, double radius, double startAngle,
             double endAngle);

  double GetRadius() const { return shape_.GetA(); }               // in parameter units
  void GetAngles(double& start, double& end) const;                // of the current limits, radians
  VekCurve* Create3DCurve(VekGeoFactory* factory) const override;  // a circle when the support is a plane
  VekMathCurve* CreateMathCurve() const override;
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
};

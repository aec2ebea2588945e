#pragma once

#include "VekCanonicalSurface.h"

// O + (R + r cos phi)(cos theta X + sin theta Y) + r sin phi Z. u = R theta, v = r phi. R <= r (a spindle) is legal.
class PELMORA_EXPORT VekTorus : public VekCanonicalSurface {
 public:
  VekTorus(VekGeoFactory* holder, const VekMathAxis& axis, double majorRadius, double a0, double a1, double minorRadius,
           double b0, double b1);
  VekTorus(VekGeoFactory* holder, const VekTorus& model,
           double minorRadius);  // same frame, maps and limits with another tube (> 0)
  VekTorus(VekGeoFactory* holder, const VekMathAxis& axis, double majorRadius, double minorRadius,
           const VekCanonicalExtent& extent);
  static constexpr unsigned kType = VekTorusType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekTorus"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  double GetMajorRadius() const { return meridian_.r0; }
  double GetMinorRadius() const { return meridian_.r2; }
  void GetTubeAngles(double& b0, double& b1) const { GetNaturalRange(2, b0, b1); }

  double GetPeriodV() const override;

 protected:
  std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const override;
};

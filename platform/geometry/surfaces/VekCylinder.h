#pragma once

#include "VekCanonicalSurface.h"

// O + R (cos theta X + sin theta Y) + h Z. u = R theta, v = h for a cylinder made from its radius.
class PELMORA_EXPORT VekCylinder : public VekCanonicalSurface {
 public:
  VekCylinder(VekGeoFactory* holder, const VekMathAxis& axis, double radius, double h0, double h1, double a0,
              double a1);
  VekCylinder(VekGeoFactory* holder, const VekCylinder& model,
              double radius);  // same frame, maps and limits with another radius (> 0)
  VekCylinder(VekGeoFactory* holder, const VekMathAxis& axis, double radius, const VekCanonicalExtent& extent);
  static constexpr unsigned kType = VekCylinderType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCylinder"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  double GetRadius() const { return meridian_.r0; }
  void SetRadius(double radius);  // keeps the maps, hence the parameters
  void GetHeights(double& h0, double& h1) const { GetNaturalRange(2, h0, h1); }
  void SetOrigin(const VekMathPoint& origin);
  void SetShape(const VekMathAxis& axis, double radius);  // keeps the maps, too

  VekIsoParameter GetStraightIso() const override { return VekIsoU; }

 protected:
  std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const override;
};

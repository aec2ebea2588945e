#pragma once

#include "VekCanonicalSurface.h"

// O + R (cos phi (cos theta X + sin theta Y) + sin phi Z). u = R theta, v = R phi; the poles are at v = +-R pi/2
// exactly.
class PELMORA_EXPORT VekSphere : public VekCanonicalSurface {
 public:
  VekSphere(VekGeoFactory* holder, const VekMathAxis& axis, double radius, double lon0, double lon1, double lat0,
            double lat1);
  VekSphere(VekGeoFactory* holder, const VekSphere& model,
            double radius);  // same frame, maps and limits with another radius (> 0)
  VekSphere(VekGeoFactory* holder, const VekMathAxis& axis, double radius, const VekCanonicalExtent& extent);
  static constexpr unsigned kType = VekSphereType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSphere"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  double GetRadius() const { return meridian_.r2; }
  void GetLatitudes(double& b0, double& b1) const { GetNaturalRange(2, b0, b1); }

 protected:
  std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const override;
};

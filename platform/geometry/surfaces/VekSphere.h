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
  static constexpr unsigned kType = VekSphereType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSphere"; }
  void Write(VekGeometryWriter& out) const override;

  double GetRadius() const { return radius_; }
  void GetLatitudes(double& b0, double& b1) const { GetNaturalRange(2, b0, b1); }

  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  bool Project(const VekMathPoint& point, double& theta, double& second) const override;
  bool GetParallel(double second, double& radius, double& height) const override;

 private:
  double radius_;
};

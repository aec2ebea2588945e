#pragma once

#include "VekCanonicalSurface.h"

// O + (r + w cos alpha)(cos theta X + sin theta Y) + w sin alpha Z, w the length along a generatrix from the reference
// circle of radius r >= 0. alpha is the angle between a generatrix and the plane NORMAL to the axis, so the
// half-opening is pi/2 - alpha. v = w; u = k theta with k = r, or the larger end radius of the created range when r is
// null, so that u stays comparable with a length. The apex is O - r tan(alpha) Z.
class PELMORA_EXPORT VekCone : public VekCanonicalSurface {
 public:
  VekCone(VekGeoFactory* holder, const VekMathAxis& axis, double refRadius, double slope, double a0, double a1,
          double l0, double l1);
  VekCone(VekGeoFactory* holder, const VekCone& model, const VekMathAxis& axis,
          double refRadius);  // same slope, maps and limits
  static constexpr unsigned kType = VekConeType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCone"; }
  void Write(VekGeometryWriter& out) const override;

  double GetRadius() const { return radius_; }  // at w = 0
  double GetAngle() const { return angle_; }    // alpha
  double GetApexParam() const;                  // its v
  void SetRadius(double radius);                // sets the unit of u, k = radius; the shape stays
  void GetApex(VekMathPoint& apex) const;
  double GetRadiusAt(double v) const;
  double GetDistanceToApex(double v) const;
  void GetHeights(double& w0, double& w1) const { GetNaturalRange(2, w0, w1); }

  VekIsoParameter GetStraightIso() const override { return VekIsoU; }
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  bool Project(const VekMathPoint& point, double& theta, double& second) const override;
  bool GetParallel(double second, double& radius, double& height) const override;

 private:
  double radius_, angle_, cos_, sin_;
};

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
  VekCone(VekGeoFactory* holder, const VekMathAxis& axis, double refRadius, double slope,
          const VekCanonicalExtent& extent);
  static constexpr unsigned kType = VekConeType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCanonicalSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCone"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  double GetRadius() const { return meridian_.r0; }  // at w = 0
  double GetAngle() const { return angle_; }         // alpha
  double GetApexParam() const;                       // its v
  void SetRadius(double radius);                     // sets the unit of u: the shape stays, curves on it turn
  void GetApex(VekMathPoint& apex) const;
  double GetRadiusAt(double v) const;
  double GetDistanceToApex(double v) const;
  void GetHeights(double& w0, double& w1) const { GetNaturalRange(2, w0, w1); }

  VekIsoParameter GetStraightIso() const override { return VekIsoU; }

 protected:
  std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const override;

 private:
  double angle_;
};

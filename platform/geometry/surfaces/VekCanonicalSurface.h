#pragma once

#include "VekMathAxis.h"
#include "VekSurface.h"

class VekGeometryReader;

// The data of a canonical surface besides its size: the maps of its parameters and the maximal limits.
struct VekCanonicalExtent {
  VekSurNaturalMap u, v;
  double uLow, vLow, uHigh, vHigh;  // parameters
};

// Base of cylinder, cone, sphere and torus: an axis system and natural variables, an angle theta along u and a height w
// (or latitude, or tube angle) along v, each with its map to the parameter. The maps belong to the definition: offsets
// and copies keep them, so that parameters correspond.
//
// All four are turned meridians, O + rho(w) (cos theta X + sin theta Y) + z(w) Z with rho = r0 + r1 w + r2 cos w and
// z = z1 w + r2 sin w, so they share their evaluation; images over rectangles are exact.
//
// Maximal limits are the natural extent, current limits the created range; the range queries follow the current limits.
// A left-handed axis system is accepted and turns the normal inwards.
class PELMORA_EXPORT VekCanonicalSurface : public VekSurface {
 public:
  static constexpr unsigned kType = VekCanonicalSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }

  const VekMathAxis& GetAxis() const { return axis_; }
  void GetAxis(VekMathAxis& axis) const { axis = axis_; }
  void GetAngles(double& a0, double& a1) const { GetNaturalRange(1, a0, a1); }  // theta over the current limits
  // Parameter per natural unit; 1 = u, 2 = v.
  double GetParamUnit(int direction) const { return GetMap(direction).unit; }
  const VekSurNaturalMap& GetMap(int direction) const { return direction == 1 ? mapU_ : mapV_; }
  VekCanonicalExtent GetExtent() const;
  int IsLeftHanded() const;

  using VekSurface::GetMaxLimits;
  using VekSurface::InvertPoint;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  double GetPeriodU() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  int InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;
  void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override;

 protected:
  struct Meridian {
    double r0, r1, r2, z1;
  };
  // Created from natural ranges: a1 <= a0 means one more turn; the second variable lies inside [maxB0, maxB1].
  VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const Meridian& meridian,
                      const VekSurNaturalMap& u, const VekSurNaturalMap& v, double a0, double a1, double b0, double b1,
                      double maxB0, double maxB1);
  VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const Meridian& meridian,
                      const VekCanonicalExtent& extent);                 // current limits: the maximal ones
  void GetNaturalRange(int direction, double& low, double& high) const;  // over the current limits
  void Redefine(const VekMathAxis& axis, const Meridian& meridian);      // changes the shape in place
  void SetUnitU(double unit);                                            // keeps the shape, rescales u
  bool HasExactImages() const override { return true; }
  static double RequireRadius(double radius);  // returns it; one that is not above 0 raises the input error
  void WriteFrame(VekGeometryWriter& out) const;
  static VekCanonicalExtent ReadFrame(VekGeometryReader& in, VekMathAxis& axis);

  VekMathAxis axis_;
  Meridian meridian_;

 private:
  VekSurNaturalMap mapU_, mapV_;
  VekSurLimits maxLimits_;
};

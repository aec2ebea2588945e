#pragma once

#include "VekMathAxis.h"
#include "VekSurface.h"

// Base of cylinder, cone, sphere and torus: an axis system and natural variables, an angle theta along u and a height,
// latitude or tube angle along v, each with its map to the parameter. The maps belong to the definition: offsets and
// copies keep them, so that parameters correspond.
//
// Maximal limits are the natural extent, current limits the created range; the range queries follow the current limits.
// A left-handed axis system is accepted and turns the normal inwards.
class PELMORA_EXPORT VekCanonicalSurface : public VekSurface {
 public:
  static constexpr unsigned kType = VekCanonicalSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }

  void GetAxis(VekMathAxis& axis) const { axis = axis_; }
  void GetAngles(double& a0, double& a1) const;  // theta over the current limits
  double GetParamUnit(int direction) const;      // parameter per natural unit; direction 1 = u, 2 = v
  const VekSurNaturalMap& GetMap(int direction) const { return direction == 1 ? mapU_ : mapV_; }

  using VekSurface::GetMaxLimits;
  using VekSurface::InvertPoint;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  const VekMathFunctionRN* GetImplicitEquation() const override;
  double GetPeriodU() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  int InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;

 protected:
  VekCanonicalSurface(VekGeoFactory* holder, const VekMathAxis& axis, const VekSurNaturalMap& u,
                      const VekSurNaturalMap& v);
  // Sets limits given in natural variables; a1 <= a0 means one more turn.
  void SetNaturalLimits(double a0, double a1, double b0, double b1, double maxB0, double maxB1);
  void GetNaturalRange(int direction, double& low, double& high) const;  // over the current limits
  // The natural variables of the point of the surface nearest to `point` (both branches for cones); false on the axis.
  virtual bool Project(const VekMathPoint& point, double& theta, double& second) const = 0;
  // The circle or line of the surface at a fixed natural value, for iso curves.
  virtual bool GetParallel(double second, double& radius, double& height) const = 0;

  VekMathAxis axis_;
  VekSurNaturalMap mapU_, mapV_;
  VekSurLimits maxLimits_;
};

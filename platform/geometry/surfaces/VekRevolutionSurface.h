#pragma once

#include "VekMathAxis.h"
#include "VekMovedProfileSurface.h"

// A profile curve turned about an axis: u is the profile's parameter (one patch an arc), v = rho0 times the angle, with
// rho0 the distance of the profile's middle point from the axis at creation. The profile need not lie in a meridian
// plane; it may be a curve on a surface or an edge curve, but not the axis itself (input error).
class PELMORA_EXPORT VekRevolutionSurface : public VekMovedProfileSurface {
 public:
  VekRevolutionSurface(VekGeoFactory* holder, VekCurve* profile, const VekCrvLimits& limits, const VekMathAxis& axis,
                       double a0, double a1);
  // From its parts: the map of v and the maximal range of v. Current limits: the maximal ones.
  VekRevolutionSurface(VekGeoFactory* holder, VekCurve* profile, const VekMathAxis& axis, const VekSurNaturalMap& map,
                       double vLow, double vHigh);
  static constexpr unsigned kType = VekRevolutionSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekRevolutionSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  void SetProfile(VekCurve* profile);  // the parameter unit of v stays
  const VekMathAxis& GetAxis() const { return axis_; }
  void GetAxis(VekMathAxis& axis) const { axis = axis_; }
  void GetAngles(double& a0, double& a1) const;  // over the current limits

  double GetPeriodV() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;
  // The jet of a surface that is turned like this one, from the expansion of its profile.
  void TurnJet(const double (*profile)[3], double v, int order, double* jet) const;
  void TurnJet(const VekMathInterval (*profile)[3], const VekMathInterval& v, int order, VekMathInterval* jet) const;

 private:
  VekMathAxis axis_;
  VekSurNaturalMap mapV_;  // to the angle
};

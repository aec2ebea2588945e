#pragma once

#include <memory>

#include "VekMathAxis.h"
#include "VekSurface.h"

class VekCrvLimits;

// A profile curve turned about an axis: u is the profile's parameter (one patch an arc), v = rho0 times the angle, with
// rho0 the distance of the profile's middle point from the axis at creation. The profile need not lie in a meridian
// plane; it may be a curve on a surface or an edge curve, but not the axis itself (input error).
class PELMORA_EXPORT VekRevolutionSurface : public VekSurface {
 public:
  VekRevolutionSurface(VekGeoFactory* holder, VekCurve* profile, const VekCrvLimits& limits, const VekMathAxis& axis,
                       double a0, double a1);
  ~VekRevolutionSurface() override;
  static constexpr unsigned kType = VekRevolutionSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekRevolutionSurface"; }
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekCurve* GetProfile() const;
  void SetProfile(VekCurve* profile);  // the parameter unit of v stays
  void GetAxis(VekMathAxis& axis) const;
  void GetProfileLimits(VekCrvLimits& limits) const;  // the current u range on the profile
  void GetAngles(double& a0, double& a1) const;       // over the current limits
  // The profile was lengthened in place: takes its new arcs; parameters made before stay valid.
  void UpdateFromProfile(int formerArcs, int addedAtStart);

  using VekSurface::GetMaxLimits;
  using VekSurface::InvertPoint;
  void GetMaxLimits(VekSurLimits& limits) const override;
  double GetPeriodU() const override;
  double GetPeriodV() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  int InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  struct Shape;
  std::unique_ptr<Shape> shape_;
};

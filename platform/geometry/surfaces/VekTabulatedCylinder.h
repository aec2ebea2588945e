#pragma once

#include "VekMathVector.h"
#include "VekMovedProfileSurface.h"

class VekMathDirection;

// C(t) + h D: a profile curve extruded along a unit direction. u is the profile's parameter (one patch an arc), v = h.
// A direction parallel to the whole profile is an input error. v accepts any range up to the model size.
class PELMORA_EXPORT VekTabulatedCylinder : public VekMovedProfileSurface {
 public:
  VekTabulatedCylinder(VekGeoFactory* holder, VekCurve* profile, const VekCrvLimits& limits,
                       const VekMathDirection& direction, double l0, double l1);
  VekTabulatedCylinder(VekGeoFactory* holder, VekCurve* profile, const VekMathVector& direction);  // over everything
  static constexpr unsigned kType = VekTabulatedCylinderType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekTabulatedCylinder"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  void GetDirection(VekMathVector& direction) const { direction = direction_; }
  void GetHeights(double& h0, double& h1) const;  // over the current limits

  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekIsoParameter GetStraightIso() const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  VekMathVector direction_;
};

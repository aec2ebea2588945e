#pragma once

#include "VekMathPlane.h"
#include "VekSurface.h"

// O + x D1 + y D2 with orthonormal directions; x and y are the parameters up to their maps (the identity unless the
// plane is made with others). Limits up to the model size.
class PELMORA_EXPORT VekPlane : public VekSurface {
 public:
  VekPlane(VekGeoFactory* holder, const VekMathPlane& plane);
  VekPlane(VekGeoFactory* holder, const VekMathPlane& plane, const VekSurNaturalMap& u, const VekSurNaturalMap& v);
  static constexpr unsigned kType = VekPlaneType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPlane"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  void GetPlane(VekMathPlane& plane) const { plane = plane_; }
  void SetPlane(const VekMathPlane& plane);  // redefines in place; parameters and limits stay
  const VekSurNaturalMap& GetMap(int direction) const { return direction == 1 ? mapU_ : mapV_; }  // 1 = u, 2 = v
  void GetAxis(VekMathPoint& origin, VekMathVector& first, VekMathVector& second) const;

  using VekSurface::GetMaxLimits;
  using VekSurface::InvertPoint;
  void GetMaxLimits(VekSurLimits& limits) const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekIsoParameter GetStraightIso() const override { return VekIsoUV; }
  int InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  std::unique_ptr<VekMathFunctionXY> CreatePatchFunction(int i, int j, int coordinate) const override;
  std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const override;
  bool HasExactImages() const override { return true; }

 private:
  VekMathPlane plane_;
  VekSurNaturalMap mapU_, mapV_;
  double modelSize_;
};

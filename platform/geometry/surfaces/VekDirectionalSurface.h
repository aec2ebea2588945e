#pragma once

#include "VekGeometryUse.h"
#include "VekSectionSurface.h"

class VekCrvLimits;
class VekPCurve;

// The normals of a support along a guide curve on it: S(u, v) = P(t) + v n(t), n turned by a fixed angle about the
// guide's tangent, t affine in u. Held as rows, quintic in u and linear in v, so close together that position and
// direction agree with the definition within a tenth of the tolerances. v = 0 is the guide; v accepts any range up to
// the model size.
class PELMORA_EXPORT VekDirectionalSurface : public VekSectionSurface {
 public:
  // u = t. `mapping` (or null) gets the rows (t, u), which are the patch borders. `factor`: scale of the model.
  VekDirectionalSurface(VekGeoFactory* holder, VekPCurve* guide, const VekCrvLimits& limits, double angle,
                        double factor, VekMathSetOfPointsND* mapping = nullptr);
  VekDirectionalSurface(VekGeoFactory* holder, VekPCurve* guide, double low, double high, double angle, double factor,
                        std::shared_ptr<const VekSectionTable> table);  // from its parts
  static constexpr unsigned kType = VekDirectionalSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekDirectionalSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekPCurve* GetGuide() const { return guide_; }
  void GetGuideLimits(VekCrvLimits& limits) const;
  void SetGuideLimits(const VekCrvLimits& limits);  // the maximal u range moves with them

  VekIsoParameter GetStraightIso() const override { return VekIsoU; }
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  std::unique_ptr<VekMathFunctionXY> CreatePatchFunction(int i, int j, int coordinate) const override;

 private:
  VekGeometryUse<VekPCurve> guide_;
  double angle_, factor_, low_, high_;  // guide range
};

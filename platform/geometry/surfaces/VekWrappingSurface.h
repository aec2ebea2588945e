#pragma once

#include "VekSurface.h"

// What all surfaces with a construction history share: every question about shape goes to the basic surface, which has
// the same parameters, patches and reference. Only the current limits are its own. The basic surface is referenced, and
// its pointer stays until the definition changes kind.
class PELMORA_EXPORT VekWrappingSurface : public VekSurface {
 public:
  using VekSurface::GetBoundingBox;
  using VekSurface::GetMaxLimits;
  VekSurface* GetBasicSurface() const override { return basic_; }
  void GetMaxLimits(VekSurLimits& limits) const override;
  void GetInternalLimits(VekSurLimits& limits) const override;
  void GetPatchLimits(int i, int j, VekSurLimits& limits) const override;
  void GetInternalPatchLimits(int i, int j, VekSurLimits& limits) const override;
  const VekKnotVector* GetKnotVectorU() const override;
  const VekKnotVector* GetKnotVectorV() const override;
  void Eval(const VekSurParam& param, int command, VekSurEvalLocal& result) const override;
  void EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const override;
  void GetEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                   const VekMathFunctionXY*& z) const override;
  void GetPatchEquation(int i, int j, const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                        const VekMathFunctionXY*& z) const override;
  const VekMathFunctionRN* GetImplicitEquation() const override;
  void GetBoundingBox(const VekSurLimits& limits, VekMathBox& box) const override;
  void GetPatchBox(int i, int j, VekMathBox& box) const override;
  void GetInternalPatchBox(int i, int j, VekMathBox& box) const override;
  int GetOrientedBox(const VekSurLimits& limits, VekMathOBB& box) const override;
  double GetPeriodU() const override;
  double GetPeriodV() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekIsoParameter GetStraightIso() const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  VekWrappingSurface(VekGeoFactory* holder,
                     VekSurface* basic);  // takes over its current limits; null is an input error
  void SetBasicSurface(VekSurface* basic);

 private:
  VekSurface* basic_;
};

#pragma once

#include "VekGeometryUse.h"
#include "VekSurface.h"

// The base of all surfaces with a construction history. Queries about the shape go to the basic surface, which has the
// same parameters, patches and reference. The maximal limits are the basic surface's current ones, so setting those
// lengthens or shortens the wrapper; only the current limits are its own. The basic surface is part of the wrapper.
class PELMORA_EXPORT VekWrappingSurface : public VekSurface {
 public:
  using VekSurface::GetMaxLimits;
  VekSurface* GetBasicSurface() const override { return basic_; }
  void GetMaxLimits(VekSurLimits& limits) const override { basic_->GetLimits(limits); }
  void GetInternalLimits(VekSurLimits& limits) const override { basic_->GetInternalLimits(limits); }
  const VekKnotVector* GetKnotVectorU() const override { return basic_->GetKnotVectorU(); }
  const VekKnotVector* GetKnotVectorV() const override { return basic_->GetKnotVectorV(); }
  void EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const override;
  void GetEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                   const VekMathFunctionXY*& z) const override {
    basic_->GetEquation(x, y, z);
  }
  void GetPatchEquation(int i, int j, const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                        const VekMathFunctionXY*& z) const override {
    basic_->GetPatchEquation(i, j, x, y, z);
  }
  const VekMathFunctionRN* GetImplicitEquation() const override { return basic_->GetImplicitEquation(); }
  void GetPatchBox(int i, int j, VekMathBox& box) const override;
  int GetContinuityInPatch(int i, int j) const override { return basic_->GetContinuityInPatch(i, j); }
  std::span<const double> GetInnerLines(int order) const override { return basic_->GetInnerLines(order); }
  int GetContinuityAcrossPatches() const override { return basic_->GetContinuityAcrossPatches(); }
  void FindLines(std::vector<VekSurLine>& lines) const override { basic_->FindLines(lines); }
  double GetPeriodU() const override { return basic_->GetPeriodU(); }
  double GetPeriodV() const override { return basic_->GetPeriodV(); }
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override {
    return basic_->GetTransformation1D(u, v);
  }
  VekIsoParameter GetStraightIso() const override { return basic_->GetStraightIso(); }
  unsigned GetChangeCounter() const override { return VekSurface::GetChangeCounter() + basic_->GetChangeCounter(); }
  void EvalJet(int i, int j, double u, double v, int order, double* jet) const override {
    basic_->EvalJet(i, j, u, v, order, jet);
  }
  void EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override {
    basic_->EvalJet(i, j, u, v, order, jet);
  }
  void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override {
    basic_->ComputeExtents(area, n, directions, extents);
  }
  void GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override {
    basic_->GetHullExtents(i0, j0, i1, j1, n, directions, extents);
  }
  void VisitReferences(VekReferenceVisitor& visitor) const override;
  // To be called after the basic surface changed its limits: current bounds that stood on its former ones follow.
  void Update();
  // The surface that a VekFollower of this one follows was redefined, or its values of u were multiplied by `scaleU`.
  virtual void FollowReference(double /*scaleU*/) {}

 protected:
  // Takes over the current limits of the basic surface, which must be one; null is an input error.
  VekWrappingSurface(VekGeoFactory* holder, VekSurface* basic);
  void ScaleLimitsU(double factor);  // after the basic surface has scaled its own

 private:
  VekGeometryUse<VekSurface> basic_;
  VekSurLimits knownMaxLimits_;  // at creation or at the last update
};

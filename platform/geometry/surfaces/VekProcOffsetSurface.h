#pragma once

#include <memory>
#include <vector>

#include "VekGeometryUse.h"
#include "VekSurface.h"

class VekSteadyTangents;

// The exact offset of a basic surface, evaluated from it at every point with exact derivatives. Where the base has a
// pole the limit of the normal is used. The caller must ensure that the offset does not fold. At a tip inside a patch,
// where the base goes on with its other side up, the offset leaps (see VekFindLeaps).
class PELMORA_EXPORT VekProcOffsetSurface : public VekSurface {
 public:
  VekProcOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset);
  static constexpr unsigned kType = VekProcOffsetSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekProcOffsetSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekSurface* GetReferenceSurface() const { return base_; }  // a basic surface
  double GetOffset() const { return offset_; }
  void GetPatchCounts(int& nU, int& nV) const { GetNumberOfPatches(nU, nV); }
  // The reference was extended in place: takes its patches. The shifts are the patches added at the starts.
  void Update(int formerNU, int formerNV, int shiftU, int shiftV);
  void UpdateLeaps();                // the reference was redefined
  void FollowScaleU(double factor);  // the reference has multiplied its values of u
  // Whether the reference was put over other parameters, none of which it had before: then Update is needed, too.
  bool LiesBesideReference() const;
  const std::vector<double>& GetLeaps(int k) const { return leaps_->at[k]; }
  const VekSteadyTangents* GetSteadyTangents() const { return leaps_->steady.get(); }  // null when the base needs none
  // The normal of the base with its derivatives, in a patch that stands still on a border, also there. False in others.
  bool EvalSteadyNormal(int i, int j, double u, double v, int order, double* normal) const;
  double GetWidthOfLeap(int k) const { return leaps_->width[k]; }  // the resolution as a difference of u or v

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override;
  unsigned GetChangeCounter() const override;
  int GetContinuityInPatch(int i, int j) const override;
  std::span<const double> GetInnerLines(int order) const override;
  int GetContinuityAcrossPatches() const override;
  void FindLines(std::vector<VekSurLine>& lines) const override;
  const VekKnotVector* GetKnotVectorU() const override { return base_->GetKnotVectorU(); }
  const VekKnotVector* GetKnotVectorV() const override { return base_->GetKnotVectorV(); }
  double GetPeriodU() const override { return base_->GetPeriodU(); }
  double GetPeriodV() const override { return base_->GetPeriodV(); }
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override {
    return base_->GetTransformation1D(u, v);
  }
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;
  void GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override;
  void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override;

 private:
  bool IsOfWrongSide(int i, int j, double u, double v, const double* normal) const;

  VekGeometryUse<VekSurface> base_;
  double offset_;
  struct Leaps {
    std::vector<double> at[2];  // lines of constant u, v
    double width[2] = {};
    std::shared_ptr<const VekSteadyTangents> steady;
  };
  std::shared_ptr<const Leaps> leaps_;
  VekSurLimits maxLimits_;  // the base's, as they were at creation or at the last update
};

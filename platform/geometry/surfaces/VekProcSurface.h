#pragma once

#include <memory>

#include "VekGeometryUse.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekSurface.h"

class VekMathNonLinearTransformation;

// A support seen through a transformation: kind 1 moves its points by a transformation of space, kind 2 re-expresses
// its parameters, S(u, v) = support(T(u, v)). Check the kind before you get a transformation: the other one is null.
//
// Of a non-linear transformation only the affine part moves points here; its cut plane and length are only stored for
// callers.
class PELMORA_EXPORT VekProcSurface : public VekSurface {
 public:
  VekProcSurface(VekGeoFactory* holder, VekSurface* support, const VekMathTransformation2D& parameters,
                 const VekSurLimits& onSupport);
  // Takes ownership of the transformation. Parameters and patches are the support's.
  VekProcSurface(VekGeoFactory* holder, VekSurface* support, VekMathNonLinearTransformation* transformation);
  VekProcSurface(VekGeoFactory* holder, VekSurface* support, const VekMathTransformation& affine);
  ~VekProcSurface() override;
  static constexpr unsigned kType = VekProcSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekProcSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  int GetKind() const { return kind_; }
  VekSurface* GetSupport() const { return support_; }
  VekMathNonLinearTransformation* GetNonLinearTransformation() const { return nonLinear_.get(); }
  int GetTransformation2D(VekMathTransformation2D& transformation) const;  // 0 for kind 1
  void Update();  // of kind 1: to be called after the support has grown

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  unsigned GetChangeCounter() const override;
  int GetContinuityInPatch(int i, int j) const override;
  std::span<const double> GetInnerLines(int order) const override;
  int GetContinuityAcrossPatches() const override;
  void FindLines(std::vector<VekSurLine>& lines) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  void SetPatches();
  bool LocateBelow(int i, int j, int& k, int& l) const;
  template <class T>
  void Substitute(int order, const T* below, T* jet) const;

  VekGeometryUse<VekSurface> support_;
  int kind_;
  double map_[6];                                              // kind 2, by columns
  VekMathTransformation affine_;                               // kind 1
  std::unique_ptr<VekMathNonLinearTransformation> nonLinear_;  // kind 1; null when it is affine
  VekSurPatchAxis axes_[2];                                    // kind 2
  VekSurLimits maxLimits_;
};

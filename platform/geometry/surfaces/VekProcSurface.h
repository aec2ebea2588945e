#pragma once

#include "VekGeometryUse.h"
#include "VekSurface.h"

class VekMathNonLinearTransformation;
class VekProcSurfaceDef;

// A support seen through a transformation: kind 1 moves its points by a non-linear transformation of space, kind 2
// re-expresses its parameters, S(u, v) = support(T(u, v)). Ask the kind before the transformation: the other one is
// null.
class PELMORA_EXPORT VekProcSurface : public VekSurface {
 public:
  VekProcSurface(VekGeoFactory* holder, VekSurface* support, const VekMathTransformation2D& parameters,
                 const VekSurLimits& limits);
  VekProcSurface(VekGeoFactory* holder, VekSurface* support, VekMathNonLinearTransformation* transformation);
  ~VekProcSurface() override;
  static constexpr unsigned kType = VekProcSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekProcSurface"; }
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  int GetKind() const;
  VekSurface* GetSupport() const { return support_; }
  VekMathNonLinearTransformation* GetNonLinearTransformation() const;
  int GetTransformation2D(VekMathTransformation2D& transformation) const;  // 0 for kind 1

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override;
  unsigned GetChangeCounter() const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  struct Shape;
  VekGeometryUse<VekSurface> support_;
  std::unique_ptr<Shape> shape_;
};

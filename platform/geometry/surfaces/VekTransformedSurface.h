#pragma once

#include <memory>

#include "VekGeometryUse.h"
#include "VekWrappingSurface.h"

// T(base) for an affine transformation of space. The basic surface is the base's, transformed, when T is a similarity;
// otherwise a NURBS surface or a procedural image with the base's parameters.
class PELMORA_EXPORT VekTransformedSurface : public VekWrappingSurface {
 public:
  VekTransformedSurface(VekGeoFactory* holder, VekSurface* reference, const VekMathTransformation& transformation,
                        VekSurface* carrier);
  ~VekTransformedSurface() override;
  static VekSurface* CreateCarrier(VekGeoFactory* holder, VekSurface* reference,
                                   const VekMathTransformation& transformation);
  static constexpr unsigned kType = VekTransformedSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekTransformedSurface"; }
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekSurface* GetReferenceSurface() const { return reference_; }
  void GetTransformation(VekMathTransformation& transformation) const;

 private:
  VekGeometryUse<VekSurface> reference_;
  std::unique_ptr<VekMathTransformation> transformation_;
};

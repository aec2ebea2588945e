#pragma once

#include "VekFollower.h"
#include "VekMathTransformation.h"
#include "VekWrappingSurface.h"

// T(base) for an affine transformation of space, with the base's parameters. The basic surface is of the base's kind
// where that has an exact image of the same parameters (NURBS surfaces always, planes and canonical surfaces under
// similarities), else a procedural image. It follows when the base is redefined.
class PELMORA_EXPORT VekTransformedSurface : public VekWrappingSurface {
 public:
  VekTransformedSurface(VekGeoFactory* holder, VekSurface* reference, const VekMathTransformation& transformation,
                        VekSurface* carrier);
  // Makes the basic surface in the container of `holder`.
  static VekSurface* CreateCarrier(VekGeoFactory* holder, VekSurface* reference,
                                   const VekMathTransformation& transformation);
  static constexpr unsigned kType = VekTransformedSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekTransformedSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekSurface* GetReferenceSurface() const { return reference_; }
  void GetTransformation(VekMathTransformation& transformation) const { transformation = transformation_; }
  void FollowReference(double scaleU) override;

 private:
  VekGeometryUse<VekSurface> reference_;
  VekMathTransformation transformation_;
  VekFollower follower_;  // of the reference's basic surface
};

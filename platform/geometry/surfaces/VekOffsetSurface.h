#pragma once

#include "VekWrappingSurface.h"

// B(u, v) + d N(u, v): the surface at a signed distance along the reference's normal, with its parameters and patches.
//
// The shape is carried by the basic surface: a plane, canonical surface or generic fillet with the size changed when
// the reference is one and the size stays positive, else a VekProcOffsetSurface. Chains of offsets keep their history
// here.
//
// Offsets of free-form, extruded and turned surfaces follow when these change. Those of a plane, a cylinder or a cone
// stay as they are when that is redefined (SetPlane, SetRadius, SetOrigin): make them anew.
class PELMORA_EXPORT VekOffsetSurface : public VekWrappingSurface {
 public:
  // `carrier` is the basic surface: one made by CreateCarrier, or a finished approximation whose parameters are then
  // the offset's.
  VekOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset, VekSurface* carrier);
  // Makes the exact basic surface for an offset of `reference` in the container of `holder`. Within `limits` it lies on
  // the right side, if `reference` is an offset that folds.
  static VekSurface* CreateCarrier(VekGeoFactory* holder, VekSurface* reference, double offset,
                                   const VekSurLimits& limits);
  static constexpr unsigned kType = VekOffsetSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekOffsetSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekSurface* GetReferenceSurface() const { return reference_; }  // what it offsets; may itself be an offset
  double GetOffset() const { return offset_; }

 private:
  VekGeometryUse<VekSurface> reference_;
  double offset_;
};

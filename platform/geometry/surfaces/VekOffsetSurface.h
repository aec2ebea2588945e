#pragma once

#include "VekFollower.h"
#include "VekWrappingSurface.h"

// B(u, v) + d N(u, v): the surface at a signed distance along the reference's normal, with its parameters and patches.
//
// The shape is carried by the basic surface: a plane, canonical surface or generic fillet with the size changed when
// the reference is one and the size stays positive, else a VekProcOffsetSurface. Chains of offsets keep their history
// here.
//
// An offset follows when its reference is redefined in place, and keeps its own limits. One of a cylinder stays a
// cylinder when the reference becomes smaller than the distance; where nothing would be left it is too thin to tell
// from its axis. Finished approximations stay as they are, and so do the sections of an offset fillet.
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
  void FollowReference(double scaleU) override;

 private:
  VekGeometryUse<VekSurface> reference_;
  double offset_;
  VekFollower follower_;  // of the basic surface that the own one was computed from, if it can be redefined
};

/*
 * Keeps a spine curve beside the basic surface and the supports of a blend, under a type code of
 * its own.
 */
#pragma once

#include "VekBlendSurface.h"

// A segment swept along a spine; basic surface a generic ruled surface.
class PELMORA_EXPORT VekSweepSegmentSurface : public VekBlendSurface {
 public:
  VekSweepSegmentSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports,
                         VekCurve* spine);
  static constexpr unsigned kType = VekSweepSegmentSurfaceType;
  // A code that is not its own is passed up, so queries for a base type are answered by the base
  // classes.
  int IsATypeOf(unsigned type) const override { return type == kType || VekBlendSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSweepSegmentSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekCurve* GetSpine() const { return spine_; }

 private:
  VekGeometryUse<VekCurve> spine_;
};

#pragma once

#include "VekWrappingSurface.h"

// A swept surface of another origin; the basic surface is the NURBS surface it is made of.
class PELMORA_EXPORT VekSweepSurface : public VekWrappingSurface {
 public:
  VekSweepSurface(VekGeoFactory* holder, VekSurface* nurbs);
  static constexpr unsigned kType = VekSweepSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSweepSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
};

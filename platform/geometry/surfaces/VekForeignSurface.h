#pragma once

#include "VekWrappingSurface.h"

// A surface that is defined outside of the library, represented by one of the library's surfaces.
class PELMORA_EXPORT VekForeignSurface : public VekWrappingSurface {
 public:
  VekForeignSurface(VekGeoFactory* holder, VekSurface* standIn);
  static constexpr unsigned kType = VekForeignSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekForeignSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
};

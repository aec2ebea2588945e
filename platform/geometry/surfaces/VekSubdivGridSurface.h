/*
 * Adds only a type number, a name and a reader of its own to the subdivision surface, from which
 * the patches, their evaluation and their writing are inherited.
 */
#pragma once

#include "VekSubdivSurface.h"

// A grid of NURBS patches that a subdivision scheme made.
class PELMORA_EXPORT VekSubdivGridSurface : public VekSubdivSurface {
 public:
  using VekSubdivSurface::VekSubdivSurface;
  static constexpr unsigned kType = VekSubdivGridSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSubdivSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSubdivGridSurface"; }
  static VekGeometry* Read(VekGeometryReader& in);
};

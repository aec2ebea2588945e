/*
 * Stores a foreign surface as no more than a reference to its basic surface, and makes it anew
 * from that.
 */
#include "VekForeignSurface.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"

VekForeignSurface::VekForeignSurface(VekGeoFactory* holder, VekSurface* standIn)
    : VekWrappingSurface(holder, standIn) {}

void VekForeignSurface::Write(VekGeometryWriter& out) const { out.Reference(GetBasicSurface()); }

VekGeometry* VekForeignSurface::Read(VekGeometryReader& in) {
  VekSurface* const basic = in.Reference<VekSurface>();
  // Write refers to the end of the chain, so a surface that wraps another is refused here.
  in.Require(basic->GetBasicSurface() == basic, "basic surface");
  return in.Make<VekForeignSurface>(basic);
}

static const VekGeometryKind kind(VekForeignSurface::kType, "VekForeignSurface", &VekForeignSurface::Read);

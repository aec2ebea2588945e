/*
 * Wraps a surface under a type of its own and saves it as nothing more than a reference to the
 * basic surface.
 */
#include "VekSweepSurface.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"

VekSweepSurface::VekSweepSurface(VekGeoFactory* holder, VekSurface* nurbs) : VekWrappingSurface(holder, nurbs) {}

void VekSweepSurface::Write(VekGeometryWriter& out) const { out.Reference(GetBasicSurface()); }

VekGeometry* VekSweepSurface::Read(VekGeometryReader& in) {
  VekSurface* const basic = in.Reference<VekSurface>();
  // Only a surface that is its own basic surface gets through; one that leads on to another is
  // refused.
  in.Require(basic->GetBasicSurface() == basic, "basic surface");
  return in.Make<VekSweepSurface>(basic);
}

static const VekGeometryKind kind(VekSweepSurface::kType, "VekSweepSurface", &VekSweepSurface::Read);

/*
 * Adds a spine curve to a blend surface and takes it along when references are visited, written
 * and read, with the part of the base class first each time.
 */
#include "VekSweepSegmentSurface.h"

#include "VekCurve.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekReferenceVisitor.h"

VekSweepSegmentSurface::VekSweepSegmentSurface(VekGeoFactory* holder, VekSurface* basic,
                                               std::vector<VekBlendSupport> supports, VekCurve* spine)
    : VekBlendSurface(holder, basic, std::move(supports)), spine_(spine) {}

void VekSweepSegmentSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  VekBlendSurface::VisitReferences(visitor);
  visitor.Basis(spine_);
}

void VekSweepSegmentSurface::Write(VekGeometryWriter& out) const {
  WriteBlend(out);
  out.Reference(spine_);
}

VekGeometry* VekSweepSegmentSurface::Read(VekGeometryReader& in) {
  // Reading goes through locals because C++ leaves the order in which function arguments are
  // evaluated open, and the data has to be consumed as Write puts it out: blend part first, spine
  // last.
  std::vector<VekBlendSupport> supports;
  VekSurface* const basic = ReadBlend(in, supports);
  VekCurve* const spine = in.Reference<VekCurve>(true);
  return in.Make<VekSweepSegmentSurface>(basic, std::move(supports), spine);
}

static const VekGeometryKind kind(VekSweepSegmentSurface::kType, "VekSweepSegmentSurface",
                                  &VekSweepSegmentSurface::Read);

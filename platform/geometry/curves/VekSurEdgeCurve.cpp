/*
 * Extends an edge curve by a reference to one designated surface, which is visited and stored
 * after everything that the base class handles.
 */
#include "VekSurEdgeCurve.h"

#include "VekEdgeCurveReading.h"
#include "VekGeometryKind.h"
#include "VekGeometryWriter.h"
#include "VekReferenceVisitor.h"
#include "VekSurface.h"

VekSurEdgeCurve::VekSurEdgeCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap,
                                 VekSurface* designated)
    : VekEdgeCurve(holder, std::move(maps), gap), designated_(designated) {}

void VekSurEdgeCurve::SetDesignatedSurface(VekSurface* surface) {
  // Comes before the assignment, so a surface that is refused leaves the old reference in place.
  RequireBasis(surface);
  designated_ = VekGeometryUse<VekSurface>(surface);
}

void VekSurEdgeCurve::VisitReferences(VekReferenceVisitor& visitor) const {
  VekEdgeCurve::VisitReferences(visitor);
  visitor.Basis(designated_);
}

void VekSurEdgeCurve::Write(VekGeometryWriter& out) const {
  VekEdgeCurve::Write(out);
  out.Reference(designated_);
}

VekGeometry* VekSurEdgeCurve::Read(VekGeometryReader& in) {
  auto* curve = static_cast<VekSurEdgeCurve*>(ReadEdgeCurve<VekSurEdgeCurve>(in));
  // Read last, as Write puts it last, and set through the setter so that a surface from a file
  // meets the same requirement.
  curve->SetDesignatedSurface(in.Reference<VekSurface>(true));
  return curve;
}
static const VekGeometryKind kind(VekSurEdgeCurve::kType, "VekSurEdgeCurve", &VekSurEdgeCurve::Read);

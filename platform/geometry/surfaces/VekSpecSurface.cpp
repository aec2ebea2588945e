/*
 * Pairs a basic surface with an owned definition and leaves to the latter whatever depends on its
 * kind: limits, references and the part of the stream that follows the basic surface and the kind.
 */
#include "VekSpecSurface.h"

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekReferenceVisitor.h"
#include "VekSpecBissectorSurfaceDef.h"

VekSpecSurface::VekSpecSurface(VekGeoFactory* holder, VekSurface* basic, VekSpecSurfaceDef* definition)
    : VekWrappingSurface(holder, basic) {
  if (!definition) VekGeometricObjectsInputError::Raise("A specification surface is given no definition");
  definition->SetSurface(this);
  definition_.reset(definition);
}

void VekSpecSurface::GetInternalLimits(VekSurLimits& limits) const {
  // A definition may leave the limits as they are, so they start at the full extent.
  GetMaxLimits(limits);
  definition_->GetInternalLimits(limits);
}

void VekSpecSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  VekWrappingSurface::VisitReferences(visitor);
  definition_->VisitReferences(visitor);
}

void VekSpecSurface::Write(VekGeometryWriter& out) const {
  out.Reference(GetBasicSurface());
  out.Int(definition_->GetKind());
  definition_->Write(out);
}

VekGeometry* VekSpecSurface::Read(VekGeometryReader& in) {
  VekSurface* const basic = in.Reference<VekSurface>();
  in.Require(basic->GetBasicSurface() == basic, "basic surface of a specification");
  in.Require(in.Int() == 1, "kind of a specification");
  std::unique_ptr<VekSpecSurfaceDef> definition = VekSpecBissectorSurfaceDef::Read(in, basic);
  VekSpecSurface* const surface = in.Make<VekSpecSurface>(basic, definition.get());
  // Both own the definition until the release, which therefore has to follow at once, or it would
  // be deleted twice.
  definition.release();
  return surface;
}

static const VekGeometryKind kind(VekSpecSurface::kType, "VekSpecSurface", &VekSpecSurface::Read);

/*
 * Neutral answers for a definition that overrides nothing: kind 0, no carrier, limits untouched,
 * nothing written or visited.
 */
#include "VekSpecSurfaceDef.h"

int VekSpecSurfaceDef::GetKind() const { return 0; }
VekSurface* VekSpecSurfaceDef::CreateCarrier(VekGeoFactory*) { return nullptr; }
void VekSpecSurfaceDef::GetInternalLimits(VekSurLimits&) const {}
void VekSpecSurfaceDef::Write(VekGeometryWriter&) const {}
void VekSpecSurfaceDef::VisitReferences(VekReferenceVisitor&) const {}

/*
 * Implements a point fixed by a surface and a parameter pair on it: coordinates are evaluated from
 * the surface on each call and not stored.
 */
#include "VekPointOnSurface.h"

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekReferenceVisitor.h"
#include "VekSurface.h"

VekPointOnSurface::VekPointOnSurface(VekGeoFactory* holder, VekSurface* surface, const VekSurParam& param)
    : VekPoint(holder), surface_(surface), param_(param) {
  // The initialiser list has already stored the pointer; raising here keeps GetCoord from going
  // through a null surface.
  if (!surface) VekGeometricObjectsInputError::Raise("A point on a surface needs its surface");
}

VekPointOnSurface::~VekPointOnSurface() = default;

int VekPointOnSurface::GetSurParam(const VekSurface* surface, VekSurParam& param) const {
  // The stored parameter holds for this surface object alone; other surfaces are left to the base
  // class.
  if (surface != surface_.Get()) return VekPoint::GetSurParam(surface, param);
  param = param_;
  return 1;
}

void VekPointOnSurface::GetCoord(VekMathPoint& point) const { surface_->EvalPoint(param_, point); }

void VekPointOnSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(surface_); }

void VekPointOnSurface::Write(VekGeometryWriter& out) const {
  out.Reference(surface_);
  out.Param(param_);
}

static VekGeometry* Read(VekGeometryReader& in) {
  auto* surface = in.Reference<VekSurface>();
  // The surface is read first, as Write puts it, because reading the parameter needs it.
  const VekSurParam param = in.Param(surface);
  return in.Make<VekPointOnSurface>(surface, param);
}
static const VekGeometryKind kind(VekPointOnSurface::kType, "VekPointOnSurface", &Read);

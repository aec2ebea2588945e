#include "VekOffsetSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGenericFillet.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekReferenceVisitor.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

VekOffsetSurface::VekOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset, VekSurface* carrier)
    : VekWrappingSurface(holder, carrier), reference_(reference), offset_(offset) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  if (!std::isfinite(offset)) VekGeometricObjectsInputError::Raise("The distance of an offset surface is not finite");
}

namespace {

// +1 or -1: how the normal of a surface stands to a direction at a place inside its limits.
int SideOf(const VekSurface& surface, const VekSurParam& at, const VekMathVector& direction) {
  VekMathVector normal;
  return surface.EvalNormal(surface.CreateParam(at.GetParamU(), at.GetParamV()), normal) && normal * direction < 0 ? -1
                                                                                                                   : 1;
}

VekSurParam InnerPlace(const VekSurface& surface, const VekSurLimits& limits) {
  VekSurParam at;  // not the middle: symmetric surfaces are singular there
  at.SetParam(0.45, 0.55, limits);
  return surface.CreateParam(at.GetParamU(), at.GetParamV());
}

// The same canonical kind with its size changed; null when that leaves the kind.
VekSurface* CreateCanonical(VekGeoFactory* holder, VekSurface* basic, double offset) {
  const double least = basic->GetToleranceObject().Resolution();
  const auto* const canonical = static_cast<const VekCanonicalSurface*>(basic);
  VekMathAxis axis;
  canonical->GetAxis(axis);
  // Outwards along the normal for a right-handed axis system.
  const double outward = canonical->IsLeftHanded() ? -offset : offset;
  if (const auto* const cylinder = dynamic_cast<const VekCylinder*>(basic)) {
    const double radius = cylinder->GetRadius() + outward;
    return radius > least ? VekMakeGeometry<VekCylinder>(holder, *cylinder, radius) : nullptr;
  }
  if (const auto* const sphere = dynamic_cast<const VekSphere*>(basic)) {
    const double radius = sphere->GetRadius() + outward;
    return radius > least ? VekMakeGeometry<VekSphere>(holder, *sphere, radius) : nullptr;
  }
  if (const auto* const torus = dynamic_cast<const VekTorus*>(basic)) {
    // Inside a spindle the normal changes its side.
    const double radius = torus->GetMinorRadius() + outward;
    return radius > least && torus->GetMajorRadius() >= torus->GetMinorRadius()
               ? VekMakeGeometry<VekTorus>(holder, *torus, radius)
               : nullptr;
  }
  if (const auto* const cone = dynamic_cast<const VekCone*>(basic)) {
    double u0, v0, u1, v1;
    cone->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    const double apex = cone->GetApexParam(), epsilon = cone->GetToleranceObject().Epsg();
    const int nappe = v0 >= apex - epsilon ? 1 : v1 <= apex + epsilon ? -1 : 0;
    const double sine = std::sin(cone->GetAngle()), cosine = std::cos(cone->GetAngle());
    const double radius = cone->GetRadius() + nappe * outward * sine;
    if (nappe == 0 || radius <= least) return nullptr;
    const VekMathPoint origin = axis.GetOrigin() - axis.GetThirdDirection() * (nappe * outward * cosine);
    axis.Set(origin, axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
    return VekMakeGeometry<VekCone>(holder, *cone, axis, radius);
  }
  return nullptr;
}

}  // namespace

VekSurface* VekOffsetSurface::CreateCarrier(VekGeoFactory* holder, VekSurface* reference, double offset,
                                            const VekSurLimits& limits) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  VekSurface* basic = reference->GetBasicSurface();
  if (const auto* const plane = dynamic_cast<const VekPlane*>(basic)) {
    VekMathPlane moved;
    plane->GetPlane(moved);
    const int side = SideOf(*plane, plane->CreateParam(0, 0), moved.GetNormal());
    moved.Set(moved.GetOrigin() + moved.GetNormal() * (side * offset), moved.GetFirstDirection(),
              moved.GetSecondDirection());
    return VekMakeGeometry<VekPlane>(holder, moved, plane->GetMap(1), plane->GetMap(2));
  }
  if (basic->IsATypeOf(VekCanonicalSurface::kType))
    if (VekSurface* const carrier = CreateCanonical(holder, basic, offset)) return carrier;
  if (const auto* const fillet = dynamic_cast<const VekGenericFillet*>(basic))
    if (fillet->GetLeastRadius() - fillet->GetSide() * offset > basic->GetToleranceObject().Resolution() &&
        fillet->GetNormalDeviation() * std::fabs(offset) <= 0.1 * basic->GetToleranceObject().Resolution())
      return VekMakeGeometry<VekGenericFillet>(holder, *fillet, -fillet->GetSide() * offset);
  if (const auto* const former = dynamic_cast<const VekProcOffsetSurface*>(basic)) {
    // One base and the sum of the distances. An offset beyond the centre of curvature has its normal turned.
    const VekSurParam at = InnerPlace(*former, limits);
    VekSurface* const base = former->GetReferenceSurface();
    VekMathVector normal;
    base->EvalNormal(base->CreateParam(at.GetParamU(), at.GetParamV()), normal);
    offset = former->GetOffset() + SideOf(*former, at, normal) * offset;
    basic = base;
  }
  return VekMakeGeometry<VekProcOffsetSurface>(holder, basic, offset);
}

void VekOffsetSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(reference_);
  VekWrappingSurface::VisitReferences(visitor);
}

void VekOffsetSurface::Write(VekGeometryWriter& out) const {
  out.Reference(reference_);
  out.SignedNumber(offset_, VekGeometryWriter::kLength);
  out.Reference(GetBasicSurface());
}

VekGeometry* VekOffsetSurface::Read(VekGeometryReader& in) {
  VekSurface* const reference = in.Reference<VekSurface>();
  const double offset = in.SignedNumber();
  VekSurface* const carrier = in.Reference<VekSurface>();
  in.Require(carrier->GetBasicSurface() == carrier, "carrier of an offset");
  return in.Make<VekOffsetSurface>(reference, offset, carrier);
}

static const VekGeometryKind kind(VekOffsetSurface::kType, "VekOffsetSurface", &VekOffsetSurface::Read);

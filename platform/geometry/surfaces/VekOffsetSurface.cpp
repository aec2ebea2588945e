/*
 * Makes the surface at a signed distance from a reference and keeps it in step when the reference
 * is redefined. CreateCarrier chooses the exact basic surface: the same kind with another size
 * where that works, else a VekProcOffsetSurface. The constructor wraps such a carrier and asks
 * IsComputedFrom whether it is what the offset would give; only then does follower_ watch the
 * basic surface. FollowReference changes the carrier in place and therefore relies on the pairs of
 * types that IsComputedFrom admits. For planes and cylinders the check and the refresh must
 * compute the same shape, parameters included.
 */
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

namespace {

// +1 or -1: how the normal of a surface stands to a direction at a place inside its limits.
int SideOf(const VekSurface& surface, const VekSurParam& at, const VekMathVector& direction) {
  // A failed evaluation and a product of exactly 0 both count as +1, so only a normal that is
  // clearly opposed turns the sign.
  VekMathVector normal;
  return surface.EvalNormal(surface.CreateParam(at.GetParamU(), at.GetParamV()), normal) && normal * direction < 0 ? -1
                                                                                                                   : 1;
}

VekSurParam InnerPlace(const VekSurface& surface, const VekSurLimits& limits) {
  VekSurParam at;  // not the middle: symmetric surfaces are singular there
  at.SetParam(0.45, 0.55, limits);
  return surface.CreateParam(at.GetParamU(), at.GetParamV());
}

// How the normal of the surface stands to that of its plane.
int GetSide(const VekPlane& plane) { return plane.GetMap(1).unit * plane.GetMap(2).unit < 0 ? -1 : 1; }

VekMathPlane OffsetOf(const VekPlane& plane, double offset) {
  VekMathPlane moved;
  plane.GetPlane(moved);
  // The directions stay and only the origin moves, so each (u, v) stays above its old place. With
  // map units 1 and -1 the side is -1, and an offset of 5 moves the origin by -5 along the normal
  // of the plane.
  moved.Set(moved.GetOrigin() + moved.GetNormal() * (GetSide(plane) * offset), moved.GetFirstDirection(),
            moved.GetSecondDirection());
  return moved;
}

struct Tube {
  VekMathAxis axis;
  double radius;
};

// Beyond its axis a cylinder goes on with the opposite side, which is the same as half a turn.
Tube OffsetOf(const VekCylinder& cylinder, double offset) {
  Tube tube;
  cylinder.GetAxis(tube.axis);
  // The normal of a left-handed cylinder points to the axis, so there a positive offset makes the
  // radius smaller.
  tube.radius = cylinder.GetRadius() + (cylinder.IsLeftHanded() ? -offset : offset);
  if (tube.radius >= 0) return tube;
  // Radius 3 with offset -5 gives -2, which becomes radius 2 with the first two directions
  // reversed. A point at -2 along a direction is the one at 2 along its opposite, so the
  // parameters keep their points.
  tube.radius = -tube.radius;
  const VekMathAxis& axis = tube.axis;
  tube.axis.Set(axis.GetOrigin(), -axis.GetFirstDirection(), -axis.GetSecondDirection(), axis.GetThirdDirection());
  return tube;
}

// The same canonical kind with its size changed; null when that leaves the kind.
VekSurface* CreateCanonical(VekGeoFactory* holder, VekSurface* basic, double offset) {
  // A radius must stay above the resolution. Otherwise the result is null and CreateCarrier goes
  // on to the procedural surface.
  const double least = basic->GetToleranceObject().Resolution();
  // The cast needs a canonical surface; CreateCarrier tests for that before the call.
  const auto* const canonical = static_cast<const VekCanonicalSurface*>(basic);
  VekMathAxis axis = canonical->GetAxis();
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
    // Only the given torus must not be a spindle, the new one may be: major radius 5, minor radius
    // 3 and outward 4 give a minor radius of 7.
    return radius > least && torus->GetMajorRadius() >= torus->GetMinorRadius()
               ? VekMakeGeometry<VekTorus>(holder, *torus, radius)
               : nullptr;
  }
  if (const auto* const cone = dynamic_cast<const VekCone*>(basic)) {
    double u0, v0, u1, v1;
    cone->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    const double apex = cone->GetApexParam(), epsilon = cone->GetToleranceObject().Epsg();
    // The limits in v must lie on one side of the apex, up to epsilon, because the normal changes
    // its side there. A range that reaches across it gives 0 and no cone.
    const int nappe = v0 >= apex - epsilon ? 1 : v1 <= apex + epsilon ? -1 : 0;
    const double sine = std::sin(cone->GetAngle()), cosine = std::cos(cone->GetAngle());
    // The normal has a part across the axis and one along it, so both radius and origin move. With
    // sine 0.6, cosine 0.8, radius 5, outward 5 and nappe 1, the radius becomes 8 and the origin
    // goes back by 4.
    const double radius = cone->GetRadius() + nappe * outward * sine;
    if (nappe == 0 || radius <= least) return nullptr;
    const VekMathPoint origin = axis.GetOrigin() - axis.GetThirdDirection() * (nappe * outward * cosine);
    axis.Set(origin, axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
    return VekMakeGeometry<VekCone>(holder, *cone, axis, radius);
  }
  return nullptr;
}

bool AreSame(const VekSurNaturalMap& a, const VekSurNaturalMap& b) {
  // The unit is compared relative to its size, so units of opposite sign differ; the 1 added for b
  // gives values near 0 an absolute tolerance.
  return std::fabs(a.unit - b.unit) <= 1e-9 * std::fabs(a.unit) && std::fabs(a.b - b.b) <= 1e-9 * (1 + std::fabs(a.b));
}
// The limit is for a square: the vectors may differ by 1e-9 in length.
bool AreSame(const VekMathVector& a, const VekMathVector& b) { return (a - b).SquareNorm() <= 1e-18; }

// Whether the surface is what the offset of a basic surface that can be redefined becomes, with the same parameters.
bool IsComputedFrom(const VekSurface& surface, const VekSurface& basic, double offset) {
  const unsigned type = surface.GetType();
  // The constructor passes such a carrier's own reference surface as basic, so there is nothing to
  // compare.
  if (type == VekProcOffsetSurface::kType) return true;
  if (type != basic.GetType()) return false;
  const double resolution = basic.GetToleranceObject().Resolution();
  // Only the map of u counts, since all that FollowReference does for a cone is to scale u.
  if (type == VekCone::kType)
    return AreSame(static_cast<const VekCone&>(basic).GetMap(1), static_cast<const VekCone&>(surface).GetMap(1));
  if (type == VekPlane::kType) {
    const auto &from = static_cast<const VekPlane&>(basic), &plane = static_cast<const VekPlane&>(surface);
    VekMathPlane expected, found;
    from.GetPlane(expected), plane.GetPlane(found);
    // This must stay the same formula as in OffsetOf for planes, or planes made by CreateCarrier
    // would no longer be recognized.
    const VekMathPoint origin = expected.GetOrigin() + expected.GetNormal() * (GetSide(from) * offset);
    return AreSame(from.GetMap(1), plane.GetMap(1)) && AreSame(from.GetMap(2), plane.GetMap(2)) &&
           found.GetOrigin().SquareDistanceTo(origin) <= resolution * resolution &&
           AreSame(found.GetFirstDirection(), expected.GetFirstDirection()) &&
           AreSame(found.GetSecondDirection(), expected.GetSecondDirection());
  }
  if (type == VekCylinder::kType) {
    const auto &from = static_cast<const VekCylinder&>(basic), &cylinder = static_cast<const VekCylinder&>(surface);
    // OffsetOf has already turned a cylinder beyond its axis, so one that was stored after such a
    // change is recognized as well.
    const Tube expected = OffsetOf(from, offset);
    const VekMathAxis found = cylinder.GetAxis();
    return AreSame(from.GetMap(1), cylinder.GetMap(1)) && AreSame(from.GetMap(2), cylinder.GetMap(2)) &&
           std::fabs(cylinder.GetRadius() - expected.radius) <= resolution &&
           found.GetOrigin().SquareDistanceTo(expected.axis.GetOrigin()) <= resolution * resolution &&
           AreSame(found.GetFirstDirection(), expected.axis.GetFirstDirection()) &&
           AreSame(found.GetSecondDirection(), expected.axis.GetSecondDirection()) &&
           AreSame(found.GetThirdDirection(), expected.axis.GetThirdDirection());
  }
  return false;
}

}  // namespace

VekOffsetSurface::VekOffsetSurface(VekGeoFactory* holder, VekSurface* reference, double offset, VekSurface* carrier)
    : VekWrappingSurface(holder, carrier), reference_(reference), offset_(offset) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  if (!std::isfinite(offset)) VekGeometricObjectsInputError::Raise("The distance of an offset surface is not finite");
  // CreateCarrier may have merged a chain of offsets into one base. The surface to follow is then
  // that base, not the basic surface of the reference, which is itself an offset.
  const VekSurface* const basic = carrier->GetType() == VekProcOffsetSurface::kType
                                      ? static_cast<const VekProcOffsetSurface*>(carrier)->GetReferenceSurface()
                                      : reference->GetBasicSurface();
  // When this fails, as for a sphere, a torus or an approximation of another type, nothing is
  // followed and the carrier keeps its shape.
  if (IsComputedFrom(*carrier, *basic, offset)) follower_.Follow(*basic, *this);
}

VekSurface* VekOffsetSurface::CreateCarrier(VekGeoFactory* holder, VekSurface* reference, double offset,
                                            const VekSurLimits& limits) {
  if (!reference) VekGeometricObjectsInputError::Raise("An offset surface is given no surface to offset");
  VekSurface* basic = reference->GetBasicSurface();
  // A plane can take any distance, and with its maps handed on the parameters stay the same.
  if (const auto* const plane = dynamic_cast<const VekPlane*>(basic))
    return VekMakeGeometry<VekPlane>(holder, OffsetOf(*plane, offset), plane->GetMap(1), plane->GetMap(2));
  if (basic->IsATypeOf(VekCanonicalSurface::kType))
    if (VekSurface* const carrier = CreateCanonical(holder, basic, offset)) return carrier;
  // The radius must stay above the resolution, and the error from the deviation of the normals
  // within a tenth of it. With least radius 3 and side 1, offset 5 would leave -2 and goes to the
  // procedural surface, while offset -5 enlarges the radius by 5 to 8.
  if (const auto* const fillet = dynamic_cast<const VekGenericFillet*>(basic))
    if (fillet->GetLeastRadius() - fillet->GetSide() * offset > basic->GetToleranceObject().Resolution() &&
        fillet->GetNormalDeviation() * std::fabs(offset) <= 0.1 * basic->GetToleranceObject().Resolution())
      return VekMakeGeometry<VekGenericFillet>(holder, *fillet, -fillet->GetSide() * offset);
  if (const auto* const former = dynamic_cast<const VekProcOffsetSurface*>(basic)) {
    // One base and the sum of the distances. An offset beyond the centre of curvature has its normal turned.
    const VekSurParam at = InnerPlace(*former, limits);
    VekSurface* const base = former->GetReferenceSurface();
    VekMathVector normal;
    // An offset has the parameters of its base, so the same u and v give the matching normal.
    base->EvalNormal(base->CreateParam(at.GetParamU(), at.GetParamV()), normal);
    // Distances 2 and then 3 make 5 if the normals agree at the sampled place, and 2 - 3 = -1 if
    // the former offset is turned there. One place decides for the whole surface, which is why the
    // limits matter.
    offset = former->GetOffset() + SideOf(*former, at, normal) * offset;
    basic = base;
  }
  return VekMakeGeometry<VekProcOffsetSurface>(holder, basic, offset);
}

void VekOffsetSurface::FollowReference(double scaleU) {
  VekSurface *const own = GetBasicSurface(), *const basic = reference_->GetBasicSurface();
  if (scaleU != 1) {  // of a cone
    // With a cone as basic surface IsComputedFrom admits only a cone or a VekProcOffsetSurface, so
    // the other branch casts without a test.
    if (own->IsATypeOf(VekCone::kType))
      static_cast<VekCone*>(own)->SetRadius(scaleU * static_cast<VekCone*>(own)->GetParamUnit(1));
    else
      static_cast<VekProcOffsetSurface*>(own)->FollowScaleU(scaleU);
    // The limits belong to this surface and not to the carrier, so they need the same factor to go
    // on bounding the same region.
    ScaleLimitsU(scaleU);
  } else if (own->IsATypeOf(VekProcOffsetSurface::kType)) {
    auto* const exact = static_cast<VekProcOffsetSurface*>(own);
    if (!exact->LiesBesideReference()) return exact->UpdateLeaps();
    // The carrier is brought up to date before this surface, which wraps it.
    exact->Update(0, 0, 0, 0);
    Update();
  } else if (own->IsATypeOf(VekPlane::kType)) {
    // Computed afresh from the reference rather than moved from the old place, so repeated changes
    // add up no rounding errors. The cast of the basic surface holds because IsComputedFrom
    // demands equal types.
    static_cast<VekPlane*>(own)->SetPlane(OffsetOf(*static_cast<const VekPlane*>(basic), offset_));
  } else if (own->IsATypeOf(VekCylinder::kType)) {
    constexpr double kThin = 1e-3;  // in resolutions
    const Tube tube = OffsetOf(*static_cast<const VekCylinder*>(basic), offset_);
    // The carrier cannot change its type here, so a radius that CreateCanonical would refuse is
    // raised to a small positive one: radius 3 with offset -3 gives a thousandth of the
    // resolution.
    static_cast<VekCylinder*>(own)->SetShape(tube.axis,
                                             std::max(tube.radius, kThin * GetToleranceObject().Resolution()));
  }
}

void VekOffsetSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(reference_);
  VekWrappingSurface::VisitReferences(visitor);
}

void VekOffsetSurface::Write(VekGeometryWriter& out) const {
  // Read takes the values in this order: reference, distance, carrier.
  out.Reference(reference_);
  out.SignedNumber(offset_, VekGeometryWriter::kLength);
  out.Reference(GetBasicSurface());
}

VekGeometry* VekOffsetSurface::Read(VekGeometryReader& in) {
  VekSurface* const reference = in.Reference<VekSurface>();
  const double offset = in.SignedNumber();
  VekSurface* const carrier = in.Reference<VekSurface>();
  // The constructor chooses by the type of the carrier itself, so a wrapping surface is refused
  // here.
  in.Require(carrier->GetBasicSurface() == carrier, "carrier of an offset");
  return in.Make<VekOffsetSurface>(reference, offset, carrier);
}

static const VekGeometryKind kind(VekOffsetSurface::kType, "VekOffsetSurface", &VekOffsetSurface::Read);

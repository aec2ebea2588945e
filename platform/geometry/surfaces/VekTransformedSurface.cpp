/*
 * Represents a reference surface under a map by wrapping a second surface, the carrier, which is
 * the image itself. CreateCarrier chooses its type: NURBS stay NURBS under any map, planes and the
 * common canonical surfaces keep their type under a similarity, and the rest becomes procedural.
 * Images are set up to keep the parameters of the reference, so its limits can be handed over
 * unchanged. FollowReference later recomputes a carrier in place from the present shape of the
 * reference.
 */
#include "VekTransformedSurface.h"

#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "VekReferenceVisitor.h"
#include "VekSphere.h"
#include "VekTorus.h"

VekTransformedSurface::VekTransformedSurface(VekGeoFactory* holder, VekSurface* reference,
                                             const VekMathTransformation& transformation, VekSurface* carrier)
    : VekWrappingSurface(holder, carrier), reference_(reference), transformation_(transformation) {
  if (!reference) VekGeometricObjectsInputError::Raise("A transformed surface is given no surface to transform");
  // The basic surface is followed, not the reference as given, because the carrier is computed
  // from the basic surface.
  follower_.Follow(*reference->GetBasicSurface(), *this);
}

namespace {

// The factor of a similarity, mirrors included; 0 for any other map.
double SimilarityFactor(const VekMathTransformation& map) {
  // The images of the unit vectors show the linear part alone. A similarity leaves them equally
  // long and perpendicular: scaling by 2 gives three squares of 4 and the factor 2, while scaling
  // z alone by 2 gives 1, 1 and 4 and thus 0.
  const VekMathVector x = map * VekMathVector(1, 0, 0), y = map * VekMathVector(0, 1, 0),
                      z = map * VekMathVector(0, 0, 1);
  // The tolerance grows with the square of the scale, so tiny and huge factors are judged alike. A
  // map that flattens everything to zero passes the tests and still returns 0.
  const double square = x.SquareNorm(), noise = 1e-14 * square;
  const bool isSimilarity = std::fabs(y.SquareNorm() - square) <= noise &&
                            std::fabs(z.SquareNorm() - square) <= noise && std::fabs(x * y) <= noise &&
                            std::fabs(y * z) <= noise && std::fabs(z * x) <= noise;
  return isSimilarity ? std::sqrt(square) : 0;
}

// Heights grow by the factor while parameters have to stay, so the parameter per height shrinks:
// with factor 2 a unit of 1 becomes 0.5, and a b of 3 becomes 6.
VekSurNaturalMap ScaledHeights(const VekSurNaturalMap& map, double factor) {
  return {map.unit / factor, map.b * factor};
}

VekNurbsBiparData ImageOf(const VekNurbsSurface& nurbs, const VekMathTransformation& map) {
  VekNurbsBiparData data = nurbs.GetDefinition();
  // Points lie packed as x, y, z. Moving them alone gives the exact image, since NURBS follow
  // affine maps; the rest of the definition is kept.
  for (size_t k = 0; k < data.points.size(); k += 3) (map * VekMathPoint(&data.points[k])).GetCoord(&data.points[k]);
  return data;
}

VekMathPlane ImageOf(const VekPlane& plane, const VekMathTransformation& map) {
  VekMathPlane old, moved;
  plane.GetPlane(old);
  moved.Set(map * old.GetOrigin(), map * old.GetFirstDirection(), map * old.GetSecondDirection());
  return moved;
}

VekMathAxis ImageOfAxis(const VekCanonicalSurface& canonical, const VekMathTransformation& map) {
  VekMathAxis old, axis;
  canonical.GetAxis(old);
  // The third direction is mapped as well, not derived from the other two, so that a mirror hands
  // on its change of handedness.
  axis.Set(map * old.GetOrigin(), map * old.GetFirstDirection(), map * old.GetSecondDirection(),
           map * old.GetThirdDirection());
  return axis;
}

}  // namespace

VekSurface* VekTransformedSurface::CreateCarrier(VekGeoFactory* holder, VekSurface* reference,
                                                 const VekMathTransformation& map) {
  if (!reference) VekGeometricObjectsInputError::Raise("A transformed surface is given no surface to transform");
  VekSurface* const basic = reference->GetBasicSurface();
  const double factor = SimilarityFactor(map);
  VekSurface* image = nullptr;
  // NURBS come first as they need no factor. The branches below require a similarity, because
  // uneven scaling would turn circles into ellipses and no radius could describe the image.
  if (const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(basic)) {
    image = VekMakeGeometry<VekNurbsSurface>(holder, ImageOf(*nurbs, map));
  } else if (const auto* const plane = dynamic_cast<const VekPlane*>(basic); plane && factor > 0) {
    image = VekMakeGeometry<VekPlane>(holder, ImageOf(*plane, map), ScaledHeights(plane->GetMap(1), factor),
                                      ScaledHeights(plane->GetMap(2), factor));
  } else if (const auto* const canonical = dynamic_cast<const VekCanonicalSurface*>(basic); canonical && factor > 0) {
    const VekMathAxis axis = ImageOfAxis(*canonical, map);
    VekCanonicalExtent extent = canonical->GetExtent();
    const auto* const cylinder = dynamic_cast<const VekCylinder*>(basic);
    const auto* const cone = dynamic_cast<const VekCone*>(basic);
    const auto* const sphere = dynamic_cast<const VekSphere*>(basic);
    const auto* const torus = dynamic_cast<const VekTorus*>(basic);
    // Only cylinder and cone have a length along v that grows with the map. Angles do not change,
    // so the other maps are kept: a cylinder of radius 2 scaled by 3 gets radius 6, and its u
    // still advances by the old unit per radian.
    if (cylinder || cone) extent.v = ScaledHeights(extent.v, factor);
    if (cylinder) image = VekMakeGeometry<VekCylinder>(holder, axis, factor * cylinder->GetRadius(), extent);
    if (cone) image = VekMakeGeometry<VekCone>(holder, axis, factor * cone->GetRadius(), cone->GetAngle(), extent);
    if (sphere) image = VekMakeGeometry<VekSphere>(holder, axis, factor * sphere->GetRadius(), extent);
    if (torus)
      image = VekMakeGeometry<VekTorus>(holder, axis, factor * torus->GetMajorRadius(),
                                        factor * torus->GetMinorRadius(), extent);
  }
  // Reached by types without a branch above and by anything but NURBS under a map that is no
  // similarity.
  if (!image) image = VekMakeGeometry<VekProcSurface>(holder, basic, map);
  image->SetLimits(reference->GetMaxLimits());
  return image;
}

void VekTransformedSurface::FollowReference(double scaleU) {
  VekSurface *const own = GetBasicSurface(), *const basic = reference_->GetBasicSurface();
  // Equal types also make the casts of basic below valid, as only own is tested there.
  if (own->GetType() != basic->GetType()) return;  // a procedural image asks the reference
  if (own->IsATypeOf(VekNurbsSurface::kType)) {
    static_cast<VekNurbsSurface*>(own)->SetDefinition(ImageOf(*static_cast<VekNurbsSurface*>(basic), transformation_));
  } else if (own->IsATypeOf(VekPlane::kType)) {
    static_cast<VekPlane*>(own)->SetPlane(ImageOf(*static_cast<VekPlane*>(basic), transformation_));
  } else if (own->IsATypeOf(VekCylinder::kType)) {
    const auto& cylinder = *static_cast<VekCylinder*>(basic);
    // The factor is computed anew from the map and is positive here, since CreateCarrier makes a
    // cylinder only for a similarity.
    static_cast<VekCylinder*>(own)->SetShape(ImageOfAxis(cylinder, transformation_),
                                             SimilarityFactor(transformation_) * cylinder.GetRadius());
  } else if (own->IsATypeOf(VekCone::kType) && scaleU != 1) {
    // The new radius starts from the carrier's own parameter unit in u, not from the reference,
    // and the limits in u are scaled by the same scaleU to stay in step.
    static_cast<VekCone*>(own)->SetRadius(scaleU * static_cast<VekCone*>(own)->GetParamUnit(1));
    ScaleLimitsU(scaleU);
  }
}

void VekTransformedSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(reference_);
  VekWrappingSurface::VisitReferences(visitor);
}

void VekTransformedSurface::Write(VekGeometryWriter& out) const {
  out.Reference(reference_);
  // The carrier is saved beside the map, so Read takes it back as it was and does not call
  // CreateCarrier.
  out.Reference(GetBasicSurface());
  out.Map(transformation_);
}

VekGeometry* VekTransformedSurface::Read(VekGeometryReader& in) {
  VekSurface* const reference = in.Reference<VekSurface>();
  VekSurface* const carrier = in.Reference<VekSurface>();
  // The carrier must be its own basic surface: FollowReference changes the shape of the basic
  // surface directly, which a wrapper in between would not show here.
  in.Require(carrier->GetBasicSurface() == carrier, "carrier of a transformed surface");
  return in.Make<VekTransformedSurface>(reference, in.Map(in.GetVersion() > 1), carrier);
}

static const VekGeometryKind kind(VekTransformedSurface::kType, "VekTransformedSurface", &VekTransformedSurface::Read,
                                  2);

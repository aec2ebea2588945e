// What conic a curve is: one by itself, or the section of a plane with a canonical surface.

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

// Sorts one support into its slot: a plane goes to plane, one of the six listed kinds goes to
// other, and a torus counts only when knowsNewKinds is set. Another kind of surface leaves both
// slots as they were. A later surface of the same sort replaces the earlier one, so two planes
// alone leave other unset and the caller has to test both slots.
void VekCanonicalProjectionCrvSur::Supports::Take(VekSurface* surface, bool knowsNewKinds) {
  const VekSurface* const basic = surface->GetBasicSurface();
  if (basic->IsATypeOf(VekPlaneType)) {
    plane = basic;
    return;
  }
  for (const unsigned type :
       {VekCylinderType, VekConeType, VekSphereType, VekTorusType, VekRevolutionSurfaceType, VekTabulatedCylinderType})
    if (basic->IsATypeOf(type) && (type != VekTorusType || knowsNewKinds)) other = basic;
}

// Returns 1 after handing a conic to ProjectCanonical and 0 when none was found. The curve itself
// is tried first, then the pair of given supports, then the members of an edge curve; the cheaper
// answer ends the search.
int VekCanonicalProjectionCrvSur::RunOperator() {
  results_.clear();
  _CurrentIndex = -1;
  if (VekReportIf(!VekIsGiven(_BaseCurve) || !GetFactory())) return 0;
  const int level = GetOzmLevel(_Configuration, "VekCanonicalProjectionCrvSur::RunOperator");
  double first, second;
  VekMathPlane conicPlane;
  if (IsLogicalConic(_BaseCurve, second, first, conicPlane,
                     level < VekOzmVersionLevel_CanonicalProjection_IsLogicalConic)) {
    ProjectCanonical(first, second, conicPlane);
    return 1;
  }
  Supports supports;
  if (!VekIsMissing(supports_[0], supports_[1]))
    for (VekSurface* const support : supports_)
      supports.Take(support, level >= VekOzmVersionLevel_VekCurveToCanonic_NewCircle);
  // The slots that the given surfaces filled are kept, so a given plane and a cylinder found under
  // a member still make a pair. Past this block both slots are set, and the casts below rely on
  // that.
  if (!supports.plane || !supports.other) {
    if (!_BaseCurve->IsATypeOf(VekEdgeCurve::kType)) return 0;
    bool isProjected = false;
    if (!FindInEdgeCurve(static_cast<VekEdgeCurve*>(_BaseCurve), supports, isProjected)) return 0;
    if (isProjected) return 1;
  }
  VekMathPlane plane;
  static_cast<const VekPlane*>(supports.plane)->GetPlane(plane);
  const VekSurface& other = *supports.other;
  Section section;
  // Take admits only six kinds, so a surface that fails the first five tests can be cast to a
  // tabulated cylinder without a test of its own.
  const bool isFound = other.IsATypeOf(VekCylinderType)            ? CutCylinder(other, plane, section)
                       : other.IsATypeOf(VekConeType)              ? CutCone(other, plane, section)
                       : other.IsATypeOf(VekSphereType)            ? CutSphere(other, plane, section)
                       : other.IsATypeOf(VekTorusType)             ? CutTorus(other, plane, section)
                       : other.IsATypeOf(VekRevolutionSurfaceType) ? CutRevolution(other, plane, section)
                                                                   : CutExtrusion(other, plane, section);
  // Even the larger half axis has to reach the resolution; a section smaller than that is a point
  // rather than a conic to project on.
  if (!isFound || std::max(section.first, section.second) < _BaseCurve->GetToleranceObject().Resolution()) return 0;
  ProjectCanonical(section.first, section.second, section.plane);
  return 1;
}

// Returns false when the edge curve has neither a conic nor a pair of supports.
bool VekCanonicalProjectionCrvSur::FindInEdgeCurve(VekEdgeCurve* edgeCurve, Supports& supports, bool& isProjected) {
  // The distance grows with the gap of the edge curve: an Epsg of 0.001 and a gap of 0.0005 give
  // 0.05. When the two base limits fall together within it, the edge curve is refused before its
  // members are looked at.
  const double closure = std::max(edgeCurve->GetToleranceObject().Epsg(), 100 * edgeCurve->GetMaxGap());
  if (VekGeoTools::VekGetConfusion(GetFactory(), _Configuration, _BaseLimits.GetLow(), _BaseLimits.GetHigh(), edgeCurve,
                                   closure, 0))
    return false;
  const int level = GetOzmLevel(_Configuration, "VekCanonicalProjectionCrvSur::RunOperator");
  VekEdgeCurveIterator iterator(edgeCurve);
  while (VekCurve* const member = iterator.Next()) {
    double first, second;
    VekMathPlane conicPlane;
    // The first member that is a conic settles the search, even when a plane and another surface
    // have been collected by then, because the supports are judged only after the last member.
    if (IsLogicalConic(member, second, first, conicPlane,
                       level < VekOzmVersionLevel_CanonicalProjection_IsLogicalConic)) {
      ProjectCanonical(first, second, conicPlane);
      isProjected = true;
      return true;
    }
    if (member->IsATypeOf(VekPCurve::kType))
      supports.Take(static_cast<VekPCurve*>(member)->GetSurface(),
                    level >= VekOzmVersionLevel_VekCurveToCanonic_NewCircle);
  }
  return supports.plane && supports.other;
}

// Where an axis meets a plane; false when they are parallel, or so nearly that the section is long and flat.
static bool MeetAxis(const VekMathPlane& plane, const VekMathAxis& axis, double leastCosine, VekMathPoint& point) {
  // Goes from the axis origin to the plane: the distance along the normal, divided by the cosine,
  // is the way along the axis. With the plane 4 above the origin and a cosine of 0.8 that is 5.
  // Both directions must have unit length. The point is left untouched on failure.
  const VekMathVector direction = axis.GetThirdDirection();
  const double cosine = plane.GetNormal() * direction;
  if (std::fabs(cosine) < leastCosine) return false;
  point =
      axis.GetOrigin() + direction * (VekMathVector(axis.GetOrigin(), plane.GetOrigin()) * plane.GetNormal() / cosine);
  return true;
}

static double GetLeastCosine(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance) {
  // In radians. At this limit a cylinder section is about 115 times as long as it is wide, since
  // the ratio is one over the cosine; flatter planes are refused. Older levels refuse only what
  // lies within the angular tolerance.
  constexpr double kHalfDegree = 0.00872;
  return GetOzmLevel(configuration, "") >= VekOzmVersionLevel_CanonicProjectionCorrectionOnCylinder
             ? std::sin(kHalfDegree)
             : tolerance.AngleEpsilon();
}

// The direction across the axis in which the plane leans; any direction when it is at a right angle to the axis.
static VekMathVector GetLean(const VekMathPlane& plane, const VekMathAxis& axis) {
  // Takes from the normal its part along the axis: a normal of (0.6, 0, 0.8) and an axis along z
  // leave (0.6, 0, 0), which becomes (1, 0, 0). A remainder shorter than 1e-12 has no usable
  // direction and could not be normalized, hence the fallback.
  const VekMathVector normal = plane.GetNormal(), direction = axis.GetThirdDirection();
  VekMathVector lean = normal - direction * (normal * direction);
  if (lean.SquareNorm() < 1e-24) lean = axis.GetFirstDirection();
  lean.Normalize();
  return lean;
}

bool VekCanonicalProjectionCrvSur::CutCylinder(const VekSurface& cylinder, const VekMathPlane& plane,
                                               Section& section) const {
  VekMathAxis axis;
  static_cast<const VekCylinder&>(cylinder).GetAxis(axis);
  VekMathPoint centre;
  if (!MeetAxis(plane, axis, GetLeastCosine(_Configuration, cylinder.GetToleranceObject()), centre)) return false;
  const double radius = static_cast<const VekCylinder&>(cylinder).GetRadius();
  const VekMathVector lean = GetLean(plane, axis), direction = axis.GetThirdDirection(), normal = plane.GetNormal();
  // Slides the lean along the axis until it lies in the plane. Its length is then one over the
  // cosine between normal and axis. With the normal (0.6, 0, 0.8) and the axis along z it is (1,
  // 0, -0.75), of length 1.25, so a radius of 10 gives half axes of 12.5 and 10. MeetAxis has
  // already excluded a zero divisor.
  const VekMathVector longAxis = lean - direction * (lean * normal / (direction * normal));
  section = {radius * longAxis.Norm(), radius, VekMathPlane(centre, longAxis, normal ^ longAxis)};
  return true;
}

bool VekCanonicalProjectionCrvSur::CutCone(const VekSurface& surface, const VekMathPlane& plane,
                                           Section& section) const {
  const auto& cone = static_cast<const VekCone&>(surface);
  VekMathAxis axis = cone.GetAxis();
  VekMathPoint apex, onAxis;
  cone.GetApex(apex);
  // Called for its refusal of planes nearly parallel to the axis; the ellipse below is built from
  // the apex, as its centre does not lie on the axis when the plane leans.
  if (!MeetAxis(plane, axis, GetLeastCosine(_Configuration, cone.GetToleranceObject()), onAxis)) return false;
  // The two rulings that meet the plane nearest to the apex and farthest from it end at the long axis.
  const VekMathVector lean = GetLean(plane, axis), normal = plane.GetNormal();
  // The height is signed, and the opening is measured from the axis, which is why the cone angle
  // is taken from a right angle.
  const double height = VekMathVector(apex, plane.GetOrigin()) * normal, opening = VekPIBY2 - cone.GetAngle();
  double along[2];
  VekMathPoint ends[2];
  for (const int i : {0, 1}) {
    const VekMathVector ruling =
        axis.GetThirdDirection() * std::cos(opening) + lean * ((i == 0 ? 1 : -1) * std::sin(opening));
    const double sine = ruling * normal;
    if (std::fabs(sine) < cone.GetToleranceObject().AngleEpsilon()) return false;  // a parabola
    // Length along the ruling from the apex to the plane, negative when the plane is met on the
    // other half of the cone. Two negative lengths are as good as two positive ones, since both
    // ends are then on the same half.
    along[i] = height / sine;
    ends[i] = apex + ruling * along[i];
  }
  if (along[0] * along[1] <= 0) return false;  // a hyperbola, or the apex
  const VekMathVector longAxis(ends[0], ends[1]);
  // The short half axis is the sine of the opening times the geometric mean of the two lengths.
  // For a sine of 0.6, a cosine of 0.8 and a plane square to the axis at height 8, both lengths
  // are 10 and the ends lie 12 apart, so both half axes are 6.
  section = {0.5 * longAxis.Norm(), std::fabs(std::sin(opening)) * std::sqrt(along[0] * along[1]),
             VekMathPlane(ends[0] + longAxis * 0.5, longAxis, normal ^ longAxis)};
  return true;
}

bool VekCanonicalProjectionCrvSur::CutSphere(const VekSurface& sphere, const VekMathPlane& plane,
                                             Section& section) const {
  VekMathAxis axis;
  static_cast<const VekSphere&>(sphere).GetAxis(axis);
  const double radius = static_cast<const VekSphere&>(sphere).GetRadius(), height = plane.DistanceTo(axis.GetOrigin());
  if (height >= radius) return false;
  // The product form loses less precision than a difference of squares when the plane almost
  // touches the sphere. A radius of 5 and a height of 3 give the root of 2 * 8, which is 4.
  const double cut = std::sqrt((radius - height) * (radius + height));
  section = {cut, cut,
             VekMathPlane(Projection(axis.GetOrigin(), plane), plane.GetFirstDirection(), plane.GetSecondDirection())};
  // The section is filled even when it is too small to count, so it may be read only after a true
  // result.
  return cut > sphere.GetToleranceObject().Epsg();
}

bool VekCanonicalProjectionCrvSur::CutTorus(const VekSurface& surface, const VekMathPlane& plane,
                                            Section& section) const {
  const auto& torus = static_cast<const VekTorus&>(surface);
  const VekMathAxis axis = torus.GetAxis();
  const VekMathVector normal = plane.GetNormal(), direction = axis.GetThirdDirection();
  // The middle of the base curve decides between the circles that one plane can cut from the
  // torus.
  const VekMathPoint centre = axis.GetOrigin(), middle = EvalRatio(0.5);
  const double reach = torus.GetMajorRadius(), tube = torus.GetMinorRadius();
  const auto set = [&](const VekMathPoint& origin, double radius) {
    section = {radius, radius, VekMathPlane(origin, plane.GetFirstDirection(), plane.GetSecondDirection())};
    return true;
  };
  // Multiplying the sine of the angle by the major radius turns it into a distance, so the
  // tolerance means the same for small and large tori. The plane is square to the axis here.
  if ((normal ^ direction).Norm() * reach < _CircleTolerance) {
    const VekMathPoint inPlane = Projection(centre, plane);
    // The plane can cut an inner and an outer circle, both around the axis. Taking the radius from
    // the curve picks the right one without working out either from the tube.
    return set(inPlane, inPlane.DistanceTo(middle));
  }
  // The plane holds the axis: the section is one of two circles of the tube.
  if (std::fabs(normal * direction) * reach >= _CircleTolerance || plane.DistanceTo(centre) >= _CircleTolerance)
    return false;
  const VekMathVector across = (normal ^ direction) * reach;
  const VekMathPoint a = centre + across, b = centre - across;
  // Takes the circle on whose rim the middle lies more nearly. With a major radius of 10, a tube
  // of 2 and the middle 12 out on the side of a, the distances are 2 and 22, so a wins.
  return set(std::fabs(a.DistanceTo(middle) - tube) < std::fabs(b.DistanceTo(middle) - tube) ? a : b, tube);
}

// A profile may itself be an edge curve; its reference curve is then the one tested for being a
// conic.
static VekCurve* GetReference(VekCurve* curve) {
  return curve->IsATypeOf(VekEdgeCurve::kType) ? static_cast<VekEdgeCurve*>(curve)->GetRefCurve() : curve;
}

bool VekCanonicalProjectionCrvSur::CutRevolution(const VekSurface& surface, const VekMathPlane& plane,
                                                 Section& section) {
  const auto& revolution = static_cast<const VekRevolutionSurface&>(surface);
  const VekMathAxis axis = revolution.GetAxis();
  const VekMathVector normal = plane.GetNormal(), direction = axis.GetThirdDirection();
  const VekMathLine line(axis.GetOrigin(), direction);
  const VekMathPoint middle = EvalRatio(0.5);
  if (normal.IsParallel(direction)) {
    // Each point of a surface of revolution turns on a circle around the axis, so one point of the
    // curve fixes radius and centre.
    const double radius = line.DistanceTo(middle);
    section = {radius, radius,
               VekMathPlane(line.Project(middle), plane.GetFirstDirection(), plane.GetSecondDirection())};
    return true;
  }
  // When the plane holds the axis, the section is the profile, turned into the plane. That works when the profile is a
  // conic whose plane holds the axis, too.
  const VekTolerance& tolerance = revolution.GetToleranceObject();
  VekMathPlane profile;
  // The order matters: IsLogicalConic fills both radii and the profile plane, which the tests
  // after it read. The section may thus be partly written when the result is false.
  if (GetOzmLevel(_Configuration, "") < VekOzmVersionLevel_VekCurveToCanonic_NewCircle ||
      !normal.IsOrthogonal(direction) || plane.DistanceTo(axis.GetOrigin()) > tolerance.Epsg() ||
      !IsLogicalConic(GetReference(revolution.GetProfile()), section.second, section.first, profile, 0) ||
      !profile.GetNormal().IsOrthogonal(direction) || profile.DistanceTo(axis.GetOrigin()) > tolerance.Epsg())
    return false;
  // Of the two ways to turn it, takes the one that meets the curve.
  const VekMathVector from = direction ^ profile.GetNormal();
  double best = VekMathInfinite;
  VekMathPlane found;
  for (const int side : {1, -1}) {
    const VekMathVector to = (direction ^ normal) * side;
    // Rotates about the axis: the part along the axis stays, the part along from goes to to, and
    // the third part follows. The shape is kept, so the radii of the profile remain valid.
    const auto turn = [&](const VekMathVector& v) {
      const VekMathVector third = direction ^ from, turned = direction ^ to;
      return direction * (v * direction) + to * (v * from) + turned * (v * third);
    };
    const VekMathPlane turned(axis.GetOrigin() + turn(VekMathVector(axis.GetOrigin(), profile.GetOrigin())),
                              turn(profile.GetFirstDirection()), turn(profile.GetSecondDirection()));
    double x, y;
    turned.Project(middle, x, y);
    // Zero when the middle lies on the ellipse. For half axes 4 and 2, the point (0, 2) gives
    // hypot(0, 1) - 1 = 0. This is a relative measure, good for comparing the two sides but not a
    // distance.
    const double miss = std::fabs(std::hypot(x / section.first, y / section.second) - 1);
    if (miss < best) best = miss, found = turned;
  }
  section.plane = found;
  return true;
}

bool VekCanonicalProjectionCrvSur::CutExtrusion(const VekSurface& surface, const VekMathPlane& plane,
                                                Section& section) {
  const auto& extrusion = static_cast<const VekTabulatedCylinder&>(surface);
  VekMathPlane profile;
  if (!IsLogicalConic(GetReference(extrusion.GetProfile()), section.second, section.first, profile, 0)) return false;
  const VekMathVector normal = plane.GetNormal();
  // Only a plane parallel to that of the profile cuts out an unchanged copy of it. The tilt is
  // weighed at the larger half axis, where it moves the curve most.
  if ((normal ^ profile.GetNormal()).Norm() * std::max(section.first, section.second) >= _CircleTolerance) return false;
  VekMathVector direction;
  extrusion.GetDirection(direction);
  // Carries the profile along the direction of extrusion until it reaches the plane. If the planes
  // lie 6 apart and the direction has a cosine of 0.8 with the normal, the shift is 7.5.
  const double shift = VekMathVector(profile.GetOrigin(), plane.GetOrigin()) * normal / (direction * normal);
  section.plane =
      VekMathPlane(profile.GetOrigin() + direction * shift, profile.GetFirstDirection(), profile.GetSecondDirection());
  return true;
}

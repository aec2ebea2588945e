/*
 * Tests by type, angle and distance whether a plane and another surface form one of the pairs that
 * are treated as special. Cones and cylinders pass the type test; the angle between axis and
 * normal then selects the case, and cones get a further test of their corners. Two of the answers
 * depend on the configured version level.
 */
#include "VekIsPlnSurSpecial.h"

#include <cmath>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"

namespace {

// Not special where a border of the cone lies in the plane, or runs along it.
bool IsPlnCone(VekSoftwareConfiguration* configuration, const VekMathPlane& plane, const VekCone& cone,
               double resolution) {
  double u[2], v[2];
  cone.GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
  int counts[2] = {0, 0};
  // counts[i] is the number of corners at u[i] that pass the distance test. A count of 2 puts both
  // ends of that border on the plane; 1 and 1 put one end of each there, which matters only from
  // the newer level on.
  for (int i = 0; i < 2; ++i)
    for (const double at : v) counts[i] += plane.DistanceTo(cone.EvalPoint(cone.CreateParam(u[i], at))) < resolution;
  const bool seesBorders = GetOzmLevel(configuration, "VekIntersectionSurSur::IsPlnCone") >=
                           VekOzmVersionLevel_Canonic_Boundary_Intersection;
  return counts[0] != 2 && counts[1] != 2 && !(seesBorders && counts[0] + counts[1] == 2);
}

}  // namespace

bool VekIsPlnSurSpecial(const VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPlane& plane,
                        const VekSurface& other) {
  const bool isCone = other.IsATypeOf(VekCone::kType);
  if (!isCone && !other.IsATypeOf(VekCylinder::kType)) return false;
  VekMathPlane frame;
  VekMathAxis axis;
  plane.GetPlane(frame);
  static_cast<const VekCanonicalSurface&>(other).GetAxis(axis);
  const VekMathVector direction = axis.GetThirdDirection(), normal = frame.GetNormal();
  const double resolution = factory->GetResolution(), angle = factory->GetToleranceObject().AngleEpsilon();
  // For unit vectors this is the sine of the angle, so an axis that points against the normal is
  // upright too.
  const bool isUpright = (direction ^ normal).Norm() <= angle;
  if (isCone) return isUpright && IsPlnCone(configuration, frame, static_cast<const VekCone&>(other), resolution);
  if (isUpright) return true;
  if (GetOzmLevel(configuration, "VekIntersectionSurSur::IsPlnCyl") < VekOzmVersionLevel_IntersectionPlnCyl_Perfo ||
      std::fabs(direction * normal) > angle)
    return false;
  const double height = frame.DistanceTo(axis.GetOrigin());
  // A cylinder of radius 5 at height 4.9 passes with a resolution of 0.001, but at height 4.9995
  // it is within 0.002 of touching and does not.
  return std::fabs(height - static_cast<const VekCylinder&>(other).GetRadius()) >= 2 * resolution;
}

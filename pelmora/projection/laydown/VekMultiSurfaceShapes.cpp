/*
 * Recognises grids made of cones, cylinders, spheres, tori or NURBS surfaces, and reads axes,
 * angles and radii from them. Cells are fetched through GetCell, whose null for another kind ends
 * in a false or zero result or in outputs left alone. The tests of a whole grid limit its size
 * first and then compare the further cells with the first one, within tolerances.
 */
#include "pelmora/projection/VekMultiSurfaceShapes.h"

#include <cmath>
#include <numbers>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"

namespace {

// Returns null when the cell is another kind of surface, and raises a null fault when there is none.
template <class Kind>
const Kind* GetCell(const VekMultiSurface* grid, int i, int j) {
  if (!grid) return nullptr;
  VekSurLimits unused;
  const VekSurface* const surface = grid->GetSurface(i, j, unused);
  // The pointer is tested again below, so null comes back even if VekOzmnull returns.
  if (!surface) VekOzmnull();
  return surface && surface->IsATypeOf(Kind::kType) ? static_cast<const Kind*>(surface) : nullptr;
}

VekMathVector GetAxis(const VekCanonicalSurface* surface) {
  const VekMathAxis axis = surface->GetAxis();
  return axis.GetThirdDirection();
}

// Needs unit vectors. Opposite directions count as parallel, too; VekIsSingleCone tests the sign
// by itself.
bool AreParallel(const VekMathVector& a, const VekMathVector& b, const VekTolerance& tolerance) {
  return std::fabs(a * b) + tolerance.RelativeEpsilon() >= 1;
}

bool HasSize(const VekMultiSurface* grid, int mostU, int mostV) {
  return grid && grid->GetNumberOfSurfacesU() <= mostU && grid->GetNumberOfSurfacesV() <= mostV;
}

}  // namespace

void VekGetCircleData(const VekCircle* circle, VekMathPlane& plane, double& radius, const VekCurve*& basic) {
  if (!circle) return VekOzmnull();
  circle->GetPlane(plane);
  radius = circle->GetRadius();
  VekCrvLimits limits = circle->GetLimits();
  // basic keeps the caller's value unless the curve behind is itself a circle.
  if (const VekCurve* const behind = circle->GetBasicCurve(limits); behind && behind->IsATypeOf(VekCircle::kType))
    basic = behind;
}

void VekGetConeAxisAndAngle(const VekMultiSurface* grid, VekMathAxis& axis, double& angle) {
  const VekCone* const cone = GetCell<VekCone>(grid, 0, 0);
  if (!cone) return;
  VekMathPoint apex;
  cone->GetApex(apex);
  cone->GetAxis(axis);
  // Moves the origin of the axis to the apex and keeps its directions.
  axis.Set(apex, axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
  // The complement in radians: a cone angle of pi/6 gives pi/3.
  angle = 0.5 * std::numbers::pi - cone->GetAngle();
}

// Reads the radii of the first cell if it is a torus; otherwise both become 0, and so does the
// result.
int VekGetMultiSurfaceCellData(const VekMultiSurface* grid, double& major, double& minor) {
  const VekTorus* const torus = GetCell<VekTorus>(grid, 0, 0);
  major = torus ? torus->GetMajorRadius() : 0, minor = torus ? torus->GetMinorRadius() : 0;
  return torus != nullptr;
}

// Asks whether the first cell is a NURBS surface, and looks at no other.
bool VekIsMultiSurfaceOfType(const VekMultiSurface* grid) { return GetCell<VekNurbsSurface>(grid, 0, 0) != nullptr; }

// Accepts up to 2 by 2 cones that share apex, angle and axis direction up to its sign.
// hasBothHalves is written just when a second cell in V is compared, so the caller has to set it
// beforehand.
bool VekIsSingleCone(const VekMultiSurface* grid, bool& hasBothHalves, const VekTolerance& tolerance) {
  const VekCone* const first = HasSize(grid, 2, 2) ? GetCell<VekCone>(grid, 0, 0) : nullptr;
  if (!first) return false;
  VekMathPoint apex, own;
  first->GetApex(apex);
  for (int i = 0; i < grid->GetNumberOfSurfacesU(); ++i)
    for (int j = 0; j < grid->GetNumberOfSurfacesV(); ++j) {
      const VekCone* const cone = GetCell<VekCone>(grid, i, j);
      if (!cone) return false;
      cone->GetApex(own);
      if (!AreParallel(GetAxis(first), GetAxis(cone), tolerance) || own.DistanceTo(apex) > tolerance.Resolution() ||
          std::fabs(cone->GetAngle() - first->GetAngle()) > tolerance.RelativeEpsilon())
        return false;
      if (j == 0) continue;
      // A second cell in V has to be the opposite half, with its axis against that of the first
      // cell. Two cells in V on the same half are refused.
      hasBothHalves = GetAxis(first) * GetAxis(cone) < 0;
      if (!hasBothHalves) return false;
    }
  return true;
}

// Accepts one cylinder, or two in U whose axis directions and radii agree.
bool VekIsCoaxialMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance) {
  const VekCylinder* const first = HasSize(grid, 2, 1) ? GetCell<VekCylinder>(grid, 0, 0) : nullptr;
  for (int i = 1; first && i < grid->GetNumberOfSurfacesU(); ++i) {
    const VekCylinder* const other = GetCell<VekCylinder>(grid, i, 0);
    if (!other || !AreParallel(GetAxis(first), GetAxis(other), tolerance) ||
        std::fabs(other->GetRadius() - first->GetRadius()) > tolerance.Resolution())
      return false;
  }
  return first != nullptr;
}

// Wants exactly four sphere cells in U with the same axis direction, radius and latitudes, whose
// sweeps follow on from one another and add up to a full turn, such as four times pi/2.
bool VekIsFullRevolutionMultiSurface(const VekMultiSurface* grid, const VekTolerance& tolerance) {
  constexpr int kQuarters = 4;
  if (!HasSize(grid, kQuarters, 1) || grid->GetNumberOfSurfacesU() != kQuarters) return false;
  const VekSphere* const first = GetCell<VekSphere>(grid, 0, 0);
  if (!first) return false;
  const double same = tolerance.AngleEpsilon();
  double latitudes[2], own[2], angles[2], end = 0, total = 0;
  first->GetLatitudes(latitudes[0], latitudes[1]);
  for (int i = 0; i < kQuarters; ++i) {
    const VekSphere* const sphere = GetCell<VekSphere>(grid, i, 0);
    if (!sphere) return false;
    sphere->GetLatitudes(own[0], own[1]);
    sphere->GetAngles(angles[0], angles[1]);
    // The first cell may start at any angle, as end is compared from the second one on.
    if (!AreParallel(GetAxis(first), GetAxis(sphere), tolerance) ||
        std::fabs(sphere->GetRadius() - first->GetRadius()) > tolerance.Resolution() ||
        std::fabs(own[0] - latitudes[0]) > same || std::fabs(own[1] - latitudes[1]) > same ||
        (i > 0 && std::fabs(angles[0] - end) > same))
      return false;
    end = angles[1], total += std::fabs(angles[1] - angles[0]);
  }
  return std::fabs(2 * std::numbers::pi - total) <= same;
}

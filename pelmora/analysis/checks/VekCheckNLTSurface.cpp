/*
 * Draws the elements behind a procedural surface's non-linear transformation into the factory, and
 * counts the curves in which its half-plane cuts the support surface. Both entry points fetch the
 * transformation through one helper and do nothing when it gives null. One makes the half-plane
 * alone, the other also makes the frame axes and a point before it intersects. The geometry stays
 * in the factory, as nothing here removes it.
 */
#include "pelmora/analysis/VekCheckNLTSurface.h"

#include <memory>

#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathNonLinearTransformation.h"
#include "VekMathPlane.h"
#include "VekMathTransformation.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

static constexpr double kFar = 1e5;  // of the half-plane, times the scale

VekCheckNLTSurface::VekCheckNLTSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekSurface* surface)
    : VekOzmOperator(factory), configuration_(configuration), surface_(surface), limits_(surface->GetMaxLimits()) {}

VekCheckNLTSurface::~VekCheckNLTSurface() = default;

// Returns null for a surface of another kind.
static const VekMathNonLinearTransformation* GetTransformation(const VekSurface& surface) {
  // The static_cast below checks nothing at run time, so the kind must be tested first.
  if (!surface.IsATypeOf(VekProcSurface::kType)) return nullptr;
  const VekMathNonLinearTransformation* const found =
      static_cast<const VekProcSurface&>(surface).GetNonLinearTransformation();
  if (!found) VekOzmnull();
  return found;
}

static VekPlane* CreateHalfPlane(VekGeoFactory& factory, const VekMathPlane& plane) {
  VekPlane* const made = factory.CreatePlane(plane);
  // Only V is cut, to run from 0 to kFar times the scale, while U keeps its full range: with a
  // scale of 1, V ends at 100000.
  VekSurLimits limits = made->GetMaxLimits();
  limits.SetExtremities(limits.GetLow().GetParamU(), 0, limits.GetHigh().GetParamU(),
                        kFar * factory.GetToleranceObject().Scale());
  made->SetLimits(limits);
  return made;
}

void VekCheckNLTSurface::CreateTransfoElements() {
  if (const VekMathNonLinearTransformation* transformation = GetTransformation(*surface_))
    if (transformation->GetPlane()) CreateHalfPlane(*GetFactory(), *transformation->GetPlane());
}

int VekCheckNLTSurface::CheckCutRipPlane() {
  const VekMathNonLinearTransformation* const transformation = GetTransformation(*surface_);
  if (!transformation) return 0;
  VekGeoFactory& factory = *GetFactory();
  const double length = transformation->GetLength();
  if (const VekMathTransformation* right = transformation->GetRightTransformation()) {
    // The frame that the transformation brings to the absolute one.
    VekMathTransformation back;
    if (right->Inverse(back)) {
      // Subtracting the image of the origin leaves the bare direction of each axis. The axes are
      // drawn at 1, 2 and 3 times length, which tells them apart.
      const VekMathPoint origin = back * VekMathPoint();
      for (int i = 0; i < 3; ++i) {
        VekMathPoint unit;
        unit[i] = 1;
        factory.CreateLine(origin, origin + (i + 1) * length * (back * unit - origin));
      }
    }
  }
  const VekMathPlane* const plane = transformation->GetPlane();
  if (VekReportIf(!plane)) return 0;
  factory.CreateCartesianPoint(plane->GetOrigin() + length * plane->GetSecondDirection());
  VekPlane* const cut = CreateHalfPlane(factory, *plane);
  VekSurface* const support = static_cast<const VekProcSurface&>(*surface_).GetSupport();
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  // The bounds of the checked surface are used unchanged on the support, so both must share one
  // parametrization. The two limits are declared before the operator that gets their addresses,
  // and so outlive it.
  VekSurLimits onPlane = cut->GetLimits(), onSupport(u0, v0, u1, v1, support->GetParamReference());
  const std::unique_ptr<VekIntersectionSurSur> intersection(
      VekCreateIntersection(&factory, configuration_.Get(), cut, support, VekSkillUnrun));
  intersection->SetLimits(&onPlane, &onSupport);
  intersection->Run();
  return intersection->GetNumberOfCurves();
}

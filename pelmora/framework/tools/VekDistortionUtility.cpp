/*
 * Measures how far a point moves on a surface per unit of parameter, in u and in v, and flags
 * places where that ratio is extreme. GetParameterDistortion first decides by the type of the
 * surface and the level of the configuration whether to measure, then takes a small step in each
 * direction and compares the factors with fixed bounds. In the extended case the decision also
 * looks at supports, reference surfaces and representations.
 */
#include "pelmora/framework/VekDistortionUtility.h"

#include "VekFilletSurface.h"
#include "VekMathPoint.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekProcOffsetSurface.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// Fails only for a null surface. One that is not measured succeeds with both factors 1 and no
// distortion, so the result does not tell whether a measurement was made.
VekBoolean VekDistortionUtility::GetParameterDistortion(VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, const VekSurLimits& limits,
                                                        const VekSurParam& param, double factors[2],
                                                        ParamDistortionType& type, const VekTolerance& tolerance,
                                                        VekBoolean extended) {
  if (!surface) return 0;
  type = ParamDistortionNone;
  factors[0] = factors[1] = 1;
  const bool looksBehind = GetOzmLevel(configuration, "VekDistortionUtility::GetParameterDistortion") >=
                           VekOzmVersionLevel_IntersectionSurSur_ConcatenateIncompleteSolutions;
  const bool measured =
      surface->IsATypeOf(VekNurbsSurfaceType) ||
      (extended &&
       (surface->IsATypeOf(VekGenericFilletType) || CanSurfaceTypeHaveDistortion(configuration, surface) ||
        (looksBehind && surface->GetRepresentation() && surface->GetRepresentation()->IsATypeOf(VekNurbsSurfaceType))));
  if (!measured) return 1;
  // A step well below the resolution: the surface is flat over it, and the distance still has ten digits.
  ComputeParameterDistortionOnSurface(surface, param, 0.1 * tolerance.Resolution(), factors, limits);
  // One direction is enough. With a resolution of 0.001 the step is 0.0001; a move of 0.02 over it
  // gives a factor of 200, which is strong.
  for (int i = 0; i < 2; ++i)
    if (factors[i] > 100 || factors[i] < 0.01) type = ParamDistortionStrong;
  return 1;
}

VekBoolean VekDistortionUtility::GetParameterDistortion(VekSoftwareConfiguration* configuration,
                                                        const VekSurface* surface, const VekSurLimits& limits,
                                                        double factors[2], ParamDistortionType& type,
                                                        const VekTolerance& tolerance, VekBoolean extended) {
  if (!surface) return 0;
  double u, v;
  // A single place, the middle of the limits, stands for the whole surface here.
  limits.GetMiddle(u, v);
  return GetParameterDistortion(configuration, surface, limits, surface->CreateParam(u, v), factors, type, tolerance,
                                extended);
}

void VekDistortionUtility::ComputeParameterDistortionOnSurface(const VekSurface* surface, const VekSurParam& param,
                                                               double step, double factors[2],
                                                               const VekSurLimits& limits) {
  if (!surface) return VekOzmnull();
  const VekMathPoint origin = surface->EvalPoint(param);
  const double u = param.GetParamU(), v = param.GetParamV();
  for (int i = 0; i < 2; ++i) {
    factors[i] = 1;
    // Steps back where the step ahead would leave the limits, as at their high end. If both leave
    // them, as can happen in limits narrower than the step, the factor stays 1.
    for (const double h : {step, -step}) {
      const VekSurParam moved = surface->CreateParam(i == 0 ? u + h : u, i == 0 ? v : v + h);
      if (!limits.IsContaining(moved)) continue;
      factors[i] = surface->EvalPoint(moved).DistanceTo(origin) / step;
      break;
    }
  }
}

VekBoolean VekDistortionUtility::CanSurfaceTypeHaveDistortion(VekSoftwareConfiguration* configuration,
                                                              const VekSurface* surface) {
  if (VekReportIf(!surface)) return 0;
  const short level = GetOzmLevel(configuration, "VekDistortionUtility::CanSurfaceTypeHaveDistortion");
  if (surface->IsATypeOf(VekOffsetSurfaceType)) return 1;
  if (level >= VekOzmVersionLevel_Fillet_ParamDistortionSpecSur && surface->IsATypeOf(VekSpecSurfaceType)) return 1;
  if (level >= VekOzmVersionLevel_IntersectionCrvSur_Confusion_CheckExit && surface->IsATypeOf(VekDraftSurfaceType))
    return 1;
  if (level >= VekOzmVersionLevel_Fillet_ParamDistortion && surface->IsATypeOf(VekFilletSurfaceType)) {
    int orientation;
    for (int side = 0; side < 2; ++side) {
      // A fillet counts when either of its supports is an offset surface; a side without a support
      // is passed over.
      const VekGeometry* const support = static_cast<const VekFilletSurface*>(surface)->GetSupport(side, orientation);
      if (support && support->IsATypeOf(VekOffsetSurfaceType)) return 1;
    }
  }
  const bool countsCones = level >= VekOzmVersionLevel_IntersectionSurSurWithInits_ParamDistortion;
  // Walks down the reference surfaces until one is a NURBS surface or, from a certain level on, a
  // cone. It ends with null at a surface that has no reference. The given surface itself is not
  // tested for these two types.
  while ((surface = GetBaseSurface(surface)))
    if (surface->IsATypeOf(VekNurbsSurfaceType) || (countsCones && surface->IsATypeOf(VekConeType))) return 1;
  return 0;
}

const VekSurface* VekDistortionUtility::GetBaseSurface(const VekSurface* surface) {
  if (!surface) return nullptr;
  if (surface->IsATypeOf(VekOffsetSurfaceType))
    return static_cast<const VekOffsetSurface*>(surface)->GetReferenceSurface();
  if (surface->IsATypeOf(VekProcOffsetSurfaceType))
    return static_cast<const VekProcOffsetSurface*>(surface)->GetReferenceSurface();
  return nullptr;
}

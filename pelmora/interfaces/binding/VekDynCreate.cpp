/*
 * Creates geometric operators for callers that do not know which modeler their geometry belongs
 * to. The functions that take a factory first obtain a VekBinding for it, in some cases with the
 * help of a geometry, and Create then either calls the own function directly or goes through a
 * late bound entry. The mass properties function has no factory and decides from the curve
 * instead. Every function keeps its own static entry, so an address found once serves its later
 * calls. The result is null when no operator could be chosen or the library function was not
 * found.
 */
#include <type_traits>

#include "VekCurve.h"
#include "VekDynamicBinding.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Calls the own function of an operator, or the one of the older modeler, which takes the same arguments.
template <class Operator, class... Arguments>
Operator* Create(VekBinding binding, Operator* (*own)(Arguments...), VekLateBoundEntry& late,
                 std::type_identity_t<Arguments>... arguments) {
  // Operator and Arguments are deduced from the own function alone, because type_identity_t keeps
  // the trailing arguments out of the deduction. They convert to its exact parameter types, and
  // the late bound address is called with that same list. If they were deduced from the call, a
  // parameter of type const double& would become a plain double, and the cast signature would no
  // longer match.
  switch (binding) {
    case VekBinding::Own:
      return own(arguments...);
    case VekBinding::LateBound:
      return late.Call<Operator, Arguments...>(arguments...);
    case VekBinding::Unknown:
      VekReportUnknownBinding();
      break;
    // A missing geometry gives null without a message, while an unknown binding is reported first.
    case VekBinding::NoGeometry:
      break;
  }
  return nullptr;
}

}  // namespace

// Only the factory decides here. Without one the binding is unknown, so the call is reported and
// returns null even if both curves are valid.
VekCornerPCrvPCrv* VekDynCreateCornerPCrvPCrv(VekGeoFactory* factory, const VekPCurve* first, const VekPCurve* second,
                                              const VekPointOnSurface* point, const double& radius,
                                              VekSkillValue skill) {
  // Constant initialization means the entry is ready without any work at the first call, and the
  // library is not searched until Call needs the address.
  static constinit VekLateBoundEntry late("CreateCornerPCrvPCrvQuindel");
  return Create(VekFindBinding(factory), &CreateCornerPCrvPCrvVORNE, late, factory, first, second, point, radius,
                skill);
}

// When the container does not decide, the curve does, and the surface is never consulted. A null
// curve then gives null silently. If the container does decide, the curve goes on unexamined.
VekDistanceCrvSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekCurve* curve, const VekSurface* surface,
                                           VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateDistanceMinCrvSurQuindel");
  // The kind of distance is fixed here and passed to both modelers, so callers cannot choose
  // another.
  return Create(VekFindBinding(factory, curve), &CreateDistanceCrvSurVORNE, late, factory, curve, surface,
                VekAbsoluteMinDist, skill);
}

// The first curve alone settles an undecided binding. Swapping the curves can therefore change
// which modeler is called when they come from different places.
VekDistanceMinCrvCrv* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekCurve* first, const VekCurve* second,
                                              VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateDistanceMinCrvCrvQuindel");
  return Create(VekFindBinding(factory, first), &CreateDistanceMinCrvCrvVORNE, late, factory, first, second, skill);
}

// An undecided container leaves the choice to the point, which is tested by its exact class name
// and not by its ancestors.
VekDistanceMinPtCrv* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                             VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateDistanceMinPtCrvQuindel");
  return Create(VekFindBinding(factory, point), &CreateDistanceMinPtCrvVORNE, late, factory, point, curve, skill);
}

// The flag reaches either modeler unchanged.
VekDistanceMinPtSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                             unsigned char flag, VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateDistanceMinPtSurQuindel");
  return Create(VekFindBinding(factory, point), &CreateDistanceMinPtSurVORNE, late, factory, point, surface, flag,
                skill);
}

// Decided by the first surface when the container is not enough, again with the kind of distance
// fixed.
VekDistanceSurSur* VekDynCreateDistanceMin(VekGeoFactory* factory, const VekSurface* first, const VekSurface* second,
                                           VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateDistanceMinSurSurQuindel");
  return Create(VekFindBinding(factory, first), &CreateDistanceSurSurVORNE, late, factory, first, second,
                VekAbsoluteMinDist, skill);
}

// The older modeler has none.
VekExtractSameTangent* VekDynCreateExtractSameTangent(VekGeoFactory* factory, const VekCurve* curve,
                                                      const VekMathDirection& direction, VekSkillValue skill,
                                                      VekSoftwareConfiguration* configuration) {
  // Create needs an entry as an argument, but this one is never looked up, since the next line
  // leaves no late bound case.
  static constinit VekLateBoundEntry none("");
  // A container of the older modeler would give LateBound. It is turned into Unknown here, so the
  // call reports the binding and returns null instead of searching the library.
  const VekBinding binding = VekFindBinding(factory) == VekBinding::Own ? VekBinding::Own : VekBinding::Unknown;
  return Create(binding, &CreateExtractSameTangentVORNE, none, factory, curve, direction, skill, configuration);
}

// Unlike the distances, intersections go by the factory alone, so neither curve can rescue an
// undecided container.
VekIntersectionCrvCrv* VekDynCreateIntersection(VekGeoFactory* factory, const VekCurve* first, const VekCurve* second,
                                                VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateIntersectionCrvCrvQuindel");
  return Create(VekFindBinding(factory), &CreateIntersectionCrvCrvVORNE, late, factory, first, second, skill);
}

VekIntersectionCrvSur* VekDynCreateIntersection(VekGeoFactory* factory, const VekCurve* curve,
                                                const VekSurface* surface, VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateIntersectionCrvSurQuindel");
  return Create(VekFindBinding(factory), &CreateIntersectionCrvSurVORNE, late, factory, curve, surface, skill);
}

VekIntersectionSurSur* VekDynCreateIntersection(VekGeoFactory* factory, const VekSurface* first,
                                                const VekSurface* second, VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateIntersectionSurSurQuindel");
  return Create(VekFindBinding(factory), &CreateIntersectionSurSurVORNE, late, factory, first, second, skill);
}

// The limits and the direction are pointers that are handed on as they are, null included.
VekProjectionCrvSur* VekDynCreateProjection(VekGeoFactory* factory, const VekCurve* curve,
                                            const VekCrvLimits* curveLimits, const VekSurface* surface,
                                            const VekSurLimits* surfaceLimits, const VekMathDirection* direction,
                                            VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateProjectionCrvSurQuindel");
  return Create(VekFindBinding(factory), &CreateProjectionCrvSurVORNE, late, factory, curve, curveLimits, surface,
                surfaceLimits, direction, skill);
}

VekProjectionPtCrv* VekDynCreateProjection(VekGeoFactory* factory, const VekPoint* point, const VekCurve* curve,
                                           const VekMathDirection* direction, VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateProjectionPtCrvQuindel");
  return Create(VekFindBinding(factory), &CreateProjectionPtCrvVORNE, late, factory, point, curve, direction, skill);
}

VekProjectionPtSur* VekDynCreateProjection(VekGeoFactory* factory, const VekPoint* point, const VekSurface* surface,
                                           const VekMathDirection* direction, VekSkillValue skill) {
  static constinit VekLateBoundEntry late("CreateProjectionPtSurQuindel");
  return Create(VekFindBinding(factory), &CreateProjectionPtSurVORNE, late, factory, point, surface, direction, skill);
}

// The curve has to be checked before anything else, because the choice of modeler calls its
// methods.
VekDynMassProperties1D* VekDynCreateMassProperties1D(const VekCurve* curve, VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!curve)) return nullptr;
  // A curve with a container of this kind is handled by the own class. Only this branch uses the
  // configuration, since the late bound function takes just the curve.
  if (curve->GetContainer(1)) return new VekMassProperties1D(configuration, curve);
  static constinit VekLateBoundEntry late("CreateMassProperties1DQuindel");
  VekDynMassProperties1D* result = nullptr;
  // Passing true also accepts curves that the older modeler took over from elsewhere, which the
  // factory functions do not.
  if (VekIsLateBoundGeometry(curve, true)) result = late.Call<VekDynMassProperties1D, const VekCurve*>(curve);
  // Null covers both a curve that was not accepted and a late bound call that gave nothing. When
  // the symbol is missing, this message follows the one from Find.
  if (!result) VekReportUnknownBinding();
  return result;
}

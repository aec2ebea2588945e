/*
 * Checks the arguments for both kinds of corner, between two curves or between a point and a
 * curve, and builds the operators. The stricter functions raise an error for a missing indication,
 * for one on another surface and for a radius that is not positive; the others leave the radius
 * and the surface of the indication unchecked. With an indication, the stricter ones do their
 * checks and then call the lenient ones. Checks come before the operator is allocated, so a
 * refused call leaves none to release. The skill is passed to VekFinishOperator together with the
 * new operator.
 */
#include "VekCornerPCrvPCrvCx2.h"
#include "VekCornerPtPCrvCx2.h"
#include "VekFactoryTools.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/FrameworkFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekRaiseInput.h"

using Error = VekGeoOpeInputError;

// The test for null has to precede the use of the surfaces. These are compared as objects, so two
// equal but separate surfaces are refused: the corner is worked out in the one parameter plane
// that both curves share.
static void CheckCurves(const VekPCurve* first, const VekPCurve* second) {
  if (VekIsMissing(first, second)) VekRaiseInput(Error::NULLPointer, "VekCornerPCrvPCrv", "VekPCurve");
  if (first->GetSurface() != second->GetSurface())
    VekRaiseInput(Error::IncompatibleArgument, "VekPCurve", "VekSurface");
}

// The curve is tested first, so if both are missing the error names the curve.
static void CheckPointAndCurve(const VekPointOnSurface* point, const VekPCurve* curve) {
  if (VekIsMissing(curve)) VekRaiseInput(Error::NULLPointer, "VekCornerPtPCrv", "VekPCurve");
  if (VekIsMissing(point)) VekRaiseInput(Error::NULLPointer, "VekCornerPtPCrv", "VekPointOnSurface");
  if (point->GetSurface() != curve->GetSurface())
    VekRaiseInput(Error::IncompatibleArgument, "VekPCurve and VekPointOnSurface", "VekSurface");
}

// Older callers may omit the indication, or give one on another surface. Such runs do not use it.
static void CheckIndication(const VekPointOnSurface* indication, const VekPCurve* curve) {
  // The indication is dereferenced at once, so callers have to rule out null before.
  if (indication->GetSurface() != curve->GetSurface())
    VekRaiseInput(Error::InvalidIndicationPoint, "VekPointOnSurface");
}

static void CheckRadius(double radius) {
  // Written as a negation so that NaN is refused along with 0 and negative values.
  if (!(radius > 0)) VekRaiseInput(Error::NonPositiveInputValue, "Radius");
}

// The indication may be absent here and the radius is not checked. The operator is still built
// with a radius of 0 or less, but its IsRecordable then gives null.
VekCornerPCrvPCrv* VekCreateCorner(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekPCurve* first, const VekPCurve* second, const VekPointOnSurface* indication,
                                   double radius, VekSkillValue skill) {
  CheckCurves(first, second);
  return VekFinishOperator<VekCornerPCrvPCrv>(
      new VekCornerPCrvPCrvCx2(factory, configuration, first, second, VekGivenOrNull(indication), radius), skill);
}

VekCornerPCrvPCrv* CreateCorner(VekGeoFactory* factory, const VekPCurve* first, const VekPCurve* second,
                                const VekPointOnSurface* indication, double radius, VekSkillValue skill) {
  return VekCreateCorner(factory, nullptr, first, second, indication, radius, skill);
}

// Callers of this function give no configuration, and get the newest rules.
VekCornerPCrvPCrv* CreateCornerPCrvPCrvVORNE(VekGeoFactory* factory, const VekPCurve* first, const VekPCurve* second,
                                             const VekPointOnSurface* indication, const double& radius,
                                             VekSkillValue skill) {
  // Missing curves are reported and give null here, where CheckCurves would raise an error.
  if (VekReportMissing(first, second)) return nullptr;
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  // This reference must be taken before the release on the next line gives up the one from the
  // creation. It keeps the configuration alive until the operator has been built and finished.
  const VekConfigurationRef newest(made);
  VekSoftwareConfigurationRelease(made, nullptr);
  return VekFinishOperator<VekCornerPCrvPCrv>(
      new VekCornerPCrvPCrvCx2(factory, made, first, second, VekGivenOrNull(indication), radius), skill);
}

VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* first, const VekPCurve* second,
                                           const VekPointOnSurface* indication, double radius, VekSkillValue skill) {
  // This test comes first because CheckIndication reads the surface of the indication.
  if (VekIsMissing(indication)) VekRaiseInput(Error::NULLPointer, "VekCornerPCrvPCrv", "VekPCurve");
  CheckCurves(first, second);
  CheckIndication(indication, first);
  CheckRadius(radius);
  return VekCreateCorner(factory, configuration, first, second, indication, radius, skill);
}

// The sides are passed on unchecked. The replay loader relies on this to rebuild an operator that
// has a side of 0 and no indication.
VekCornerPCrvPCrv* VekCreateCornerPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* first, int firstSide, const VekPCurve* second,
                                           int secondSide, double radius, VekSkillValue skill) {
  CheckCurves(first, second);
  CheckRadius(radius);
  return VekFinishOperator<VekCornerPCrvPCrv>(
      new VekCornerPCrvPCrvCx2(factory, configuration, first, firstSide, second, secondSide, radius), skill);
}

VekCornerPtPCrv* VekCreateCorner(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekPointOnSurface* point, const VekPCurve* curve,
                                 const VekPointOnSurface* indication, double radius, VekSkillValue skill) {
  CheckPointAndCurve(point, curve);
  // The operator gets side 0 below and so depends on the indication; without one its run could not
  // settle a side.
  if (VekReportMissing(indication)) return nullptr;
  return VekFinishOperator<VekCornerPtPCrv>(
      new VekCornerPtPCrvCx2(factory, configuration, point, curve, indication, 0, radius), skill);
}

VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPointOnSurface* point, const VekPCurve* curve,
                                       const VekPointOnSurface* indication, double radius, VekSkillValue skill) {
  // The lenient function repeats this check, but it is needed here too, since CheckIndication
  // dereferences the curve.
  CheckPointAndCurve(point, curve);
  if (VekIsMissing(indication)) VekRaiseInput(Error::NULLPointer, "VekCornerPtPCrv", "VekPointOnSurface");
  CheckIndication(indication, curve);
  CheckRadius(radius);
  return VekCreateCorner(factory, configuration, point, curve, indication, radius, skill);
}

// No indication is passed, so the side must not be 0 for a useful run. A 0 gets through these
// checks, but RunOperator then returns 1 before it searches.
VekCornerPtPCrv* VekCreateCornerPtPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPointOnSurface* point, const VekPCurve* curve, int side, double radius,
                                       VekSkillValue skill) {
  CheckPointAndCurve(point, curve);
  CheckRadius(radius);
  return VekFinishOperator<VekCornerPtPCrv>(
      new VekCornerPtPCrvCx2(factory, configuration, point, curve, nullptr, side, radius), skill);
}

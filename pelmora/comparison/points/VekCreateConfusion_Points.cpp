/*
 * Builds the operators that compare two places on one curve or on one surface. The public
 * functions test pointers, mostly returning nullptr when one is missing, and pass on to the Make
 * overloads. Those check that both places belong to the same support, raising an input error if
 * not, and reduce points to plain parameters. One Make for curves and one for surfaces construct
 * the operator, and both end in VekFinishOperator with the caller's skill. The functions without a
 * configuration argument pass a null one.
 */
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekPointOnEdgeCurve.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// All curve overloads end here, so this check covers them all. The curve must not be null, as it
// is asked for its reference at once.
VekConfusionPtOnCrvPtOnCrv* Make(VekSoftwareConfiguration* configuration, const VekCrvParam& first,
                                 const VekCrvParam& second, const VekCurve* curve, double tolerance,
                                 VekSkillValue skill) {
  const VekCrvParamReference* reference = curve->GetParamReference();
  // A parameter is tied to its curve by the reference it carries. Without this test, a parameter
  // of another curve would be taken as a place on this one.
  if (first.GetReference() != reference || second.GetReference() != reference)
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  return VekFinishOperator(new VekConfusionPtOnCrvPtOnCrvCx2(configuration, first, second, curve, tolerance), skill);
}

VekConfusionPtOnCrvPtOnCrv* Make(VekSoftwareConfiguration* configuration, const VekPointOnCurve& first,
                                 const VekPointOnCurve& second, double tolerance, VekSkillValue skill) {
  // Compared by address: points on two equal but separate curves are refused, as a parameter is
  // valid on its own curve only.
  if (first.GetCurve() != second.GetCurve())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  VekCrvParam a, b;
  first.GetParam(a), second.GetParam(b);
  return Make(configuration, a, b, first.GetCurve(), tolerance, skill);
}

VekConfusionPtOnCrvPtOnCrv* Make(VekSoftwareConfiguration* configuration, const VekPointOnEdgeCurve& first,
                                 const VekPointOnEdgeCurve& second, const VekCurve* curve, double tolerance,
                                 VekSkillValue skill) {
  VekCrvParam a, b;
  // GetParam answers false when a point has no parameter on this curve. The test stops at the
  // first failure, so neither a nor b is used unless both were obtained.
  if (!first.GetParam(curve, a) || !second.GetParam(curve, b))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  return Make(configuration, a, b, curve, tolerance, skill);
}

// Unlike the curve version it compares no references and does not read the surface, so the surface
// may be null here.
VekConfusionPtOnSurPtOnSur* Make(VekSoftwareConfiguration* configuration, const VekSurParam& first,
                                 const VekSurParam& second, const VekSurface* surface, double tolerance,
                                 VekSkillValue skill) {
  return VekFinishOperator(new VekConfusionPtOnSurPtOnSurCx2(configuration, first, second, surface, tolerance), skill);
}

VekConfusionPtOnSurPtOnSur* Make(VekSoftwareConfiguration* configuration, const VekPointOnSurface& first,
                                 const VekPointOnSurface& second, double tolerance, VekSkillValue skill) {
  // Both points have to lie on the same surface object, because one operator holds a single
  // surface for both parameters.
  if (first.GetSurface() != second.GetSurface())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnSurface", "VekSurface");
  VekSurParam a, b;
  first.GetSurParam(a), second.GetSurParam(b);
  return Make(configuration, a, b, first.GetSurface(), tolerance, skill);
}

}  // namespace

// The factory is tested but not passed on, as Make needs only the curve. A missing pointer gives
// nullptr, while foreign parameters raise an error.
VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekCrvParam& first, const VekCrvParam& second,
                                               const VekCurve* curve, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return Make(configuration, first, second, curve, tolerance, skill);
}

// The factory argument is not used, so only the curve is tested.
VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekCrvParam& first, const VekCrvParam& second,
                                            const VekCurve* curve, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(curve)) return nullptr;
  return Make(nullptr, first, second, curve, tolerance, skill);
}

// Needs no curve argument: Make takes the curve from the first point after checking that the
// second has the same one.
VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPointOnCurve* first, const VekPointOnCurve* second,
                                               double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return Make(configuration, *first, *second, tolerance, skill);
}

VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekPointOnCurve* first, const VekPointOnCurve* second,
                                            double tolerance, VekSkillValue skill) {
  if (VekReportMissing(first, second)) return nullptr;
  return Make(nullptr, *first, *second, tolerance, skill);
}

// The curve has to be named here, because each point is converted to a parameter on that
// particular curve.
VekConfusionPtOnCrvPtOnCrv* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPointOnEdgeCurve* first, const VekPointOnEdgeCurve* second,
                                               const VekCurve* curve, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second, curve)) return nullptr;
  return Make(configuration, *first, *second, curve, tolerance, skill);
}

VekConfusionPtOnCrvPtOnCrv* CreateConfusion(VekGeoFactory*, const VekPointOnEdgeCurve* first,
                                            const VekPointOnEdgeCurve* second, const VekCurve* curve, double tolerance,
                                            VekSkillValue skill) {
  if (VekReportMissing(first, second, curve)) return nullptr;
  return Make(nullptr, *first, *second, curve, tolerance, skill);
}

// The surface operator takes its factory from the surface, so the argument is tested and then
// dropped.
VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekSurParam& first, const VekSurParam& second,
                                               const VekSurface* surface, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return Make(configuration, first, second, surface, tolerance, skill);
}

// A missing surface is not turned away here, unlike in the overload above. It goes on as null, so
// the caller still gets an operator, whose run reports the surface and answers false.
VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory*, const VekSurParam& first, const VekSurParam& second,
                                            const VekSurface* surface, double tolerance, VekSkillValue skill) {
  return Make(nullptr, first, second, VekGivenOrNull(surface), tolerance, skill);
}

// The surface comes from the points themselves; Make raises an error if they lie on different
// ones.
VekConfusionPtOnSurPtOnSur* VekCreateConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekPointOnSurface* first, const VekPointOnSurface* second,
                                               double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return Make(configuration, *first, *second, tolerance, skill);
}

// Differs from the overload above in the null configuration and in leaving its factory argument
// unused.
VekConfusionPtOnSurPtOnSur* CreateConfusion(VekGeoFactory*, const VekPointOnSurface* first,
                                            const VekPointOnSurface* second, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(first, second)) return nullptr;
  return Make(nullptr, *first, *second, tolerance, skill);
}

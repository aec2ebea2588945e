/*
 * Wraps a VekCurveToCanonic as an operator of its own: running, setting and reading are passed on
 * to the conversion it owns. The creation functions first make that conversion from a list of
 * curves, a limited curve or an edge curve, and Finish then wraps it, hands over the configuration
 * and applies the skill. Without a conversion the methods report through VekOzmnull and return
 * zero or null where they return something.
 */
#include "pelmora/recognition/VekConvertCurveToCanonic.h"

#include "VekExtGeoOperator.h"
#include "VekFactoryTools.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

VEK_CLASS_RECORD(VekConvertCurveToCanonic, VekGeoOperator)

VekConvertCurveToCanonic::VekConvertCurveToCanonic(VekGeoFactory* factory,
                                                   std::unique_ptr<VekCurveToCanonic> conversion)
    : VekGeoOperator(factory), conversion_(std::move(conversion)) {}
// The conversion is destroyed along with the wrapper, and with it the results that were not handed
// out, so results must be fetched before that.
VekConvertCurveToCanonic::~VekConvertCurveToCanonic() = default;

// Passes on the status of the conversion; 0 means that there was none to run.
int VekConvertCurveToCanonic::Run() {
  if (conversion_) return conversion_->Run();
  VekOzmnull();
  return 0;
}

// `limits` stays untouched when there is no conversion, so the pointer has to be tested before the
// limits are used.
VekCurve* VekConvertCurveToCanonic::GetResult(VekCrvLimits& limits) {
  if (conversion_) return conversion_->GetResult(limits);
  VekOzmnull();
  return nullptr;
}

// As with GetResult, `orientation` and `limits` are left unset by this wrapper when it returns
// null for want of a conversion.
VekPCurve* VekConvertCurveToCanonic::GetPResult(int& orientation, VekCrvLimits& limits) {
  if (conversion_) return conversion_->GetPResult(orientation, limits);
  VekOzmnull();
  return nullptr;
}

void VekConvertCurveToCanonic::SetRecognitionMode(unsigned char mode) {
  if (conversion_)
    conversion_->SetLogicalMode(mode);
  else
    VekOzmnull();
}

void VekConvertCurveToCanonic::SetTolerance(double tolerance) {
  if (conversion_)
    conversion_->SetTolerance(tolerance);
  else
    VekOzmnull();
}

// Takes ownership of `conversion`. A null one, which the inner creation functions return for
// missing input, becomes a null wrapper.
static VekConvertCurveToCanonic* Finish(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        VekCurveToCanonic* conversion, VekSkillValue skill) {
  if (!conversion) return nullptr;
  auto* const made = new VekConvertCurveToCanonic(factory, std::unique_ptr<VekCurveToCanonic>(conversion));
  // The configuration is set before VekFinishOperator applies the skill, so that it is in place if
  // the operator is put to work there.
  VekExtGeoOperator::SetConfig(made, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  return VekFinishOperator(made, skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, int count,
                                                         const VekCurve* const* curves, const VekCrvParam* starts,
                                                         const VekCrvParam* ends, const VekSurface* support,
                                                         VekSkillValue skill) {
  // This creation function of the conversion takes no skill; the caller's goes to the wrapper
  // alone.
  return Finish(factory, configuration,
                VekCreateCurveToCanonic(factory, configuration, count, curves, starts, ends, support), skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory, int count,
                                                         const VekCurve* const* curves, const VekCrvParam* starts,
                                                         const VekCrvParam* ends, const VekSurface* support,
                                                         VekSkillValue skill) {
  return VekCreateConvertCurveToCanonic(factory, nullptr, count, curves, starts, ends, support, skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                         const VekCrvLimits& limits, const VekSurface* support,
                                                         VekSkillValue skill) {
  // The conversion is created with VekSkillUnrun and the caller's skill is kept for the wrapper,
  // so it is applied once and not at both levels.
  return Finish(factory, configuration,
                VekCreateCurveToCanonic(factory, configuration, curve, limits, support, VekSkillUnrun), skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory, const VekCurve* curve,
                                                         const VekCrvLimits& limits, const VekSurface* support,
                                                         VekSkillValue skill) {
  // Same as above with a null configuration; the two other short forms do likewise.
  return VekCreateConvertCurveToCanonic(factory, nullptr, curve, limits, support, skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
    const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekSurface* support, VekSkillValue skill) {
  // The edge curve follows the same pattern, with the conversion left unrun until the wrapper is
  // finished.
  return Finish(factory, configuration,
                VekCreateCurveToCanonic(factory, configuration, edgeCurve, start, end, support, VekSkillUnrun), skill);
}

VekConvertCurveToCanonic* VekCreateConvertCurveToCanonic(VekGeoFactory* factory, const VekEdgeCurve* edgeCurve,
                                                         const VekPointOnEdgeCurve* start,
                                                         const VekPointOnEdgeCurve* end, const VekSurface* support,
                                                         VekSkillValue skill) {
  return VekCreateConvertCurveToCanonic(factory, nullptr, edgeCurve, start, end, support, skill);
}

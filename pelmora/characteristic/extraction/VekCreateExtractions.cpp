/*
 * Creates operators that extract normals or tangents of a curve, with respect to a direction or to
 * a revolution about an axis. For each kind, the function with the Vek prefix checks the pointers,
 * constructs the operator and passes it with the skill to VekFinishOperator. The one without the
 * prefix only forwards to it, so checks and construction have a single place. Normals are taken on
 * a VekPCurve between two parameters, tangents on a VekCurve between two points on it.
 */
#include "VekExtractNormalAcrossRevolDirCx2.h"
#include "VekExtractNormalAlongDirCx2.h"
#include "VekExtractTangentAcrossRevolDirCx2.h"
#include "VekExtractTangentAlongDirCx2.h"
#include "VekFactoryTools.h"
#include "pelmora/factories/CharacteristicFactories.h"

namespace {

// Accepts pointers of different types in one call. The strings serve only the error: `inputs` is a
// fixed text for the operator, so the message does not tell which of the pointers was null.
template <class... Inputs>
void Require(const char* name, const char* inputs, const Inputs*... given) {
  if (VekIsMissing(given...)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, name, inputs);
}

}  // namespace

// The limits come as references, so the curve is the only geometric input that can be null. The
// factory and the configuration are not tested here; a null configuration is an ordinary case,
// since the short form passes one.
VekExtractNormalAlongDir* VekCreateNormalAlongDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                  const VekPCurve* curve, const VekMathDirection& direction,
                                                  const VekCrvParam& start, const VekCrvParam& end,
                                                  VekSkillValue skill) {
  Require("VekExtractNormalAlongDir", "VekPCurve, VekPointOnCurve", curve);
  // The constructor wants a mutable curve, hence the cast. It makes no copy: the operator is given
  // the caller's own curve. The skill does not go to the constructor but to VekFinishOperator.
  return VekFinishOperator(
      new VekExtractNormalAlongDirCx2(factory, configuration, const_cast<VekPCurve*>(curve), direction, start, end),
      skill);
}

VekExtractNormalAlongDir* CreateNormalAlongDir(VekGeoFactory* factory, const VekPCurve* curve,
                                               const VekMathDirection& direction, const VekCrvParam& start,
                                               const VekCrvParam& end, VekSkillValue skill) {
  // There is no configuration in this signature, so null goes on. A caller that has one must use
  // the long form for it to reach the operator.
  return VekCreateNormalAlongDir(factory, nullptr, curve, direction, start, end, skill);
}

// The axis of revolution takes two arguments, a point and a direction. Both are references, like
// the limits, which leaves the curve as the one pointer to test.
VekExtractNormalAcrossRevolDir* VekCreateNormalAcrossRevolDir(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekPCurve* curve, const VekMathPoint& origin,
                                                              const VekMathDirection& axis, const VekCrvParam& start,
                                                              const VekCrvParam& end, VekSkillValue skill) {
  Require("VekExtractNormalAcrossRevolDir", "VekPCurve, VekPointOnCurve", curve);
  return VekFinishOperator(new VekExtractNormalAcrossRevolDirCx2(factory, configuration, const_cast<VekPCurve*>(curve),
                                                                 origin, axis, start, end),
                           skill);
}

VekExtractNormalAcrossRevolDir* CreateNormalAcrossRevolDir(VekGeoFactory* factory, const VekPCurve* curve,
                                                           const VekMathPoint& origin, const VekMathDirection& axis,
                                                           const VekCrvParam& start, const VekCrvParam& end,
                                                           VekSkillValue skill) {
  // Null stands for the configuration here too; origin and axis pass through unchanged.
  return VekCreateNormalAcrossRevolDir(factory, nullptr, curve, origin, axis, start, end, skill);
}

// Here the limits are points on the curve, given by pointer, where the normal extractions take
// parameters by reference. They can therefore be null as well, and there is no default for a
// missing one.
VekExtractTangentAlongDir* VekCreateTangentAlongDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekCurve* curve, const VekMathDirection& direction,
                                                    const VekPointOnCurve* start, const VekPointOnCurve* end,
                                                    VekSkillValue skill) {
  // All three are tested before anything is constructed: a valid curve with a null end raises the
  // same error as a null curve.
  Require("VekExtractTangentAlongDir", "VekCurve, VekPointOnCurve", curve, start, end);
  return VekFinishOperator(
      new VekExtractTangentAlongDirCx2(factory, configuration, const_cast<VekCurve*>(curve), direction,
                                       const_cast<VekPointOnCurve*>(start), const_cast<VekPointOnCurve*>(end)),
      skill);
}

VekExtractTangentAlongDir* CreateTangentAlongDir(VekGeoFactory* factory, const VekCurve* curve,
                                                 const VekMathDirection& direction, const VekPointOnCurve* start,
                                                 const VekPointOnCurve* end, VekSkillValue skill) {
  return VekCreateTangentAlongDir(factory, nullptr, curve, direction, start, end, skill);
}

// Differs from the extraction along a direction only in the extra origin, which fixes where the
// axis lies; the curve and both limits are again required.
VekExtractTangentAcrossRevolDir* VekCreateTangentAcrossRevolDir(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekMathPoint& origin,
    const VekMathDirection& axis, const VekPointOnCurve* start, const VekPointOnCurve* end, VekSkillValue skill) {
  Require("VekExtractTangentAcrossRevolDir", "VekCurve, VekPointOnCurve", curve, start, end);
  return VekFinishOperator(
      new VekExtractTangentAcrossRevolDirCx2(factory, configuration, const_cast<VekCurve*>(curve), origin, axis,
                                             const_cast<VekPointOnCurve*>(start), const_cast<VekPointOnCurve*>(end)),
      skill);
}

// The short form that takes a configuration: its parameters are those of the long form, and what
// the caller gives is passed on, where the other three short forms put null.
VekExtractTangentAcrossRevolDir* CreateTangentAcrossRevolDir(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekCurve* curve, const VekMathPoint& origin,
                                                             const VekMathDirection& axis, const VekPointOnCurve* start,
                                                             const VekPointOnCurve* end, VekSkillValue skill) {
  return VekCreateTangentAcrossRevolDir(factory, configuration, curve, origin, axis, start, end, skill);
}

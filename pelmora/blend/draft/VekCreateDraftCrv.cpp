/*
 * Builds operators for draft curves from a profile, a pulling direction, two lengths and either
 * one angle or a pair of laws. The public functions refuse missing arguments and fill in what is
 * special to them. Create then checks the lengths, completes the data and passes the new operator
 * to VekFinishOperator together with the skill.
 */
#include <algorithm>

#include "VekDraftCrvCx2.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekTolerance.h"
#include "pelmora/factories/BlendFactories.h"

// Needs draft.neutral to be set, as its limits serve when none are given. The edge must be set
// before, too, since it decides the name in the error. Pulling direction, limits and heights are
// filled in here.
static VekDraftCrv* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                           VekSimpleDraftSurfaceCreationData& draft, const VekMathDirection& direction,
                           const VekCrvLimits* limits, double length1, double length2, VekSkillValue skill) {
  const double none = factory->GetToleranceObject().Epsg();
  // The range from length1 to length2 must hold 0 up to the tolerance: -5 and 10 pass, 2 and 10 do
  // not. Written as a negation, the test also refuses NaN, for which every comparison is false.
  if (!(length1 <= none && length2 >= -none && length1 <= length2)) {
    auto* const error = new VekGeoOpInError(0);
    error->SetParameters(1, draft.edge ? "VekVarDraftCrv" : "VekDraftCrv");
    error->Throw(__FILE__, __LINE__);
  }
  direction.GetCoord(draft.pulling);
  draft.limits = limits ? *limits : draft.neutral->GetLimits();
  // Lengths that passed only by the tolerance become exactly 0. With a tolerance of 0.001, a
  // length1 of 0.0004 is accepted and stored as 0.
  draft.height1 = std::min(length1, 0.), draft.height2 = std::max(length2, 0.);
  return VekFinishOperator(new VekDraftCrvCx2(factory, configuration, draft), skill);
}

VekDraftCrv* VekCreateDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                               const VekMathDirection& direction, double angle, double length1, double length2,
                               const VekCrvLimits* limits, const VekListPtrVekCrvParam*, VekSkillValue skill) {
  // Must come before Create, which uses the profile unchecked when it looks for limits.
  if (VekReportMissing(factory, profile)) return nullptr;
  VekSimpleDraftSurfaceCreationData draft;
  draft.neutral = profile, draft.angle = angle;
  return Create(factory, configuration, draft, direction, limits, length1, length2, skill);
}

// One angle holds all along the profile. The limits are a reference here, so those of the profile
// itself never step in.
VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                                  const VekCrvLimits& limits, VekPCurve* onSupport, VekEdgeCurve* edge,
                                  const VekMathDirection& direction, double angle, double length1, double length2,
                                  unsigned char orientation, VekSkillValue skill) {
  if (VekReportMissing(factory, profile, onSupport, edge)) return nullptr;
  VekSimpleDraftSurfaceCreationData draft;
  draft.neutral = profile, draft.pcurve = onSupport, draft.edge = edge;
  draft.angle = angle, draft.orientation = orientation;
  return Create(factory, configuration, draft, direction, &limits, length1, length2, skill);
}

VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                                  const VekCrvLimits& limits, VekPCurve* onSupport, VekEdgeCurve* edge,
                                  const VekMathDirection& direction, const VekLaw* angle, const VekLaw* mapping,
                                  double length1, double length2, unsigned char orientation, VekSkillValue skill) {
  // Both laws are required, unlike in the variant with a constant angle, which leaves them as the
  // data sets them.
  if (VekReportMissing(factory, profile, onSupport, edge, angle, mapping)) return nullptr;
  VekSimpleDraftSurfaceCreationData draft;
  draft.neutral = profile, draft.pcurve = onSupport, draft.edge = edge, draft.orientation = orientation;
  // The data holds pointers to laws that are not const, hence the casts.
  draft.angleLaw = const_cast<VekLaw*>(angle), draft.secondLaw = const_cast<VekLaw*>(mapping);
  return Create(factory, configuration, draft, direction, &limits, length1, length2, skill);
}

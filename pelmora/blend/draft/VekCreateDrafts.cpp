/*
 * Creates draft curve operators and computers of draft surfaces from a profile, a pulling
 * direction and two heights. Each creating function refuses missing arguments, gathers the rest in
 * a Draft and has it checked before an operator or computer takes the data. Curve operators are
 * finished by VekFinishOperator according to the skill, while MakeComputer sets up the surface
 * computers and computes their junctions only when asked to run now. The Remove functions delete
 * such objects and clear the caller's pointer.
 */
#include <algorithm>

#include "VekDraftSurfaceComputerCx2.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekTolerance.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Collects the data in steps: the constructor, then the angle or OnSupport, and Check last, since
// only Check brings the heights into their final form.
struct Draft : VekSimpleDraftSurfaceCreationData {
  // Reads the limits of the profile when none are given, so the callers test the profile for null
  // first.
  Draft(VekCurve* profile, const VekMathDirection& direction, const VekCrvLimits* within, double length1,
        double length2) {
    neutral = profile, limits = within ? *within : profile->GetLimits();
    direction.GetCoord(pulling);
    height1 = length1, height2 = length2;
  }
  // Returns the draft itself, so that calls can be chained. Without laws both pointers become
  // null, and a constant angle is to be set by the caller.
  Draft& OnSupport(VekEdgeCurve* ofBoth, VekPCurve* onSupport, unsigned char normalSide, const VekLaw* law = nullptr,
                   const VekLaw* mapping = nullptr) {
    edge = ofBoth, pcurve = onSupport, orientation = normalSide;
    // The data holds pointers to laws that are not const, hence the casts.
    angleLaw = const_cast<VekLaw*>(law), secondLaw = const_cast<VekLaw*>(mapping);
    return *this;
  }
  // Raises an error under the given name when the heights do not enclose 0 up to the tolerance, or
  // when isRight reports another condition as broken. Heights of -3 and 0 pass, but 1 and 4 do
  // not.
  void Check(const char* name, bool isRight = true) {
    const double none = neutral->GetToleranceObject().Epsg();
    // The negation makes NaN fail as well, since comparisons with it are false.
    if (!isRight || !(height1 <= none && height2 >= -none && height1 <= height2)) {
      auto* const error = new VekGeoOpInError(0);
      error->SetParameters(1, name);
      error->Throw(__FILE__, __LINE__);
    }
    // What passed only by the tolerance is set to 0, so that height1 is never above the profile
    // and height2 never below it.
    height1 = std::min(height1, 0.), height2 = std::max(height2, 0.);
  }
};

// Common end of both functions for surface computers. The draft is changed on the way, as Check
// clamps its heights. The caller owns the result.
VekDraftSurfaceComputer* MakeComputer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int side,
                                      Draft& draft, const VekListPtrVekCrvParam* critical, VekSkillValue skill) {
  // The side is a sign, so 0 or 2 is refused in the same way as wrong heights.
  draft.Check("VekCreateVarDraftSurfaceComputer", side == 1 || side == -1);
  auto computer = std::make_unique<VekDraftSurfaceComputerCx2>(factory, configuration, side, draft);
  // Comes before ComputeJunctions, so that the computer has the critical parameters when its
  // junctions are computed.
  computer->SetCriticalParameters(critical);
  if (skill == VekSkillRunNow) computer->ComputeJunctions();
  // Until here the unique_ptr deletes the computer should one of the steps above throw.
  return computer.release();
}

// Takes the pointer by reference, so that the caller's own becomes null. A second call then
// deletes a null pointer, which does nothing.
template <class Operator>
void Delete(Operator*& op) {
  delete op;
  op = nullptr;
}

}  // namespace

VekDraftCrv* VekCreateDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                               const VekMathDirection& direction, double angle, double length1, double length2,
                               const VekCrvLimits* limits, const VekListPtrVekCrvParam*, VekSkillValue skill) {
  if (VekReportMissing(factory, profile)) return nullptr;
  Draft draft(profile, direction, limits, length1, length2);
  draft.angle = angle;
  // Works on the tolerance of the profile, and must precede the operator, which is built from the
  // clamped heights.
  draft.Check("VekDraftCrv");
  return VekFinishOperator(new VekDraftCrvCx2(factory, configuration, draft), skill);
}

VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                                  const VekCrvLimits& limits, VekPCurve* onSupport, VekEdgeCurve* edge,
                                  const VekMathDirection& direction, double angle, double length1, double length2,
                                  unsigned char orientation, VekSkillValue skill) {
  if (VekReportMissing(factory, profile, onSupport, edge)) return nullptr;
  Draft draft(profile, direction, &limits, length1, length2);
  // OnSupport returns a reference, so the angle goes into this draft and not into a copy.
  draft.OnSupport(edge, onSupport, orientation).angle = angle;
  draft.Check("VekVarDraftCrv");
  return VekFinishOperator(new VekDraftCrvCx2(factory, configuration, draft), skill);
}

VekDraftCrv* VekCreateVarDraftCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* profile,
                                  const VekCrvLimits& limits, VekPCurve* onSupport, VekEdgeCurve* edge,
                                  const VekMathDirection& direction, const VekLaw* angle, const VekLaw* mapping,
                                  double length1, double length2, unsigned char orientation, VekSkillValue skill) {
  if (VekReportMissing(factory, profile, onSupport, edge, angle, mapping)) return nullptr;
  Draft draft(profile, direction, &limits, length1, length2);
  // With laws no constant angle is set, and the check follows in the same chain.
  draft.OnSupport(edge, onSupport, orientation, angle, mapping).Check("VekVarDraftCrv");
  return VekFinishOperator(new VekDraftCrvCx2(factory, configuration, draft), skill);
}

// The limits may be null here: the draft then covers those of the profile.
VekDraftSurfaceComputer* CreateDraftSurfaceComputer(VekGeoFactory* factory, VekCurve* profile, int side,
                                                    const VekMathDirection& direction, double angle, double height1,
                                                    double height2, const VekCrvLimits* limits,
                                                    const VekListPtrVekCrvParam* critical, VekSkillValue skill,
                                                    VekSoftwareConfiguration* configuration) {
  if (VekReportMissing(factory, profile)) return nullptr;
  Draft draft(profile, direction, limits, height1, height2);
  draft.angle = angle;
  return MakeComputer(factory, configuration, side, draft, critical, skill);
}

VekDraftSurfaceComputer* VekCreateVarDraftSurfaceComputer(VekGeoFactory* factory, VekCurve* profile, int side,
                                                          const VekCrvLimits& limits, VekPCurve* onSupport,
                                                          VekEdgeCurve* edge, const VekMathDirection& direction,
                                                          const VekLaw* angle, const VekLaw* mapping, double height1,
                                                          double height2, unsigned char orientation,
                                                          const VekListPtrVekCrvParam* critical, VekSkillValue skill,
                                                          VekSoftwareConfiguration* configuration) {
  // The mapping is not among the required arguments, unlike for the curve with laws above, so it
  // may reach the computer as null.
  if (VekReportMissing(factory, profile, onSupport, edge, angle)) return nullptr;
  Draft draft(profile, direction, &limits, height1, height2);
  draft.OnSupport(edge, onSupport, orientation, angle, mapping);
  return MakeComputer(factory, configuration, side, draft, critical, skill);
}

void Remove(VekDraftCrv*& op) { Delete(op); }
void Remove(VekDraftSurfaceComputer*& computer) { Delete(computer); }

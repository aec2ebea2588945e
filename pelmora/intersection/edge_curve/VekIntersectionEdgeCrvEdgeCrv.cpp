/*
 * Intersects two edge curves, whole or each between two limit points, by handing the work to a
 * curve intersection kept in meeting_. The constructor creates that object without running it and
 * passes on the limits, RunOperator runs it, and the getters then read its results. Parameters
 * that it returns become points on the edge curves in MakePoint, which gives back a limit point
 * where the result falls on one. If the constructor refuses its input, meeting_ stays null, a run
 * gives 0, the counts are 0 and the walks over points and curves end at once.
 */
#include "pelmora/intersection/VekIntersectionEdgeCrvEdgeCrv.h"

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekOzmAttrTangentCrvCrvWarning.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

VekIntersectionEdgeCrvEdgeCrv::VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* first,
                                                             VekEdgeCurve* second)
    : VekIntersectionEdgeCrvEdgeCrv(factory, nullptr, first, second) {}

VekIntersectionEdgeCrvEdgeCrv::VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             VekEdgeCurve* first, VekEdgeCurve* second)
    : VekIntersectionEdgeCrvEdgeCrv(factory, configuration, first, nullptr, nullptr, second, nullptr, nullptr) {}

// The other constructors end up here, with null limit points for whole edge curves. Each early
// return before meeting_ is created leaves an object that can be called but has no results.
VekIntersectionEdgeCrvEdgeCrv::VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             VekEdgeCurve* first, VekPointOnEdgeCurve* start1,
                                                             VekPointOnEdgeCurve* end1, VekEdgeCurve* second,
                                                             VekPointOnEdgeCurve* start2, VekPointOnEdgeCurve* end2)
    : VekOzmOperator(factory),
      configuration_(configuration),
      edges_{first, second},
      limits_{{start1, end1}, {start2, end2}} {
  if (VekReportMissing(factory, first, second)) return;
  // Without one of its ends a stretch would look like the whole edge curve.
  if (VekReportIf(!HasLimits() && (start1 || end1 || start2 || end2))) return;
  // Passed as curves, because for edge curves the factory would return this class.
  meeting_.reset(VekCreateIntersection(factory, configuration, static_cast<const VekCurve*>(first),
                                       static_cast<const VekCurve*>(second), VekSkillUnrun));
  // Past this line the limit points of both sides are dereferenced, so the code relies on
  // HasLimits being true only when the four of them are there.
  if (!HasLimits()) return;
  VekCrvLimits ranges[2];
  for (int side = 0; side < 2; ++side) {
    VekCrvParam ends[2];
    // A limit point gives its parameter on its own edge curve, so ranges[0] is in the parameters
    // of the first and ranges[1] in those of the second.
    for (int i = 0; i < 2; ++i) limits_[side][i]->GetParam(ends[i]);
    ranges[side] = VekCrvLimits(ends[0], ends[1], 1);
  }
  meeting_->UseLimits(&ranges[0], &ranges[1]);
}

VekIntersectionEdgeCrvEdgeCrv::~VekIntersectionEdgeCrvEdgeCrv() {
  meeting_.reset();  // it holds the curves, whose container a scaled replay closes
  VekGeoQBRScaleManager::DeleteScaleManager(this);
}

VEK_CLASS_RECORD(VekIntersectionEdgeCrvEdgeCrv, VekOzmOperator)

int VekIntersectionEdgeCrvEdgeCrv::RunOperator() { return VekReportIf(!meeting_) ? 0 : meeting_->Run(); }

void VekIntersectionEdgeCrvEdgeCrv::SetReconvergence(int on) {
  reconverges_ = on != 0;
  if (meeting_) meeting_->SetReconvergence(on);
}

int VekIntersectionEdgeCrvEdgeCrv::GetNumberOfPoints() const { return meeting_ ? meeting_->GetNumberOfPoints() : 0; }
// The position of the walk is kept in meeting_, not here. Call this before NextPoint, which gives
// false at the end; BeginningCurve and NextCurve work the same way.
void VekIntersectionEdgeCrvEdgeCrv::BeginningPoint() {
  if (meeting_) meeting_->BeginningPoint();
}
uchar VekIntersectionEdgeCrvEdgeCrv::NextPoint() { return meeting_ && meeting_->NextPoint(); }
int VekIntersectionEdgeCrvEdgeCrv::GetNumberOfCurves() const { return meeting_ ? meeting_->GetNumberOfCurves() : 0; }
void VekIntersectionEdgeCrvEdgeCrv::BeginningCurve() {
  if (meeting_) meeting_->BeginningCurve();
}
uchar VekIntersectionEdgeCrvEdgeCrv::NextCurve() { return meeting_ && meeting_->NextCurve(); }
uchar VekIntersectionEdgeCrvEdgeCrv::GetTangentialWarningDiagnostic() const {
  return meeting_ && meeting_->GetTangentialWarningDiagnostic();
}

// How far the curves of the edge curves are apart at the limit points; at least the resolution.
double VekIntersectionEdgeCrvEdgeCrv::GetGapAtLimits() const {
  double gap = GetModelTolerance().Resolution();
  for (int side = 0; side < 2; ++side)
    for (const VekPointOnEdgeCurve* const end : limits_[side]) {
      // Without limit points the loop adds nothing and the result is the plain resolution.
      if (!end) continue;
      VekCrvParam param;
      end->GetParam(param);
      // Has to be evaluated before the loop, which overwrites param with the parameter on each
      // member curve. With a resolution of 0.001 and members 0.0004 and 0.003 away from this
      // point, the gap becomes 0.003.
      const VekMathPoint point = edges_[side]->EvalPoint(param);
      VekEdgeCurveIterator members(edges_[side]);
      while (const VekCurve* const curve = members.Next())
        if (end->GetParam(curve, param)) gap = std::max(gap, point.DistanceTo(curve->EvalPoint(param)));
    }
  return gap;
}

// Gives back the caller's own limit point when param falls on it, and creates a new point
// otherwise, so the result is not necessarily a new object and must not be removed as if it were.
// The test uses the gap at the limits and not the bare resolution, because member curves that lie
// further apart can put a meeting at a limit slightly beside it.
VekPointOnEdgeCurve* VekIntersectionEdgeCrvEdgeCrv::MakePoint(int side, const VekCrvParam& param) {
  const double gap = GetGapAtLimits();
  for (VekPointOnEdgeCurve* const end : limits_[side]) {
    if (!limits_[side][0] || !limits_[side][1]) break;
    VekCrvParam at;
    end->GetParam(at);
    // The start is tried before the end, so it wins if both are within the gap.
    if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), at, param, edges_[side], gap, 0)) return end;
  }
  return GetFactory()->CreatePointOnEdgeCurve(edges_[side], param, edges_[side]);
}

// A value of 1 or 2 for which names the side; any other value leaves the choice to the edge curve.
// If both sides are the same edge curve, the pointer alone leads to the first side, so the second
// one can be reached only with 2.
VekPointOnEdgeCurve* VekIntersectionEdgeCrvEdgeCrv::GetPointOnEdgeCurve(const VekEdgeCurve* edgeCurve, int which) {
  if (VekReportIf(!meeting_)) return nullptr;
  const VekCrvParam param = meeting_->GetCurveParam(edgeCurve, which);
  return MakePoint(which == 2 || (which != 1 && edgeCurve != edges_[0]), param);
}

// The start and end come straight from meeting_ and do not pass through MakePoint, so they are not
// matched with the limit points here.
VekEdgeCurve* VekIntersectionEdgeCrvEdgeCrv::GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) {
  if (VekReportIf(!meeting_)) return nullptr;
  VekEdgeCurve* const curve = meeting_->GetEdgeCurve(start, end);
  if (curve && marksCurves_) {
    auto* const mark = new VekOzmAttrTangentCrvCrvWarning(GetFactory(), curve);  // the curve owns it
    curve->SetAttribute(mark, mark->GetOzmAttrId());
  }
  return curve;
}

// The first parameter belongs to the first edge curve and the second to the other, so each point
// is made on its own side. Without meeting_ neither pointer is assigned.
void VekIntersectionEdgeCrvEdgeCrv::GetFirstConfusionPoint(VekPointOnEdgeCurve*& onFirst,
                                                           VekPointOnEdgeCurve*& onSecond) {
  if (!meeting_) return VekOzmnull();
  VekCrvParam params[2];
  meeting_->GetFirstConfusionParam(params[0], params[1]);
  onFirst = MakePoint(0, params[0]), onSecond = MakePoint(1, params[1]);
}

void VekIntersectionEdgeCrvEdgeCrv::GetSecondConfusionPoint(VekPointOnEdgeCurve*& onFirst,
                                                            VekPointOnEdgeCurve*& onSecond) {
  if (!meeting_) return VekOzmnull();
  VekCrvParam params[2];
  meeting_->GetSecondConfusionParam(params[0], params[1]);
  onFirst = MakePoint(0, params[0]), onSecond = MakePoint(1, params[1]);
}

void VekIntersectionEdgeCrvEdgeCrv::GetBestConfusionPoint(VekPointOnEdgeCurve*& onFirst,
                                                          VekPointOnEdgeCurve*& onSecond) {
  if (!meeting_) return VekOzmnull();
  VekCrvParam params[2];
  meeting_->GetBestConfusionParam(params[0], params[1]);
  onFirst = MakePoint(0, params[0]), onSecond = MakePoint(1, params[1]);
}

// Overload resolution picks this function for two VekEdgeCurve pointers. The constructor casts to
// VekCurve for that reason: without the casts it would come back here and build operators inside
// one another without end.
VekIntersectionEdgeCrvEdgeCrv* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekEdgeCurve* first, const VekEdgeCurve* second,
                                                     VekSkillValue skill) {
  // The curves are tested before the factory: a missing curve raises an input error, while a
  // missing factory alone is reported and gives null.
  if (VekIsMissing(first, second)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersection", "VekEdgeCurve");
  if (VekReportMissing(factory)) return nullptr;
  return VekFinishOperator(new VekIntersectionEdgeCrvEdgeCrv(factory, configuration, const_cast<VekEdgeCurve*>(first),
                                                             const_cast<VekEdgeCurve*>(second)),
                           skill);
}

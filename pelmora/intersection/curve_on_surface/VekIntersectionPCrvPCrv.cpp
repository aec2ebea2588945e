/*
 * Finds where two p-curves of one surface meet and hands out what was found. RunOperator checks
 * the input, cuts the limits to the part worth searching and lets State::Search fill three lists:
 * single points, mixed points at a pole of the surface, and confusions, the stretches where the
 * curves run together. Each list has its own cursor, which a Beginning call sets before the first
 * entry and a Next call moves on; the getters read the entry under it. Results are kept as plain
 * numbers, one for each side, and become VekCrvParam or points only when asked for.
 */
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdOf.h"
#include "VekMergedCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSearchedPart.h"
#include "VekSpreadOverArcs.h"
#include "VekTimerOf.h"
#include "VekWidenedBound.h"
#include "pelmora/framework/VekRequireFinite.h"

VekIntersectionPCrvPCrv::State::State(VekGeoFactory* geometry, VekSoftwareConfiguration* config)
    : factory(geometry), configuration(config) {
  // Without a factory the three lengths keep this default; with one, its own resolution replaces
  // it.
  extremity = confusion = tangential = GetTolerance().Resolution();
  if (geometry) extremity = confusion = tangential = geometry->GetResolution();
}

// The empty limits are placeholders: with useLimits 0, SetPCurves takes the limits of each curve
// instead.
VekIntersectionPCrvPCrv::VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* curve1, const VekPCurve* curve2)
    : VekIntersectionPCrvPCrv(factory, configuration, curve1, {}, curve2, {}, 0) {}

VekIntersectionPCrvPCrv::VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* curve1, const VekCrvLimits& limits1,
                                                 const VekPCurve* curve2, const VekCrvLimits& limits2,
                                                 unsigned char useLimits)
    : VekGeoOperator(factory), state_(std::make_unique<State>(factory, configuration)) {
  SetPCurves(curve1, limits1, curve2, limits2, useLimits);
}

// The delegated constructor gets useLimits 1, so the given limits count and not those of the
// p-curves.
VekIntersectionPCrvPCrv::VekIntersectionPCrvPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekEdgeCurve* edge1, const VekPCurve* curve1,
                                                 const VekCrvLimits& limits1, const VekEdgeCurve* edge2,
                                                 const VekPCurve* curve2, const VekCrvLimits& limits2,
                                                 const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1,
                                                 const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2)
    : VekIntersectionPCrvPCrv(factory, configuration, curve1, limits1, curve2, limits2, 1) {
  // Edge curves and end points can be set only now: SetPCurves, which the delegated constructor
  // runs, clears them for each curve that is new to the state.
  state_->edge[0] = VekGivenOrNull(edge1), state_->edge[1] = VekGivenOrNull(edge2);
  state_->ends[0][0] = VekGivenOrNull(start1), state_->ends[0][1] = VekGivenOrNull(end1);
  state_->ends[1][0] = VekGivenOrNull(start2), state_->ends[1][1] = VekGivenOrNull(end2);
}

// Defined here, where State is a complete type, because the unique_ptr that holds it must be able
// to delete it.
VekIntersectionPCrvPCrv::~VekIntersectionPCrvPCrv() = default;

VEK_CLASS_RECORD(VekIntersectionPCrvPCrv, VekGeoOperator)

const VekString* VekIntersectionPCrvPCrv::GetOperatorId() { return VekIdOf<"VekIntersectionPCrvPCrv">(); }
VekGeoOpTimer* VekIntersectionPCrvPCrv::GetTimer() { return VekTimerOf<"VekIntersectionPCrvPCrv">(); }

VekSoftwareConfiguration* VekIntersectionPCrvPCrv::GetSoftwareConfiguration() const {
  return state_->configuration.Get();
}

// Returns 1 if a curve is missing and 0 otherwise, also when nothing was found; curves on
// different surfaces and numbers that are not finite are refused as input errors.
int VekIntersectionPCrvPCrv::RunOperator() {
  State& s = *state_;
  // Search appends to its lists and does not clear them itself, so the reset comes first, ahead of
  // the early returns too.
  s.Forget();
  if (VekReportIf(VekIsMissing(s.curve[0].Get(), s.curve[1].Get()))) return 1;
  // The surfaces are compared by address. The search compares u and v of both curves directly,
  // which means something only in one common parameter plane.
  if (s.curve[0]->GetSurface() != s.curve[1]->GetSurface())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPCurve", "VekSurface");
  VekRequireFinite(*this, "VekCrvLimits", s.limits[0], s.limits[1], s.extremity, s.confusion, s.tangential);
  // Empty limits are valid input with no solutions.
  if (s.limits[0].IsEmpty() || s.limits[1].IsEmpty()) return 0;
  // The narrowed limits replace the given ones in the state, so GetPosition later calls the ends
  // of the searched part begin and end.
  for (int i = 0; i < 2; ++i)  // an endless line is no effort, and may share all of itself
    if (!s.curve[i]->IsATypeOf(VekPLine::kType)) s.limits[i] = VekGetSearchedPart(*s.curve[i], s.limits[i]);
  // Nothing reads this array; it matters by its lifetime, which starts before Search and lasts
  // until the return. It therefore has to stay a named local above that call.
  const VekWidenedBound reaching[] = {
      {s.extremity, s.GetTolerance()}, {s.confusion, s.GetTolerance()}, {s.tangential, s.GetTolerance()}};
  s.Search();
  return 0;
}

// --- Options

void VekIntersectionPCrvPCrv::SetExtremityTol(double length) { state_->extremity = length; }
// Used when arcs are compared side by side; the greatest of the three lengths also sets how far
// apart arcs may be and still be looked at.
void VekIntersectionPCrvPCrv::SetConfusionTol(double length) { state_->confusion = length; }
// The greatest gap in space between the curves that AddPlace accepts at a point: with 0.001, a
// place with a gap of 0.0011 is dropped.
void VekIntersectionPCrvPCrv::SetTangentialTolerance(double length) { state_->tangential = length; }
// When on, AddPlace leaves out a place that lies at an end of either curve's limits if the
// tangents there are parallel within the angular tolerance.
void VekIntersectionPCrvPCrv::SetNoTangentialExtremitySolution(unsigned char on) { state_->dropsTangentialEnds = on; }

// The wish counts only if the level in the configuration is high enough. That is decided here and
// not at the run, and below that level the flag is off without a message.
void VekIntersectionPCrvPCrv::SetStabilizeConfusions(unsigned char on) {
  state_->stabilizes = on && GetOzmLevel(state_->configuration.Get(), "VekIntersectionPCrvPCrv::RunOperator") >=
                                 VekOzmVersionLevel_VekIntersectionCrvCrvCx2_StabConf;
}

// The second curve is handed back unchanged, so SetPCurves keeps its edge curve.
void VekIntersectionPCrvPCrv::SetPCurve(const VekPCurve* first, const VekCrvLimits& limits) {
  SetPCurves(first, limits, state_->curve[1], state_->limits[1]);
}

// Takes the limits from two points of an edge curve. Both must have a parameter on the curve; if
// one has none, the method leaves before it changes the state.
void VekIntersectionPCrvPCrv::SetPCurve(const VekPCurve* first, const VekPointOnEdgeCurve* start,
                                        const VekPointOnEdgeCurve* end) {
  VekCrvParam ends[2];
  if (VekIsMissing(first, start, end) || !start->GetParam(first, ends[0]) || !end->GetParam(first, ends[1]))
    return VekOzmnull();
  // This must come before the points are stored, since SetPCurves drops the end points when the
  // curve or its limits change.
  SetPCurve(first, VekCrvLimits(ends[0], ends[1], 1));
  // ends[0][0] belongs to the low limit and ends[0][1] to the high one, whatever the order of the
  // points. With start at 5 and end at 2, falls is true: start goes to slot 1 and end to slot 0.
  const bool falls = ends[1] < ends[0];
  state_->edge[0] = start->GetEdgeCurve();
  state_->ends[0][falls] = start, state_->ends[0][!falls] = end;
}

// A new curve drops the results, the edge curve and both end points of its side. New limits on the
// same curve drop only the point at the limit that moved.
void VekIntersectionPCrvPCrv::SetPCurves(const VekPCurve* curve1, const VekCrvLimits& limits1, const VekPCurve* curve2,
                                         const VekCrvLimits& limits2, unsigned char useLimits) {
  const VekPCurve* curves[2] = {VekGivenOrNull(curve1), VekGivenOrNull(curve2)};
  // Copied first, because SetPCurve passes a reference to limits that lie in the state written
  // below.
  const VekCrvLimits limits[2] = {limits1, limits2};
  for (int i = 0; i < 2; ++i) {
    if (!curves[i]) VekOzmnull();
    if (curves[i] != state_->curve[i]) {
      state_->Forget();
      state_->curve[i] = curves[i], state_->edge[i] = nullptr;
      state_->ends[i][0] = state_->ends[i][1] = nullptr;
    }
    // Given limits win if useLimits is set; otherwise the curve's own count, and a missing curve
    // gets default limits.
    const VekCrvLimits now = useLimits ? limits[i] : curves[i] ? curves[i]->GetLimits() : VekCrvLimits();
    // The points stand at the ends of the edge curve, not at new limits.
    if (now.GetLow() != state_->limits[i].GetLow()) state_->ends[i][0] = nullptr;
    // Going from 0..10 to 0..8 on the same curve keeps the point at 0 and drops the one at 10.
    if (now.GetHigh() != state_->limits[i].GetHigh()) state_->ends[i][1] = nullptr;
    state_->limits[i] = now;
  }
}

// --- What the getters share

int VekIntersectionPCrvPCrv::State::GetSide(const VekCurve* given, int side, const char* method) const {
  // The curve must be one of the two even when side is given.
  if (given != curve[0] && given != curve[1])
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekPCurve", method, "VekIntersectionPCrvPCrv");
  // A side of 1 or 2 decides by itself and gives index 0 or 1; any other value lets the address
  // decide. If one curve object stands on both sides, the address gives 0, so only side 2 reaches
  // the second set of parameters.
  return side == 1 || side == 2 ? side - 1 : given != curve[0];
}

int VekIntersectionPCrvPCrv::State::GetSideOfEdge(const VekEdgeCurve* given, const char* method) const {
  // Null is refused on its own, as an unset edge is null as well and would match it.
  if (!given || (given != edge[0] && given != edge[1]))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekEdgeCurve", method, "VekIntersectionPCrvPCrv");
  return given != edge[0];
}

const VekIntersectionPCrvPCrv::State::Place& VekIntersectionPCrvPCrv::State::GetPoint(const char* method) const {
  return VekGetCurrent(points, point, "NextPoint", method);
}

// Unlike GetPoint and GetMixed this gives an entry that can be changed, because GetEdgeCurve
// stores its curve there.
VekIntersectionPCrvPCrv::State::Confusion& VekIntersectionPCrvPCrv::State::GetConfusion(const char* method) {
  return VekGetCurrent(confusions, stretch, "NextConfusion", method);
}

const VekIntersectionPCrvPCrv::State::Mixed& VekIntersectionPCrvPCrv::State::GetMixed(const char* method) const {
  return VekGetCurrent(mixed, mixedPoint, "NextMixedPoint", method);
}

// Exact comparison works for points because AddPlace replaces a value within the extremity
// tolerance of a limit by the limit itself. If both limits are equal, the answer is begin.
VekPointPositionOnCurve VekIntersectionPCrvPCrv::State::GetPosition(int side, double w) const {
  return w == limits[side].GetLowParam()    ? VekPointPositionOnCurveBegin
         : w == limits[side].GetHighParam() ? VekPointPositionOnCurveEnd
                                            : VekPointPositionOnCurveInterior;
}

namespace {

// The position along an edge curve that may run against its p-curve.
VekPointPositionOnCurve Along(VekPointPositionOnCurve position, short orientation) {
  // Only a negative orientation swaps begin and end; zero counts as running along.
  if (orientation >= 0 || position == VekPointPositionOnCurveInterior) return position;
  return position == VekPointPositionOnCurveBegin ? VekPointPositionOnCurveEnd : VekPointPositionOnCurveBegin;
}

}  // namespace

// --- Points

int VekIntersectionPCrvPCrv::GetNumberOfPoints() const { return static_cast<int>(state_->points.size()); }
// At -1 the cursor stands on no point, so NextPoint has to be called before a getter.
void VekIntersectionPCrvPCrv::BeginningPoint() { state_->point = -1; }
unsigned char VekIntersectionPCrvPCrv::NextPoint() { return VekGoOn(state_->point, GetNumberOfPoints()); }

// The side, 1 or 2, is needed only to tell the two apart when the same curve was given twice.
void VekIntersectionPCrvPCrv::GetCurveParam(const VekPCurve* curve, VekCrvParam& param, int side) const {
  const int i = state_->GetSide(curve, side, "GetCurveParam");
  param = state_->GetParam(i, state_->GetPoint("GetCurveParam").w[i]);
}

// Asks the factory for a new point at each call; nothing is kept in the state.
VekPointOnCurve* VekIntersectionPCrvPCrv::GetPointOnCurve(const VekPCurve* curve) const {
  const int i = state_->GetSide(curve, 0, "GetPointOnCurve");
  const VekCrvParam param = state_->GetParam(i, state_->GetPoint("GetPointOnCurve").w[i]);
  return GetFactory()->CreatePointOnCurve(param, const_cast<VekPCurve*>(curve));
}

VekPointOnEdgeCurve* VekIntersectionPCrvPCrv::GetPointOnEdgeCurve(const VekEdgeCurve* edge) const {
  const int i = state_->GetSideOfEdge(edge, "GetPointOnEdgeCurve");
  const VekCrvParam param = state_->GetParam(i, state_->GetPoint("GetPointOnEdgeCurve").w[i]);
  // The point is made from the p-curve and its parameter, with no conversion to a parameter of the
  // edge curve.
  return GetFactory()->CreatePointOnEdgeCurve(const_cast<VekPCurve*>(state_->curve[i].Get()), param,
                                              const_cast<VekEdgeCurve*>(edge));
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetPointPositionOnCurve(const VekPCurve* curve) const {
  const int i = state_->GetSide(curve, 0, "GetPointPositionOnCurve");
  return state_->GetPosition(i, state_->GetPoint("GetPointPositionOnCurve").w[i]);
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetPointPositionOnCurve(const VekEdgeCurve* edge) const {
  const int i = state_->GetSideOfEdge(edge, "GetPointPositionOnCurve");
  // The position is found on the p-curve, then turned round if the edge curve runs against it.
  return Along(state_->GetPosition(i, state_->GetPoint("GetPointPositionOnCurve").w[i]),
               edge->GetOrientation(state_->curve[i]));
}

// --- Mixed points

int VekIntersectionPCrvPCrv::GetNumberOfMixedPoints() const { return static_cast<int>(state_->mixed.size()); }
void VekIntersectionPCrvPCrv::BeginningMixedPoint() { state_->mixedPoint = -1; }
unsigned char VekIntersectionPCrvPCrv::NextMixedPoint() {
  return VekGoOn(state_->mixedPoint, GetNumberOfMixedPoints());
}

// Start and end differ only for a curve that lies on the pole with both ends and its middle; a
// curve that just reaches the pole has the same value in both.
void VekIntersectionPCrvPCrv::GetStartMixedSolution(const VekPCurve* curve, VekCrvParam& param) const {
  const int i = state_->GetSide(curve, 0, "GetStartMixedSolution");
  param = state_->GetParam(i, state_->GetMixed("GetStartMixedSolution").start[i]);
}

void VekIntersectionPCrvPCrv::GetEndMixedSolution(const VekPCurve* curve, VekCrvParam& param) const {
  const int i = state_->GetSide(curve, 0, "GetEndMixedSolution");
  param = state_->GetParam(i, state_->GetMixed("GetEndMixedSolution").end[i]);
}

// A curve that only touches the pole at 3 gives the limits 3 to 3; one that lies on it from 0 to 5
// gives 0 to 5.
void VekIntersectionPCrvPCrv::GetMixedLimits(const VekPCurve* curve, VekCrvLimits& limits) const {
  VekCrvParam start, end;
  GetStartMixedSolution(curve, start), GetEndMixedSolution(curve, end);
  limits = VekCrvLimits(start, end, 1);
}

// --- Confusions

int VekIntersectionPCrvPCrv::GetNumberOfConfusions() const { return static_cast<int>(state_->confusions.size()); }
void VekIntersectionPCrvPCrv::BeginningConfusion() { state_->stretch = -1; }
unsigned char VekIntersectionPCrvPCrv::NextConfusion() { return VekGoOn(state_->stretch, GetNumberOfConfusions()); }

void VekIntersectionPCrvPCrv::GetStartConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side) const {
  const int i = state_->GetSide(curve, side, "GetStartConfusionParam");
  param = state_->GetParam(i, state_->GetConfusion("GetStartConfusionParam").start.w[i]);
}

void VekIntersectionPCrvPCrv::GetEndConfusionParam(const VekPCurve* curve, VekCrvParam& param, int side) const {
  const int i = state_->GetSide(curve, side, "GetEndConfusionParam");
  param = state_->GetParam(i, state_->GetConfusion("GetEndConfusionParam").end.w[i]);
}

void VekIntersectionPCrvPCrv::GetCurrentConfusionExtremityParam(const VekPCurve* curve, int extremity,
                                                                VekCrvParam& param) const {
  // Zero asks for the start, every other value for the end.
  extremity ? GetEndConfusionParam(curve, param) : GetStartConfusionParam(curve, param);
}

void VekIntersectionPCrvPCrv::GetConfusionLimits(const VekPCurve* curve, VekCrvLimits& limits) const {
  VekCrvParam start, end;
  GetStartConfusionParam(curve, start), GetEndConfusionParam(curve, end);
  limits = VekCrvLimits(start, end, 1);
}

// Builds the common curve of the current confusion on first demand and keeps it in the entry, so
// later calls return the same object. Returns null if the factory lacks the protected interface.
VekEdgeCurve* VekIntersectionPCrvPCrv::GetEdgeCurve() {
  State::Confusion& found = state_->GetConfusion("GetEdgeCurve");
  if (found.edgeCurve) return found.edgeCurve;
  auto* maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  if (VekReportIf(!maker)) return nullptr;
  VekCurve* curves[2];
  VekCrvParam ends[2][2];
  for (int i = 0; i < 2; ++i) {
    curves[i] = const_cast<VekPCurve*>(state_->curve[i].Get());
    ends[i][0] = state_->GetParam(i, found.start.w[i]), ends[i][1] = state_->GetParam(i, found.end.w[i]);
    // Without an edge curve, this side is merged as the p-curve itself, whose parameters already
    // fit.
    if (!state_->edge[i]) continue;
    for (VekCrvParam& end : ends[i]) {
      VekCrvParam onEdge;
      // The merged curve will refer to the edge curve, so its limits have to be in that curve's
      // parameters; a return of 0 means that the equivalent was found.
      if (state_->edge[i]->GetEquivalentParam(end, curves[i], state_->edge[i], onEdge) == 0) end = onEdge;
    }
    curves[i] = const_cast<VekEdgeCurve*>(state_->edge[i]);
  }
  found.edgeCurve = maker->CreateMergedCurve(curves[0], VekCrvLimits(ends[0][0], ends[0][1], 1), curves[1],
                                             VekCrvLimits(ends[1][0], ends[1][1], 1));
  return found.edgeCurve;
}

// The p-curve and side choose which parameter is read; the edge curve is only passed on to the new
// point.
VekPointOnEdgeCurve* VekIntersectionPCrvPCrv::GetConfusionStartPoint(const VekEdgeCurve* edge, const VekPCurve* curve,
                                                                     int side) {
  VekCrvParam param;
  GetStartConfusionParam(curve, param, side);
  return GetFactory()->CreatePointOnEdgeCurve(const_cast<VekPCurve*>(curve), param, const_cast<VekEdgeCurve*>(edge));
}

VekPointOnEdgeCurve* VekIntersectionPCrvPCrv::GetConfusionEndPoint(const VekEdgeCurve* edge, const VekPCurve* curve,
                                                                   int side) {
  VekCrvParam param;
  GetEndConfusionParam(curve, param, side);
  return GetFactory()->CreatePointOnEdgeCurve(const_cast<VekPCurve*>(curve), param, const_cast<VekEdgeCurve*>(edge));
}

VekPointOnCurve* VekIntersectionPCrvPCrv::GetConfusionStartPoint(const VekPCurve* curve) {
  VekCrvParam param;
  GetStartConfusionParam(curve, param);
  return GetFactory()->CreatePointOnCurve(param, const_cast<VekPCurve*>(curve));
}

VekPointOnCurve* VekIntersectionPCrvPCrv::GetConfusionEndPoint(const VekPCurve* curve) {
  VekCrvParam param;
  GetEndConfusionParam(curve, param);
  return GetFactory()->CreatePointOnCurve(param, const_cast<VekPCurve*>(curve));
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetConfusionStartPositionOnCurve(const VekPCurve* curve) const {
  const int i = state_->GetSide(curve, 0, "GetConfusionStartPositionOnCurve");
  return state_->GetPosition(i, state_->GetConfusion("GetConfusionStartPositionOnCurve").start.w[i]);
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetConfusionEndPositionOnCurve(const VekPCurve* curve) const {
  const int i = state_->GetSide(curve, 0, "GetConfusionEndPositionOnCurve");
  return state_->GetPosition(i, state_->GetConfusion("GetConfusionEndPositionOnCurve").end.w[i]);
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetConfusionStartPositionOnCurve(const VekEdgeCurve* edge) const {
  const VekPCurve* curve = state_->curve[state_->GetSideOfEdge(edge, "GetConfusionStartPositionOnCurve")];
  // The overload for p-curves does the lookup; only the direction of the edge curve is added here.
  return Along(GetConfusionStartPositionOnCurve(curve), edge->GetOrientation(curve));
}

VekPointPositionOnCurve VekIntersectionPCrvPCrv::GetConfusionEndPositionOnCurve(const VekEdgeCurve* edge) const {
  const VekPCurve* curve = state_->curve[state_->GetSideOfEdge(edge, "GetConfusionEndPositionOnCurve")];
  return Along(GetConfusionEndPositionOnCurve(curve), edge->GetOrientation(curve));
}

// Gives pairs of matching parameters along the current confusion, or null if the cursor stands on
// none. The first curve is walked in steps; for each, a partner on the second is guessed from the
// lengths and then corrected by GetFoot. The new set is not kept here, so it is the caller's.
void VekIntersectionPCrvPCrv::GetParamMapping(VekMathSetOfPointsND*& pairs) const {
  pairs = nullptr;
  if (state_->stretch < 0 || state_->stretch >= GetNumberOfConfusions()) return;
  const State::Confusion& found = state_->GetConfusion("GetParamMapping");
  pairs = new VekMathSetOfPointsND(2);
  constexpr int kSteps = 16;
  const double *const start = found.start.w, *const end = found.end.w;
  const auto getSpeed = [&](int side, double w) {
    return state_->curve[side]->EvalFirstDeriv(state_->GetParam(side, w)).Norm();
  };
  // Holds the last pair found, from which the next guess starts.
  double pair[2] = {start[0], start[1]};
  for (const double w : VekSpreadOverArcs(state_->curve[0].Get(), start[0], end[0], kSteps)) {
    // The last pair comes straight from the confusion, so that the mapping ends exactly where the
    // stretch does.
    if (w == end[0]) {
      pair[1] = end[1];
    } else if (w != start[0]) {
      // Both curves run the same way, each at its speed; where one stands still, the share of what is left tells more.
      const double left = end[1] - pair[1], speed = getSpeed(1, pair[1]),
                   way = std::fabs(w - pair[0]) * getSpeed(0, pair[0]),
                   step = way > 0 && speed > 0 ? std::copysign(way / speed, left)
                                               : left * (w - pair[0]) / (end[0] - pair[0]);
      // A step of 0.5 at speed 2 is a way of 1; at speed 4 on the second curve that makes 0.25. If
      // a speed is zero, with 3 left there and a step of 1 out of 4, the guess is 0.75. The foot
      // is sought between the last value and the end, which keeps the pairs from turning back.
      pair[1] = state_->GetFoot(0, w, pair[1] + step, pair[1], end[1]);
    }
    // Moved on only now, since the step above is measured from the old value.
    pair[0] = w;
    pairs->AddPoint(pair);
  }
}

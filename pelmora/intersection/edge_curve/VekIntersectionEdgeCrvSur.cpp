/*
 * Finds where an edge curve, represented by one or two curves, meets a surface, either at single
 * points or along stretches that lie on it. Run clears the old results, builds the maps between
 * the two curves and then collects starting places, both those given by the caller and those found
 * by intersecting the curves with the surface. Each place is turned into a stretch or a point,
 * unless an earlier solution already covers it. Results are read through one cursor for points and
 * one for curves. Places, limits and ends have to be set before Run.
 */
#include "pelmora/intersection/VekIntersectionEdgeCrvSur.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekMapX.h"
#include "VekMathChord.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekResultCursor.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

VEK_CLASS_RECORD(VekIntersectionEdgeCrvSur, VekOzmVirtual)

VekIntersectionEdgeCrvSur::VekIntersectionEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                                     const VekPointOnEdgeCurve* end, const VekCurve* const* curves,
                                                     int count, VekSurface* surface)
    : VekIntersectionEdgeCrvSur(factory, configuration, edgeCurve, start, end,
                                curves && count > 0 ? curves[0] : nullptr, curves && count > 1 ? curves[1] : nullptr,
                                surface) {}

VekIntersectionEdgeCrvSur::VekIntersectionEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                                     const VekPointOnEdgeCurve* end, const VekCurve* curve1,
                                                     const VekCurve* curve2, VekSurface* surface)
    : factory_(factory),
      configuration_(configuration),
      edgeCurve_(edgeCurve),
      surface_(surface),
      curves_{const_cast<VekCurve*>(curve1), const_cast<VekCurve*>(curve2)},
      ends_{start, end},
      spans_{},
      resolution_(VekToleranceOf(factory).Resolution()) {
  // The constructor accepts null arguments, so the surface is tested before it is used. Run
  // reports a missing one again and finds nothing.
  if (surface) surfaceLimits_ = surface->GetLimits();
  // The second curve is absent from this test because it is optional. If a required argument is
  // missing, the spans stay zero.
  if (!VekReportMissing(factory, edgeCurve, start, end, curve1, surface)) ReadSpans();
}

VekIntersectionEdgeCrvSur::~VekIntersectionEdgeCrvSur() = default;

void VekIntersectionEdgeCrvSur::SetLimits(const VekCrvLimits& limits) {
  // The limits are parameters on the edge curve itself. They are turned into points on it, from
  // which ReadSpans can get the parameters on the underlying curves.
  if (VekReportMissing(factory_, edgeCurve_)) return;
  SetLimits(factory_->CreatePointOnEdgeCurve(edgeCurve_, limits.GetLow(), edgeCurve_),
            factory_->CreatePointOnEdgeCurve(edgeCurve_, limits.GetHigh(), edgeCurve_));
}

void VekIntersectionEdgeCrvSur::SetLimits(const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end) {
  // Both ends are replaced together or not at all. If either is null, the former ends and spans
  // stay in force.
  if (VekReportMissing(start, end)) return;
  ends_[0] = start, ends_[1] = end;
  // The spans derive from the ends, and GetRange reads only the spans, so they have to be
  // refreshed here.
  ReadSpans();
}

// Stores the parameter of each end on each curve, in the order start, end. A curve may run against
// the edge curve, so the first value can be the larger one, and GetRange sorts them.
void VekIntersectionEdgeCrvSur::ReadSpans() {
  VekCrvParam param;
  for (int side = 0; side < 2; ++side)
    for (int end = 0; end < 2 && curves_[side]; ++end)
      if (ends_[end]->GetParam(curves_[side], param)) spans_[side][end] = param.GetParam();
}

// --- How the curves are related

double VekIntersectionEdgeCrvSur::GetGap() const { return std::max(resolution_, edgeCurve_->GetMaxGap()); }

// Takes a parameter on curves_[side] to the matching one on the other curve. It needs the maps
// made by Init. With a single curve there is no map and the result is 0, which stands in a slot
// that belongs to no curve.
double VekIntersectionEdgeCrvSur::CarryOver(int side, double param) const {
  return maps_[side] ? maps_[side]->Eval(param) : 0;
}

// Length travelled per unit of parameter, used to turn distances into parameter differences. At
// speed 4 a distance of 0.002 is a difference of 0.0005. A vanishing derivative counts as 1 so
// that callers can divide by the result.
double VekIntersectionEdgeCrvSur::GetSpeed(int side, double param) const {
  const double speed = curves_[side]->EvalFirstDeriv(curves_[side]->CreateParam(param)).Norm();
  return speed > 0 ? speed : 1;
}

// The stretch as either curve sees it: what lies between the ends of one may lie beyond those of the other.
VekCrvLimits VekIntersectionEdgeCrvSur::GetRange(int side) const {
  // Takes the span of this curve and widens it by the ends carried over from the other. With an
  // own span of 2 to 5 and carried ends at 1.9 and 5.2, the range becomes 1.9 to 5.2.
  double low = std::min(spans_[side][0], spans_[side][1]), high = std::max(spans_[side][0], spans_[side][1]);
  for (int end = 0; end < 2 && maps_[1 - side]; ++end) {
    const double carried = CarryOver(1 - side, spans_[1 - side][end]);
    low = std::min(low, carried), high = std::max(high, carried);
  }
  VekCrvLimits range(low, high, curves_[side]->GetParamReference());
  // Carried ends may lie beyond where this curve exists, so the range is cut back to its maximum
  // limits.
  range.SetToIntersection(curves_[side]->GetMaxLimits());
  return range;
}

// --- Search

int VekIntersectionEdgeCrvSur::Run() {
  // The return value is 0 here as well as after a full search, so callers learn the outcome from
  // the numbers of points and curves.
  if (VekReportMissing(factory_, surface_, edgeCurve_, curves_[0])) return 0;
  Init();
  RunWithoutInit(VekToleranceOf(factory_));
  return 0;
}

// Curves found refer to stretches by index, so both lists are cleared together. The places given
// by the caller are kept for the coming search, and maps that already exist are reused.
void VekIntersectionEdgeCrvSur::Init() {
  points_.clear(), curvesFound_.clear(), stretches_.clear();
  currentPoint_ = currentCurve_ = -1;
  for (int side = 0; side < 2 && curves_[0] && curves_[1]; ++side)
    if (!maps_[side]) maps_[side].reset(edgeCurve_->CreateMapX(curves_[side], curves_[1 - side]));
}

void VekIntersectionEdgeCrvSur::RunWithoutInit(const VekTolerance& tolerance) {
  if (VekReportMissing(factory_, surface_, edgeCurve_, curves_[0])) return;
  // Works on a copy with the given places in front. The member list must stay intact, as FindGiven
  // searches it afterwards.
  Starts starts = given_;
  if (findsOthers_) {
    // Curves that are one within the tolerance meet the surface in the same places, so one of them is enough.
    const bool asksBoth = curves_[1] && edgeCurve_->GetMaxGap() > tolerance.Resolution();
    // The flag serves as the upper bound: false runs side 0 only, true runs sides 0 and 1.
    for (int side = 0; side <= asksBoth; ++side) Meet(side, &starts);
    // Stretches become solutions before any place is handled. A place that falls on one later
    // leads to the existing curve, and no second one is made.
    for (size_t i = 0; i < stretches_.size(); ++i) TakeStretch(static_cast<int>(i), nullptr);
  }
  // Only the places found here are sorted along the first curve. The given ones keep their order
  // at the front, so they are handled first and their solutions can refer back to the caller's
  // points.
  std::stable_sort(starts.begin() + static_cast<std::ptrdiff_t>(given_.size()), starts.end(),
                   [](const Start& a, const Start& b) { return a.on[0] < b.on[0]; });
  TransferStarts(starts);
}

// The stretches of one curve that lie on the surface and, when asked for, its crossings.
void VekIntersectionEdgeCrvSur::Meet(int side, Starts* starts) {
  // The intersection is created without being run, because the limits and the tolerance have to be
  // set first. Ownership is shared, as each stretch keeps it alive for TakeStretch to read the
  // track later.
  const std::shared_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(factory_, configuration_.Get(), curves_[side], surface_, VekSkillUnrun));
  meeting->SetCurveLimits(GetRange(side));
  meeting->SetSurfaceLimits(surfaceLimits_);
  meeting->SetTolerance(GetGap());
  meeting->SetNoPointAtConfusionExtremity(1);
  meeting->Run();
  // Position of the curve in the cursor order of this intersection. TakeStretch uses it to find
  // the same curve again.
  int rank = 0;
  for (meeting->BeginningCurve(); meeting->NextCurve(); ++rank) {
    VekCrvParam ends[2];
    meeting->GetCurveBoundaries(ends[0], ends[1]);
    stretches_.push_back(
        {side, std::min(ends[0], ends[1]).GetParam(), std::max(ends[0], ends[1]).GetParam(), meeting, rank});
  }
  // With null for starts the crossings are skipped and only stretches are collected, which is what
  // Transfer asks for.
  for (meeting->BeginningPoint(); starts && meeting->NextPoint();) {
    Start start = {};
    meeting->GetSurfaceParam().GetParams(start.u, start.v);
    // The place is known on the curve that was intersected and carried over to the other one. The
    // weight, 0 or 1, records which curve it came from.
    start.on[side] = meeting->GetCurveParam().GetParam();
    start.on[1 - side] = CarryOver(side, start.on[side]);
    start.weight = side;
    starts->push_back(start);
  }
}

void VekIntersectionEdgeCrvSur::SetAdditionnalInit(const VekPointOnEdgeCurve* point, const VekSurParam& onSurface,
                                                   const VekTolerance& tolerance, const VekCurve* curve) {
  if (VekReportMissing(surface_, curves_[0], point)) return;
  // The weight starts at 0, which assigns the place to the first curve. That stands when there is
  // no second curve or when the caller names the first.
  Start start = {};
  onSurface.GetParams(start.u, start.v);
  start.given = point;
  VekMathPoint places[2];
  for (int side = 0; side < 2 && curves_[side]; ++side) {
    VekCrvParam param;
    point->GetParam(curves_[side], param);
    start.on[side] = param.GetParam();
    places[side] = curves_[side]->EvalPoint(param);
  }
  if (curves_[1] && curve != curves_[0]) {
    // Naming the second curve gives weight 1. Otherwise the weight is worked out from where the
    // surface point lies between the matching places on the two curves.
    start.weight =
        curve == curves_[1] ? 1 : VekNearestShare(surface_->EvalPoint(onSurface) - places[0], places[1] - places[0]);
    // The older rule already assigns a place to one of the curves when it is off that by a thousandth of the gap.
    const bool isExact = GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_Sweep_XScaleR26SP4;
    const double epsilon = isExact ? tolerance.AngleEpsilon() : tolerance.Resolution() / tolerance.Scale();
    // Weights very close to an end are snapped to it. With an epsilon of 0.001, a weight of 0.0004
    // becomes 0 and one of 0.9995 becomes 1.
    if (start.weight < epsilon) start.weight = 0;
    if (start.weight > 1 - epsilon) start.weight = 1;
  }
  // Places collect in call order and survive Init, so a later Run uses them again.
  given_.push_back(start);
}

// --- From places to solutions

void VekIntersectionEdgeCrvSur::TransferStarts(const Starts& starts) {
  constexpr double kSlack = 10;  // resolutions round a solution, where other places belong to it
  // Marks places that an earlier solution accounts for. They are neither transferred nor used to
  // cover others.
  std::vector<bool> isCovered(starts.size(), false);
  for (size_t i = 0; i < starts.size(); ++i) {
    if (isCovered[i]) continue;
    // The solution reaches from the place to the end returned by Transfer, both on the first
    // curve. With resolution 0.001 and speed 2 the slack is 10 * 0.001 / 2 = 0.005, so a point at
    // 3 covers places between 2.995 and 3.005, and a stretch ending at 4 covers them up to 4.005.
    const double from = starts[i].on[0], to = Transfer(starts[i]);
    const double slack = kSlack * resolution_ / GetSpeed(0, from);
    // Only later entries are covered, which gives earlier places precedence. A place on the
    // stretch but before this one can still come through, and TakeStretch then recognises the
    // curve as taken.
    for (size_t j = i + 1; j < starts.size(); ++j)
      isCovered[j] = isCovered[j] ||
                     (starts[j].on[0] > std::min(from, to) - slack && starts[j].on[0] < std::max(from, to) + slack);
  }
}

// Returns where the solution ends on the first curve.
double VekIntersectionEdgeCrvSur::Transfer(const Start& start) {
  // A weight of exactly 0.5 goes to the first curve.
  const int side = start.weight > 0.5;
  if (RunsAlong(start, side)) {
    // This side may not have been searched yet, since the search is optional and may have needed
    // only one curve. It is made up for here when the list holds no stretch for this side.
    if (std::ranges::none_of(stretches_, [&](const Stretch& s) { return s.side == side; })) Meet(side, nullptr);
    if (const int stretch = FindStretch(side, start.on[side]); stretch >= 0) {
      TakeStretch(stretch, start.given);
      // TransferStarts compares positions on the first curve, so an end on the second is carried
      // over before it is returned.
      const double end = stretches_[static_cast<size_t>(stretch)].high;
      return side == 0 ? end : CarryOver(1, end);
    }
    // This curve may be as far from the surface as the gap allows, where the other one lies on it.
    if (const int stretch = curves_[1] ? FindStretch(1 - side, start.on[1 - side]) : -1; stretch >= 0) {
      TakeStretch(stretch, start.given);
      const double end = stretches_[static_cast<size_t>(stretch)].high;
      // The stretch lies on the other curve here, so the test is reversed: for side 1 the end is
      // already a parameter on the first curve.
      return side == 1 ? end : CarryOver(1, end);
    }
  }
  // No stretch was found there. With two curves TransferToOther takes over, and with one the place
  // itself becomes a point, whose extent on the curve is nil.
  if (curves_[1]) return TransferToOther(start, side);
  AddPoint(start, nullptr);
  return start.on[0];
}

// Returns whether the curve may lie on the surface there. At a clear crossing it does not.
bool VekIntersectionEdgeCrvSur::RunsAlong(const Start& start, int side) const {
  constexpr double kClear = 0.05;  // sine
  VekMathVector normal, tangent = curves_[side]->EvalFirstDeriv(curves_[side]->CreateParam(start.on[side]));
  // Without a normal the angle cannot be judged, so the answer is the cautious one. It only leads
  // to a search for a stretch, and a place without one is still treated as a crossing.
  if (!surface_->EvalNormal(surface_->CreateParam(start.u, start.v), normal)) return true;
  // Multiplying by the length of the tangent avoids a division, which would fail for a zero
  // tangent. The limit corresponds to an angle of about 2.9 degrees between curve and surface.
  return std::fabs(normal * tangent) < kClear * tangent.Norm();
}

// Returns the first stretch of that side holding the parameter, or -1. One resolution of slack is
// allowed at both ends, so with resolution 0.001 and speed 4 a place 0.0002 past the end still
// belongs to it.
int VekIntersectionEdgeCrvSur::FindStretch(int side, double param) const {
  const double slack = resolution_ / GetSpeed(side, param);
  for (size_t i = 0; i < stretches_.size(); ++i)
    if (stretches_[i].side == side && param >= stretches_[i].low - slack && param <= stretches_[i].high + slack)
      return static_cast<int>(i);
  return -1;
}

void VekIntersectionEdgeCrvSur::TakeStretch(int index, const VekPointOnEdgeCurve* given) {
  // The reference stays valid because nothing is added to the stretches in this method.
  const Stretch& stretch = stretches_[static_cast<size_t>(index)];
  const int other = 1 - stretch.side;
  // The middle is used to look for a twin since it lies well inside the stretch, whereas the ends
  // found on the two curves may differ a little.
  const double middle = 0.5 * (stretch.low + stretch.high);
  // Both curves may have found it.
  const int twin = curves_[other] ? FindStretch(other, CarryOver(stretch.side, middle)) : -1;
  const auto taken = std::ranges::find_if(
      curvesFound_, [&](const Curve& one) { return one.stretch == index || (twin >= 0 && one.stretch == twin); });
  if (taken != curvesFound_.end()) {
    // The curve exists already, perhaps taken without a given place. The first one that arrives is
    // recorded, and later ones do not replace it.
    if (!taken->given) taken->given = given;
    return;
  }
  Curve curve;
  VekCurve* const along = curves_[stretch.side];
  curve.ends[0] = {along, stretch.low, nullptr}, curve.ends[1] = {along, stretch.high, nullptr};
  curve.given = given;
  curve.stretch = index;
  // Several stretches can share one intersection, so its cursor may stand anywhere. It is rewound
  // and advanced rank + 1 times, since rank 0 needs one step to reach the first curve.
  stretch.meeting->BeginningCurve();
  for (int i = 0; i <= stretch.rank; ++i) stretch.meeting->NextCurve();
  const auto add = [&](double u, double v) {
    const double uv[2] = {u, v};
    curve.track.AddPoint(uv);
  };
  // Each row holds the curve parameter in column 0 and the surface parameters in columns 1 and 2.
  // Only the last two go into the track.
  if (const auto* const rows = stretch.meeting->GetSetOfPoints()) {
    for (int i = 0; i < rows->GetNumberOfPoints(); ++i) add((*rows)[i][1], (*rows)[i][2]);
    // The track must run from low to high like the two ends set above, because
    // GetExtremitiesOnSurface takes its first and last entries as the surface places of those
    // ends.
    if ((*rows)[0][0] > (*rows)[rows->GetNumberOfPoints() - 1][0]) curve.track.AutoInvert();
  } else {  // the curve lies there by its definition
    constexpr int kSteps = 16;
    const VekPCurve* const pCurve = along->GetPCurve(surface_);
    // Samples 17 places including both ends. For a stretch from 0 to 8 they are 0.5 apart. Without
    // a parameter curve on this surface the track stays empty, which GetExtremitiesOnSurface
    // allows for.
    for (int i = 0; i <= kSteps && pCurve; ++i) {
      const VekSurParam at =
          pCurve->GetSurParam(pCurve->CreateParam(std::lerp(stretch.low, stretch.high, i / double{kSteps})));
      add(at.GetParamU(), at.GetParamV());
    }
  }
  curvesFound_.push_back(std::move(curve));
}

// --- Cursors

uchar VekIntersectionEdgeCrvSur::NextPoint() { return VekGoOn(currentPoint_, GetNumberOfPoints()); }
uchar VekIntersectionEdgeCrvSur::NextCurve() { return VekGoOn(currentCurve_, GetNumberOfCurves()); }

// Null before the first NextPoint and after the last point. The pointer leads into the vector, so
// it must not be kept across another Run.
const VekIntersectionEdgeCrvSur::Point* VekIntersectionEdgeCrvSur::GetPoint() const {
  return currentPoint_ >= 0 && currentPoint_ < GetNumberOfPoints() ? &points_[static_cast<size_t>(currentPoint_)]
                                                                   : nullptr;
}

// Follows the same rule as GetPoint, with the curve cursor.
const VekIntersectionEdgeCrvSur::Curve* VekIntersectionEdgeCrvSur::GetCurve() const {
  return currentCurve_ >= 0 && currentCurve_ < GetNumberOfCurves() ? &curvesFound_[static_cast<size_t>(currentCurve_)]
                                                                   : nullptr;
}

// --- Signs: to which side of the surface the edge curve passes

VekIntersectionSign VekIntersectionEdgeCrvSur::GetSign(const VekCurve* curve, double param,
                                                       const VekSurParam& onSurface) const {
  VekMathVector normal, tangent = curve->EvalFirstDeriv(curve->CreateParam(param));
  tangent.Normalize();
  if (!surface_->EvalNormal(onSurface, normal)) return VekIntersectionSignUnknown;
  // A curve may run against the edge curve, so its orientation is multiplied in to give the sign
  // in the sense of the edge curve.
  const double sine = normal * tangent * (curve == edgeCurve_ ? 1 : edgeCurve_->GetOrientation(curve));
  // Nearly tangential passages have no dependable side, so a sine within the angle epsilon counts
  // as unknown, as does a surface place without a normal.
  if (std::fabs(sine) <= VekToleranceOf(factory_).AngleEpsilon()) return VekIntersectionSignUnknown;
  return sine > 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative;
}

VekIntersectionSign VekIntersectionEdgeCrvSur::GetSignature() {
  const Point* const point = GetPoint();
  // The first curve alone decides the sign of a point. Unset means that the cursor is on no point,
  // while unknown means that the side could not be determined.
  return point ? GetSign(curves_[0], point->on[0], point->onSurface[0]) : VekIntersectionSignUnset;
}

void VekIntersectionEdgeCrvSur::GetSignature(VekIntersectionSign& first, VekIntersectionSign& last) {
  const Curve* const curve = GetCurve();
  // Without a current curve both arguments keep the values the caller passed in.
  if (!curve) return;
  VekSurParam onSurface[2];
  GetExtremitiesOnSurface(onSurface[0], onSurface[1]);
  const auto getSign = [&](int end) {
    const End& at = curve->ends[end];
    return at.curve ? GetSign(at.curve, at.param, onSurface[end]) : VekIntersectionSignUnknown;
  };
  first = getSign(0), last = getSign(1);
}

// --- Results

void VekIntersectionEdgeCrvSur::GetExtremitiesOnSurface(VekSurParam& first, VekSurParam& last) {
  const Curve* const curve = GetCurve();
  // With no current curve or an empty track the outputs are left unchanged, so callers should
  // initialise them.
  if (!curve || curve->track.GetNumberOfPoints() == 0) return;
  const double *a = curve->track[0], *b = curve->track[curve->track.GetNumberOfPoints() - 1];
  first = surface_->CreateParam(a[0], a[1]), last = surface_->CreateParam(b[0], b[1]);
}

void VekIntersectionEdgeCrvSur::GetSurfaceParam(const VekCurve* curve, VekSurParam& out) const {
  const Point* const point = GetPoint();
  // Each point keeps a surface place for either curve. The output is written only when the given
  // curve is one of the two held here, compared by address.
  for (int side = 0; side < 2; ++side)
    if (point && curve && curve == curves_[side]) out = point->onSurface[side];
}

VekPointOnEdgeCurve* VekIntersectionEdgeCrvSur::GetPointOnEdgeCurve() {
  if (!GetPoint()) return nullptr;
  Point& point = points_[static_cast<size_t>(currentPoint_)];
  // The point is made on first request and then kept, so repeated calls return the same object
  // until ForgetPoint drops it.
  if (point.point) return point.point;
  const VekCrvParam first = curves_[0]->CreateParam(point.on[0]);
  point.point = curves_[1] ? factory_->CreatePointOnEdgeCurve(curves_[0], first, curves_[1],
                                                              curves_[1]->CreateParam(point.on[1]), edgeCurve_)
                           : factory_->CreatePointOnEdgeCurve(curves_[0], first, edgeCurve_);
  return point.point;
}

const VekPointOnEdgeCurve* VekIntersectionEdgeCrvSur::GetRelatedInit() const {
  return GetPoint() ? GetPoint()->given : nullptr;
}

void VekIntersectionEdgeCrvSur::GetRelatedInit(const VekPointOnEdgeCurve*& start,
                                               const VekPointOnEdgeCurve*& end) const {
  const Curve* const curve = GetCurve();
  if (!curve) return;
  // A provisional answer: the place from which the curve was reached, wherever it lies along it.
  // The lines below correct it for stretches.
  start = curve->given;
  end = curve->ends[1].point ? curve->ends[1].point : FindGiven(curve->ends[1]);
  if (curve->stretch < 0) return;
  // A stretch runs in the sense of its curve, whatever place it was found from.
  const VekPointOnEdgeCurve* const first = FindGiven(curve->ends[0]);
  // If the only given place lies at the high end, start and end are both that place and none is
  // found at the low end, so start becomes null. A place in the middle matches neither end and is
  // still returned as start.
  if (first || start == end) start = first;
}

// The last place that the caller gave there, or null.
const VekPointOnEdgeCurve* VekIntersectionEdgeCrvSur::FindGiven(const End& end) const {
  const VekPointOnEdgeCurve* found = nullptr;
  // The parameter difference times the speed gives a length to compare with the resolution: 0.0002
  // at speed 4 is 0.0008, which is within 0.001. The loop does not stop at a match, so a later
  // place replaces an earlier one.
  for (int side = 0; side < 2 && end.curve; ++side)
    for (const Start& start : given_)
      if (start.given && end.curve == curves_[side] &&
          std::fabs(start.on[side] - end.param) * GetSpeed(side, end.param) <= resolution_)
        found = start.given;
  return found;
}

// Clears pointers to a point that is about to be of no further use to the caller. The given places
// themselves stay in the list with their parameters and still serve as starts, but FindGiven
// passes over them.
void VekIntersectionEdgeCrvSur::ForgetPoint(const VekPointOnEdgeCurve* point) {
  const auto forget = [&](auto*& held) {
    if (held == point) held = nullptr;
  };
  for (Start& start : given_) forget(start.given);
  for (Point& solution : points_) forget(solution.point), forget(solution.given);
  for (Curve& curve : curvesFound_) {
    forget(curve.given);
    for (End& end : curve.ends) forget(end.point);
  }
}

// --- Makers

static bool AreGiven(const VekCurve* const* curves, int count) {
  // Accepts one or two curves, none of them missing. A count of 3 is refused even when all three
  // are present.
  const bool areGiven =
      curves && count > 0 && VekIsGiven(curves[0]) && (count == 1 || (count == 2 && VekIsGiven(curves[1])));
  if (!areGiven) VekOzmnull();
  return areGiven;
}

VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                                 const VekPointOnEdgeCurve* end, const VekCurve* const* curves,
                                                 int count, const VekSurface* surface, VekSkillValue skill) {
  // Returns null if anything required is missing, so callers have to test the result. The curves
  // are checked last, and only when the other arguments are present.
  if (VekReportMissing(factory, edgeCurve, start, end, surface) || !AreGiven(curves, count)) return nullptr;
  return VekFinishOperator(new VekIntersectionEdgeCrvSur(factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve),
                                                         start, end, curves, count, const_cast<VekSurface*>(surface)),
                           skill);
}

VekIntersectionEdgeCrvSur* VekCreateIntersection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekEdgeCurve* edgeCurve, const VekCurve* const* curves,
                                                 int count, const VekSurface* surface, VekSkillValue skill) {
  // The checks are made here as well as in the maker called below, because the factory and the
  // edge curve are already used to build the two end points.
  if (VekReportMissing(factory, edgeCurve, surface) || !AreGiven(curves, count)) return nullptr;
  auto* const edge = const_cast<VekEdgeCurve*>(edgeCurve);
  // Without ends from the caller the whole edge curve is used, from its start limit to its end
  // limit.
  return VekCreateIntersection(
      factory, configuration, edge, factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
      factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge), curves, count, surface, skill);
}

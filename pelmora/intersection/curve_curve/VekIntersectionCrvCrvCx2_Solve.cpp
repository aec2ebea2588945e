// The solvers of the curve-curve intersection: closed forms for lines and circles, a function of one variable for a
// line or circle against any arc, and one of two variables for any two arcs.

#include <algorithm>
#include <cmath>
#include <map>

#include "MinimizeFunctionX.h"
#include "MinimizeFunctionXY.h"
#include "VekArcStretches.h"
#include "VekArcsSideBySide.h"
#include "VekConfusionStretch.h"
#include "VekContactProfile.h"
#include "VekCurve.h"
#include "VekFunctionIntersectionCirCrv2.h"
#include "VekGeoFactory.h"
#include "VekKnownStretches.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrString.h"
#include "VekMathCircle.h"
#include "VekMathInterval2D.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareDistXYs.h"
#include "VekMeetingAttributes.h"
#include "VekMeetingPlaces.h"
#include "VekOzmVersionLevels.h"
#include "VekReturningCurves.h"
#include "VekWinding.h"
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

// Solves one pair of ranges with the simplest method that its curves allow and stores the meetings
// found. Solve looks at the closed forms of both curves and picks a line-line, circle,
// one-variable or two-variable way; the harder ways first cut the curves into stretches that come
// near each other. Where a one-variable search fails, the two-variable one takes over, and that
// one halves its stretches when it fails itself. Candidates from these ways pass through
// AddMeeting, which sharpens them, tests the distance and drops known ones. points_ holds the
// result, while places_ numbers its leading points to make the test for known ones quick.
struct Coordinates {
  // Filled by GetArcEquation for one arc. The struct has no destructor and releases nothing.
  const VekMathFunctionX* of[3];
  Coordinates(const VekCurve* curve, int arc) { curve->GetArcEquation(arc, of[0], of[1], of[2]); }
};

// Whether two circles are so alike that they may come near each other in more than two places.
bool StayNear(const VekMathCircle& first, const VekMathCircle& second) {
  constexpr double kAlike = 0.02;
  // For a radius of 100 the allowance is 2: a circle of radius 101.5 with its centre 1 away, in
  // the same plane, counts as alike. All three conditions must hold, so a clear tilt alone is
  // enough to tell the circles apart.
  const double size = kAlike * first.GetRadius();
  return std::fabs(first.GetRadius() - second.GetRadius()) <= size &&
         first.GetCenter().DistanceTo(second.GetCenter()) <= size &&
         (first.GetPlane().GetNormal() ^ second.GetPlane().GetNormal()).Norm() <= kAlike;
}

}  // namespace

void VekIntersectionCrvCrvCx2::Solve(const Range& range) {
  // An index of -1 means that no curve has that form. RunCircles reads line < 0 as two circles,
  // and std::max below picks the one index that is set. Forms other than a line or circle are not
  // counted, so they go the general way.
  int line = -1, circle = -1, lines = 0, circles = 0;
  for (int i = 1; i >= 0; --i)
    if (form_[i] && form_[i]->IsATypeOf(VekMathCurve::kLine))
      line = i, ++lines;
    else if (form_[i] && form_[i]->IsATypeOf(VekMathCurve::kCircle))
      circle = i, ++circles;
  if (lines == 2)
    RunLineLine(range);
  else if (lines + circles == 2)
    RunCircles(line, range);
  else if (lines + circles == 1)
    RunAnalytic(std::max(line, circle), range);
  else
    RunCurveCurve(range);
}

// --- Closed forms

void VekIntersectionCrvCrvCx2::RunLineLine(const Range& range) {
  const auto& first = static_cast<const VekMathLine&>(*form_[0]);
  const auto& second = static_cast<const VekMathLine&>(*form_[1]);
  double low[2], high[2], w[2];
  for (int i = 0; i < 2; ++i) range.on[i].GetExtremities(low[i], high[i]);
  // The call is made on the second line with the first as argument, yet limits and results stay in
  // the order of the curves, so w[0] belongs to curve_[0].
  if (second.Intersect(first, low[0], high[0], low[1], high[1], tolerance_, w[0], w[1]))
    AddMeeting(curve_[0]->CreateParam(w[0]), curve_[1]->CreateParam(w[1]), range);
}

void VekIntersectionCrvCrvCx2::RunCircles(int line, const Range& range) {
  double low[2], high[2], w[2][2];
  for (int i = 0; i < 2; ++i) range.on[i].GetExtremities(low[i], high[i]);
  int n;
  if (line < 0) {
    const auto& first = static_cast<const VekMathCircle&>(*form_[0]);
    const auto& second = static_cast<const VekMathCircle&>(*form_[1]);
    // For circles that are nearly alike, n and w are given up and the search along one circle
    // starts from nothing.
    n = ::Intersect(first, second, low[0], high[0], low[1], high[1], tolerance_, w[0], w[1]);
    // Two are the most that the closed form finds; circles that nearly coincide can meet more often.
    if (StayNear(first, second)) return RunAnalytic(0, range);
  } else {
    const int circle = 1 - line;
    // Results are written by curve index and not by form, so the loop below needs no swap
    // whichever of the two is the line.
    n = static_cast<const VekMathCircle&>(*form_[circle])
            .Intersect(static_cast<const VekMathLine&>(*form_[line]), low[line], high[line], low[circle], high[circle],
                       tolerance_, GetModelTolerance(), w[line], w[circle]);
  }
  // A count of zero or below adds nothing.
  for (int i = 0; i < n; ++i) AddMeeting(curve_[0]->CreateParam(w[0][i]), curve_[1]->CreateParam(w[1][i]), range);
}

// Curves that wind round one cylinder, or run along it. Returns false where they may share a stretch: a search decides.
bool VekIntersectionCrvCrvCx2::RunOnCylinder(const Range& range) {
  constexpr double kSteep = 0.01, kShortest = 0.5;  // a sine; a chord is longer than this part of its arc
  const std::optional<VekWindingPair> pair = VekWindingPair::Find(curve_, range.on);
  if (!pair) return false;
  // True means that the matter is settled, also when no point is added. Radii further apart than
  // the tolerance cannot meet. Nor can parallel windings with too wide a gap: an arc of 0.01 has a
  // chord above 0.005, which exceeds a tolerance of 0.001.
  const double apart = std::fabs(pair->radius[0] - pair->radius[1]);
  if (apart > tolerance_ || (pair->sine == 0 && kShortest * pair->gap > tolerance_)) return true;
  // At a small angle the curves stay close over a long way, and radii that differ by nearly the
  // tolerance leave the outcome open. Both are left to the search.
  if (pair->sine < kSteep || apart > VekArcsSideBySide::kMeets * tolerance_) return false;
  // A copy, because points_ grows in the loop. New points are compared with the earlier ones alone
  // and not with each other, which keeps the work per crossing constant.
  const std::vector<Point> ends = points_;
  for (long k = 0; k < pair->count; ++k) {
    if (k % 1024 == 0) CheckInterrupt();
    // Each parameter is computed from the first one and not from the one before, so rounding does
    // not add up over many turns. With first 0.2 and step 0.5, k = 3 gives 1.7.
    Point point{{pair->first[0] + static_cast<double>(k) * pair->step[0],
                 pair->first[1] + static_cast<double>(k) * pair->step[1]},
                {}};
    point.at = curve_[0]->EvalPoint(curve_[0]->CreateParam(point.w[0]));
    if (std::ranges::none_of(ends, [&](const Point& end) { return IsSame(end, point); })) points_.push_back(point);
  }
  return true;
}

// --- A line or a circle

void VekIntersectionCrvCrvCx2::RunAnalytic(int side, const Range& range) {
  const int other = 1 - side;
  const auto* line =
      form_[side]->IsATypeOf(VekMathCurve::kLine) ? static_cast<const VekMathLine*>(form_[side].get()) : nullptr;
  const auto* circle = line ? nullptr : static_cast<const VekMathCircle*>(form_[side].get());
  double low, high;
  range.on[side].GetExtremities(low, high);
  const VekTolerance& model = GetModelTolerance();
  const VekMeetingAttributes attributes(tolerance_, model);
  VekMathSetOfPointsND minima(1);
  const std::vector<VekStretchPair> pairs = VekFindNearStretches(curve_, range.on, tolerance_);
  // The key is the arc and low end of the stretch on the other curve, which names it among the
  // pairs.
  const auto start = [&](const VekStretchPair& pair) { return std::pair(pair.on[other].arc, pair.on[other].low); };
  // One stretch of the other curve can be near several stretches of the line or circle. The
  // one-variable search treats the line or circle as a whole, so a stretch found in three pairs is
  // searched once; emplace keeps the first.
  std::map<std::pair<int, double>, VekArcStretch> stretches;  // of the other curve, by their starts
  for (const VekStretchPair& pair : pairs) stretches.emplace(start(pair), pair.on[other]);
  for (const auto& [from, stretch] : stretches) {
    CheckInterrupt();
    NumberPlaces();
    if (line) {
      // A line has this cheap test before the search; a circle goes straight to it.
      VekMathBox near = stretch.box;
      near.Inflate(tolerance_);
      if (!near.IsIntersecting(*line)) continue;
    }
    const Coordinates arc(curve_[other], stretch.arc);
    const VekMathInterval interval(stretch.low, stretch.high);
    VekMathDiagnostic diagnostic;
    if (line) {
      diagnostic = MinimizeFunctionX(VekFunctionSquareDistLnCrv(configuration_.Get(), arc.of, line->GetOrigin(),
                                                                VekMathDirection(line->GetDirection()), model),
                                     interval, minima, &attributes.list, configuration_.Get());
    } else {
      diagnostic =
          MinimizeFunctionX(VekFunctionIntersectionCirCrv2(configuration_.Get(), arc.of, circle->GetCenter(),
                                                           circle->GetPlane().GetNormal(), circle->GetRadius(), model),
                            interval, minima, &attributes.list, configuration_.Get());
    }
    if (diagnostic == VekMathConstantFunction && minima.GetNumberOfPoints() > 0) {
      // The arc lies on the line or circle. The ends of what they share are reported: between them it is found.
      bool isShared = false;
      // The call stands to the left of the ||, so it is made for each matching pair even after one
      // has already succeeded.
      for (const VekStretchPair& pair : pairs)
        if (start(pair) == from)
          isShared = AddSharedEnds(VekArcsSideBySide(curve_, tolerance_).Add(pair, true)) || isShared;
      if (isShared) continue;
      // With no shared stretch established, the two ends of the constant arc stand in for its
      // minima and go through the usual tests below.
      minima.Reset();
      minima.AddPoint(&stretch.low), minima.AddPoint(&stretch.high);
    } else if (diagnostic != VekMathOK) {
      // A constant function without any points also arrives here. The two-variable search then
      // works on each pair that has this stretch.
      for (const VekStretchPair& pair : pairs)
        if (start(pair) == from) SolveArcs(pair, range);
      continue;
    }
    for (int i = 0; i < minima.GetNumberOfPoints(); ++i) {
      const VekCrvParam place = curve_[other]->CreateParam(minima[i][0], stretch.arc);
      const VekMathPoint point = curve_[other]->EvalPoint(place);
      double w[2];
      // The foot must lie within the limits of this curve, low to high. Otherwise the minimum
      // belongs to the extended line or the full circle and is skipped.
      const int found = line ? line->GetParam(point, w, tolerance_, low, high)
                             : circle->GetParam(point, low, high, tolerance_, model, w);
      if (!found) continue;
      const VekCrvParam foot = curve_[side]->CreateParam(w[0]);
      // AddMeeting expects the place on curve_[0] first, whichever side the line or circle is on.
      side == 0 ? AddMeeting(foot, place, range) : AddMeeting(place, foot, range);
    }
  }
}

// --- Any two curves

// On a long shared stretch each pair of arcs has solutions everywhere, which takes long. As soon as one of them shows
// such a stretch, what lies inside it is left out.
void VekIntersectionCrvCrvCx2::RunCurveCurve(const Range& range) {
  const std::vector<VekStretchPair> pairs = VekFindNearStretches(curve_, range.on, tolerance_);
  // Kept as a member, so that what it has gathered stays available to later ranges.
  if (!sideBySide_) sideBySide_ = std::make_unique<VekArcsSideBySide>(curve_, tolerance_);
  const auto isInside = [&](const VekStretchPair& pair) {
    double low[2], high[2];
    for (int i = 0; i < 2; ++i) {
      const VekCrvParamReference& reference = *curve_[i]->GetParamReference();
      // Stretches are given within an arc, while the ends of long stretches are parameters of the
      // whole curve. Both must be on one scale before they are compared.
      low[i] = reference.GetGlobalParam(pair.on[i].low, pair.on[i].arc);
      high[i] = reference.GetGlobalParam(pair.on[i].high, pair.on[i].arc);
    }
    const auto holds = [&](const double a[2], const double b[2]) {
      // The pair must lie inside on both curves. Between the ends (0, 10) and (5, 20), a pair
      // covering 1 to 4 and 12 to 18 is inside, while one covering 1 to 6 is not. Taking min and
      // max lets the second curve run the other way.
      for (int i = 0; i < 2; ++i)
        if (low[i] < std::min(a[i], b[i]) || high[i] > std::max(a[i], b[i])) return false;
      // When GetReturning().DoBoth() holds, lying between the ends in both parameters is not
      // enough to leave a pair out; LeadAlong has the last word.
      if (!GetReturning().DoBoth()) return true;
      const double ends[2][2] = {{a[0], a[1]}, {b[0], b[1]}};
      return GetReturning().LeadAlong(ends, low, high);
    };
    return std::ranges::any_of(longStretches_,
                               [&](const std::array<Point, 2>& ends) { return holds(ends[0].w, ends[1].w); }) ||
           (!improved_ && !confusions_->IsEmpty() && GetReturning().DoBoth() &&
            std::ranges::any_of(*confusions_,
                                [&](const auto& stretch) { return holds(stretch->ends[0], stretch->ends[1]); }));
  };
  // Looking for a long stretch pays off only while many pairs are left to skip. With 40 pairs it
  // is tried for the first eight at most, as long as 40 - i is above 32.
  constexpr size_t kMany = 32;
  for (size_t i = 0; i < pairs.size(); ++i) {
    if (isInside(pairs[i])) continue;
    // Numbers the points found so far. The sort below moves only those from known onwards, so the
    // numbers given here still name the same points.
    NumberPlaces();
    const size_t known = points_.size();
    // When the plane method handles the pair, SolveArcs is not run and isAlong stays false.
    const bool isAlong = !(options_.planeMethod && RunPlaneMethod(pairs[i], range)) && SolveArcs(pairs[i], range);
    if (options_.confusionSearch && !improved_)
      if (const auto shared = sideBySide_->Add(pairs[i], isAlong); shared.size() > 1) AddSharedEnds(shared);
    // The solvers find them in an order that rounding decides, and the first two give all points their order.
    std::stable_sort(points_.begin() + static_cast<std::ptrdiff_t>(known), points_.end(),
                     [](const Point& a, const Point& b) { return a.w[0] < b.w[0]; });
    // After the sort, the last new point is the one furthest along the first curve, and the long
    // stretch is looked for from there.
    std::array<Point, 2> ends;
    if (options_.confusionSearch && points_.size() > known && pairs.size() - i > kMany &&
        FindLongStretch(range, points_.back(), ends))
      longStretches_.push_back(ends);
  }
  // The pairs left out are never solved, so the ends of the stretches that covered them are made
  // sure of here. The list outlives this call, and IsKnown keeps a later range from adding them
  // again.
  for (const std::array<Point, 2>& ends : longStretches_)
    for (const Point& end : ends)
      if (!IsKnown(end)) points_.push_back(end);
}

// Returns whether the arcs run side by side where they come nearest.
bool VekIntersectionCrvCrvCx2::SolveArcs(const VekStretchPair& pair, const Range& range) {
  // The distance function is built once for the two arcs and shared by all halvings; only the
  // intervals change.
  const Coordinates a(curve_[0], pair.on[0].arc), b(curve_[1], pair.on[1].arc);
  return SolveArcs(VekMathSquareDistXYs(3, a.of, b.of, configuration_.Get()), pair, pair, range, 0);
}

// Where the solver gives up, the longer stretch is halved: parts that lie apart then need no search.
bool VekIntersectionCrvCrvCx2::SolveArcs(const VekMathSquareDistXYs& distance, const VekStretchPair& whole,
                                         const VekStretchPair& pair, const Range& range, int depth) {
  CheckInterrupt();
  bool isAlong = false;
  const VekArcStretch &on1 = pair.on[0], &on2 = pair.on[1];
  VekMeetingAttributes attributes(tolerance_, GetModelTolerance());
  VekMathAttrString best("GridGlobalOptimum");
  if (options_.fastIntersection) attributes.list.AddAttribute(best);
  VekMathSetOfPointsND minima(2);
  const VekMathInterval x(on1.low, on1.high), y(on2.low, on2.high);
  const VekMathDiagnostic diagnostic =
      distance.Minimize(VekMathInterval2D(x, y), minima, &attributes.list, configuration_.Get());
  constexpr int kMostHalvings = 40;
  // A failed search throws its minima away and leaves the work to the halves. At depth 40 the
  // halving stops and whatever minima the solver gave are used, which bounds the recursion.
  if (diagnostic != VekMathOK && depth < kMostHalvings) {
    for (const VekStretchPair& half : VekHalveStretches(curve_, pair, tolerance_))
      isAlong = SolveArcs(distance, whole, half, range, depth + 1) || isAlong;
    return isAlong;
  }
  for (int i = 0; i < minima.GetNumberOfPoints(); ++i) {
    double u = minima[i][0], v = minima[i][1];
    if (depth > 0) {  // what ended where the stretch was cut goes on to its own end
      const VekMathAttrScaleOption scale(2, 1);
      // Newton starts from the minimum of the part but may move within the whole stretch. So a
      // minimum that merely sat on a cut can slide to its real place, and two halves that reach
      // the same one are merged by IsKnown.
      MinimizeNewtonFunctionXY(distance, u, v, whole.on[0].low, whole.on[0].high, whole.on[1].low, whole.on[1].high,
                               GetModelTolerance(), &scale, configuration_.Get());
    }
    // In the fast mode only minima strictly inside the stretches count, so one exactly on a border
    // is skipped.
    if (options_.fastIntersection && !(u > on1.low && u < on1.high && v > on2.low && v < on2.high)) continue;
    const VekCrvParam place[] = {curve_[0]->CreateParam(u, on1.arc), curve_[1]->CreateParam(v, on2.arc)};
    // Once one minimum is flat, the rest are not tested. IsFlat gets just the two parameters here,
    // with an empty position.
    isAlong = isAlong || IsFlat({{place[0].GetParam(), place[1].GetParam()}, {}});
    AddMeeting(place[0], place[1], range);
  }
  return isAlong;
}

// --- Storing

void VekIntersectionCrvCrvCx2::AddMeeting(VekCrvParam on1, VekCrvParam on2, const Range& range) {
  // The pointers let VekSharpenContact change both parameters in place, so the point and the
  // distance below are taken after sharpening.
  VekCrvParam* const places[2] = {&on1, &on2};
  VekSharpenContact(curve_, range.on, tolerance_, places);
  const Point point{{on1.GetParam(), on2.GetParam()}, curve_[0]->EvalPoint(on1)};
  const VekMathVector between = point.at - curve_[1]->EvalPoint(on2);
  const double square = between.SquareNorm();
  // With improved_ set, nothing is stored in points_: the pair replaces the best one if it is
  // nearer, and the tolerance plays no part.
  if (improved_) {
    const double* best = improved_->best;
    if (square < curve_[0]
                     ->EvalPoint(curve_[0]->CreateParam(best[0]))
                     .SquareDistanceTo(curve_[1]->EvalPoint(curve_[1]->CreateParam(best[1]))))
      improved_->best[0] = point.w[0], improved_->best[1] = point.w[1];
    return;
  }
  // Written as a negation so that a NaN distance is rejected as well.
  if (!(square <= tolerance_ * tolerance_)) return;
  // A pair within the tolerance but not really close may be just the rim of a nearer place beyond
  // an end of its arc. If either curve gets nearer next door, this pair is dropped. Each curve is
  // given the vector from the other's point to its own, hence the minus sign for the second.
  if (square > VekArcsSideBySide::kMeets * VekArcsSideBySide::kMeets * tolerance_ * tolerance_ &&
      (VekGetsNearerNextDoor(curve_[0], on1, between, range.on[0]) ||
       VekGetsNearerNextDoor(curve_[1], on2, -between, range.on[1])))
    return;
  if (!IsKnown(point)) points_.push_back(point);
}

// Returns whether there was anything shared, not whether a point was added: ends that were known
// already still count as success for RunAnalytic.
bool VekIntersectionCrvCrvCx2::AddSharedEnds(const std::vector<VekSharedArcs>& shared) {
  for (const VekSharedArcs& part : shared)
    for (const double* const end : {part.from, part.to}) {
      const Point point{{end[0], end[1]}, curve_[0]->EvalPoint(curve_[0]->CreateParam(end[0]))};
      if (!IsKnown(point)) points_.push_back(point);
    }
  return !shared.empty();
}

void VekIntersectionCrvCrvCx2::NumberPlaces() {
  if (!places_) places_ = std::make_unique<VekMeetingPlaces>();
  // Number i in places_ stands for points_[i], so adding goes on from the current size and in the
  // same order. Code that erases or reorders numbered points must reset places_ first, and it is
  // then built again from the start.
  for (size_t i = places_->GetSize(); i < points_.size(); ++i) places_->Add(points_[i].at, points_[i].w);
}

bool VekIntersectionCrvCrvCx2::IsKnown(const Point& point) const {
  // Numbered points are looked up by place, and those added since are compared one by one. With
  // 500 points of which 480 are numbered, the scan below covers 20; without places_ it covers all
  // of them.
  if (places_ && places_->Hold(
                     point.at, point.w, tolerance_, [&](size_t i) { return IsSame(points_[i], point); },
                     [&](int side, size_t i) { return IsSameOnCurve(side, point.w[side], points_[i].w[side]); }))
    return true;
  return std::any_of(points_.begin() + static_cast<std::ptrdiff_t>(places_ ? places_->GetSize() : 0), points_.end(),
                     [&](const Point& known) { return IsSame(known, point); });
}

bool VekIntersectionCrvCrvCx2::IsSame(const Point& known, const Point& point) const {
  // Being close in space is not enough. A curve that crosses itself passes one spot at two
  // parameters, and these count as two meetings. The distance is tested first because it is the
  // cheapest.
  return known.at.SquareDistanceTo(point.at) <= tolerance_ * tolerance_ && IsSameOnCurve(0, point.w[0], known.w[0]) &&
         IsSameOnCurve(1, point.w[1], known.w[1]);
}

// For two places that are close in space: returns whether the curve stays there between them. The ends of a closed
// curve are one place.
bool VekIntersectionCrvCrvCx2::IsSameOnCurve(int side, double candidate, double known) const {
  const VekCurve* curve = curve_[side];
  if (IsOnePlace(side, candidate, known)) return true;
  // On a closed curve from 0 to 10, the parameters 9.9999 and 0.0001 are far apart as numbers.
  // They are one place if 0 to 0.0001 and 9.9999 to 10 each are.
  return curve->IsClosed() && IsOnePlace(side, curve->GetStartLimit().GetParam(), std::min(candidate, known)) &&
         IsOnePlace(side, std::max(candidate, known), curve->GetEndLimit().GetParam());
}

/*
 * Finds the feet of a point on a curve: places where the line from the point meets the curve at a
 * right angle or, with a direction given, where a line along that direction meets it. RunOperator
 * clears old results, then takes one of three ways: an intersection with a temporary line, a
 * closed formula for lines and circles, or a numeric search arc by arc. AddPoint drops duplicates
 * among single feet, and AddStretch joins ranges in which each place is a foot. The results are
 * read after the run by stepping with NextPoint and NextCurve, on which the getters rely.
 */
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "SolveFunctionX.h"
#include "VekDistanceTrend.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekLeavesStart.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSearchedPart.h"
#include "VekSoftwareConfiguration.h"
#include "VekTemporary.h"
#include "VekWinding.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

VekProjectionPtCrvCx2::VekProjectionPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint& point, const VekCurve* curve,
                                             const VekMathDirection* direction)
    : VekProjectionPtCrv(factory), curve_(curve), point_(point), configuration_(configuration) {
  if (!factory || !curve) VekOzmnull();
  if (direction) direction_ = *direction;
  tolerance_ = GetModelTolerance().Resolution();
  if (!curve) return;
  // The call is qualified because an override in a derived class is not yet in place during
  // construction. SetLimits clears hasCurrentLimits_, so the flag must be set after it.
  VekProjectionPtCrvCx2::SetLimits(curve->GetLimits());
  hasCurrentLimits_ = true;
}

VekProjectionPtCrvCx2::~VekProjectionPtCrvCx2() = default;

// --- Options and results

void VekProjectionPtCrvCx2::SetLimits(const VekCrvLimits& limits) {
  hasNoRange_ = limits.IsEmpty();
  hasCurrentLimits_ = false;
  limits.GetExtremities(low_, high_);
  // Later steps rely on low_ <= high_, for example std::clamp in RunOnMathCurve.
  if (high_ < low_) std::swap(low_, high_);
}

// Results belong to one point, so a new one drops them and rewinds both cursors. RunOperator also
// calls this to start afresh and to clear up after an exception.
void VekProjectionPtCrvCx2::SetPoint(const VekMathPoint& point) {
  point_ = point;
  points_.clear(), distances_.Clear(), curves_.clear();
  BeginningPoint(), BeginningCurve();
}

// After the last foot the cursor falls back to -1, so the getters refuse again and a further call
// begins anew.
bool VekProjectionPtCrvCx2::NextPoint() {
  if (++currentPoint_ < GetNumberOfPoints()) return true;
  currentPoint_ = -1;
  return false;
}

bool VekProjectionPtCrvCx2::NextCurve() {
  if (++currentCurve_ < GetNumberOfCurves()) return true;
  currentCurve_ = -1;
  return false;
}

// Feet are handed out in the reverse of their stored order: with three of them, cursor 0 gives
// points_[2] and cursor 2 gives points_[0].
const VekProjectionPtCrvCx2::Foot& VekProjectionPtCrvCx2::GetCurrentPoint(const char* first, const char* getter) const {
  if (currentPoint_ < 0 || currentPoint_ >= GetNumberOfPoints())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, first, getter);
  return points_[points_.size() - 1 - static_cast<size_t>(currentPoint_)];
}

double VekProjectionPtCrvCx2::GetDistance() const { return GetCurrentPoint("NextPoint", "GetDistance").distance; }

VekCrvParam& VekProjectionPtCrvCx2::GetParam(VekCrvParam& param) const {
  return param = GetCurrentPoint("NextPoint", "GetParam").param;
}

VekCartesianPoint* VekProjectionPtCrvCx2::GetCartesianPoint() {
  const Foot& foot = GetCurrentPoint("CartesianPoint", "GetCartesianPoint");
  if (!GetFactory()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "CartesianPoint", "GetCartesianPoint");
  return GetFactory()->CreateCartesianPoint(curve_->EvalPoint(foot.param));
}

VekPointOnCurve* VekProjectionPtCrvCx2::GetPointOnCurve() {
  const Foot& foot = GetCurrentPoint("PointOnCurve", "GetPointOnCurve");
  if (!GetFactory()) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "PointOnCurve", "GetPointOnCurve");
  return GetFactory()->CreatePointOnCurve(foot.param, const_cast<VekCurve*>(curve_.Get()));
}

VekCrvLimits& VekProjectionPtCrvCx2::GetCurveBoundary(VekCrvLimits& limits) const {
  if (currentCurve_ < 0 || currentCurve_ >= GetNumberOfCurves())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "ListOfPointOnCurve", "GetCurveBoundary");
  return limits = curves_[curves_.size() - 1 - static_cast<size_t>(currentCurve_)];
}

// --- The run

int VekProjectionPtCrvCx2::RunOperator() {
  SetPoint(point_);  // a second run finds everything anew
  if (VekReportIf(!VekIsGiven(curve_) || !GetFactory())) return 0;
  VekRequireFinite(*this, "VekPoint", point_, low_, high_, tolerance_);
  if (hasNoRange_) return 0;
  if (!curve_->HasMathCurve()) VekGetSearchedPart(*curve_, VekCrvLimits(low_, high_)).GetExtremities(low_, high_);
  try {
    if (direction_)
      RunAlongDirection();
    else if (!RunOnMathCurve())
      RunOnArcs();
  } catch (...) {  // some feet would look like all of them
    SetPoint(point_);
    throw;
  }
  return 0;
}

bool VekProjectionPtCrvCx2::RunOnMathCurve() {
  if (!curve_->HasMathCurve()) return false;
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  const double low = low_.GetParam(), high = high_.GetParam(), same = GetModelTolerance().Epsg();
  const auto add = [&](double t) { AddPoint(curve_->CreateParam(std::clamp(t, low, high))); };
  // The tolerance as a step of the parameter: with speed 2 and tolerance 0.001, reach is 0.0005. A
  // speed of zero would divide by zero, hence the other case.
  const double speed = curve_->EvalFirstDeriv(low_).Norm(), reach = speed > 0 ? tolerance_ / speed : 0;  // all along it
  if (const auto* line = dynamic_cast<const VekMathLine*>(form.get())) {
    double t;
    line->Project(point_, t);
    if (t >= low - reach && t <= high + reach) add(t);
    return true;
  }
  const auto* circle = dynamic_cast<const VekMathCircle*>(form.get());
  if (!circle) return false;
  double foot;
  if (!circle->Project(point_, foot, GetModelTolerance().Epsg())) {  // on the axis
    AddStretch(low_, high_);
    return true;
  }
  const double period = circle->GetPeriod();
  for (const double place : {foot, foot + 0.5 * period}) {  // the nearest and the farthest one
    const double margin = std::max(same, reach);
    // Shifts the foot by whole periods to the first place not below low - margin. With low 10,
    // high 14, period 6 and a tiny margin, foot 1 moves up by ceil(1.5) = 2 periods to 13, and its
    // opposite 4 by one period to 10; both are kept.
    const double t = place + period * std::ceil((low - margin - place) / period);
    if (t <= high + margin) add(t);
  }
  return true;
}

void VekProjectionPtCrvCx2::RunOnArcs() {
  double from, to;
  int first, last;
  VekCrvLimits limits(low_, high_);
  const std::optional<VekWinding> winding = VekWinding::Find(*curve_, limits);
  if (winding) limits = winding->GetTurnsWithFeet(point_);
  limits.GetLocalExtremities(from, to, first, last);
  std::vector<int> joints;  // arcs that begin where another one ends
  VekDistanceTrend(*curve_, point_).VisitArcs(limits, [&](int arc, int, int sense) {
    VekCrvLimits span;
    if (sense == 0) curve_->GetArcLimits(arc, span);
    if (sense != 0 || (span.IsEmpty() && arc != first && arc != last)) return;
    double low = arc == first ? from : span.GetLow().GetLocalParam();
    const double high = arc == last ? to : span.GetHigh().GetLocalParam();
    // The formula changes where a curve on a surface enters another patch, and where the definition ends.
    const double shift = curve_->CreateParam(low, arc).GetParam() - low;
    std::vector<double> breaks;
    VekAddPatchCrossings(curve_, low + shift, high + shift, breaks);
    if (winding) winding->AddStops(low + shift, high + shift, breaks);
    // Crossings and stops are found by the global parameter, while the search works with the local
    // one: if local 0.2 is global 3.2, shift is 3 and a break at 3.5 becomes 0.5.
    for (double& t : breaks) t -= shift;
    if (!span.IsEmpty())
      for (const VekCrvParam& end : {span.GetLow(), span.GetHigh()}) breaks.push_back(end.GetLocalParam());
    std::sort(breaks.begin(), breaks.end());
    for (const double t : breaks) {
      // Breaks on or outside the stretch and repeated ones are passed over. From 0 to 1, the
      // breaks 0, 0.4, 0.4 and 1 give the searches 0 to 0.4 and, after the loop, 0.4 to 1.
      if (t <= low || t >= high) continue;
      SearchStretch(arc, low, t);
      low = t;
    }
    SearchStretch(arc, low, high);
    // Joint n lies between arcs n - 1 and n, and a searched arc notes both of its joints. Arcs 1
    // to 3 thus give 2, 2, 3, 3, and unique, which removes equal neighbours, leaves 2 and 3.
    if (arc > first) joints.push_back(arc);
    if (arc < last) joints.push_back(arc + 1);
  });
  joints.erase(std::unique(joints.begin(), joints.end()), joints.end());
  for (const int arc : joints) {
    VekCrvLimits before, behind;
    curve_->GetArcLimits(arc - 1, before), curve_->GetArcLimits(arc, behind);
    if (before.IsEmpty() || behind.IsEmpty()) continue;
    MendJoint(curve_->CreateParam(before.GetHigh().GetLocalParam(), arc - 1),
              curve_->CreateParam(behind.GetLow().GetLocalParam(), arc));
  }
  const bool isClosed = curve_->EvalPoint(low_).DistanceTo(curve_->EvalPoint(high_)) <= tolerance_;
  // If the closed curve runs on smoothly through its ends, they are no real limits, and TestLimits
  // is left out.
  if (isClosed && MendJoint(high_, low_)) return;
  if (testsLimits_) TestLimits();
}

// Where the arcs of an imported curve join, rounding leaves slight kinks. A foot there may be lost between both arcs,
// or each of them has one.
bool VekProjectionPtCrvCx2::MendJoint(const VekCrvParam& before, const VekCrvParam& behind) {
  struct Side {
    VekMathVector along;
    double slope, bend;  // of half the squared distance
    double step;         // to the foot, by the parameter
  } sides[2];
  for (const int k : {0, 1}) {
    VekMathPoint at;
    VekMathVector bend;
    Side& side = sides[k];
    curve_->Eval(k == 0 ? before : behind, VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &side.along, &bend);
    // First and second derivative of half the squared distance, which is stationary at a foot. The
    // Newton step from them estimates how far away the foot is: slope 0.02 and bend 4 give -0.005.
    side.slope = (at - point_) * side.along, side.bend = side.along * side.along + (at - point_) * bend;
    side.step = -side.slope / side.bend;
  }
  const auto& [a, b] = sides;
  constexpr double kSlight = 0.01, kNear = 100;  // a sine; resolutions
  const double lengths[] = {a.along.Norm(), b.along.Norm()};
  // False stands for a corner: the tangents differ by a sine above 0.01, about 0.57 degrees, or do
  // not point the same way. True says that the curve runs on, whether or not a foot is set.
  if (!(a.along * b.along > 0 && (a.along ^ b.along).Norm() <= kSlight * lengths[0] * lengths[1])) return false;
  const double same = GetModelTolerance().Epsg();
  // With positive bends, slopes -0.02 before and 0.01 behind send both steps beyond their own arc,
  // so the foot is lost; slopes 0.01 and -0.02 send both inward, so each arc has one.
  const bool turns = a.slope * b.slope < 0 || std::fabs(a.slope) < same * lengths[0],
             isNear = std::max(std::fabs(a.step) * lengths[0], std::fabs(b.step) * lengths[1]) <= kNear * tolerance_;
  if (!turns || !isNear || !(a.bend * b.bend > 0)) return true;
  constexpr double kTimes = 2;
  const double low = before.GetParam() + kTimes * std::min(a.step, 0.) - tolerance_ / lengths[0],
               high = behind.GetParam() + kTimes * std::max(b.step, 0.) + tolerance_ / lengths[1];
  // Two separate ranges are tested because at the seam of a closed curve before is high_ and
  // behind is low_. With before at 5 and a step of -0.01, feet from about 4.98 to 5 go.
  std::erase_if(points_, [&](const Foot& foot) {
    const double w = foot.param.GetParam();
    return (w >= low && w <= before.GetParam()) || (w >= behind.GetParam() && w <= high);
  });
  const auto next =  // the end of a closed curve comes last
      std::ranges::find_if(points_, [&](const Foot& foot) { return before <= behind && foot.param > behind; });
  points_.insert(next, {behind, point_.DistanceTo(curve_->EvalPoint(behind))});
  // distances_ refers to feet by their index, which the erasing and inserting may have shifted, so
  // it is built again.
  distances_.Clear();
  for (size_t i = 0; i < points_.size(); ++i) distances_.Add(points_[i].distance, i);
  return true;
}

// Around the centre of an arc, as on the axis of a circle, each place is a foot. There the equation is mere rounding,
// with any number of roots.
bool VekProjectionPtCrvCx2::IsAllFeet(int arc, double low, double high) const {
  const auto locate = [&](double share) { return curve_->CreateParam(std::lerp(low, high, share), arc); };
  const auto isFoot = [&](double share) {
    VekMathPoint at;
    VekMathVector along;
    curve_->Eval(locate(share), VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    return std::fabs((at - point_) * along) <= GetModelTolerance().Epsg() * along.Norm();
  };
  return isFoot(0) && isFoot(1) && VekHoldsBetween(isFoot) &&
         VekLeavesStart(GetModelTolerance().Resolution(),
                        [&](double share) { return curve_->EvalPoint(locate(share)); });
}

void VekProjectionPtCrvCx2::SearchStretch(int arc, double low, double high) {
  CheckInterrupt();
  if (IsAllFeet(arc, low, high)) return AddStretch(curve_->CreateParam(low, arc), curve_->CreateParam(high, arc));
  double point[3];
  point_.GetCoord(point);
  const VekTolerance& tolerance = GetModelTolerance();
  const std::unique_ptr<VekMathFunctionX> equation(
      VekCreateEquationProjectionPtCrv(configuration_.Get(), tolerance, point, curve_, arc));
  if (!equation) return VekOzmnull();
  const VekSearchAttributes attributes(tolerance, 1);
  VekMathSetOfPointsND roots(1, 10);
  const VekMathDiagnostic result =
      SolveFunctionX(*equation, VekMathInterval(low, high), roots, &attributes.list, 1, configuration_.Get());
  if (result == VekMathNullFunction && roots.GetNumberOfPoints() == 0)
    return AddStretch(curve_->CreateParam(low, arc), curve_->CreateParam(high, arc));
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i) AddPoint(curve_->CreateParam(roots[i][0], arc));
  // Rounding can put a foot where two arcs meet just beyond the end of either.
  for (const double end : {low, high}) {
    const VekCrvParam place = curve_->CreateParam(end, arc);
    VekMathPoint at;
    VekMathVector along;
    curve_->Eval(place, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    const bool isFoot = std::fabs((point_ - at) * along) < tolerance.Epsg() * along.Norm();
    // The limits of the whole range are left to TestLimits, which runs if testsLimits_ is set.
    // AddPoint drops an end that is already known as a root or from the neighbouring arc.
    if (isFoot && place != low_ && place != high_) AddPoint(place);
  }
}

// An end counts when moving it by the tolerance makes it a foot.
void VekProjectionPtCrvCx2::TestLimits() {
  for (const VekCrvParam& end : {low_, high_}) {
    const bool isInStretch = std::any_of(curves_.begin(), curves_.end(), [&](const VekCrvLimits& stretch) {
      return stretch.IsContaining(end, GetModelTolerance().Epsg());
    });
    const VekMathVector along = curve_->EvalFirstDeriv(end);
    const double offset = (point_ - curve_->EvalPoint(end)) * along;
    // Squared to spare a root: with a tangent of length 2 and an offset of 0.001, the shift along
    // the tangent is 0.0005, within a tolerance of 0.001. Where the tangent is zero, the end
    // counts.
    if (!isInStretch && offset * offset <= along.SquareNorm() * tolerance_ * tolerance_) AddPoint(end);
  }
}

void VekProjectionPtCrvCx2::RunAlongDirection() {
  // The part of the line that passes the curve.
  const VekMathBox box = curve_->GetBoundingBox(VekCrvLimits(low_, high_));
  VekMathPoint ends[2];
  box.GetLow(ends[0]), box.GetHigh(ends[1]);
  double from = HUGE_VAL, to = -HUGE_VAL;
  for (int corner = 0; corner < 8; ++corner) {
    VekMathPoint at;
    // The bits of corner choose low or high for each axis; 5, binary 101, takes high x, low y and
    // high z.
    for (int c = 0; c < 3; ++c) at[c] = ends[(corner >> c) & 1][c];
    const double w = (at - point_) * *direction_;
    from = std::min(from, w), to = std::max(to, w);
  }
  // The line must reach past the curve and keep a length even if the box is flat along the
  // direction. From 2 to 22 with tolerance 0.001, the margin is 0.2 and the line runs from 1.8 to
  // 22.2.
  const double margin = std::max(0.01 * (to - from), 100 * tolerance_);
  VekGeoFactory* const factory = GetFactory();
  const VekTemporary<VekLine> line(
      factory->CreateLine(point_ + *direction_ * (from - margin), point_ + *direction_ * (to + margin)));
  VekIntersectionCrvCrvCx2 meeting(factory, configuration_.Get(), line.get(), const_cast<VekCurve*>(curve_.Get()));
  const VekCrvLimits limits(low_, high_, 1);
  meeting.UseLimits(nullptr, &limits);
  meeting.SetTolerance(tolerance_);
  meeting.Run();
  for (meeting.BeginningPoint(); meeting.NextPoint();) AddPoint(meeting.GetCurveParam(curve_, 2));
  for (meeting.BeginningCurve(); meeting.NextCurve();) {
    const VekCrvLimits stretch = meeting.GetCurveLimits(curve_);
    AddStretch(stretch.GetLow(), stretch.GetHigh());
  }
}

// --- Solutions

void VekProjectionPtCrvCx2::AddPoint(const VekCrvParam& param) {
  const double distance = point_.DistanceTo(curve_->EvalPoint(param));
  bool isKnown = false;
  // Two places within 2 * tolerance_ of each other differ by no more than that in their distance
  // from the point, so the costlier comparison is kept for these feet.
  distances_.VisitNear(distance, 2 * tolerance_,
                       [&](size_t i) { isKnown = isKnown || IsOnePlace(points_[i].param, param); });
  // The index is taken before push_back, so it is that of the new foot.
  if (!isKnown) distances_.Add(distance, points_.size()), points_.push_back({param, distance});
}

bool VekProjectionPtCrvCx2::IsOnePlace(const VekCrvParam& a, const VekCrvParam& b) const {
  if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), a, b, curve_, tolerance_, 0)) return true;
  const double same = GetModelTolerance().Epsg();
  const VekCrvParam &first = std::min(a, b), &second = std::max(a, b);
  const bool isClosed = curve_->EvalPoint(low_).DistanceTo(curve_->EvalPoint(high_)) <= tolerance_;
  if (isClosed && std::fabs(first - low_) <= same && std::fabs(second - high_) <= same) return true;
  // A centre of curvature has one foot, but rounding may make several of it.
  constexpr double kNoise = 2e-15;
  const auto getSize = [](const VekMathPoint& p) { return std::fabs(p[0]) + std::fabs(p[1]) + std::fabs(p[2]); };
  const auto areAllFeet = [&](const VekCrvParam& from, const VekCrvParam& to) {
    return VekHoldsBetween([&](double share) {
      VekCrvParam between;
      between.SetParam(share, from, to);
      const VekMathPoint there = curve_->EvalPoint(between);
      const VekMathVector along = curve_->EvalFirstDeriv(between);
      return std::fabs((point_ - there) * along) <= kNoise * (getSize(point_) + getSize(there)) * along.Norm();
    });
  };
  // On a closed curve the way round through the ends counts too. For feet at 0.1 and 9.9 in 0 to
  // 10, that is 0 to 0.1 and 9.9 to 10.
  return areAllFeet(first, second) || (isClosed && areAllFeet(low_, first) && areAllFeet(second, high_));
}

// Stretches that follow each other are one.
void VekProjectionPtCrvCx2::AddStretch(const VekCrvParam& low, const VekCrvParam& high) {
  // Looks at the last stretch alone, so joining needs them in ascending order: 0 to 0.4 and then
  // 0.4 to 1 become 0 to 1.
  if (!curves_.empty() && std::fabs(low - curves_.back().GetHigh()) <= GetModelTolerance().Epsg())
    curves_.back().SetHigh(high);
  else
    curves_.emplace_back(low, high);
}

// The results for a stretch of the curve that lies on the surface.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "VekCrvSurSearch.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekLocked.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

VekPCurve* VekIntersectionCrvSurCx2::GetPCurve() {
  VekCrvSurResultCurve& solution = GetCurrentCurve("GetPCurve");
  if (!solution.GetPCurve()) solution.StorePCurve(CreatePCurve(solution));
  return solution.HandOutPCurve();
}

VekPCurve* VekIntersectionCrvSurCx2::CreatePCurve(const VekCrvSurResultCurve& solution) {
  double first[3], last[3];
  solution.GetFirst(first), solution.GetLast(last);
  if (solution.IsLinear())
    return GetFactory()->CreatePLine(surface_->CreateParam(first[1], first[2]), surface_->CreateParam(last[1], last[2]),
                                     surface_);
  if (VekPCurve* const circle = CreatePCircle(solution)) return circle;
  VekMathSetOfPointsND params(1), points(3), slopes(3), bends(3);
  FillQuintic(solution, params, points, slopes, bends);
  return GetFactory()->CreatePSpline(params, points, slopes, bends, 1, 2, surface_);
}

// A circle that lies in a plane. Null for other curves and surfaces. It may run backwards.
VekPCurve* VekIntersectionCrvSurCx2::CreatePCircle(const VekCrvSurResultCurve& solution) const {
  if (level_ < VekOzmVersionLevel_IntCrvSur_PCircleCreation_Step1 || !baseSurface_->IsATypeOf(VekPlane::kType) ||
      !curve_->HasMathCurve())
    return nullptr;
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  if (!form || !form->IsATypeOf(VekMathCurve::kCircle)) return nullptr;
  const auto& base = static_cast<const VekPlane&>(*baseSurface_);
  const double unit = std::fabs(base.GetMap(1).unit);
  if (std::fabs(base.GetMap(2).unit) != unit) return nullptr;  // an ellipse in its parameters
  const double radius = static_cast<const VekMathCircle&>(*form).GetRadius() * unit;
  const double from = solution.GetFirstParam(), to = solution.GetLastParam();
  const auto getPlace = [&](double share) {
    VekSurParam place;
    VekMathPlane plane;
    base.GetPlane(plane);
    const VekMathPoint on = curve_->EvalPoint(curve_->CreateParam(from + share * (to - from)));
    baseSurface_->InvertPoint(Projection(on, plane), place);
    return place;
  };
  const VekSurParam start = getPlace(0), middle = getPlace(0.5), end = getPlace(1);
  if (curve_->EvalPoint(curve_->CreateParam(from)).DistanceTo(curve_->EvalPoint(curve_->CreateParam(to))) > tolerance_)
    return GetFactory()->CreatePCircle(start, middle, end, surface_);
  // All round, from the place where the curve starts.
  VekSurParam centre = start;
  centre.SetParam(0.5, 0.5, start, middle);
  const double angle = std::atan2(start.GetParamV() - centre.GetParamV(), start.GetParamU() - centre.GetParamU());
  return GetFactory()->CreatePCircle(radius, centre, angle, angle + Vek2PI, surface_);
}

VekBoolean VekIntersectionCrvSurCx2::GetDataForQuintic(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                                       VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetDataForQuintic");
  if (solution.IsLinear()) return 0;
  if (!solution.GetPoints()) {
    VekOzmnull();
    return 0;
  }
  FillQuintic(solution, params, points, first, second);
  return 1;
}

namespace {

struct Knot {
  VekCrvSurNode node;
  double bend[2];
  bool isTip = false;  // one point of the surface for all values of a parameter
};

// The quintic between two knots at a share of the way.
void Interpolate(const Knot& a, const Knot& b, double t, double uv[2]) {
  const double h = b.node.w - a.node.w, t3 = t * t * t, s = 1 - t, s3 = s * s * s;
  const double value0 = s3 * (1 + 3 * t + 6 * t * t), value1 = t3 * (1 + 3 * s + 6 * s * s);
  const double slope0 = s3 * t * (1 + 3 * t), slope1 = -t3 * s * (1 + 3 * s);
  const double bend0 = 0.5 * s3 * t * t, bend1 = 0.5 * t3 * s * s;
  for (int k = 0; k < 2; ++k)
    uv[k] = value0 * a.node.uv[k] + value1 * b.node.uv[k] + h * (slope0 * a.node.slope[k] + slope1 * b.node.slope[k]) +
            h * h * (bend0 * a.bend[k] + bend1 * b.bend[k]);
}

}  // namespace

// Rows over the curve's own parameter, as many as the spline needs to follow the curve.
void VekIntersectionCrvSurCx2::FillQuintic(const VekCrvSurResultCurve& solution, VekMathSetOfPointsND& params,
                                           VekMathSetOfPointsND& points, VekMathSetOfPointsND& first,
                                           VekMathSetOfPointsND& second) {
  const VekLocked<const VekCurve> lock(curve_);
  const VekMathSetOfPointsNDTwoTangents& track = *solution.GetPoints();
  VekCrvSurFollower follower;
  const VekCrvLimits limits(solution.GetFirstParam(), solution.GetLastParam(), curve_->GetParamReference());
  follower.Set(*curve_, limits, *baseSurface_, surLimits_, tolerance_);
  const auto complete = [&](Knot& knot) {
    const bool isFound = follower.Evaluate(knot.node);
    follower.GetBend(knot.node, knot.bend);
    return isFound;
  };
  constexpr double kLeast = 1e-3;  // parts of the tolerance between two knots: rounding would bend a shorter arc
  const auto getLength = [](const Knot& a, const Knot& b) {
    return (b.node.w - a.node.w) * std::max(a.node.speed, b.node.speed);
  };
  std::vector<Knot> knots, waiting;  // the last of those waiting comes next
  for (int i = track.GetNumberOfPoints() - 1; i >= 0; --i) {
    Knot knot;
    follower.PlaceAt(knot.node, track[i][0]);
    knot.node.uv[0] = track[i][1], knot.node.uv[1] = track[i][2];
    VekMathVector su, sv;
    baseSurface_->EvalFirstDeriv(baseSurface_->CreateParam(track[i][1], track[i][2]), su, sv);
    complete(knot);
    constexpr double kNone = 1e-6;  // of the other derivative
    knot.isTip = std::min(su.Norm(), sv.Norm()) <= kNone * std::max(su.Norm(), sv.Norm());
    if (knot.isTip) {  // the foot of a curve a hair beside a tip would go round it
      knot.node.uv[0] = track[i][1], knot.node.uv[1] = track[i][2];
      knot.node.size[0] = su.Norm(), knot.node.size[1] = sv.Norm();
    }
    if (!waiting.empty() && getLength(knot, waiting.back()) <= kLeast * tolerance_) {
      if (i > 0) continue;
      if (waiting.size() > 1) waiting.pop_back();  // both ends of the track stay
    }
    waiting.push_back(knot);
  }
  // At a pole the curve leaves along a meridian: there a longitude has no derivatives.
  const auto isPole = [&](const Knot& knot, int k, double around = 1) {
    return knot.node.size[k] * (follower.high[k] - follower.low[k]) <= around * tolerance_;
  };
  for (const bool isStart : {true, false})
    for (int k = 0; k < 2; ++k) {
      const auto getPlace = [&](int i) { return isStart ? waiting.end() - 1 - i : waiting.begin() + i; };
      if (waiting.size() < 2 || !isPole(*getPlace(0), k)) continue;
      constexpr double kAround = 5;  // in tolerances
      const double around = getPlace(0)->isTip ? kAround : 1;
      while (waiting.size() > 2 && isPole(*getPlace(1), k, around)) waiting.erase(getPlace(1));
      Knot &end = *getPlace(0), &next = *getPlace(1);
      end.node.slope[k] = (next.node.uv[k] - end.node.uv[k]) / (next.node.w - end.node.w);
      VekMathVector su, sv;
      baseSurface_->EvalFirstDeriv(baseSurface_->CreateParam(end.node.uv[0], end.node.uv[1]), su, sv);
      const VekMathVector &meridian = k ? su : sv,
                          along = curve_->EvalFirstDeriv(curve_->CreateParam(end.node.local, end.node.arc));
      if (meridian.SquareNorm() > 0) end.node.slope[1 - k] = along * meridian / meridian.SquareNorm();
      end.bend[0] = end.bend[1] = 0;
    }
  knots.push_back(waiting.back()), waiting.pop_back();
  const auto isNear = [&](const double uv[2], const VekCrvSurNode& node) {
    return baseSurface_->EvalPoint(baseSurface_->CreateParam(uv[0], uv[1])).DistanceTo(node.place) <= tolerance_;
  };
  const std::vector<double> corners = follower.FindCorners();
  // A spline has no corners, but it can turn within the least way. Knots just before and behind a corner leave both
  // sides as they are. Returns the next one between two knots.
  const auto findBesideCorner = [&](const Knot& a, const Knot& b, double& w) {
    const double beside = 0.45 * kLeast * tolerance_ / std::max(a.node.speed, b.node.speed);
    for (auto corner = std::ranges::lower_bound(corners, a.node.w); corner != corners.end() && *corner <= b.node.w;
         ++corner)
      for (const double at : {*corner - beside, *corner + beside})
        if (at > a.node.w + 0.1 * beside && at < b.node.w - 0.1 * beside) {
          w = at;
          return true;
        }
    return false;
  };
  constexpr double kDeviation = 0.02;  // parts of the tolerance by which the spline may leave the foot of the curve
  while (!waiting.empty()) {
    VekMathInterruption::Check();
    const Knot a = knots.back(), b = waiting.back();
    double worst = 0;
    Knot middle;
    for (const double share : {0.25, 0.75, 0.5}) {
      double uv[2];
      Interpolate(a, b, share, uv);
      follower.PlaceAt(middle.node, a.node.w + share * (b.node.w - a.node.w));
      middle.node.uv[0] = uv[0], middle.node.uv[1] = uv[1];
      bool isFound = follower.Evaluate(middle.node);
      // Beside a tip, the guess may lie on the other side of the surface, or rounding has bent it away.
      for (const double other : {1., share, 0.}) {
        if (isFound && middle.node.distance <= tolerance_) break;
        VekCrvSurNode node = middle.node;
        for (int k = 0; k < 2; ++k) node.uv[k] = std::lerp(a.node.uv[k], b.node.uv[k], other);
        if (follower.Evaluate(node) && (!isFound || node.distance < 0.1 * middle.node.distance))
          middle.node = node, isFound = true;
      }
      if (!isFound) continue;
      if ((a.isTip || b.isTip) && isNear(uv, middle.node)) continue;
      for (int k = 0; k < 2; ++k) worst = std::max(worst, std::fabs(middle.node.uv[k] - uv[k]) * middle.node.size[k]);
    }
    if (worst > kDeviation * tolerance_ && getLength(a, b) > kLeast * tolerance_) {
      if (double w; findBesideCorner(a, b, w)) {
        const double share = (w - a.node.w) / (b.node.w - a.node.w);
        for (int k = 0; k < 2; ++k) middle.node.uv[k] = std::lerp(a.node.uv[k], b.node.uv[k], share);
        follower.PlaceAt(middle.node, w);
      }
      complete(middle);
      waiting.push_back(middle);
    } else {
      knots.push_back(b);
      waiting.pop_back();
    }
  }
  // In a corner between tangent sides the surface has no normal. There a foot has no derivatives but what rounding
  // makes of them, and the shortest arc may swing out as far as the surface is wide.
  constexpr double kShort = 0.1;  // in tolerances
  const auto swingsOut = [&](const Knot& a, const Knot& b) {
    return !VekHoldsBetween([&](double share) {
      double uv[2];
      Interpolate(a, b, share, uv);
      return isNear(uv, b.node);
    });
  };
  for (const bool isStart : {true, false}) {
    const auto getKnot = [&](size_t i) -> Knot& { return knots[isStart ? i : knots.size() - 1 - i]; };
    size_t sound = 0;  // the first knot behind such arcs
    for (size_t i = 1; i < knots.size() && std::fabs(getLength(getKnot(0), getKnot(i))) <= kShort * tolerance_; ++i)
      if (swingsOut(getKnot(i - 1), getKnot(i))) sound = i;
    if (sound == 0) continue;
    Knot& end = getKnot(0);
    const Knot& next = getKnot(sound);
    for (int k = 0; k < 2; ++k) {
      end.node.slope[k] = (next.node.uv[k] - end.node.uv[k]) / (next.node.w - end.node.w);
      end.bend[k] = 0;
    }
    const auto inner = isStart ? knots.begin() + 1 : knots.end() - static_cast<long>(sound);
    knots.erase(inner, inner + static_cast<long>(sound) - 1);
  }
  params.Reset(), points.Reset(), first.Reset(), second.Reset();
  for (const Knot& knot : knots) {
    const double point[3] = {knot.node.w, knot.node.uv[0], knot.node.uv[1]};
    const double slope[3] = {1, knot.node.slope[0], knot.node.slope[1]}, bend[3] = {0, knot.bend[0], knot.bend[1]};
    params.AddPoint(point), points.AddPoint(point), first.AddPoint(slope), second.AddPoint(bend);
  }
}

VekEdgeCurve* VekIntersectionCrvSurCx2::GetEdgeCurve() {
  const VekCrvSurResultCurve& solution = GetCurrentCurve("GetEdgeCurve");
  VekPCurve* const pcurve = GetPCurve();
  if (!pcurve) {
    VekOzmnull();
    return nullptr;
  }
  const std::unique_ptr<VekEdgeCurveComputation> merge(
      VekCreateEdgeCurveComputation(GetFactory(), configuration_.Get(), curve_, pcurve));
  if (!merge) return nullptr;
  const VekCrvParam start = curve_->CreateParam(solution.GetFirstParam()),
                    end = curve_->CreateParam(solution.GetLastParam());
  VekCrvParam ends[2] = {pcurve->GetStartLimit(), pcurve->GetEndLimit()};
  // A p-circle may run the other way round.
  if (pcurve->IsATypeOf(VekPCircle::kType) && !solution.IsTransferred() &&
      (curve_->EvalPoint(start).DistanceTo(pcurve->EvalPoint(ends[0])) > tolerance_ ||
       curve_->EvalFirstDeriv(start) * pcurve->EvalFirstDeriv(ends[0]) < 0))
    std::swap(ends[0], ends[1]);
  merge->SetParams(start, end, ends[0], ends[1]);
  merge->SetDegenerated(1);
  merge->Run();
  return merge->GetEdgeCurve();
}

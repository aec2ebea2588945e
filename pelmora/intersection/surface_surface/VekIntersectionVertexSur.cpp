/*
 * Finds where a closed ring of corners around a vertex meets a target surface. The stretches
 * between corners run in turn over a face and, straight, over the edge to the next face. Run()
 * either looks for the single point to which the ring has shrunk, or takes signed heights above
 * the target: corners on it go to mixed_, changes of sign go through AddCrossing() to onFaces_ or
 * onEdges_. The getters read what Run() has left, so it has to come first.
 */
#include "pelmora/intersection/VekIntersectionVertexSur.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "VekDebugTrace.h"
#include "VekFactoryTools.h"
#include "VekOzmOutput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"

namespace {

struct Meeting {
  double u, v, t;
};

// The value within the limits, on the other side of the seam if that is where it lies.
double Bring(double value, double low, double high, double period) {
  // With limits 0 to 6 and a period of 6.28, -0.5 becomes 5.78, while -0.1 would become 6.18 and
  // is clamped to 0. A period of 0 leaves just the clamp.
  if (value < low && value + period <= high) value += period;
  if (value > high && value - period >= low) value -= period;
  return std::clamp(value, low, high);
}

// A value between two feet, on the shorter way where the surface is closed.
double Between(double from, double to, double ratio, double period) {
  const double step = to - from;
  // With a period of 6.28, the way from 0.1 to 6.2 is -0.18, so half of it leads to 0.01. The
  // result may leave the limits; Solve() brings it back.
  return from + ratio * (period > 0 ? std::remainder(step, period) : step);
}

// Newton's method for target(u, v) = curve(t), inside the limits and between 0 and 1. `curve` gives point and slope.
bool Solve(const VekSurface& target, const VekSurLimits& limits,
           const std::function<void(double, VekMathPoint&, VekMathVector&)>& curve, double tolerance, Meeting& x) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const double periodU = target.GetPeriodU(), periodV = target.GetPeriodV();
  x.u = Bring(x.u, u0, u1, periodU), x.v = Bring(x.v, v0, v1, periodV);
  constexpr int kMostSteps = 50;  // quadratic from a near start: more steps are no convergence
  for (int step = 0; step < kMostSteps; ++step) {
    VekMathPoint place;
    VekMathVector slope, su, sv;
    curve(x.t, place, slope);
    const VekSurParam param = target.CreateParam(x.u, x.v);
    const VekMathVector gap = place - target.EvalPoint(param);
    if (gap.Norm() < tolerance) return true;
    target.EvalFirstDeriv(param, su, sv);
    const VekMathVector normal = su ^ sv;
    const double determinant = -(normal * slope);
    // Zero where the curve runs parallel to the tangent plane, or where su and sv are parallel, as
    // they can be at a pole.
    if (determinant == 0) return false;
    // gap = su du + sv dv - slope dt, by Cramer's rule
    x.u = Bring(x.u - (gap ^ sv) * slope / determinant, u0, u1, periodU);
    x.v = Bring(x.v - (su ^ gap) * slope / determinant, v0, v1, periodV);
    x.t = std::clamp(x.t + normal * gap / determinant, 0., 1.);
  }
  return false;
}

}  // namespace

VekIntersectionVertexSur* VekCreateIntersectionVertexSur(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, int n,
                                                         const VekSurface* const* faces, const VekSurParam* params,
                                                         const VekSurface* target) {
  if (VekReportMissing(factory, target) || VekReportMissingItems(n, faces, params)) return nullptr;
  return new VekIntersectionVertexSur(factory, configuration, n, faces, params, target);
}

VekIntersectionVertexSur* CreateIntersection(VekGeoFactory* factory, int n, const VekSurface* const* faces,
                                             const VekSurParam* params, const VekSurface* target, VekSkillValue skill) {
  if (VekReportMissing(factory, target) || VekReportMissingItems(n, faces, params)) return nullptr;
  return VekFinishOperator(new VekIntersectionVertexSur(factory, nullptr, n, faces, params, target), skill);
}

// A negative n counts as zero: the ranges stay valid, and Run() ends without solutions.
VekIntersectionVertexSur::VekIntersectionVertexSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   int n, const VekSurface* const* faces, const VekSurParam* params,
                                                   const VekSurface* target)
    : factory_(factory),
      configuration_(configuration),
      faces_(faces, faces + std::max(n, 0)),
      params_(params, params + 2 * std::max(n, 0)),
      target_(target) {
  if (!VekReportMissing(target)) limits_ = target->GetLimits();
}

// One of the places around the vertex, with the nearest place of the target.
struct VekIntersectionVertexSur::Corner {
  VekMathPoint place;
  VekSurParam foot;
  double height = 0;
};

void VekIntersectionVertexSur::Run() {
  // Cleared first, so that the early returns below leave nothing from a former run.
  isVertexSolution_ = false;
  onFaces_ = onEdges_ = mixed_ = Solutions();
  if (VekReportMissing(target_) || faces_.empty()) return;
  for (const VekSurface* face : faces_)
    if (VekReportMissing(face)) return;

  const double epsilon = VekToleranceOf(factory_).Resolution();
  std::vector<Corner> ring(params_.size());
  double size = 0;
  // Corners 2 k and 2 k + 1 lie on face k: corner 5 is the second one of face 2. The greatest
  // distance between two corners becomes the size.
  for (size_t k = 0; k < ring.size(); ++k) {
    ring[k].place = faces_[k / 2]->EvalPoint(params_[k]);
    for (size_t i = 0; i < k; ++i) size = std::max(size, ring[k].place.DistanceTo(ring[i].place));
  }
  // The ring has shrunk to a point: there are no stretches to cut, and one corner stands for the
  // others.
  if (size < epsilon) {
    isVertexSolution_ = FindOnTarget(ring[0].place, epsilon, true, vertex_);
    return;
  }
  // Sought without limits: a corner may lie beyond the border of the target while the crossing
  // beside it lies inside. One corner without a foot ends the run without solutions.
  for (Corner& corner : ring) {
    if (!FindOnTarget(corner.place, size, false, corner.foot)) return;
    corner.height = GetHeight(corner.place, corner.foot);
  }

  const auto isOn = [&](const Corner& corner) { return std::fabs(corner.height) < epsilon; };
  for (size_t k = 0, count = ring.size(); k < count; ++k) {
    if (!isOn(ring[k])) continue;
    // Heights of -1, 0, 2 give a positive sign, 1, 0, -2 a negative one; -1, 0, -1 stays unset. In
    // -1, 0, 0, 2, the first corner on the target gets the sign, the second none.
    const double before = ring[(k + count - 1) % count].height, after = ring[(k + 1) % count].height;
    const VekIntersectionSign sign = before <= -epsilon && after > -epsilon ? VekIntersectionSignPositive
                                     : before >= epsilon && after < epsilon ? VekIntersectionSignNegative
                                                                            : VekIntersectionSignUnset;
    mixed_.all.push_back({static_cast<int>(k), sign, ring[k].foot, VekSurParam()});
  }
  // Corners on the target are filed already and left out, so that no crossing is found twice. The
  // last corner pairs with the first.
  for (size_t k = 0; k < ring.size(); ++k) {
    const Corner &from = ring[k], &to = ring[(k + 1) % ring.size()];
    if (!isOn(from) && !isOn(to) && from.height * to.height < 0) AddCrossing(k, from, to, size);
  }
}

// Between two corners on one face, or on the edge between two faces, which is straight. `size`: of the whole ring.
void VekIntersectionVertexSur::AddCrossing(size_t rank, const Corner& from, const Corner& to, double size) {
  // Rank 4 is the stretch on face 2, rank 5 the edge from there to the next face.
  const bool isOnFace = rank % 2 == 0;
  const VekSurface& face = *faces_[rank / 2];
  // On an edge, these two belong to different faces, and `at` is never called.
  const VekSurParam &low = params_[rank], &high = params_[(rank + 1) % params_.size()];
  const double du = high.GetParamU() - low.GetParamU(), dv = high.GetParamV() - low.GetParamV();
  const auto at = [&](double t) { return face.CreateParam(low.GetParamU() + t * du, low.GetParamV() + t * dv); };
  const Way way = [&](double t, VekMathPoint& place, VekMathVector& slope) {
    if (isOnFace) {
      VekMathVector su, sv;
      face.EvalPoint(at(t), place), face.EvalFirstDeriv(at(t), su, sv);
      slope = su * du + sv * dv;
    } else {
      slope = to.place - from.place;
      place = from.place + slope * t;
    }
  };
  // Where the height would vanish if it changed evenly: -1 and 3 give 0.25. The signs differ, so
  // the divisor is not zero.
  const double ratio = from.height / (from.height - to.height);
  Meeting x{Between(from.foot.GetParamU(), to.foot.GetParamU(), ratio, target_->GetPeriodU()),
            Between(from.foot.GetParamV(), to.foot.GetParamV(), ratio, target_->GetPeriodV()), ratio};
  // If Newton's method fails, CloseIn() starts anew from both ends, whatever x holds by then. If
  // that fails too, the stretch yields no solution, just a trace.
  if (!Solve(*target_, limits_, way, VekToleranceOf(factory_).Epsg(), x)) {
    VekSurParam foot;
    if (!CloseIn(way, from.height, to.height, size, x.t, foot)) {
      VekGetDebugTrace() << (isOnFace ? "Problem in VBF, Newton did not converge\n"
                                      : "Problem in VBE, Newton did not converge\n");
      return;
    }
    foot.GetParams(x.u, x.v);
  }
  const VekIntersectionSign sign = from.height < 0 ? VekIntersectionSignPositive : VekIntersectionSignNegative;
  (isOnFace ? onFaces_ : onEdges_)
      .all.push_back(
          {static_cast<int>(rank / 2), sign, target_->CreateParam(x.u, x.v), isOnFace ? at(x.t) : VekSurParam()});
}

// About a pole, parameters are misleading. There the crossing is found by halving between both ends, with a foot at
// each step. The heights of both ends have different signs.
bool VekIntersectionVertexSur::CloseIn(const Way& way, double atLow, double atHigh, double size, double& t,
                                       VekSurParam& foot) const {
  constexpr int kMostSteps = 60;
  double low = 0, high = 1;
  for (int step = 0, lastMove = 0; step < kMostSteps && atLow != atHigh; ++step) {
    // The cut is where a straight line between both heights reaches zero, not the middle: -1 at 0
    // and 3 at 1 give 0.25.
    t = low + atLow / (atLow - atHigh) * (high - low);
    VekMathPoint place;
    VekMathVector slope;
    way(t, place, slope);
    if (!FindOnTarget(place, size, true, foot)) return false;
    // Distance ends the search, not height: a foot held at a border can have a height of zero
    // while the place lies off sideways.
    if (place.DistanceTo(target_->EvalPoint(foot)) < VekToleranceOf(factory_).Epsg()) return true;
    const double height = GetHeight(place, foot);
    // The weight of an end that stays twice is halved, so that both ends move.
    const bool movesLow = height * atLow > 0;
    if (movesLow) {
      low = t, atLow = height;
      // If the lower end moves twice in a row, a height of 3 at the other end counts as 1.5, which
      // pulls the next cut towards it.
      if (lastMove > 0) atHigh *= 0.5;
    } else {
      high = t, atHigh = height;
      if (lastMove < 0) atLow *= 0.5;
    }
    lastMove = movesLow ? 1 : -1;
  }
  return false;
}

// Above the target, on the side that its normal leaves to, or below it.
double VekIntersectionVertexSur::GetHeight(const VekMathPoint& point, const VekSurParam& foot) const {
  VekMathVector normal;
  target_->EvalNormal(foot, normal);
  return (point - target_->EvalPoint(foot)) * normal;
}

bool VekIntersectionVertexSur::FindOnTarget(const VekMathPoint& point, double tolerance, bool isLimited,
                                            VekSurParam& param) const {
  // Created unrun, since modes and limits have to be set before Run(). If nothing is found, param
  // keeps its value.
  const std::unique_ptr<VekInclusionPtSur> inclusion(
      VekCreateInclusion(factory_, configuration_.Get(), point, target_, tolerance, 1, VekSkillUnrun));
  if (!inclusion) return false;
  inclusion->SetBorderSolutionMode(true);
  if (isLimited) inclusion->SetLimits(limits_);
  inclusion->SetFastMode(true);
  inclusion->Run();
  if (!inclusion->NextPoint()) return false;
  param = inclusion->GetSurParam();
  return true;
}

bool VekIntersectionVertexSur::IsVertexSolution(VekSurParam& param) const {
  if (isVertexSolution_) param = vertex_;
  return isVertexSolution_;
}
// The outputs keep their values if there is no current solution, here and in the two getters
// below.
void VekIntersectionVertexSur::GetSurfaceParam(VekSurParam& onTarget, int& face, VekSurParam& onFace) const {
  if (const Solution* s = onFaces_.Get()) onTarget = s->onTarget, face = s->index, onFace = s->onFace;
}
void VekIntersectionVertexSur::GetSurfaceParam(int& edge, VekSurParam& onTarget) const {
  if (const Solution* s = onEdges_.Get()) edge = s->index, onTarget = s->onTarget;
}
// Here the index is that of a corner in the ring, so half of it, rounded down, is the face.
void VekIntersectionVertexSur::GetSurfaceParamMixed(int& place, VekSurParam& onTarget) const {
  if (const Solution* s = mixed_.Get()) place = s->index, onTarget = s->onTarget;
}

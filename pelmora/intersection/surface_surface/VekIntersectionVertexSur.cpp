#include "pelmora/intersection/VekIntersectionVertexSur.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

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
  if (value < low && value + period <= high) value += period;
  if (value > high && value - period >= low) value -= period;
  return std::clamp(value, low, high);
}

// From one foot towards the other, the shorter way where the surface closes.
double Between(double from, double to, double ratio, double period) {
  const double step = to - from;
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
  if (VekReportMissingItems(n, faces, params)) return nullptr;
  return new VekIntersectionVertexSur(factory, configuration, n, faces, params, target);
}

VekIntersectionVertexSur* CreateIntersection(VekGeoFactory* factory, int n, const VekSurface* const* faces,
                                             const VekSurParam* params, const VekSurface* target, VekSkillValue skill) {
  if (VekReportMissingItems(n, faces, params)) return nullptr;
  return VekFinishOperator(new VekIntersectionVertexSur(factory, nullptr, n, faces, params, target), skill);
}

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

void VekIntersectionVertexSur::Run() {
  isVertexSolution_ = false;
  onFaces_ = onEdges_ = mixed_ = Solutions();
  if (VekReportMissing(target_) || faces_.empty()) return;
  for (const VekSurface* face : faces_)
    if (VekReportMissing(face)) return;

  const double epsilon = VekToleranceOf(factory_).Resolution();
  const size_t count = params_.size();
  std::vector<VekMathPoint> ring;
  double size = 0;
  for (size_t k = 0; k < count; ++k) {
    ring.push_back(faces_[k / 2]->EvalPoint(params_[k]));
    for (const VekMathPoint& other : ring) size = std::max(size, ring[k].DistanceTo(other));
  }
  if (size < epsilon) {
    isVertexSolution_ = FindOnTarget(ring[0], epsilon, true, vertex_);
    return;
  }

  std::vector<VekSurParam> feet(count);
  std::vector<double> heights;
  for (size_t k = 0; k < count; ++k) {
    if (!FindOnTarget(ring[k], size, false, feet[k])) return;
    heights.push_back(GetHeight(ring[k], feet[k]));
  }
  const auto isOn = [&](size_t k) { return std::fabs(heights[k]) < epsilon; };
  for (size_t k = 0; k < count; ++k) {
    if (!isOn(k)) continue;
    const double before = heights[(k + count - 1) % count], after = heights[(k + 1) % count];
    const VekIntersectionSign sign = before <= -epsilon && after > -epsilon ? VekIntersectionSignPositive
                                     : before >= epsilon && after < epsilon ? VekIntersectionSignNegative
                                                                            : VekIntersectionSignUnset;
    mixed_.all.push_back({static_cast<int>(k), sign, feet[k], VekSurParam()});
  }

  for (size_t a = 0; a < count; ++a) {
    const size_t b = (a + 1) % count, i = a / 2;
    if (isOn(a) || isOn(b) || heights[a] * heights[b] >= 0) continue;
    const bool isOnFace = a % 2 == 0;
    const VekSurface& face = *faces_[i];
    const double du = params_[b].GetParamU() - params_[a].GetParamU();
    const double dv = params_[b].GetParamV() - params_[a].GetParamV();
    const auto at = [&](double t) {
      return face.CreateParam(params_[a].GetParamU() + t * du, params_[a].GetParamV() + t * dv);
    };
    const auto curve = [&](double t, VekMathPoint& place, VekMathVector& slope) {
      if (isOnFace) {
        VekMathVector su, sv;
        face.EvalPoint(at(t), place), face.EvalFirstDeriv(at(t), su, sv);
        slope = su * du + sv * dv;
      } else {
        slope = ring[b] - ring[a];
        place = ring[a] + slope * t;
      }
    };
    const double ratio = heights[a] / (heights[a] - heights[b]);
    Meeting x{Between(feet[a].GetParamU(), feet[b].GetParamU(), ratio, target_->GetPeriodU()),
              Between(feet[a].GetParamV(), feet[b].GetParamV(), ratio, target_->GetPeriodV()), ratio};
    const double accuracy = VekToleranceOf(factory_).Epsg();
    // About a pole, parameters lead astray: there the feet of places between the two ends close in on the crossing.
    const auto closeIn = [&] {
      double low = 0, high = 1, atLow = heights[a], atHigh = heights[b];
      int lastMove = 0;
      constexpr int kMostSteps = 60;
      for (int step = 0; step < kMostSteps; ++step) {
        x.t = low + atLow / (atLow - atHigh) * (high - low);
        VekMathPoint place;
        VekMathVector slope;
        curve(x.t, place, slope);
        VekSurParam foot;
        if (!FindOnTarget(place, size, true, foot)) return false;
        x.u = foot.GetParamU(), x.v = foot.GetParamV();
        if (place.DistanceTo(target_->EvalPoint(foot)) < accuracy) return true;
        const double height = GetHeight(place, foot);
        // An end that stays twice counts half, so that both close in.
        const bool movesLow = height * atLow > 0;
        if (movesLow) {
          low = x.t, atLow = height;
          if (lastMove > 0) atHigh *= 0.5;
        } else {
          high = x.t, atHigh = height;
          if (lastMove < 0) atLow *= 0.5;
        }
        lastMove = movesLow ? 1 : -1;
        if (atLow == atHigh) return false;
      }
      return false;
    };
    if (!Solve(*target_, limits_, curve, accuracy, x) && !closeIn()) {
      VekOzmOutput::GetOut() << (isOnFace ? "Problem in VBF, Newton did not converge\n"
                                          : "Problem in VBE, Newton did not converge\n");
      continue;
    }
    const VekIntersectionSign sign = heights[a] <= -epsilon ? VekIntersectionSignPositive : VekIntersectionSignNegative;
    (isOnFace ? onFaces_ : onEdges_)
        .all.push_back({static_cast<int>(i), sign, target_->CreateParam(x.u, x.v), isOnFace ? at(x.t) : VekSurParam()});
  }
}

// Above the target, on the side that its normal leaves to, or below it.
double VekIntersectionVertexSur::GetHeight(const VekMathPoint& point, const VekSurParam& foot) const {
  VekMathVector normal;
  target_->EvalNormal(foot, normal);
  return (point - target_->EvalPoint(foot)) * normal;
}

bool VekIntersectionVertexSur::FindOnTarget(const VekMathPoint& point, double tolerance, bool isLimited,
                                            VekSurParam& param) const {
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
void VekIntersectionVertexSur::GetSurfaceParam(VekSurParam& onTarget, int& face, VekSurParam& onFace) const {
  if (const Solution* s = onFaces_.Get()) onTarget = s->onTarget, face = s->index, onFace = s->onFace;
}
void VekIntersectionVertexSur::GetSurfaceParam(int& edge, VekSurParam& onTarget) const {
  if (const Solution* s = onEdges_.Get()) edge = s->index, onTarget = s->onTarget;
}
void VekIntersectionVertexSur::GetSurfaceParamMixed(int& place, VekSurParam& onTarget) const {
  if (const Solution* s = mixed_.Get()) place = s->index, onTarget = s->onTarget;
}

#include "VekSurfaceDomainTools.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "SolveFunctionX.h"
#include "VekCircle.h"
#include "VekConic.h"
#include "VekCrvLimits.h"
#include "VekFindPeak.h"
#include "VekFollowEdgeCurves.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"

namespace {

// How much a surface of revolution has of a normal along its profile: |C' x (Z x (C - O))|, null where the profile
// meets the axis or runs along the rotation.
double Regularity(const VekCurve& profile, const VekMathAxis& axis, double t, double* radius) {
  const VekCrvParam at = profile.CreateParam(t);
  VekCrvEvalLocal values;
  profile.Eval(at, VekCrvEvalCommand::EvalUpToFirstDerivative, values);
  const VekMathVector around = axis.GetThirdDirection() ^ (VekMathPoint(values.values) - axis.GetOrigin());
  *radius = around.Norm();
  return (VekMathVector(values.values + 3) ^ around).Norm();
}

// The places where the surface folds, each the lowest of its neighbourhood.
std::vector<double> FindFolds(const VekRevolutionSurface& surface, double low, double high) {
  const VekCurve& profile = *surface.GetProfile();
  const VekMathAxis axis = surface.GetAxis();
  const double resolution = surface.GetToleranceObject().Resolution();
  double radius;
  const auto value = [&](double t) { return Regularity(profile, axis, t, &radius); };
  std::vector<double> folds;
  const VekSurPatchAxis* const arcs = surface.GetParamReference()->GetAxisU();
  for (int arc = arcs->first; arc <= arcs->GetLast(); ++arc) {
    const size_t rank = size_t(arc - arcs->first);
    const double from = std::max(low, arcs->ends[rank]), to = std::min(high, arcs->ends[rank + 1]);
    if (!(to > from)) continue;
    constexpr int kSamples = 64;
    const auto at = [&](int k) { return k >= kSamples ? to : from + (to - from) * k / kSamples; };
    for (int k = 0; k <= kSamples; ++k) {
      const double here = value(at(k));
      if ((k > 0 && value(at(k - 1)) < here) || (k < kSamples && value(at(k + 1)) < here)) continue;
      // To the last digits: the lowest value is a distance to 0.
      const double t =
          VekFindPeak([&](double w) { return -value(w); }, at(std::max(k - 1, 0)), at(std::min(k + 1, kSamples)), 80);
      const double speed = profile.EvalFirstDeriv(profile.CreateParam(t)).Norm();
      // The profile within the resolution of the axis, or a normal that is null against its neighbours.
      const double least = value(t);
      if (radius > resolution && !(least <= 1e-6 * speed * radius)) continue;
      if (folds.empty() || t - folds.back() > surface.GetToleranceObject().Epsg()) folds.push_back(t);
    }
  }
  return folds;
}

// Where the tangent of a circle in a plane along the direction is parallel to it: two opposite places.
std::vector<double> FindFolds(const VekTabulatedCylinder& surface, double low, double high) {
  const VekCurve* profile = VekFollowEdgeCurves(surface.GetProfile());
  VekMathVector direction, first, second;
  surface.GetDirection(direction);
  double radius = 0;
  if (const auto* const circle = dynamic_cast<const VekCircle*>(profile)) {
    circle->GetDirections(first, second);
    radius = circle->GetRadius();
  } else if (const auto* const onPlane = dynamic_cast<const VekPCircle*>(profile)) {
    const auto* const plane = dynamic_cast<const VekPlane*>(onPlane->GetSurface()->GetBasicSurface());
    if (!plane) return {};
    VekMathPoint origin;
    plane->GetAxis(origin, first, second);
    radius = onPlane->GetRadius();
  } else {
    return {};
  }
  if (std::fabs((first ^ second) * direction) > surface.GetToleranceObject().AngleEpsilon()) return {};
  // -sin a X + cos a Y along the direction: a = atan2(-D X, D Y), and half a turn later.
  const double angle = std::atan2(-(direction * first), direction * second), half = std::acos(-1.0);
  std::vector<double> folds;
  for (double t = radius * angle - 4 * radius * half; t <= high + radius * half; t += radius * half)
    if (t > low && t < high) folds.push_back(t);
  return folds;
}

}  // namespace

void GetSurfaceValidMaxBox(VekGeoFactory*, const VekSurface* surface, const VekSurParam& around, VekSurLimits& box,
                           int* reduced, int middle, VekSoftwareConfiguration*) {
  const VekSurface* const basic = surface ? surface->GetBasicSurface() : nullptr;
  if (!basic) return VekOzmnull();
  surface->GetMaxLimits(box);
  if (reduced) std::fill(reduced, reduced + 4, 0);
  double u0, v0, u1, v1;
  box.GetExtremities(u0, v0, u1, v1);
  double u = around.GetParamU();
  std::vector<double> folds;
  if (const auto* const revolution = dynamic_cast<const VekRevolutionSurface*>(basic)) {
    folds = FindFolds(*revolution, u0, u1);
    if (middle) {
      VekSurParam center;
      center.SetParam(0.5, 0.5, revolution->GetLimits());
      u = center.GetParamU();
    }
  } else if (const auto* const tabulated = dynamic_cast<const VekTabulatedCylinder*>(basic)) {
    folds = FindFolds(*tabulated, u0, u1);
  }
  // A parameter on a fold belongs to the side above it.
  double low = u0, high = u1;
  for (const double fold : folds)
    if (fold <= u)
      low = std::max(low, fold);
    else
      high = std::min(high, fold);
  box.SetExtremities(low, v0, high, v1, surface->GetParamReference());
  if (!reduced) return;
  const double epsilon = surface->GetToleranceObject().Epsg();
  reduced[0] = low > u0 + epsilon, reduced[1] = high < u1 - epsilon;
}

void VekExactUVBox(const VekPCurve* curve, const VekCrvParam& low, const VekCrvParam& high, VekSurLimits& box,
                   VekCrvParam* atExtremes) {
  if (!curve) return VekOzmnull();
  const double from = std::min(low.GetParam(), high.GetParam()), to = std::max(low.GetParam(), high.GetParam());
  const VekCrvLimits limits(from, to, curve->GetParamReference());
  double localLow, localHigh;
  int firstArc, lastArc;
  limits.GetLocalExtremities(localLow, localHigh, firstArc, lastArc);
  double extremes[4] = {0, 0, 0, 0};  // u low, v low, u high, v high
  VekCrvParam places[4];
  bool isFirst = true;
  const auto take = [&](const VekCrvParam& at) {
    const VekSurParam place = curve->GetSurParam(at);
    const double values[2] = {place.GetParamU(), place.GetParamV()};
    for (int k = 0; k < 4; ++k) {
      const double value = values[k % 2];
      if (!isFirst && (k < 2 ? value >= extremes[k] : value <= extremes[k])) continue;
      extremes[k] = value, places[k] = at;
    }
    isFirst = false;
  };
  take(curve->CreateParam(from));
  for (int arc = firstArc; arc <= lastArc; ++arc) {
    const double start = curve->CreateParam(0.0, arc).GetParam();
    const double a = arc == firstArc ? from - start : 0;
    const double b = arc == lastArc ? to - start : curve->CreateParam(0.0, arc + 1).GetParam() - start;
    take(curve->CreateParam(a, arc));
    take(curve->CreateParam(b, arc));
    const VekMathFunctionX* uv[2];
    curve->GetArcEquationUV(arc, uv[0], uv[1]);
    for (const VekMathFunctionX* const f : uv) {
      const std::unique_ptr<VekMathFunctionX> slope(f->CreateDeriv());
      VekMathSetOfPointsND roots(1);
      SolveFunctionX(*slope, VekMathInterval(a, b), roots);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k) take(curve->CreateParam(roots[k][0], arc));
    }
  }
  box.SetExtremities(extremes[0], extremes[1], extremes[2], extremes[3], curve->GetSurface()->GetParamReference());
  if (atExtremes) std::copy(places, places + 4, atExtremes);
}

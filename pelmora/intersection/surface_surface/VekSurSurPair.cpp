#include "VekSurSurPair.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "VekGeoFactory.h"
#include "VekMathFunctionXY.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector.h"
#include "VekSurface.h"
#include "pelmora/framework/VekDistortionUtility.h"
#include "pelmora/framework/VekGeoTools.h"

VekSurSurPair::VekSurSurPair(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                             VekSurface* const surfaces[2], const VekSurLimits limits[2])
    : factory(factory),
      configuration(configuration),
      surface{surfaces[0], surfaces[1]},
      limits{limits[0], limits[1]},
      tolerance(factory->GetToleranceObject()),
      resolution(tolerance.Resolution()) {
  for (int i = 0; i < 2; ++i) {
    surface[i]->GetEquation(equations[i][0], equations[i][1], equations[i][2]);
    double low[2], high[2];
    limits[i].GetExtremities(low[0], low[1], high[0], high[1]);
    for (int d = 0; d < 2; ++d) domain.SetInterval(2 * i + d, VekMathInterval(low[d], high[d]));
    // The parameters of a model of its size have lengths as units, others have any: knots from 0 to 1 are usual.
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, limits[i]);
    const double step = 1e-3 * std::min(high[0] - low[0], high[1] - low[1]);
    double factors[2] = {1, 1};
    VekDistortionUtility::ComputeParameterDistortionOnSurface(surface[i], middle, step, factors, limits[i]);
    for (int d = 0; d < 2; ++d) speed[2 * i + d] = factors[d] > 0 ? factors[d] : 1;
  }
  for (int i = 0; i < 2; ++i) FindCreases(i);
  constexpr double kLongest = 0.1;  // in resolutions
  const double longest = tolerance.Epsg() * *std::max_element(speed, speed + 4);
  unknownTolerance = std::make_unique<VekTolerance>(tolerance.Scale() * std::min(1., kLongest * resolution / longest));
  // Starts are solutions to rounding, and so is what follows from them: a march that took the resolution for a root
  // would stick to borders that the curve only passes.
  system = std::make_unique<VekFunctionIntersectionSurSur>(configuration, equations[0], equations[1], resolution,
                                                           tolerance.Epsg(), *unknownTolerance);
  system->BuildSingularSystem(VekFunctionIntersectionSurSur::SpecialPoints, nullptr, nullptr);
}

void VekSurSurPair::FindCreases(int side) {
  // A smaller part of the speed than this is lost in the arcs of a curve that crosses.
  constexpr double kLeastJump = 1e-3;
  const VekSurface* const s = surface[side];
  int n[2];
  s->GetNumberOfPatches(n[0], n[1]);
  std::vector<double> lines[2];
  const std::span<const double> inner = s->GetInnerLines(1);
  lines[0].assign(inner.begin(), inner.end());
  for (int d = 0; d < 2 && s->GetContinuityAcrossPatches() < 1; ++d)
    for (int i = 2; i <= n[d]; ++i) {
      VekSurLimits patch;
      d ? s->GetPatchLimits(1, i, patch) : s->GetPatchLimits(i, 1, patch);
      double low[2], high[2];
      patch.GetExtremities(low[0], low[1], high[0], high[1]);
      lines[d].push_back(low[d]);
    }
  for (int d = 0; d < 2; ++d)
    for (const double value : lines[d]) {
      const int k = 2 * side + d, other = 2 * side + 1 - d;
      const double beside = 1e-7 * domain.GetInterval(k).Length();
      if (value <= domain.GetMin(k) + beside || value >= domain.GetMax(k) - beside) continue;
      constexpr int kSamples = 9;
      for (int i = 0; i <= kSamples; ++i) {
        double x[4] = {};
        x[other] = domain.GetMin(other) + domain.GetInterval(other).Length() * i / kSamples;
        VekMathVector before[2], after[2];
        x[k] = value - beside, s->EvalFirstDeriv(CreateParam(side, x), before[0], before[1]);
        x[k] = value + beside, s->EvalFirstDeriv(CreateParam(side, x), after[0], after[1]);
        if ((after[d] - before[d]).Norm() <= kLeastJump * std::max(after[d].Norm(), before[d].Norm())) continue;
        creases.push_back({k, value});
        break;
      }
    }
}

VekMathPoint VekSurSurPair::EvalPoint(int side, const double* x) const {
  const double u = x[2 * side], v = x[2 * side + 1];
  return VekMathPoint(equations[side][0]->Eval(u, v), equations[side][1]->Eval(u, v), equations[side][2]->Eval(u, v));
}

VekMathPoint VekSurSurPair::EvalPoint(const double* x) const {
  const VekMathPoint p = EvalPoint(0, x);
  return p + (EvalPoint(1, x) - p) * 0.5;
}

double VekSurSurPair::ComputeGap(const double* x) const { return EvalPoint(0, x).DistanceTo(EvalPoint(1, x)); }

VekSurParam VekSurSurPair::CreateParam(int side, const double* x) const {
  return surface[side]->CreateParam(x[2 * side], x[2 * side + 1]);
}

double VekSurSurPair::ComputeLength(const double* step) const {
  return std::max(std::hypot(step[0] * speed[0], step[1] * speed[1]),
                  std::hypot(step[2] * speed[2], step[3] * speed[3]));
}

VekMathIntervalND VekSurSurPair::GetSmoothPart(const double* x) const {
  VekMathIntervalND part = domain;
  for (const Crease& crease : creases)
    if (x[crease.k] >= crease.value)
      part.SetMin(crease.k, std::max(part.GetMin(crease.k), crease.value));
    else  // the last value below it
      part.SetMax(crease.k, std::min(part.GetMax(crease.k), std::nextafter(crease.value, -1e300)));
  return part;
}

bool VekSurSurPair::IsCollapsed(int k, double value) const {
  const int along = k ^ 1;
  double x[4] = {};
  x[k] = value, x[along] = domain.GetMin(along);
  const VekMathPoint first = EvalPoint(k / 2, x);
  constexpr int kSamples = 7;
  for (int i = 1; i <= kSamples; ++i) {
    x[along] = domain.GetMin(along) + domain.GetInterval(along).Length() * i / kSamples;
    if (EvalPoint(k / 2, x).DistanceTo(first) > 0.1 * resolution) return false;
  }
  return true;
}

double VekSurSurPair::GetLineBesidePole(int k, double border) const {
  constexpr double kBeside = 100, kMost = 0.01;  // in resolutions; of the width
  const double step = std::min(kMost * domain.GetInterval(k).Length(), kBeside * resolution / speed[k]);
  return border == domain.GetMin(k) ? border + step : border - step;
}

bool VekSurSurPair::IsSamePoint(const double* x, const double* y) const {
  if (IsSamePlace(x, y)) return true;
  if (EvalPoint(x).DistanceTo(EvalPoint(y)) > resolution) return false;
  for (int i = 0; i < 2; ++i) {
    // The same place, a pole seen from two sides, or the two sides of a seam.
    const VekSurParam here = CreateParam(i, x);
    bool isSame = false;
    for (int sides = 0; sides < 4 && !isSame; ++sides) {
      double there[4];
      std::copy_n(y, 4, there);
      bool isPossible = true;
      for (int d = 0; d < 2; ++d) {
        if (!(sides & (1 << d))) continue;
        const int k = 2 * i + d;
        const double low = domain.GetMin(k), high = domain.GetMax(k), near = resolution / speed[k];
        const bool isLow = y[k] - low <= near;
        isPossible &= (d ? surface[i]->IsClosedV() : surface[i]->IsClosedU()) && (isLow || high - y[k] <= near);
        there[k] = isLow ? high : low;
      }
      isSame = isPossible && VekGeoTools::VekGetConfusion(factory, configuration.Get(), here, CreateParam(i, there),
                                                          surface[i], resolution);
    }
    if (!isSame) return false;
  }
  return true;
}

bool VekSurSurPair::IsOnTrack(const VekMathSetOfPointsND& track, const double* x, double* position) const {
  // Chords stay within the sag of the march; a branch that comes nearer than that is told apart below.
  const int n = track.GetNumberOfPoints();
  const auto* vectors = dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&track);
  for (int i = 0; i + 1 < n; ++i) {
    const double *a = track[i], *b = track[i + 1];
    double chord[4], away[4], along = 0, square = 0;
    for (int k = 0; k < 4; ++k) {
      chord[k] = (b[k] - a[k]) * speed[k];
      along += chord[k] * (x[k] - a[k]) * speed[k];
      square += chord[k] * chord[k];
    }
    const double ratio = square > 0 ? std::clamp(along / square, 0., 1.) : 0;
    for (int k = 0; k < 4; ++k) away[k] = x[k] - a[k] - ratio * (b[k] - a[k]);
    // A quarter of the chord is far beyond what the march allows between its points.
    if (ComputeLength(away) > 0.25 * std::sqrt(square) + resolution) continue;
    double y[4], normal[4], offset = 0;
    if (ratio == 0 || ratio == 1) {
      std::copy_n(ratio == 0 ? a : b, 4, y);
    } else {
      // Between the points the track bends as its vectors tell; the plane through x across the chord does the rest.
      const double s = ratio, h0 = s * (1 - s) * (1 - s), h1 = s * s * (s - 1);
      double t0[4] = {}, t1[4] = {}, length = 0;
      for (int k = 0; k < 4; ++k) length += (b[k] - a[k]) * (b[k] - a[k]);
      length = std::sqrt(length);
      if (vectors) vectors->GetVector(i, t0), vectors->GetVector(i + 1, t1);
      for (int k = 0; k < 4; ++k) {
        y[k] = a[k] + ratio * (b[k] - a[k]);
        if (vectors) y[k] = a[k] + s * s * (3 - 2 * s) * (b[k] - a[k]) + length * (h0 * t0[k] + h1 * t1[k]);
        normal[k] = chord[k] * speed[k];
        offset -= normal[k] * x[k];
      }
      double guess[4];
      std::copy_n(y, 4, guess);
      if (!IsSamePlace(x, y) && system->SolveOnHyperPlane(domain, normal, offset, y) != VekMathOK) continue;
      // A border within the resolution of the other surface is no solution itself, and another curve may run beside it.
      constexpr double kAstray = 100;  // in resolutions
      for (int k = 0; k < 4; ++k) guess[k] -= y[k];
      if (ComputeLength(guess) > kAstray * resolution) continue;
    }
    if (!IsSamePlace(x, y)) continue;
    if (position) *position = i + ratio;
    return true;
  }
  return false;
}

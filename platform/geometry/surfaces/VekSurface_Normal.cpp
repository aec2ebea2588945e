// The unit normal and its derivatives, also where the tangents become parallel or vanish.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathVector.h"
#include "VekProcOffsetSurface.h"
#include "VekSurface.h"
#include "VekSurfaceCache.h"
#include "VekSurfaceJet.h"

namespace {

// The cross product has lost half its digits below this part of the squared longer tangent. The same value rules the
// normals that solvers compute from coordinate functions, so that both agree at poles.
constexpr double kCrossNoise = 1e-8;
// Below this part of it a term of the cross product, weighed by the extent of the surface, is nothing but rounding.
constexpr double kNothing = 1e-12;
// Tangents have vanished when both are below this part of the longest beside them.
constexpr double kVanished = 1e-8;

double SquareNorm(const double* a) { return a[0] * a[0] + a[1] * a[1] + a[2] * a[2]; }

// How long a tangent gets on the way, at most.
template <int N>
double MeasureOnTheWay(const VekJet3<double, N>& tangent, const double way[2]) {
  double sum = 0;
  for (int n = 0; n <= N; ++n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j, k = VekJetIndex(i, j);
      sum += std::hypot(tangent.x[0].c[k], tangent.x[1].c[k], tangent.x[2].c[k]) * std::pow(std::fabs(way[0]), i) *
             std::pow(std::fabs(way[1]), j);
    }
  return sum;
}

// Whether the coefficients of pure powers of u (or v) vanish against the others, all weighed by the extent of the
// surface.
template <int N>
bool HasFactor(const VekJet3<double, N>& cross, bool factorV, const double half[2]) {
  double pure = 0, mixed = 0;
  for (int n = 0; n <= N; ++n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j, k = VekJetIndex(i, j);
      const double size =
          std::hypot(cross.x[0].c[k], cross.x[1].c[k], cross.x[2].c[k]) * std::pow(half[0], i) * std::pow(half[1], j);
      ((factorV ? j : i) == 0 ? pure : mixed) += size;
    }
  return mixed > 0 && pure <= 10 * kCrossNoise * mixed;
}

// The expansion divided by du or dv.
template <int N>
VekJet3<double, N - 1> Divide(const VekJet3<double, N>& cross, bool byV) {
  VekJet3<double, N - 1> result;
  for (int c = 0; c < 3; ++c)
    for (int n = 0; n < N; ++n)
      for (int j = 0; j <= n; ++j)
        result.x[c].c[VekJetIndex(n - j, j)] =
            cross.x[c].c[byV ? VekJetIndex(n - j, j + 1) : VekJetIndex(n - j + 1, j)];
  return result;
}

template <int N>
void StoreUnit(const VekJet3<double, N>& vector, double sign, double* jet) {
  (vector * (vector.SquareNorm().InverseRoot() * sign)).Store(jet);
}

// The limit of the normal towards the inside: along a border that is collapsed (a pole, an apex) the whole expansion of
// Su x Sv has the factor du or dv, and what remains after the division is regular; it has it again where the surface
// ends like a thorn. `inside` reports where the inside lies. Returns 0 when the expansion is too short to tell.
template <int N, int K>
int StoreLimit(const VekJet3<double, K>& cross, const double half[2], const double inside[2], double nothing,
               double sign, double* jet) {
  for (const bool byV : {true, false}) {
    if (!HasFactor(cross, byV, half)) continue;
    const VekJet3<double, K - 1> rest = Divide(cross, byV);
    const double first[3] = {rest.x[0].c[0], rest.x[1].c[0], rest.x[2].c[0]};
    const double extent = half[byV ? 1 : 0], side = inside[byV ? 1 : 0] < 0 ? -sign : sign;
    if (std::sqrt(SquareNorm(first)) * extent > nothing) {
      VekJet3<double, N> known;
      for (int c = 0; c < 3; ++c) std::copy_n(rest.x[c].c, VekJetSize(N), known.x[c].c);
      StoreUnit(known, side, jet);
      return 1;
    }
    if constexpr (K - 1 > N)
      if (StoreLimit<N>(rest, half, inside, nothing / extent, side, jet)) return 1;
  }
  return 0;
}

// An isolated singular point: the direction alone, along the straight line to the inside.
template <int N>
int StoreDirection(const VekJet3<double, N + 1>& cross, const double inside[2], double* jet) {
  double size[N + 2], vector[N + 2][3], largest = 0;
  for (int n = 0; n <= N + 1; ++n) {
    for (int c = 0; c < 3; ++c) {
      vector[n][c] = 0;
      for (int j = 0; j <= n; ++j)
        vector[n][c] += cross.x[c].c[VekJetIndex(n - j, j)] * std::pow(inside[0], n - j) * std::pow(inside[1], j);
    }
    size[n] = std::sqrt(SquareNorm(vector[n]));
    largest = std::max(largest, size[n]);
  }
  for (int n = 0; n <= N + 1; ++n)
    if (largest > 0 && size[n] > 1e-6 * largest) {
      std::fill(jet, jet + 3 * VekJetSize(N), 0.0);
      for (int c = 0; c < 3; ++c) jet[c] = vector[n][c] / size[n];
      return 1;
    }
  return 0;
}

}  // namespace

int VekSurface::EvalUnitNormal(const VekSurParam& param, const double* Su, const double* Sv, double* normal) const {
  const double cross[3] = {Su[1] * Sv[2] - Su[2] * Sv[1], Su[2] * Sv[0] - Su[0] * Sv[2], Su[0] * Sv[1] - Su[1] * Sv[0]};
  const double longest = std::max(SquareNorm(Su), SquareNorm(Sv)), size = std::sqrt(SquareNorm(cross));
  if (size > kCrossNoise * longest && longest > kVekPerhapsVanished) [[likely]] {
    for (int k = 0; k < 3; ++k) normal[k] = cross[k] / size;
    return 1;
  }
  return EvalNormalJet(param.GetPatchU(), param.GetPatchV(), param.GetParamU(), param.GetParamV(), 0, normal);
}

int VekSurface::EvalNormalJet(int i, int j, double u, double v, int order, double* jet) const {
  int found = 0;
  VekJetDispatch<4>(order, [&](auto constant) {
    constexpr int N = constant;
    double base[3 * VekJetSize(5)];
    EvalJet(i, j, u, v, N + 1, base);
    const VekJet3<double, N + 1> surface(base);
    const VekJet3<double, N> cross = surface.DerivU().Cross(surface.DerivV());
    const double longest = std::max(SquareNorm(base + 3), SquareNorm(base + 6));
    const double size = std::hypot(cross.x[0].c[0], cross.x[1].c[0], cross.x[2].c[0]);
    if (size > kCrossNoise * longest && longest > kVekPerhapsVanished) {
      StoreUnit(cross, 1, jet);
      found = 1;
      return;
    }
    // Towards the middle of the patch within the current limits: the patch of a turned arc goes on beyond the top of
    // the dome. In a parameter that is there already (the apex between two nappes), towards the middle of the limits.
    VekSurLimits area = GetLimits();
    double low[2], high[2], half[2], inside[2];
    area.GetExtremities(low[0], low[1], high[0], high[1]);
    const double at[2] = {u, v};
    for (int k = 0; k < 2; ++k) half[k] = 0.5 * (high[k] - low[k]), inside[k] = 0.5 * (low[k] + high[k]) - at[k];
    GetPatchLimits(i, j, area);
    if (!area.IsEmpty()) {
      double from[2], to[2];
      area.GetExtremities(from[0], from[1], to[0], to[1]);
      for (int k = 0; k < 2; ++k) {
        const double size = to[k] - from[k], start = std::max(from[k], low[k]), end = std::min(to[k], high[k]);
        if (end - start > 1e-9 * size) from[k] = start, to[k] = end;
        const double way = 0.5 * (from[k] + to[k]) - at[k];
        if (std::fabs(way) > 1e-9 * size) inside[k] = way;
      }
    }
    // An offset has the normal of its base, on the side that shows beside the place.
    if (const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(GetBasicSurface());
        offset && offset->EvalSteadyNormal(i, j, u, v, N, jet)) {
      constexpr double kBeside = 0.1;  // of the way to the middle
      double beside[9];
      EvalJet(i, j, u + kBeside * inside[0], v + kBeside * inside[1], 1, beside);
      if ((VekMathVector(beside + 3) ^ VekMathVector(beside + 6)) * VekMathVector(jet) < 0)
        for (int k = 0; k < 3 * VekJetSize(N); ++k) jet[k] = -jet[k];
      found = 1;
      return;
    }
    constexpr int M = N < 3 ? N : 3;  // one order of the surface more than the regular case
    EvalJet(i, j, u, v, M + 2, base);
    const VekJet3<double, M + 2> wider(base);
    const VekJet3<double, M + 1> Su = wider.DerivU(), Sv = wider.DerivV(), widerCross = Su.Cross(Sv);
    if constexpr (N > M) std::fill(jet, jet + 3 * VekJetSize(N), 0.0);
    const double beside[2] = {MeasureOnTheWay(Su, inside), MeasureOnTheWay(Sv, inside)};
    if (size > kCrossNoise * longest && std::sqrt(longest) > kVanished * std::max(beside[0], beside[1])) {
      StoreUnit(cross, 1, jet);
      found = 1;
      return;
    }
    // Tangents are differences of coordinates over a patch. Terms are weighed by the whole surface.
    double patches = 1;
    for (int k = 0; k < 2; ++k) patches = std::max(patches, half[k] / std::max(std::fabs(inside[k]), 1e-6 * half[k]));
    constexpr double kRounding = 100 * DBL_EPSILON;
    const double nothing = std::max(kNothing * std::max(longest, beside[0] * beside[1]),
                                    kRounding * patches * std::sqrt(SquareNorm(base) * longest));
    found = StoreLimit<M>(widerCross, half, inside, nothing, 1, jet);
    if constexpr (M < 3)
      if (!found) {
        EvalJet(i, j, u, v, 5, base);
        const VekJet3<double, 5> widest(base);
        found = StoreLimit<M>(widest.DerivU().Cross(widest.DerivV()), half, inside, nothing, 1, jet);
      }
    // Where many control points are one, all these derivatives vanish.
    if (!found) {
      const auto& steady = GetCache().steady.Get([this] {
        return std::make_unique<std::shared_ptr<const VekSteadyTangents>>(VekSteadyTangents::Create(*this));
      });
      if (steady) found = steady->EvalNormal(*this, i, j, u, v, N, jet);
    }
    if (!found) found = StoreDirection<M>(widerCross, inside, jet);
  });
  return found;
}

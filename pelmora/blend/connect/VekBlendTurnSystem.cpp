#include "VekBlendTurnSystem.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

VekBlendTurnSystem::VekBlendTurnSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                       int turning, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, equation.GetNumberOfUnknowns()), equation_(equation), turning_(turning) {}

// On a grid: where all functions change their signs in a cell, or nearly, Newton's method goes on.
void VekBlendTurnSystem::FindTurns(const VekMathIntervalND& domain, const std::vector<int>& wanted,
                                   VekMathSetOfPointsND& places) {
  constexpr double kSlack = 0.25;  // of the change in the cell, for what bends there
  constexpr double kFewNodes = 2000, kMostNodes = 120000;
  const int n = dimension_;
  // With each unknown more the grid has a dimension more. Where that leaves it small, it may as well be finer.
  const double nodes = std::accumulate(wanted.begin(), wanted.end(), 1., std::multiplies<>());
  const double part = nodes < kFewNodes ? std::ceil(std::pow(kFewNodes / nodes, 1. / n))
                                        : std::min(1., std::pow(kMostNodes / nodes, 1. / n));
  std::vector<int> samples = wanted;
  for (int& count : samples) count = std::max(2, static_cast<int>(part * count));
  std::vector<int> strides(static_cast<size_t>(n) + 1, 1);
  for (int k = 0; k < n; ++k) strides[size_t(k) + 1] = strides[size_t(k)] * (samples[size_t(k)] + 1);
  const auto locate = [&](int node, double shift, double* x) {
    for (int k = 0; k < n; ++k) {
      const int i = node / strides[size_t(k)] % (samples[size_t(k)] + 1);
      x[k] = std::lerp(domain.GetMin(k), domain.GetMax(k), (i + shift) / samples[size_t(k)]);
    }
  };
  // The equations everywhere, the turn only where they may be met.
  std::vector<double> values(static_cast<size_t>(strides.back() * n), std::numeric_limits<double>::quiet_NaN());
  double x[kRoom];
  for (int node = 0; node < strides.back(); ++node) locate(node, 0, x), equation_.Eval(x, &values[size_t(node * n)]);
  const auto mayHoldRoot = [&](int node) {
    for (int k = 0; k < n; ++k)
      if (node / strides[size_t(k)] % (samples[size_t(k)] + 1) == samples[size_t(k)]) return false;  // no cell
    for (int f = 0; f < n; ++f) {
      double low = std::numeric_limits<double>::infinity(), high = -low;
      for (int corner = 0; corner < 1 << n; ++corner) {
        int at = node;
        for (int k = 0; k < n; ++k) at += corner >> k & 1 ? strides[size_t(k)] : 0;
        double* const own = &values[size_t(at * n)];
        if (std::isnan(own[f])) locate(at, 0, x), Eval(x, own);
        low = std::min(low, own[f]), high = std::max(high, own[f]);
      }
      const double slack = kSlack * (high - low);
      if (!(low <= slack && high >= -slack)) return false;
    }
    return true;
  };
  // Where the functions are nearly linear in the cell, corners and middle tell where Newton's method would go: out of
  // it.
  const auto leadsAway = [&](int node) {
    constexpr double kSlack = 0.25, kUnseen = 2;  // of the cell; times what the functions stray from planes
    constexpr double kLeastPivot = 1e-3;
    double middle[kRoom], slopes[kRoom * kRoom] = {}, strays[kRoom], steps[kRoom], reaches[kRoom] = {};
    const int corners = 1 << n;
    const auto getValues = [&](int corner) {
      int at = node;
      for (int k = 0; k < n; ++k) at += corner >> k & 1 ? strides[size_t(k)] : 0;
      return &values[size_t(at * n)];
    };
    locate(node, 0.5, x), Eval(x, middle);
    for (int corner = 0; corner < corners; ++corner)
      for (int f = 0; f < n; ++f)
        for (int k = 0; k < n; ++k) slopes[f * n + k] += (corner >> k & 1 ? 2. : -2.) / corners * getValues(corner)[f];
    for (int f = 0; f < n; ++f) {
      strays[f] = 0;
      for (int corner = 0; corner < corners; ++corner) {
        double plane = middle[f];
        for (int k = 0; k < n; ++k) plane += (corner >> k & 1 ? 0.5 : -0.5) * slopes[f * n + k];
        strays[f] = std::max(strays[f], std::fabs(getValues(corner)[f] - plane));
      }
    }
    VekMathSmallLu lu;
    if (!lu.Factor(n, slopes) || !(lu.PivotRatio() > kLeastPivot)) return false;
    for (int f = 0; f < n; ++f) {
      double column[kRoom] = {};
      column[f] = 1, lu.Solve(column, column);
      for (int k = 0; k < n; ++k) reaches[k] += std::fabs(column[k]) * kUnseen * strays[f];
    }
    lu.Solve(middle, steps);
    for (int k = 0; k < n; ++k)
      if (std::fabs(steps[k]) > 0.5 + kSlack + reaches[k]) return true;
    return false;
  };
  const double same = GetTolerance().Epsg();
  for (int node = 0; node < strides.back(); ++node) {
    if (!mayHoldRoot(node) || leadsAway(node)) continue;
    locate(node, 0.5, x);
    if (!SolveSafeNewton(domain, x)) continue;
    bool isKnown = false;
    for (int i = 0; i < places.GetNumberOfPoints() && !isKnown; ++i)
      isKnown = std::equal(x, x + n, places[i], [=](double a, double b) { return std::fabs(a - b) <= same; });
    if (!isKnown) places.AddPoint(x);
  }
}

void VekBlendTurnSystem::Eval(const double* x, double* f) {
  VekMathNxNFullMatrix J(dimension_);
  equation_.Eval(x, f, &J);
  f[dimension_ - 1] = EvalTurn(J);
}

// The equation's own rows are exact. Differences tell the last one well enough for places where marches begin.
void VekBlendTurnSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!J) return Eval(x, f);
  constexpr double kStep = 1e-6;  // at scale 1
  const int last = dimension_ - 1;
  double own[kRoom], moved[kRoom], beside[kRoom];
  equation_.Eval(x, own, J);
  own[last] = EvalTurn(*J);
  std::copy_n(x, dimension_, moved);
  for (int k = 0; k < dimension_; ++k) {
    moved[k] = x[k] + kStep * GetTolerance().Scale();
    Eval(moved, beside);
    J->SetCoef(last, k, (beside[last] - own[last]) / (moved[k] - x[k]));
    moved[k] = x[k];
  }
  if (f) std::copy_n(own, dimension_, f);
}

// That part of the tangent, up to its length: the volume that the equations' gradients span in the other unknowns, as a
// part of the product of their lengths.
double VekBlendTurnSystem::EvalTurn(const VekMathNxNFullMatrix& J) const {
  const int n = dimension_ - 1;
  double rows[kRoom][kRoom], volume = 1;
  for (int i = 0; i < n; ++i) {
    double square = 0;
    for (int k = 0; k < dimension_; ++k) square += J.GetCoef(i, k) * J.GetCoef(i, k);
    const double length = square > 0 ? std::sqrt(square) : 1;
    for (int k = 0; k < n; ++k) rows[i][k] = J.GetCoef(i, k < turning_ ? k : k + 1) / length;
  }
  for (int c = 0; c < n && volume != 0; ++c) {
    int pivot = c;
    for (int i = c + 1; i < n; ++i)
      if (std::fabs(rows[i][c]) > std::fabs(rows[pivot][c])) pivot = i;
    if (pivot != c) std::swap_ranges(rows[c], rows[c] + n, rows[pivot]), volume = -volume;
    volume *= rows[c][c];
    for (int i = c + 1; i < n && volume != 0; ++i)
      for (int k = n - 1; k >= c; --k) rows[i][k] -= rows[c][k] * rows[i][c] / rows[c][c];
  }
  return volume;
}

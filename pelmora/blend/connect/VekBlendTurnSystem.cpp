#include "VekBlendTurnSystem.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

VekBlendTurnSystem::VekBlendTurnSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                       int turning, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, equation.GetNumberOfUnknowns()), equation_(equation), turning_(turning) {}

namespace {

// A grid over the domain of a system, with the values of the functions at its nodes. The last function is the turn.
class Grid {
 public:
  Grid(VekBlendTurnSystem& system, VekConnectEquation& equation, int n, const VekMathIntervalND& domain,
       const std::vector<int>& wanted);
  int GetNumberOfNodes() const { return strides_.back(); }
  // Gives a place of the cell that begins at a node: with shift 0 the node itself, with 0.5 the middle.
  void Locate(int node, double shift, double* x) const;
  // Returns whether all functions change their signs in the cell, or nearly.
  bool MayHoldRoot(int node);
  // Returns whether Newton's method would leave the cell. It follows from the corners and the middle where the
  // functions are nearly linear.
  bool LeadsAway(int node);

 private:
  double* GetValues(int node) { return &values_[size_t(node * n_)]; }
  int GetCorner(int node, int corner) const {
    for (int k = 0; k < n_; ++k) node += corner >> k & 1 ? strides_[size_t(k)] : 0;
    return node;
  }

  VekBlendTurnSystem& system_;
  const VekMathIntervalND& domain_;
  const int n_;
  std::vector<int> samples_, strides_;
  std::vector<double> values_;  // NaN for a turn that was not computed yet
};

Grid::Grid(VekBlendTurnSystem& system, VekConnectEquation& equation, int n, const VekMathIntervalND& domain,
           const std::vector<int>& wanted)
    : system_(system), domain_(domain), n_(n), samples_(wanted), strides_(static_cast<size_t>(n) + 1, 1) {
  // Each unknown adds a dimension to the grid. Two need no limit but the memory; with more, a domain is cut before it
  // needs as many nodes. A grid of few nodes is made finer.
  const double kFewNodes = 2000, kMostNodes = n == 2 ? 2e7 : 120000;
  const double nodes = std::accumulate(wanted.begin(), wanted.end(), 1., std::multiplies<>());
  const double part = nodes < kFewNodes ? std::ceil(std::pow(kFewNodes / nodes, 1. / n))
                                        : std::min(1., std::pow(kMostNodes / nodes, 1. / n));
  for (int& count : samples_) count = std::max(2, static_cast<int>(part * count));
  for (int k = 0; k < n; ++k) strides_[size_t(k) + 1] = strides_[size_t(k)] * (samples_[size_t(k)] + 1);
  // The equations are computed everywhere, the turn only where all equations may vanish.
  values_.assign(static_cast<size_t>(strides_.back() * n), std::numeric_limits<double>::quiet_NaN());
  double x[kVekUnknowns];
  for (int node = 0; node < strides_.back(); ++node) Locate(node, 0, x), equation.Eval(x, GetValues(node));
}

void Grid::Locate(int node, double shift, double* x) const {
  for (int k = 0; k < n_; ++k) {
    const int i = node / strides_[size_t(k)] % (samples_[size_t(k)] + 1);
    x[k] = std::lerp(domain_.GetMin(k), domain_.GetMax(k), (i + shift) / samples_[size_t(k)]);
  }
}

bool Grid::MayHoldRoot(int node) {
  constexpr double kSlack = 0.25;  // of the change in the cell, because the functions bend there
  for (int k = 0; k < n_; ++k)
    if (node / strides_[size_t(k)] % (samples_[size_t(k)] + 1) == samples_[size_t(k)]) return false;  // no cell
  double x[kVekUnknowns];
  for (int f = 0; f < n_; ++f) {
    double low = std::numeric_limits<double>::infinity(), high = -low;
    for (int corner = 0; corner < 1 << n_; ++corner) {
      const int at = GetCorner(node, corner);
      double* const own = GetValues(at);
      if (std::isnan(own[f])) Locate(at, 0, x), system_.Eval(x, own);
      low = std::min(low, own[f]), high = std::max(high, own[f]);
    }
    const double slack = kSlack * (high - low);
    if (!(low <= slack && high >= -slack)) return false;
  }
  return true;
}

bool Grid::LeadsAway(int node) {
  constexpr double kSlack = 0.25, kUnseen = 2;  // of the cell; a factor for the distance of the functions from planes
  constexpr double kLeastPivot = 1e-3;
  const int corners = 1 << n_;
  double x[kVekUnknowns], middle[kVekUnknowns], slopes[kVekUnknowns * kVekUnknowns] = {}, strays[kVekUnknowns],
                                                                      steps[kVekUnknowns], reaches[kVekUnknowns] = {};
  Locate(node, 0.5, x), system_.Eval(x, middle);
  for (int corner = 0; corner < corners; ++corner)
    for (int f = 0; f < n_; ++f)
      for (int k = 0; k < n_; ++k)
        slopes[f * n_ + k] += (corner >> k & 1 ? 2. : -2.) / corners * GetValues(GetCorner(node, corner))[f];
  for (int f = 0; f < n_; ++f) {
    strays[f] = 0;
    for (int corner = 0; corner < corners; ++corner) {
      double plane = middle[f];
      for (int k = 0; k < n_; ++k) plane += (corner >> k & 1 ? 0.5 : -0.5) * slopes[f * n_ + k];
      strays[f] = std::max(strays[f], std::fabs(GetValues(GetCorner(node, corner))[f] - plane));
    }
  }
  VekMathSmallLu lu;
  if (!lu.Factor(n_, slopes) || !(lu.PivotRatio() > kLeastPivot)) return false;
  for (int f = 0; f < n_; ++f) {
    double column[kVekUnknowns] = {};
    column[f] = 1, lu.Solve(column, column);
    for (int k = 0; k < n_; ++k) reaches[k] += std::fabs(column[k]) * kUnseen * strays[f];
  }
  lu.Solve(middle, steps);
  for (int k = 0; k < n_; ++k)
    if (std::fabs(steps[k]) > 0.5 + kSlack + reaches[k]) return true;
  return false;
}

}  // namespace

// Runs Newton's method in each cell of a grid that may contain a root.
void VekBlendTurnSystem::FindTurns(const VekMathIntervalND& domain, const std::vector<int>& wanted,
                                   VekMathSetOfPointsND& places) {
  const int n = dimension_;
  Grid grid(*this, equation_, n, domain, wanted);
  const double same = GetTolerance().Epsg();
  double x[kVekUnknowns];
  for (int node = 0; node < grid.GetNumberOfNodes(); ++node) {
    if (!grid.MayHoldRoot(node) || grid.LeadsAway(node)) continue;
    grid.Locate(node, 0.5, x);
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

// The equation's own rows are exact. For the last one differences are exact enough, because marches only begin there.
void VekBlendTurnSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (!J) return Eval(x, f);
  constexpr double kStep = 1e-6;  // at scale 1
  const int last = dimension_ - 1;
  double own[kVekUnknowns], moved[kVekUnknowns], beside[kVekUnknowns];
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

// The component of the tangent in the turning unknown, up to its length: the volume that the equations' gradients span
// in the other unknowns, as a part of the product of their lengths.
double VekBlendTurnSystem::EvalTurn(const VekMathNxNFullMatrix& J) const {
  const int n = dimension_ - 1;
  double rows[kVekUnknowns][kVekUnknowns], volume = 1;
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

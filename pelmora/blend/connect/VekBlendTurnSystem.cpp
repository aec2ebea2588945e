#include "VekBlendTurnSystem.h"

#include <algorithm>
#include <cmath>

#include "VekConnectEquation.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

VekBlendTurnSystem::VekBlendTurnSystem(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                       int turning, const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, equation.GetNumberOfUnknowns()), equation_(equation), turning_(turning) {}

void VekBlendTurnSystem::FindTurns(const VekMathIntervalND& domain, const std::vector<int>& samples,
                                   VekMathSetOfPointsND& places) {
  std::vector<int> counts = samples;
  VekMathAttrPointerValue wish("SamplingPoints", counts.data());
  VekMathAttrList attributes;
  attributes.AddAttribute(wish);
  VekMathSetOfPointsND roots(dimension_);
  Solve(domain, roots, &attributes);
  places.AddSet(roots, 0);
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

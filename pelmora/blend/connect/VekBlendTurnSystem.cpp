#include "VekBlendTurnSystem.h"

#include <algorithm>
#include <cmath>

#include "VekConnectEquation.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"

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

// The last equation is that part of the tangent, up to its length: the volume that the equations' gradients span in the
// other unknowns, as a part of the product of their lengths.
void VekBlendTurnSystem::Eval(const double* x, double* f) {
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  const int n = dimension_ - 1;
  VekMathNxNFullMatrix J(dimension_);
  equation_.Eval(x, f, &J);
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
  f[n] = volume;
}

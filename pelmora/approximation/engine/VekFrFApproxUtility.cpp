#include "VekFrFApproxUtility.h"

#include <algorithm>

#include "VekBSpline.h"
#include "VekFrFApproxFunctionX.h"

VekKnotVector VekFrFApproxUtility::BuildTargetKnotVector(const VekKnotVector& found, int degree, int continuity,
                                                         bool keepsBreaks) {
  const int n = found.GetNumberOfKnots();
  std::vector<int> multiplicities(n, std::max(degree - continuity, 1));
  for (int rank = 2; rank < n && keepsBreaks; ++rank)
    if (found.GetKnotMultiplicity(rank) >= found.GetDegree()) multiplicities[rank - 1] = degree;
  multiplicities.front() = multiplicities.back() = degree + 1;
  VekKnotVector target = found;
  target.SetNonUniformKnotVector(degree, n, found.GetKnots(), multiplicities.data());
  return target;
}

std::vector<double> VekFrFApproxUtility::ChangeKnotVector(const VekKnotVector& target, int left, int right,
                                                          VekFrFApproxFunctionX& function, VekKnotVector& knots,
                                                          std::vector<double>& poles) {
  const int dimension = function.GetDimension(), part = function.GetComponentDimension();
  const VekBSpline found{knots.GetDegree(), dimension, knots.GetFlatKnots(), poles};
  const VekBSpline moved = found.Fit(target.GetDegree(), target.GetFlatKnots(), left, right);
  knots = target, poles = moved.poles;
  std::vector<double> errors(function.GetNumberOfComponents(), 0.0), there(dimension), value(dimension);
  constexpr int kChecks = 16;  // an arc
  for (int arc = 0; arc < target.GetNumberOfArcs(); ++arc) {
    const double low = target.GetKnots()[arc], high = target.GetKnots()[arc + 1];
    for (int k = 0; k <= kChecks; ++k) {
      const double t = k == kChecks ? high : low + (high - low) * k / kChecks;
      moved.Eval(t, there.data());
      function.Eval(t, k == kChecks ? VekFrFApproxFunctionX::kEnd : VekFrFApproxFunctionX::kStart, value.data(),
                    nullptr, nullptr);
      for (size_t i = 0; i < errors.size(); ++i) {
        const int at = static_cast<int>(i) * part;
        errors[i] = std::max(errors[i], function.Distance(static_cast<int>(i), &value[at], &there[at]));
      }
    }
  }
  return errors;
}

/*
 * Evaluates v, x and y as linear combinations of the profile's coordinate functions, and finds
 * cuts by solving each combination for its two bounds. The constructor prepares the factors and
 * constants that both methods share.
 */
#include "VekProfileSection.h"

#include "CreateCombination.h"
#include "SolveFunctionX.h"
#include "VekCurve.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"

VekProfileSection::VekProfileSection(const VekCurve& profile, const VekMathPoint& origin, const Part& v, const Part& x,
                                     const Part& y) {
  profile.GetEquation(coordinates_[0], coordinates_[1], coordinates_[2]);
  const Part* const parts[3] = {&v, &x, &y};
  for (int k = 0; k < 3; ++k) {
    // The origin is folded into the constant: f * (C - origin) + c equals f * C + (c - origin *
    // f). With f * origin = 3 and c = 5, the constant is 2.
    constants_[k] = parts[k]->constant - (origin - VekMathPoint()) * parts[k]->factors;
    for (int i = 0; i < 3; ++i) factors_[k][i] = parts[k]->factors[i];
  }
}

void VekProfileSection::Eval(double t, double* values, double* slopes) const {
  double c[3], d[3];
  // Without slopes only values are requested, and d is not read.
  for (int i = 0; i < 3; ++i) coordinates_[i]->Eval(t, slopes ? VekEvalUpToFirst : VekEvalValue, c + i, d + i, nullptr);
  for (int k = 0; k < 3; ++k) {
    const double* const f = factors_[k];
    values[k] = constants_[k] + f[0] * c[0] + f[1] * c[1] + f[2] * c[2];
    if (slopes) slopes[k] = f[0] * d[0] + f[1] * d[1] + f[2] * d[2];
  }
}

void VekProfileSection::FindCuts(double low, double high, const Bounds& bounds, std::vector<double>& cuts) const {
  VekMathSetOfPointsND roots(1);
  for (int k = 0; k < 3; ++k)
    for (const double bound : {bounds.low[k], bounds.high[k]}) {
      // The roots of a value minus its bound are the crossings and touches; repeated ones only
      // make empty intervals, which FindParts skips.
      const std::unique_ptr<VekMathFunctionX> beyond(
          CreateCombination(3, coordinates_, factors_[k], constants_[k] - bound));
      SolveFunctionX(*beyond, VekMathInterval(low, high), roots);
      for (int i = 0; i < roots.GetNumberOfPoints(); ++i) cuts.push_back(roots[i][0]);
    }
}

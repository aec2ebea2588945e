/*
 * Stores points of a solved differential system and gives the state at any parameter between or
 * beyond them. MakeDOPRI looks for the nearest stored point and returns it, or takes one
 * Runge-Kutta step from there, so the system is evaluated again on demand. Points must have been
 * added before evaluation. Eval passes on the leading components of the state.
 */
#include "VekMathDifferentialSampler.h"

#include <algorithm>
#include <cmath>

#include "VekMathDifferentialSystem.h"
#include "VekMathRungeKutta.h"
#include "VekMathSmallArray.h"
#include "VekReportIf.h"

VekMathDifferentialSampler::VekMathDifferentialSampler(VekSoftwareConfiguration* config, int outputDimension,
                                                       int systemDimension, VekMathDifferentialSystem* system,
                                                       const VekTolerance& tolerance)
    : VekMathVectorialFunctionX(config, outputDimension, tolerance),
      _System(system),
      systemDimension_(systemDimension) {}

void VekMathDifferentialSampler::ResetPoints() {
  parameters_.clear(), states_.clear(), derivatives_.clear(), seconds_.clear();
}

void VekMathDifferentialSampler::AddPoint(double s, const double* Y, const double* dY, const double* d2f) {
  parameters_.push_back(s);
  states_.insert(states_.end(), Y, Y + systemDimension_);
  derivatives_.insert(derivatives_.end(), dY, dY + systemDimension_);
  // Second derivatives are kept without gaps, so that index i fits them too. Once a point comes
  // without them, those of all later points are dropped.
  if (d2f && seconds_.size() == (parameters_.size() - 1) * _Dimension)
    seconds_.insert(seconds_.end(), d2f, d2f + _Dimension);
}

const double* VekMathDifferentialSampler::GetSecondDerivative(int i) const {
  return static_cast<size_t>(i + 1) * _Dimension <= seconds_.size() ? seconds_.data() + i * _Dimension : nullptr;
}

int VekMathDifferentialSampler::MakeDOPRI(double s, double* Y, double* dY) const {
  const int n = GetNumberOfPoints();
  if (n == 0) return 1;
  // The direction is read from the first and last point, and the search compares accordingly.
  const bool rises = n < 2 || parameters_[n - 1] >= parameters_[0];
  const double* const begin = parameters_.data();
  const double* at =
      std::lower_bound(begin, begin + n, s, [rises](double a, double b) { return rises ? a < b : a > b; });
  int nearest = static_cast<int>(at - begin);
  // With points 0, 1, 2 and s = 1.4 the search stops at 2, but 1 is nearer and is taken. Beyond
  // the last point nearest is n, which must be tested first. The step may run backwards.
  if (nearest == n || (nearest > 0 && std::fabs(begin[nearest - 1] - s) < std::fabs(begin[nearest] - s))) --nearest;
  const double *state = GetState(nearest), *derivative = GetStateDerivative(nearest);
  if (begin[nearest] == s) {
    if (Y) std::copy_n(state, systemDimension_, Y);
    if (dY) std::copy_n(derivative, systemDimension_, dY);
    return 2 + nearest;
  }
  // Tested this late so that stored points can be had without a system.
  if (VekReportIf(!_System)) return -1;
  VekRungeKuttaStep formula(systemDimension_);
  if (!formula.Take(*_System, begin[nearest], state, derivative, s)) return -1;
  if (Y) std::copy_n(formula.GetState(), systemDimension_, Y);
  if (dY) std::copy_n(formula.GetDerivative(), systemDimension_, dY);
  return 0;
}

void VekMathDifferentialSampler::Eval(const double& s, double* f) const { Eval(s, f, nullptr); }

void VekMathDifferentialSampler::Eval(const double& s, double* f, double* df) const {
  VekMathSmallArray<double, 8> Y(systemDimension_), dY(systemDimension_);
  MakeDOPRI(s, Y.Data(), dY.Data());
  // The output dimension must not exceed that of the system.
  if (f) std::copy_n(Y.Data(), _Dimension, f);
  if (df) std::copy_n(dY.Data(), _Dimension, df);
}

#pragma once

#include "VekMathVectorMass.h"

// Integrates a VekMathVectorMass over the region between an inner value and a border curve:
// the integral over t of outer'(t) times the integral from a to inner(t) of the integrands.
class PELMORA_EXPORT VekMathLatticeIntegralXY : public VekOzmVirtual {
 public:
  VekMathLatticeIntegralXY(VekSoftwareConfiguration*, VekMathVectorMass*);
  void SetOption(int) {}                                 // accepted: there is one method
  void SetTolerances(const double* relative, int flag);  // eleven
  void Limit(double b);                                  // the region ends at this inner value; before Integrate
  int Integrate(double t0, double t1, double a, const VekMathFunctionX* inner);  // negative for null input only
  void GetResults(double* values, double* relativeErrors) const;                 // eleven each
  void GetCounters(int* evaluations) const;

 private:
  VekMathVectorMass* mass_;
  double tolerances_[VekMathVectorMass::kSize];
  double values_[VekMathVectorMass::kSize] = {}, errors_[VekMathVectorMass::kSize] = {};
  double limit_ = 0.0;
  bool limited_ = false;
  int evaluations_ = 0;
};

// The caller owns the result; null without a vector. All kinds are one implementation.
PELMORA_EXPORT VekMathLatticeIntegralXY* VekMathCreateLatticeIntegralXY(VekSoftwareConfiguration*, VekMathVectorMass*,
                                                                        int kind);

#pragma once

#include "VekMathSmallArray.h"

class VekMathDifferentialSystem;

// One step of the embedded formulas of orders 5 and 4 whose last evaluation lies at the step's end, with the continuous
// output between.
class VekRungeKuttaStep {
 public:
  explicit VekRungeKuttaStep(int dimension) : n_(dimension), k_(7 * dimension), y_(dimension), work_(dimension) {}

  // From (s, Y), where the derivative is dY, to `end`, which the system is evaluated at last. False when it is
  // undefined on the way.
  bool Take(VekMathDifferentialSystem&, double s, const double* Y, const double* dY, double end);

  const double* GetState() const { return y_.Data(); }                       // at s + h
  const double* GetDerivative() const { return k_.Data() + 6 * n_; }         // there
  double GetError(const double* Y, double absolute, double relative) const;  // against the tolerances: 1 is just good
  void Interpolate(const double* Y, double h, double theta, double* out) const;  // theta from 0 to 1

  // One unknown over the whole step.
  struct Course {
    double start, h, rise, first, last, fifth;
    double Eval(double theta) const {
      const double rest = 1.0 - theta;
      return start + theta * (rise + rest * (first + theta * (last + rest * h * fifth)));
    }
  };
  Course GetCourse(const double* Y, double h, int i) const;

 private:
  int n_;
  VekMathSmallArray<double, 56> k_;
  VekMathSmallArray<double, 8> y_, work_;
};

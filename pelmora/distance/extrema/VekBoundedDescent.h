#pragma once

#include <vector>

#include "VekMathDiagnostic.h"

class VekMathFunctionRN;
class VekSoftwareConfiguration;

// Moves places inside limits to where the square of a distance is least near by, or greatest.
class VekBoundedDescent {
 public:
  // Borrows the function. Distances that differ by no more than `epsilon` are the same.
  VekBoundedDescent(const VekMathFunctionRN& function, std::vector<double> low, std::vector<double> high, bool climbs,
                    double epsilon, VekSoftwareConfiguration* configuration);
  // The value reached. Where the slopes vanish on a ridge or a saddle, it steps aside and goes on if asked to.
  double Run(double* x, bool leavesSaddles);
  VekMathDiagnostic GetDiagnostic() const { return diagnostic_; }  // of the last run

 private:
  bool Go(const double* from, double* x, double& value);
  bool IsSaddle(const double* x) const;

  const VekMathFunctionRN& function_;
  const std::vector<double> low_, high_;
  const double sign_, epsilon_;  // sign_ * function falls
  VekSoftwareConfiguration* const configuration_;
  VekMathDiagnostic diagnostic_ = VekMathOK;
};

#pragma once

#include <vector>

#include "VekMathVectorialFunctionX.h"

class VekMathDifferentialSystem;

// The solution of a differential system as a vectorial function: points stored along a march, and continuous output
// between them. Borrows the system.
class PELMORA_EXPORT VekMathDifferentialSampler : public VekMathVectorialFunctionX {
 public:
  VekMathDifferentialSampler(VekSoftwareConfiguration*, int outputDimension, int systemDimension,
                             VekMathDifferentialSystem*, const VekTolerance&);
  using VekMathVectorialFunctionX::Eval;
  void Eval(const double& s, double* f) const override;  // the leading components of the state
  void Eval(const double& s, double* f, double* df) const override;

  void ResetPoints();
  // Parameters run one way. Second derivatives (of the output) may be null.
  void AddPoint(double s, const double* Y, const double* dY, const double* d2f);
  int GetNumberOfPoints() const { return static_cast<int>(parameters_.size()); }
  double GetParameter(int i) const { return parameters_[i]; }  // from 0
  const double* GetState(int i) const { return &states_[i * systemDimension_]; }
  const double* GetStateDerivative(int i) const { return &derivatives_[i * systemDimension_]; }
  const double* GetSecondDerivative(int i) const;  // null when none was stored

  // State and derivative at s, from the nearest stored point by one step of the march's formula, so exact to the
  // march's own error. 0: a new point, and the system's last evaluation was at s; -1: the system failed; 1: nothing is
  // stored; 2 + i: s is the stored point i, and nothing was computed.
  int MakeDOPRI(double s, double* Y, double* dY) const;

 protected:
  VekMathDifferentialSystem* _System;

 private:
  int systemDimension_;
  std::vector<double> parameters_, states_, derivatives_, seconds_;
};

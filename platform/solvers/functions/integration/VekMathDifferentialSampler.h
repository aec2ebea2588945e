#pragma once

#include "VekMathSmallArray.h"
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
  int GetNumberOfPoints() const { return parameters_.Size(); }
  double GetParameter(int i) const { return parameters_[i]; }  // from 0
  const double* GetState(int i) const { return &states_[i * systemDimension_]; }
  const double* GetStateDerivative(int i) const { return &derivatives_[i * systemDimension_]; }
  const double* GetSecondDerivative(int i) const;  // null when none was stored

  // State and derivative at s, from the nearest stored point by one step of the march's formula, so exact to the
  // march's own error. Answers the index (from 2) of the stored point that s is, plus nothing computed; 0 for a new
  // point, whose last evaluation by the system was at s; -1 when the system failed; 1 when nothing is stored.
  int MakeDOPRI(double s, double* Y, double* dY) const;

 protected:
  VekMathDifferentialSystem* _System;

 private:
  int systemDimension_;
  VekMathSmallArray<double, 1> parameters_, states_, derivatives_, seconds_;
};

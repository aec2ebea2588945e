#pragma once

#include "VekMathDiagnostic.h"

class VekMathFunctionXY;

// Descends to a minimum of a closed box by Newton's method within a region of trust. The quadratic model is minimised
// exactly over the rectangle that region and box share, so borders and saddles need no special care, and a variable on
// which the function does not depend (as at the pole of a surface) does not change.
class VekDescentXY {
 public:
  VekDescentXY() = default;  // in the unit square
  VekDescentXY(const double low[2], const double high[2]);
  virtual ~VekDescentXY() = default;

  // From x to the minimum; x is never left for a higher value. 0: a minimum to the last digits that the function
  // allows.
  VekMathDiagnostic Run(double x[2], int maxSteps = 50);

  // At the point reached, in the variables of the unit box.
  double GetValue() const { return value_; }
  const double* GetGradient() const { return gradient_; }
  const double* GetHessian() const { return hessian_; }  // xx, xy, yy

 protected:
  // False where the function is not defined.
  virtual bool Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) = 0;
  double low_[2] = {0, 0}, high_[2] = {1, 1}, unit_[2] = {1, 1};

 private:
  void MinimizeModel(const double x[2], double radius, double step[2], double& change) const;
  double value_ = 0.0, gradient_[2] = {}, hessian_[3] = {};
};

class VekFunctionDescentXY : public VekDescentXY {
 public:
  // `valueUnit`: the unit of values in the model. `sign` -1 searches a maximum. `valuesOnly`: uses no derivatives.
  VekFunctionDescentXY(const VekMathFunctionXY&, const double low[2], const double high[2], double valueUnit,
                       double sign = 1.0, bool valuesOnly = false);

 protected:
  bool Evaluate(const double x[2], double& value, double gradient[2], double hessian[3]) override;

 private:
  const VekMathFunctionXY& f_;
  const double valueUnit_, sign_;
  const int native_;
};

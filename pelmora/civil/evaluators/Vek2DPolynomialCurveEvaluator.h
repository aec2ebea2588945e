/*
 * Holds a plane curve as two coefficient lists and serves as a base for curves of a special form.
 * Derived classes construct it, fill the lists through SetPolynomials and inherit the evaluation.
 */
#pragma once

#include <vector>

#include "pelmora/civil/VekBasis2DCurveEvaluator.h"

class VekMathInterval;

// A curve whose coordinates are polynomials of the parameter.
class Vek2DPolynomialCurveEvaluator : public VekBasis2DCurveEvaluator {
 public:
  using Coefficients = std::vector<double>;  // the constant term first

  const char* IsA() const override { return "Vek2DPolynomialCurveEvaluator"; }
  int IsAKindOf(const char* name) const override;
  // Replaces both lists together; they may differ in length, as {0, 1} and {0, 0, c} do.
  void SetPolynomials(Coefficients x, Coefficients y) { x_ = std::move(x), y_ = std::move(y); }
  const Coefficients& GetX() const { return x_; }
  const Coefficients& GetY() const { return y_; }
  // The last entry as stored, even when it is 0: {0, 0, 0} gives 0, and so does an empty list.
  double GetLeadingYCoefficient() const { return y_.empty() ? 0 : y_.back(); }

  long Eval(double t, double xy[2]) const override;  // as its derivatives: E_FAIL without polynomials
  long EvalFirstDerivInt(double t, double xy[2]) const override;
  long EvalSecondDerivInt(double t, double xy[2]) const override;
  long EvalThirdDerivInt(double t, double xy[2]) const override;
  void CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const override;

 protected:
  // Leaves the lists empty, so a derived class must set them before evaluation can succeed.
  explicit Vek2DPolynomialCurveEvaluator(const Data& data) : VekBasis2DCurveEvaluator(data) {}
  Vek2DPolynomialCurveEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                const VekMathInterval& domain);

 private:
  long EvalDerivative(double t, int order, double xy[2]) const;

  Coefficients x_, y_;
};

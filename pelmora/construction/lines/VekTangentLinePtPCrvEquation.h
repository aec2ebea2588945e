/*
 * Declares the function whose roots are the parameters of tangents through a point, as
 * VekFindTangentsThrough solves it for one arc after another. It can be evaluated at a number,
 * over an interval or as a Bernstein form.
 */
#pragma once

#include "VekMathBasisFunctionX.h"
#include "VekMathPoint2D.h"

// (P(t) - S) x P'(t) for a curve P of a plane: null where its tangent passes through the point S. The coordinate
// functions are borrowed.
class VekTangentLinePtPCrvEquation : public VekMathBasisFunctionX {
 public:
  VekTangentLinePtPCrvEquation(const VekTolerance& tolerance, const VekMathFunctionX* x, const VekMathFunctionX* y,
                               const VekMathPoint2D& point)
      : VekMathBasisFunctionX(tolerance), x_(x), y_(y), point_(point) {}

  const char* IsA() const override { return "VekTangentLinePtPCrvEquation"; }
  // True only if all the bits of 0x77 are requested together: 0xff passes, 0x07 does not.
  bool IsOption(int options) const override { return (options & 0x77) == 0x77; }
  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  using VekMathBasisFunctionX::EvalSecondDeriv;
  // Overloads declared here would hide the base's others of the same name, which is why the using
  // declarations stand before them.
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override;
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  // The copy points to the same coordinate functions, so these must outlive it too.
  VekMathFunctionX* Duplicate() const override { return new VekTangentLinePtPCrvEquation(*this); }

 private:
  template <class Number>
  Number Compute(const Number& t, int order) const;

  const VekMathFunctionX *x_, *y_;
  VekMathPoint2D point_;
};

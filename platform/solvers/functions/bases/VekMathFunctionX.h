#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathFunctionGeneral.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
struct VekMathBernstein;

// A function of one variable. A class must supply `Eval(t)`, `Duplicate` and `IsA`; everything else has a default that
// works from these, at the price of more evaluations.
//
// Evaluation is const and, unless a class says otherwise, safe in several threads. A class that overrides some forms of
// a name hides the others: it must declare `using VekMathFunctionX::Eval;` (and the same for derivatives).
class PELMORA_EXPORT VekMathFunctionX : public VekMathFunctionGeneral {
 public:
  bool IsAKindOf(const char* name) const override;
  int GetNumberOfVariables() const override;

  virtual double Eval(const double& t) const = 0;
  virtual void Eval(const double& t, int options, double* f, double* df, double* d2f) const;
  // `n` even samples; the first lies at the low end, the last exactly at the high end. One sample: the low end.
  virtual void Eval(const VekMathInterval& domain, int n, int options, double* f, double* df, double* d2f) const;
  // Images over an interval. They are enclosures only where the class offers bit 16 (32, 64, 128 for derivatives); the
  // defaults are fair estimates from samples.
  virtual VekMathInterval Eval(const VekMathInterval& t) const;
  virtual void Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
                    VekMathInterval* d2f) const;
  // By default a difference of the highest order that the class offers, with an error of about 1e-8 on smooth
  // functions. It samples both sides of t: a class that may not be evaluated everywhere overrides these.
  virtual double EvalFirstDeriv(const double& t) const;
  virtual VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const;
  virtual double EvalSecondDeriv(const double& t) const;
  virtual VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const;
  virtual double EvalThirdDeriv(const double& t) const;
  virtual VekMathInterval EvalThirdDeriv(const VekMathInterval& t) const;
  // Returns the range of the function, with an error of at most 1e-10 of its width.
  virtual VekMathInterval ComputeOptimalImage(const VekMathInterval&, const VekTolerance&,
                                              const VekMathAttrScaleOption* = nullptr,
                                              VekSoftwareConfiguration* = nullptr) const;

  virtual VekMathFunctionX* Duplicate() const = 0;                            // shares what it borrows; the caller's
  virtual VekMathFunctionX* DeepDuplicate() const;                            // owns copies of everything
  virtual VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const;  // null: the function's own tolerance

  // SolveFunctionX, MinimizeFunctionX and MaximizeFunctionX call these. Classes with a closed form override them.
  virtual VekMathDiagnostic Solve(const VekMathInterval&, VekMathSetOfPointsND& roots, const VekMathAttrList* = nullptr,
                                  VekSoftwareConfiguration* = nullptr) const;
  virtual VekMathDiagnostic Minimize(const VekMathInterval&, VekMathSetOfPointsND& minima,
                                     const VekMathAttrList* = nullptr, VekSoftwareConfiguration* = nullptr) const;
  virtual VekMathDiagnostic Maximize(const VekMathInterval&, VekMathSetOfPointsND& maxima,
                                     const VekMathAttrList* = nullptr, VekSoftwareConfiguration* = nullptr) const;
  // Integrates from the first end to the second as given, so the result has a sign.
  virtual double Integrate(const VekMathInterval& fromTo, double absoluteTolerance) const;
  virtual VekMathFunctionX* CreateDeriv() const;  // f' as a function that borrows this one; the caller's, never null
  // The function over the interval as a polynomial or a quotient of polynomials. False when it has no such form. This
  // is what makes solving fast: override it wherever the borrowed functions offer theirs.
  virtual bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const;
  virtual const VekTolerance& GetTolerance() const;
  virtual void GetScaleOption(VekMathAttrScaleOption& out) const;  // powers of length of value and variable

  static VekMathFunctionX* CreateCompositionX(const VekMathFunctionX* outer, const VekMathFunctionX* inner);
  static VekMathFunctionX* CreateCompositionXDel(VekMathFunctionX* outer, VekMathFunctionX* inner);  // owns both
  // A spline with continuous second derivative through n points, extended by its end pieces. The abscissae may run
  // either way; equal ones are merged. Monotone data give a monotone function, if need be with a continuous first
  // derivative only.
  static VekMathFunctionX* CreateCubicInterpolation(int n, const double* x, const double* y, const VekTolerance&);
};

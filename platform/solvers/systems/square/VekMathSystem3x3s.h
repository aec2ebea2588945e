#pragma once

#include "VekMathSystem.h"

class VekMathInterval;

// Three separable equations F_i(u, v) = G_i(w): the coordinates of two places, such as those of a surface met by a
// curve. The unknowns are u, v, w in this order.
//
// A subclass supplies the values; derivatives default to differences, grids to single evaluations. Interval forms are
// used to discard boxes only when IsOption(16) is true: they must then enclose all values.
class PELMORA_EXPORT VekMathSystem3x3s : public VekMathSystem {
 public:
  VekMathSystem3x3s(VekSoftwareConfiguration*, const VekTolerance&, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  virtual bool IsOption(int option) const;  // by default none beyond the values

  virtual VekMathInterval EvalEquationF(int i, const VekMathInterval& u, const VekMathInterval& v) const;
  virtual void EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values, double* derivU,
                             double* derivV) const;  // u outer
  virtual void EvalEquationF(int i, const VekMathIntervalND& box, const int counts[2], double* values) const;
  virtual double EvalEquationF(int i, double u, double v) const;  // 0 unless overridden
  virtual double EvalFirstDerivUEquationF(int i, double u, double v) const;
  virtual double EvalFirstDerivVEquationF(int i, double u, double v) const;

  virtual VekMathInterval EvalEquationG(int i, const VekMathInterval& w) const;
  virtual void EvalEquationG(int i, const VekMathInterval& w, int n, double* values, double* derivs) const;
  virtual void EvalEquationG(int i, const VekMathInterval& w, int n, double* values) const;
  virtual double EvalEquationG(int i, double w) const;  // 0 unless overridden
  virtual double EvalFirstDerivEquationG(int i, double w) const;
  virtual double EvalSecondDerivEquationG(int i, double w) const;

  // All three equations at once; option bits 1 values, 2 first, 4 second derivatives. Null outputs are skipped.
  virtual void EvalF(double u, double v, int option, double* F, double* Fu, double* Fv, double* Fuu = nullptr,
                     double* Fuv = nullptr, double* Fvv = nullptr) const;
  virtual void EvalG(double w, int option, double* G, double* dG, double* d2G) const;

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  void EvalGrid(const int* counts, const double* low, const double* high, double* f, double* J) override;
  bool FindRootNearSingularity(const VekMathIntervalND& box) override;  // by the interval forms
};

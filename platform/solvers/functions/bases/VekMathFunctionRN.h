#pragma once

#include "VekMathDiagnostic.h"
#include "VekMathFunctionGeneral.h"

class VekMathAttrList;
class VekMathInterval;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
struct VekMathBernstein;
struct VekMathBernsteinXY;

// A function of n variables.
class PELMORA_EXPORT VekMathFunctionRN : public VekMathFunctionGeneral {
 public:
  // Null tolerance: the default one. Configuration and tolerance are borrowed.
  explicit VekMathFunctionRN(int nbVariables, VekSoftwareConfiguration* = nullptr, const VekTolerance* = nullptr);
  bool IsAKindOf(const char* name) const override;
  int GetNumberOfVariables() const override;
  const VekTolerance& GetTolerance() const;

  virtual double Eval(const double* x) const = 0;
  // The Hessian has n x n values. A function may ignore the request for it, so request it only if it is
  // offered.
  virtual void Eval(const double* x, int options, double* f, double* gradient, double* hessian) const;
  virtual double EvalFirstDeriv(const int& i, const double* x) const;
  virtual double EvalSecondDeriv(const int& i, const int& j, const double* x) const;
  // Images over a box. The default [0, 0] is meaningless, so solvers do not use these.
  virtual VekMathInterval Eval(const VekMathIntervalND& box) const;
  virtual VekMathInterval EvalFirstDeriv(const int& i, const VekMathIntervalND& box) const;
  virtual VekMathInterval EvalSecondDeriv(const int& i, const int& j, const VekMathIntervalND& box) const;

  // Descends from each point of the set (an empty set: from the box's centre) and replaces the set by the minima
  // reached, in the order of their starts, each once. Returns VekMathMaxIteration when the budget is used up, with the
  // best points.
  virtual VekMathDiagnostic Minimize(const VekMathIntervalND& box, VekMathSetOfPointsND& startsThenMinima,
                                     const VekMathAttrList* = nullptr, VekSoftwareConfiguration* = nullptr) const;
  virtual VekMathFunctionRN* Duplicate() const = 0;
  // The form of f(x1, ..., xn) from those of inner functions. False, the default, when there is none.
  virtual bool Compose(const VekMathBernstein* inner, VekMathBernstein& out) const;
  virtual bool Compose(const VekMathBernsteinXY* inner, VekMathBernsteinXY& out) const;

  // f(x1(t), ..., xn(t)) and f(x1(u, v), ..., xn(u, v)); both borrow everything.
  static VekMathFunctionX* CreateCompositionX(const VekMathFunctionRN*, int n, const VekMathFunctionX* const* inner);
  static VekMathFunctionXY* CreateCompositionXY(const VekMathFunctionRN*, int n, const VekMathFunctionXY* const* inner);

 protected:
  int _NbVariables;
  VekSoftwareConfiguration* _Config;
  const VekTolerance* _TolObject;
};

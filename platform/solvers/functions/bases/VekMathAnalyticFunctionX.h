#pragma once

#include "VekMathFunctionX.h"
#include "VekMathInterval.h"

// Base of the platform's own functions of one variable: a class writes its formula once, as a jet (value and
// derivatives up to an order of at most 3), for numbers and for intervals, and every form of evaluation follows. Each
// formula is computed once a call, with the highest order needed. The interval jet is an enclosure where `native_` says
// so.
class PELMORA_EXPORT VekMathAnalyticFunctionX : public VekMathFunctionX {
 public:
  bool IsOption(int options) const override { return (options & ~native_) == 0; }
  // The platform reads and writes its own classes, known by their names.
  short GetStreamDomainType(char* domain) const override;
  bool _IsStreamable(int version, bool& answer) const override;
  // Deep copies are made by DeepDuplicateWithTol alone, which a class with parts or a tolerance overrides.
  VekMathFunctionX* DeepDuplicate() const override { return DeepDuplicateWithTol(nullptr); }
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override { return Duplicate(); }

  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override { return Pick(t, 0); }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override { return Pick(t, 0); }
  void Eval(const VekMathInterval& t, int options, VekMathInterval* f, VekMathInterval* df,
            VekMathInterval* d2f) const override;
  double EvalFirstDeriv(const double& t) const override { return Pick(t, 1); }
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override { return Pick(t, 1); }
  double EvalSecondDeriv(const double& t) const override { return Pick(t, 2); }
  VekMathInterval EvalSecondDeriv(const VekMathInterval& t) const override { return Pick(t, 2); }
  double EvalThirdDeriv(const double& t) const override { return Pick(t, 3); }
  VekMathInterval EvalThirdDeriv(const VekMathInterval& t) const override { return Pick(t, 3); }

  // jet[0] to jet[order] receive the value and the derivatives.
  virtual void EvalJet(double t, int order, double* jet) const = 0;
  virtual void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const = 0;

 protected:
  explicit VekMathAnalyticFunctionX(int native = 0xFF) : native_(native) {}
  int native_;  // the orders offered

 private:
  template <class T>
  T Pick(const T& t, int order) const {
    T jet[4];
    EvalJet(t, order, jet);
    return jet[order];
  }
};

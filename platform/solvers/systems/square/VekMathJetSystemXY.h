#pragma once

#include "VekMathSystemXY.h"

// Base of the systems of two equations that write each equation once, as a value with its derivatives up to the second.
class PELMORA_EXPORT VekMathJetSystemXY : public VekMathSystemXY {
 public:
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  using VekMathSystemXY::VekMathSystemXY;
  double EvalF(double u, double v) const override { return Get(u, v, 0, 0); }
  double EvalG(double u, double v) const override { return Get(u, v, 1, 0); }
  void EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
             double* fvv) const override;
  void EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
             double* gvv) const override;
  double EvalFirstDerivFX(double u, double v) const override { return Get(u, v, 0, 1); }
  double EvalFirstDerivFY(double u, double v) const override { return Get(u, v, 0, 2); }
  double EvalFirstDerivGX(double u, double v) const override { return Get(u, v, 1, 1); }
  double EvalFirstDerivGY(double u, double v) const override { return Get(u, v, 1, 2); }
  double EvalSecondDerivFX2(double u, double v) const override { return Get(u, v, 0, 3); }
  double EvalSecondDerivFXY(double u, double v) const override { return Get(u, v, 0, 4); }
  double EvalSecondDerivFY2(double u, double v) const override { return Get(u, v, 0, 5); }
  double EvalSecondDerivGX2(double u, double v) const override { return Get(u, v, 1, 3); }
  double EvalSecondDerivGXY(double u, double v) const override { return Get(u, v, 1, 4); }
  double EvalSecondDerivGY2(double u, double v) const override { return Get(u, v, 1, 5); }

 protected:
  // An equation (0: F, 1: G) and its derivatives u, v, uu, uv, vv as far as the order asks.
  virtual void EvalJet(double u, double v, int equation, int order, double jet[6]) const = 0;

 private:
  double Get(double u, double v, int equation, int index) const;
  void EvalOne(double u, double v, int equation, int mode, double* const out[6]) const;
};

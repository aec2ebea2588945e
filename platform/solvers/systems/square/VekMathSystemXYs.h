/*
 * Declares a system whose residuals are f1(x) - g1(y) and f2(x) - g2(y). Grid evaluation is
 * overridden because one-variable functions need sampling along one direction only, and EvalJet
 * serves single points.
 */
#pragma once

#include "VekMathJetSystemXY.h"

class VekMathFunctionX;

// The separable system f1(x) = g1(y), f2(x) = g2(y), such as two plane curves that meet. Borrows its functions.
class PELMORA_EXPORT VekMathSystemXYs : public VekMathJetSystemXY {
 public:
  // The arguments come in pairs by equation, f1 with g1 and then f2 with g2, whereas the members
  // group them by variable.
  VekMathSystemXYs(VekSoftwareConfiguration*, const VekMathFunctionX* f1, const VekMathFunctionX* g1,
                   const VekMathFunctionX* f2, const VekMathFunctionX* g2, const VekTolerance&,
                   const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int mask) const override;

  using VekMathJetSystemXY::EvalF;
  using VekMathJetSystemXY::EvalG;
  void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu = nullptr,
             double* fv = nullptr, double* fuu = nullptr, double* fuv = nullptr, double* fvv = nullptr) const override;
  void EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu = nullptr,
             double* gv = nullptr, double* guu = nullptr, double* guv = nullptr, double* gvv = nullptr) const override;

 protected:
  void EvalJet(double u, double v, int equation, int order, double jet[6]) const override;

  // Entry i of this array and entry i of g_ make up equation i.
  const VekMathFunctionX* f_[2];  // of x
  const VekMathFunctionX* g_[2];  // of y
};

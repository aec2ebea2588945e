/*
 * Declares a jet system whose equation 0 is f1 and equation 1 is f2. It overrides the grid forms
 * of evaluation and the jet of a single point; the using declarations keep the inherited overloads
 * of EvalF and EvalG from being hidden by these overrides.
 */
#pragma once

#include "VekMathJetSystemXY.h"

class VekMathFunctionXY;

// The system f1(x, y) = f2(x, y) = 0 of two functions, which it borrows.
class PELMORA_EXPORT VekMathSystemXYc : public VekMathJetSystemXY {
 public:
  VekMathSystemXYc(VekSoftwareConfiguration*, const VekMathFunctionXY* f1, const VekMathFunctionXY* f2,
                   const VekTolerance&, const VekMathAttrList* = nullptr);
  const char* IsA() const override;
  bool IsOption(int mask) const override;

  using VekMathJetSystemXY::EvalF;
  using VekMathJetSystemXY::EvalG;
  void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu = nullptr,
             double* fv = nullptr, double* fuu = nullptr, double* fuv = nullptr, double* fvv = nullptr) const override;
  void EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu = nullptr,
             double* gv = nullptr, double* guu = nullptr, double* guv = nullptr, double* gvv = nullptr) const override;

 protected:
  void EvalJet(double u, double v, int equation, int order, double jet[6]) const override;

  // Indexed by equation. The functions must live as long as the system.
  const VekMathFunctionXY* functions_[2];
};

/*
 * Declares a quotient of two functions of x and y that supplies jets and a Bernstein form. The
 * parts are held in a fixed order, numerator then denominator, on which the accessors and the
 * evaluation both rely.
 */
#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathCompositeFunction.h"

// numerator / denominator; a pole has the value +-VekMathInfinite.
class PELMORA_EXPORT VekMathFractionXY
    : public VekMathCompositeFunction<VekMathFractionXY, VekMathAnalyticFunctionXY, VekMathFunctionXY> {
 public:
  VekMathFractionXY(const VekMathFunctionXY* num, const VekMathFunctionXY* den);
  const char* IsA() const override { return "VekMathFractionXY"; }
  void Stream(VekMathStream&, const char* label = "") const override;
  // The pointer refers to the part held here; it is no copy.
  const VekMathFunctionXY* GetNumerator() const { return parts_.Data()[0]; }
  const VekMathFunctionXY* GetDenominator() const { return parts_.Data()[1]; }
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;
};

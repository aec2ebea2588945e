#pragma once

#include "VekMathDerivativeX.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The derivative of a distance along a curve, zero at the feet of perpendiculars, or of any other function. Borrows the
// function.
class PELMORA_EXPORT VekEquationDistancePtCrvDeriv : public VekMathDerivativeX {
 public:
  VekEquationDistancePtCrvDeriv(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                const VekMathFunctionX* f);
  const char* IsA() const override { return "VekEquationDistancePtCrvDeriv"; }
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  VekMathFunctionX* Duplicate() const override { return new VekEquationDistancePtCrvDeriv(*this); }
  const VekTolerance& GetTolerance() const override { return *tolerance_; }

 private:
  VekConfigurationRef configuration_;
  const VekTolerance* tolerance_;
};

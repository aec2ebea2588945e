#pragma once

#include "VekMathDerivativeX.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The derivative of a given function. For a distance along a curve, it vanishes at the feet of the perpendiculars.
// Borrows the function.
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

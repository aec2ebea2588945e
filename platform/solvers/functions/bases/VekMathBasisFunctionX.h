#pragma once

#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"

// Base of equations: a function that keeps a tolerance (borrowed, it outlives the function) and the powers of length of
// its value and variable.
class PELMORA_EXPORT VekMathBasisFunctionX : public VekMathFunctionX {
 public:
  explicit VekMathBasisFunctionX(const VekTolerance& tolerance, int valuePower = 1, int variablePower = 1,
                                 int scaleReviewed = 0);
  VekMathBasisFunctionX(const VekTolerance& tolerance, const VekMathAttrScaleOption& option);
  bool IsAKindOf(const char* name) const override;
  void SetScaleOption(const VekMathAttrScaleOption& option) { _ScaleOption = option; }
  const VekMathAttrScaleOption* GetScaleAttribute() const { return &_ScaleOption; }  // may be added to a list
  void GetScaleOption(VekMathAttrScaleOption& out) const override;
  const VekTolerance& GetTolerance() const override;

 protected:
  VekTolerance const* _TolObject;
  VekMathAttrScaleOption _ScaleOption;
};

/*
 * Gives functions of x and y a tolerance and powers of length that solvers can ask for. The
 * constructors set both; only the powers can be replaced afterwards, through SetScaleOption.
 */
#pragma once

#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionXY.h"

// Base of equations in two variables; see VekMathBasisFunctionX.
class PELMORA_EXPORT VekMathBasisFunctionXY : public VekMathFunctionXY {
 public:
  // scaleReviewed has no effect.
  explicit VekMathBasisFunctionXY(const VekTolerance& tolerance, int valuePower = 1, int variablePower = 1,
                                  int scaleReviewed = 0);
  VekMathBasisFunctionXY(const VekTolerance& tolerance, const VekMathAttrScaleOption& option);
  bool IsAKindOf(const char* name) const override;
  void SetScaleOption(const VekMathAttrScaleOption& option) { _ScaleOption = option; }
  // Points into this function, so a list that holds it must not be used after the function is
  // gone.
  const VekMathAttrScaleOption* GetScaleAttribute() const { return &_ScaleOption; }
  void GetScaleOption(VekMathAttrScaleOption& out) const override;
  const VekTolerance& GetTolerance() const override;

 protected:
  VekTolerance const* _TolObject;
  VekMathAttrScaleOption _ScaleOption;
};

/*
 * Keeps the address of the tolerance but a copy of the scale option, so later changes to the
 * caller's option have no effect here.
 */
#include "VekMathBasisFunctionX.h"

VekMathBasisFunctionX::VekMathBasisFunctionX(const VekTolerance& tolerance, int valuePower, int variablePower, int)
    : _TolObject(&tolerance), _ScaleOption(valuePower, variablePower) {}

VekMathBasisFunctionX::VekMathBasisFunctionX(const VekTolerance& tolerance, const VekMathAttrScaleOption& option)
    : _TolObject(&tolerance), _ScaleOption(option) {}

// Tries its own name first, then passes the question up to the base.
bool VekMathBasisFunctionX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathBasisFunctionX") || VekMathFunctionX::IsAKindOf(name);
}

void VekMathBasisFunctionX::GetScaleOption(VekMathAttrScaleOption& out) const { out = _ScaleOption; }

const VekTolerance& VekMathBasisFunctionX::GetTolerance() const { return *_TolObject; }

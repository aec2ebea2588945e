/*
 * Holds the tolerance by address and the scale option by value, and answers questions about both.
 */
#include "VekMathBasisFunctionXY.h"

// One variablePower serves x and y: only index 0 is stored, and the option repeats it for index 1.
VekMathBasisFunctionXY::VekMathBasisFunctionXY(const VekTolerance& tolerance, int valuePower, int variablePower, int)
    : _TolObject(&tolerance), _ScaleOption(valuePower, variablePower) {}

VekMathBasisFunctionXY::VekMathBasisFunctionXY(const VekTolerance& tolerance, const VekMathAttrScaleOption& option)
    : _TolObject(&tolerance), _ScaleOption(option) {}

bool VekMathBasisFunctionXY::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathBasisFunctionXY") || VekMathFunctionXY::IsAKindOf(name);
}

void VekMathBasisFunctionXY::GetScaleOption(VekMathAttrScaleOption& out) const { out = _ScaleOption; }

const VekTolerance& VekMathBasisFunctionXY::GetTolerance() const { return *_TolObject; }

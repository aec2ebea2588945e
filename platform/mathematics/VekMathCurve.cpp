/*
 * Supplies the base curve's defaults, including a type test that matches nothing.
 */
#include "VekMathCurve.h"

VekMathCurve::~VekMathCurve() = default;

int VekMathCurve::IsATypeOf(unsigned) const { return 0; }

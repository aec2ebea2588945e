#pragma once

#include "PelmoraExport.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// Sum of c[i] f[i], plus a constant. Borrows the functions; the caller owns the result.
PELMORA_EXPORT VekMathFunctionX* CreateCombination(int n, const VekMathFunctionX* const* f, const double* c,
                                                   double constant);
PELMORA_EXPORT VekMathFunctionXY* CreateCombination(int n, const VekMathFunctionXY* const* f, const double* c,
                                                    double constant);

#pragma once

#include "PelmoraExport.h"

class VekMathVector;

// Returns the torsion of a curve from its first three derivatives; 0 where it is straight.
PELMORA_EXPORT double Torsion(const VekMathVector& d1, const VekMathVector& d2, const VekMathVector& d3);
// Returns 0 when the first derivative is null to precision, compared with the second.
PELMORA_EXPORT int IsARegularCrvParam(const VekMathVector& d1, const VekMathVector& d2);

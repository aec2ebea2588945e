#pragma once

#include "VekMathIntervalND.h"

class VekBlendSide;

// Narrows the first three unknowns, the places on a curve and on a surface, to where both may come as near to each
// other as the distance, roughly: searches take their samples there, however long these two are. False where they are
// always farther apart.
bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain);

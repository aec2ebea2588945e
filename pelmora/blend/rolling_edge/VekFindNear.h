#pragma once

#include <array>
#include <map>

#include "VekBallCell.h"
#include "VekMathIntervalND.h"

class VekBlendSide;

// Narrows the first three unknowns, the places on a curve and on a surface, to where both may come as near to each
// other as the distance, roughly: searches take their samples there, however long these two are. False where they are
// always farther apart.
bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain);

// The same for one of several searches on a surface: they need many of its cells again. `known`: those measured so far,
// by the ends of both parameters; empty at first.
using VekKnownCells = std::map<std::array<double, 4>, VekBallCell>;
bool VekFindNear(const VekBlendSide& curve, const VekBlendSide& surface, double distance, VekMathIntervalND& domain,
                 VekKnownCells& known);

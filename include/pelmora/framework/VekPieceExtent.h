#pragma once

#include "VekMathVector.h"
#include "pelmora/framework/VekCurvePieces.h"
#include "pelmora/framework/VekSurfacePieces.h"

// How far a piece of geometry reaches along a direction, whose length counts.
struct VekPieceExtent {
  double middle, reach;
};

VekPieceExtent VekGetExtent(const VekCurvePieces& pieces, int index, const VekMathVector& direction);
// The reach is infinite when nothing is known: no box within a thousand times the model size.
VekPieceExtent VekGetExtent(const VekSurfacePieces& pieces, int index, const VekMathVector& direction,
                            double modelSize);
// The same along the three axes of the model at once, which takes less time.
void VekGetExtentsAlongAxes(const VekSurfacePieces& pieces, int index, double modelSize, VekPieceExtent extents[3]);

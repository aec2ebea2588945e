#pragma once

#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

class VekSurSurPair;

// From a place beside an intersection onto it, straight across; along a border that the curve crosses at the place.
VekIntersectionSurSurWithInits::ReconvStatus VekMoveAcross(const VekSurSurPair& pair, double* x);

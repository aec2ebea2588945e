#pragma once

#include "VekPieceForm.h"

enum class VekBest { kLeast, kGreatest };

// Whether two pieces may have a pair of places between which the distance is least, or greatest, of all near by: then
// the line that joins them is perpendicular to both. That is needed along the parameters in `counts` only; along the
// others the distance may be best at an end. With `mayTouch`, pairs without any distance count as well.
//
// The slopes are combined until each depends on one parameter alone, as far as possible. So few pieces beside a pair
// remain, even where the distance changes slowly.
bool VekMayHoldExtremum(const VekPieceForm& a, const VekPieceForm& b, const bool counts[4], VekBest best,
                        bool mayTouch);

#pragma once

#include "PelmoraExport.h"

// The least value of slope x + 1/2 x bend x over a rectangle, and where it is taken: inside, on a side or in a corner.
// `bend`: xx, xy, yy. At the place 0 the value is 0.
PELMORA_EXPORT double VekMinimizeQuadratic(const double slope[2], const double bend[3], const double low[2],
                                           const double high[2], double at[2]);

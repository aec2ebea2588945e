#pragma once

#include "PelmoraExport.h"

// Finds the least value of slope x + 1/2 x bend x over a rectangle, and where it is taken: inside, on a side or in a
// corner. `bend` holds xx, xy, yy. The value at the place 0 is 0.
PELMORA_EXPORT double VekMinimizeQuadratic(const double slope[2], const double bend[3], const double low[2],
                                           const double high[2], double at[2]);

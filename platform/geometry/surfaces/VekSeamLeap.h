#pragma once

#include "PelmoraExport.h"

class VekSurface;
class VekSurLimits;
class VekSurParam;

// The period of u (k = 0) or v (k = 1): that of the definition, or its width when both its borders are the same line.
// 0 when it is open.
PELMORA_EXPORT double VekFindPeriod(const VekSurface& surface, int k);

// By how many resolutions the sides of a seam may be apart: offsets of surfaces with rounded data don't close exactly.
constexpr double VekSeamGap = 100;

// Returns whether two parameters are the same place on both sides of a seam, and gives the whole periods of u and v by
// which the second one is greater. At a pole, where all values of one parameter are the same place, there is no seam.
PELMORA_EXPORT bool VekFindSeamLeap(const VekSurface& surface, const VekSurParam& from, const VekSurParam& to,
                                    double* leap /*2*/);

// Curves may run on over the seam of a surface, for several turns: returns the same place within the limits, or the
// given one where there is none.
PELMORA_EXPORT VekSurParam VekBringInside(const VekSurface& surface, const VekSurLimits& limits,
                                          const VekSurParam& place);

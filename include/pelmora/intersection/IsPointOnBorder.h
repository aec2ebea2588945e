#pragma once

#include "PelmoraExport.h"

class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekSurface;

// Which coordinates of a point lie on a border of the domain within a length of parameters: 1 on the high one, -1 on
// the low one, 0 inside, one value for each coordinate. True when there is any. The scale factor and the surfaces are
// not needed.
PELMORA_EXPORT bool IsPointOnBorder(VekSoftwareConfiguration* configuration, const VekMathIntervalND& domain,
                                    const double* point, int* sides, double tolerance, double factor,
                                    VekSurface* const* surfaces);

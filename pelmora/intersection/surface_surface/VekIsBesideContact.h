#pragma once

#include <cmath>
#include <vector>

#include "VekSurSurCurveRef.h"

// Whether a known line of contact runs beside a place, along a tangent, and the surfaces touch all the way to it. The
// line may lie behind a seam. `most`: so far off it may run.
bool VekIsBesideContact(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, const double* x,
                        const double* tangent, double most = HUGE_VAL);

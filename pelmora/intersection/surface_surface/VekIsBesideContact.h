#pragma once

#include <vector>

#include "VekSurSurCurveRef.h"

class VekCurvesByPlace;
class VekSurSurPair;

// Whether a known contact runs beside a start in its direction, and the surfaces touch all the way to it. Where they
// bend apart slowly, each start would lead along a line of its own. Directions are unsure there, too: beside a corner
// of two contacts they turn from one to the other. Without a tangent, the start has several.
bool VekIsBesideContact(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves,
                        VekCurvesByPlace& byPlace, const double* x, const double* tangent);

#pragma once

#include <vector>

#include "VekCrvLimits.h"

class VekCurve;

// Limits that end before they start go over the closing point of their curve: the parts before and after it. On an open
// curve they are the same stretch backwards. Other limits are one part.
std::vector<VekCrvLimits> VekGetLimitParts(const VekCurve& curve, const VekCrvLimits& limits);

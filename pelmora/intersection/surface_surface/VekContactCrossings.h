#pragma once

#include <array>
#include <vector>

#include "VekSurSurCurveRef.h"

// Where curves cross those along which the surfaces touch, as seen from the first surface. Both keep within the
// resolution of each other for longer, and no start need lie on the crossing itself.
std::vector<std::array<double, 4>> VekFindContactCrossings(const std::vector<VekSurSurCurveRef>& curves);

#pragma once

#include <source_location>

#include "VekMathImplicitSystem.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Operators call it after each solve of a system that marches: a part of a track must not count as all of it. Raises
// MarchingStop when a march had to end at the greatest number of points.
inline void VekRequireWholeMarch(const VekMathImplicitSystem& system,
                                 std::source_location position = std::source_location::current()) {
  if (system.HasReachedMostPoints()) [[unlikely]]
    VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "VekMathMaxIteration", nullptr, nullptr, position);
}

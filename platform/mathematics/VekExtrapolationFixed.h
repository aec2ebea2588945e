#pragma once

// Returns whether the curve extrapolators use their newer rules at any level.
constexpr int VekExtrapolationFixed() { return 1; }
// 0 leaves the decision to the level of that name.
constexpr int VekExtrapolationFixedLevel1() { return 0; }

#pragma once

// Whether the curve extrapolators follow their newer rules whatever the level.
constexpr int VekExtrapolationFixed() { return 1; }
// 0: the threshold of that name decides.
constexpr int VekExtrapolationFixedLevel1() { return 0; }

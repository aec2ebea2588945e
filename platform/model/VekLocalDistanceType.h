#pragma once

// Which kind of extremum a distance has at a solution.
enum VekLocalDistanceType { VekLocalDistanceMin = 0, VekLocalDistanceMax = 1, VekLocalDistanceNone = 2 };

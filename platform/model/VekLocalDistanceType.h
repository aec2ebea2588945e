#pragma once

// What the distance between two elements does when a place moves on one of them.
enum VekLocalDistanceType { LocalDistanceMin = 0, LocalDistanceMax = 1, LocalDistanceNone = 2 };

#pragma once

// How the distance between two elements changes when a place moves on one of them.
enum VekLocalDistanceType { LocalDistanceMin = 0, LocalDistanceMax = 1, LocalDistanceNone = 2 };

#pragma once

// What the three connection checkers have in common.

// Curvatures between which curves count as bent, at scale 1: below they are straight, above they have a corner.
constexpr double kLeastCurvature = 1e-7, kMostCurvature = 1e7;

// By so much replayed results may differ from recorded ones.
constexpr double kSameAngle = 8.72664626e-5;  // 0.005 degrees
constexpr double kSameCurvature = 1e-4;

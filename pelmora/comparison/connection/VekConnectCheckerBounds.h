#pragma once

#include <cmath>

// The common parts of the three connection checkers.

// Curvatures between which curves count as bent, at scale 1: below they are straight, above they have a corner.
constexpr double kLeastCurvature = 1e-7, kMostCurvature = 1e7;

// Without the rounding of what is straight: two such curvatures would differ by up to 200 percent of their mean.
inline double VekWithoutRounding(double curvature, double scale) {
  return std::fabs(curvature) < kLeastCurvature / scale ? 0 : curvature;
}

// The allowed difference between replayed and recorded results.
constexpr double kSameAngle = 8.72664626e-5;  // 0.005 degrees
constexpr double kSameCurvature = 1e-4;

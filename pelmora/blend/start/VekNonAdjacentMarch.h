#pragma once

#include <initializer_list>

class VekMathImplicitSystem;
class VekMathIntervalND;
class VekMathSetOfPointsNDWithVectors;

// Follows a ball from a place where it touches its supports while it grows. The last unknown is its radius; `groups`:
// how many unknowns belong to each support, and to the radius. False without a track of two places.
bool VekMarchToLargerBall(VekMathImplicitSystem& system, const VekMathIntervalND& domain, const double* start,
                          std::initializer_list<int> groups, VekMathSetOfPointsNDWithVectors& track);

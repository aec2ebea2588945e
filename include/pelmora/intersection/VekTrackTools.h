#pragma once

#include "PelmoraExport.h"

class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// Work on an interpolated track: four sets with one row for each of its places. They hold, in this order, the places,
// their first and second derivatives, and the parameters; between two places the track is quintic.

// Cuts the track at its place nearest to the target, which has the coordinates of a place and becomes the end of both
// pieces.
//
// 2: the first piece stands in the sets 0 to 3, the second in four new ones, the caller's, in 4 to 7. 1: the target
// fell on an end of the track, which moved there. 0: impossible, nothing changed. `compared`: distances use so many
// leading coordinates; 0: all. `exactIndex`: the row that already is the target; -1: none. `kinds`: for each coordinate
// its power of length plus one, by which it is compared at the model's scale.
PELMORA_EXPORT int VekInterpolatePointSetsWithScaling(VekSoftwareConfiguration* configuration,
                                                      VekMathSetOfPointsND* sets[8], const double* target, int compared,
                                                      int exactIndex, const VekTolerance& tolerance, const int* kinds);

// Moves the place nearest to a point towards it by `weight` of the way. 1: done; 0: impossible.
PELMORA_EXPORT int VekAdjustInterpolatedSetsAtPoint(VekSoftwareConfiguration* configuration,
                                                    VekMathSetOfPointsND* sets[4], const double* point, int mode,
                                                    double weight);

// Brings values into their bounds (low0, high0, low1 ...). Unless `relative` is 0, only values next to a bound are
// moved, onto it; those farther outside stay.
PELMORA_EXPORT void SetInside(int n, const double* bounds, double* values, const VekTolerance& tolerance,
                              double relative);

// For a curve with the first derivative a and the second b: the vector from its place to the centre of its curvature.
// Zero where the curve is straight.
PELMORA_EXPORT void VekRadiusOfCurvatureVector(const double* a, const double* b, double* result,
                                               const VekTolerance& tolerance);
// b * |a|^2 / |b|^2; zero for a vanishing b.
PELMORA_EXPORT void VekRescaleSecondVector(const double* a, const double* b, double* result,
                                           const VekTolerance& tolerance);

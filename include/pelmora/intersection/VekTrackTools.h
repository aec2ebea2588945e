#pragma once

#include "PelmoraExport.h"

class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// These functions edit an interpolated track, which consists of four sets with one row for each place: the places,
// their first and second derivatives, and the parameters. Between two places, the track has degree 5.

// Cuts the track at the place that is nearest to `target`. The target has the coordinates of a place, and becomes an
// end of both pieces.
//
// Returns 2 when it was cut: the first piece is in the sets 0 to 3, the second in four new sets, 4 to 7, which the
// caller deletes. Returns 1 when the target lies at an end of the track, which was moved there, and 0, without a
// change, when it is impossible. `compared`: the number of leading coordinates that are used for distances; 0: all.
// `exactIndex`: the row equal to the target; -1: none. `kinds`: the power of length of each coordinate, plus one.
PELMORA_EXPORT int VekInterpolatePointSetsWithScaling(VekSoftwareConfiguration* configuration,
                                                      VekMathSetOfPointsND* sets[8], const double* target, int compared,
                                                      int exactIndex, const VekTolerance& tolerance, const int* kinds);

// Moves the nearest place of the track towards a point, by `weight` times their distance. Returns 0 if impossible.
PELMORA_EXPORT int VekAdjustInterpolatedSetsAtPoint(VekSoftwareConfiguration* configuration,
                                                    VekMathSetOfPointsND* sets[4], const double* point, int mode,
                                                    double weight);

// Moves values into their bounds (low0, high0, low1 ...). Unless `relative` is 0, only values close to a bound are
// moved onto it; values farther outside do not change.
PELMORA_EXPORT void SetInside(int n, const double* bounds, double* values, const VekTolerance& tolerance,
                              double relative);

// Computes the vector from a place of a curve to its centre of curvature, from the first derivative a and the second
// one b. Zero where the curve is straight.
PELMORA_EXPORT void VekRadiusOfCurvatureVector(const double* a, const double* b, double* result,
                                               const VekTolerance& tolerance);
// Computes b * |a|^2 / |b|^2; zero if b is zero.
PELMORA_EXPORT void VekRescaleSecondVector(const double* a, const double* b, double* result,
                                           const VekTolerance& tolerance);

#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

// Appends places inside the arc from t0 to t1 to a polyline, so that it lies within the tolerance of the curve. The arc
// is halved up to `depth` times. A negative tolerance stands for an eighth of the chord. `start` and `end` contain the
// point, the first and the second derivative. Returns an upper bound of the remaining deviation, also in `error`.
PELMORA_EXPORT double VekSolveOnHermiteQuintic(VekSoftwareConfiguration* configuration, double t0, double t1,
                                               VekMathSetOfPointsND& polyline, const VekMathFunctionX* const xyz[3],
                                               const double start[3][3], const double end[3][3], double& error,
                                               int depth, double tolerance, int maxDepth);

// Approximates a whole curve, including its ends, by a polyline, with a tolerance relative to the chords.
PELMORA_EXPORT void VekPolylineFromCurve(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                         const VekCrvLimits& limits, VekMathSetOfPointsND& polyline, double& error);

#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekCurve;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

// Appends places inside the arc from t0 to t1, so that chords keep within the tolerance of the curve as far as `depth`
// halvings allow; a negative tolerance stands for an eighth of the chord. The rows at both ends are the point, the
// first and the second derivative. Returns, also in `error`, a bound of the deviation left.
PELMORA_EXPORT double VekSolveOnHermiteQuintic(VekSoftwareConfiguration* configuration, double t0, double t1,
                                               VekMathSetOfPointsND& polyline, const VekMathFunctionX* const xyz[3],
                                               const double start[3][3], const double end[3][3], double& error,
                                               int depth, double tolerance, int maxDepth);

// The same for a whole curve, with its ends, relative to the chords.
PELMORA_EXPORT void VekPolylineFromCurve(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                         const VekCrvLimits& limits, VekMathSetOfPointsND& polyline, double& error);

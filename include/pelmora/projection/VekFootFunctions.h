#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekMathFunctionXY;
class VekSoftwareConfiguration;
class VekTolerance;

// Small questions about feet, for callers that follow curves on their own. What is missing is a null fault.

// How the foot (u, v) of a perpendicular moves when its point P moves with the velocity T: the first two values divided
// by the third one are the velocities of u and v. The third one is null where P is a centre of curvature.
PELMORA_EXPORT void VekComputeFootTangent(const VekMathFunctionXY* const surface[3], const double uv[2],
                                          const double P[3], const double T[3], double out[3]);

PELMORA_EXPORT void VekGetCurveTangent(const VekCurve* curve, double t, double tangent[3]);

// Whether the foot of a point between two parameters lies within a distance of it. `t` is the foot then, else `low`. A
// null point: the origin.
PELMORA_EXPORT bool VekProjectPointOnCurveNewton(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                 double low, double high, const double point[3], double distance,
                                                 double& t, const VekTolerance& tolerance);

// Whether any two entries of one place have the same sign, neither within `null`. Then all others of `b` become 0.
PELMORA_EXPORT bool VekKeepSameSignEntries(int n, const double* a, double* b, double null);

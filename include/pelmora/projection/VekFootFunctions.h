#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekMathFunctionXY;
class VekSoftwareConfiguration;
class VekTolerance;

// Helpers for callers that follow the feet of perpendiculars on their own. A missing argument is a null fault.

// How the foot (u, v) of a perpendicular moves when its point P moves with the velocity T: the first two values divided
// by the third one are the velocities of u and v. The third one is zero where P is a centre of curvature.
PELMORA_EXPORT void VekComputeFootTangent(const VekMathFunctionXY* const surface[3], const double uv[2],
                                          const double P[3], const double T[3], double out[3]);

PELMORA_EXPORT void VekGetCurveTangent(const VekCurve* curve, double t, double tangent[3]);

// Whether the foot of a point between two parameters lies within a distance of it. `t` is the foot then, else `low`. A
// null point: the origin.
PELMORA_EXPORT bool VekProjectPointOnCurveNewton(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                 double low, double high, const double point[3], double distance,
                                                 double& t, const VekTolerance& tolerance);

// Whether `a` and `b` have entries of the same sign at any place, both larger than `null`. All other entries of `b`
// then become 0.
PELMORA_EXPORT bool VekKeepSameSignEntries(int n, const double* a, double* b, double null);

#pragma once

#include "PelmoraExport.h"

class VekCurve;
class VekMathFunctionXY;
class VekSoftwareConfiguration;
class VekTolerance;

// Helpers for callers that follow the feet of perpendiculars themselves. Null arguments are reported (VekOzmnull).

// Computes how the foot (u, v) of a perpendicular moves when its point P moves with the velocity T. The velocities of u
// and v are out[0] / out[2] and out[1] / out[2]; out[2] is zero where P is a centre of curvature.
PELMORA_EXPORT void VekComputeFootTangent(const VekMathFunctionXY* const surface[3], const double uv[2],
                                          const double P[3], const double T[3], double out[3]);

PELMORA_EXPORT void VekGetCurveTangent(const VekCurve* curve, double t, double tangent[3]);

// Searches the foot of a point between two parameters, and returns whether it lies within a distance of the point. `t`
// becomes the foot, or `low` if not. A null point stands for the origin.
PELMORA_EXPORT bool VekProjectPointOnCurveNewton(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                                 double low, double high, const double point[3], double distance,
                                                 double& t, const VekTolerance& tolerance);

// Returns whether there is an index at which `a` and `b` have the same sign and are both larger than `null`. If so,
// sets `b` to 0 at all other indices.
PELMORA_EXPORT bool VekKeepSameSignEntries(int n, const double* a, double* b, double null);

#pragma once

#include "PelmoraExport.h"

class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathVector;
class VekSoftwareConfiguration;
class VekTolerance;

// Returns the squared distance between the segments AB and CD, and where they are nearest: s is 0 at A and 1 at B, t is
// 0 at C and 1 at D; both may be null. `status`: 1 for parallel segments, 2 when one has no length (the distance is
// then larger than any model), else 0.
PELMORA_EXPORT double VekSegmentSegmentDistance(VekSoftwareConfiguration* configuration, const VekMathPoint& A,
                                                const VekMathPoint& B, const VekMathPoint& C, const VekMathPoint& D,
                                                const VekTolerance& tolerance, double* s, double* t, int& status);

// Returns an upper bound of the distance between a polyline and a circle, which lies in the plane of the unit vectors A
// and B with the normal N. The bound is exact for segments parallel to that plane.
PELMORA_EXPORT double VekMaxDistancePolylineToCircle(VekSoftwareConfiguration* configuration,
                                                     const VekMathSetOfPointsND& polyline, double radius,
                                                     const VekMathPoint& centre, const VekMathVector& A,
                                                     const VekMathVector& B, const VekMathVector& N);

#pragma once

#include "PelmoraExport.h"

class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathVector;
class VekSoftwareConfiguration;
class VekTolerance;

// The square of the distance between the segments AB and CD, and where they are nearest: s from 0 at A to 1 at B, t
// from C to D; either may be null. The status is 1 for parallel segments, else 0; it is 2 when one has no length, and
// the distance then beyond any model.
PELMORA_EXPORT double VekSegmentSegmentDistance(VekSoftwareConfiguration* configuration, const VekMathPoint& A,
                                                const VekMathPoint& B, const VekMathPoint& C, const VekMathPoint& D,
                                                const VekTolerance& tolerance, double* s, double* t, int& status);

// A bound of the distance between a polyline and a circle, reached where a segment keeps its height: the circle about
// the centre in the plane of the unit vectors A and B, with the normal N.
PELMORA_EXPORT double VekMaxDistancePolylineToCircle(VekSoftwareConfiguration* configuration,
                                                     const VekMathSetOfPointsND& polyline, double radius,
                                                     const VekMathPoint& centre, const VekMathVector& A,
                                                     const VekMathVector& B, const VekMathVector& N);

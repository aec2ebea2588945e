#pragma once

#include "PelmoraExport.h"

class VekFunctionIntersectionSurSur;
class VekMathSetOfPointsND;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;
class VekTolerance;

class PELMORA_EXPORT VekUtilSurSurGen {
 public:
  // The least distance of two polylines over pairs of segments that are nearest to each other at inner places; beyond
  // any model, and `found` 0, when there is no such pair. u1 and u2 run from 0 to 1 over the points of each. With
  // midpoints every second point is only the middle of a segment, as a curve between its ends passes it.
  static double Distance(VekSoftwareConfiguration* configuration, int n1, const double (*first)[3], int n2,
                         const double (*second)[3], const VekTolerance& tolerance, double& u1, double& u2, int& found,
                         int withMidpoints);

  // The other functions recognise simple shapes in the marched points (u1, v1, u2, v2) of an intersection, before there
  // is a curve. The answer is in `found`; they return false for data that is no such track, and leave the other
  // results.
  //
  // A circle in a plane that is straight on the other surface: a cylinder or, when `allowsRevolution`, any surface. The
  // angles grow; the start of the line belongs to the start of the circle. A border of the plane itself (0 first
  // surface, 1 second, -1 none) is no circle, nor is what runs out of the plane by its known direction.
  static bool Test4dDataForPLinePCircle(VekSoftwareConfiguration* configuration, double resolution,
                                        const VekTolerance& tolerance, const VekMathSetOfPointsND* points,
                                        VekSurface* first, VekSurface* second, bool allowsRevolution, bool& found,
                                        bool& isCircleOnSecond, VekSurParam& lineStart, VekSurParam& lineEnd,
                                        VekSurParam& circleStart, VekSurParam& circleEnd, VekSurParam& centre,
                                        double& radius, double& startAngle, double& endAngle, bool& isTorusMeridian,
                                        bool& isGreatCircle, short frontier, const VekMathVector* direction);
  // Straight in both parameter planes. The parameters and derivatives must belong to the points; the system may be
  // null.
  static bool Test4dDataForTwoPLines(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                                     const VekMathSetOfPointsND* firstDerivatives,
                                     const VekMathSetOfPointsND* secondDerivatives, VekSurface* first,
                                     VekSurface* second, VekFunctionIntersectionSurSur* system, bool& found,
                                     VekSurParam& start1, VekSurParam& end1, VekSurParam& start2, VekSurParam& end2);
};

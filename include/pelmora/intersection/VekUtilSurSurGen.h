#pragma once

#include "PelmoraExport.h"

class VekFunctionIntersectionSurSur;
class VekMathSetOfPointsND;
class VekMathVector;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurParam;
class VekTolerance;

// Recognises simple shapes in the marched points (u1, v1, u2, v2) of an intersection, before there is a curve. The
// answer is in `found`; the functions return false for data that is no such track, and leave the other results.
class PELMORA_EXPORT VekUtilSurSurGen {
 public:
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

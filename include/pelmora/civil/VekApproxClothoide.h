#pragma once

#include "VekCivilCurveType.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekMathPoint2D;
class VekMathVector2D;
class VekSoftwareConfiguration;
class VekTolerance;

// Computes a clothoid and turns it into a curve on a plane, by length. The queries are those of VekApproxCivilCurve.
// Created by VekCreateApproxClothoide (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekApproxClothoide : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  using ClockOrientation = VekCivilInput_ClockOrientation;
  using CircleCircleTransition = VekCivilCurve_CircleCircleTransition;

  virtual long GetRunStatus() const = 0;
  virtual long IsAPoint(bool& isPoint) const = 0;
  virtual long GetPoint(VekMathPoint2D& point) const = 0;
  virtual long GetCurve(VekCurve*& curve) = 0;
  // Pass null for values that are not wanted. Returns 1 when a wanted value does not exist.
  virtual long GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                                      double* shifting) const = 0;
  virtual void VisualizeSolution() = 0;  // for developers
};

// Joins two lines by a clothoid of `length1`, an arc of `radius` and a clothoid of `length2`, and gives the places
// where they start and the centre of the arc. `side1` and `side2` point to the curves' side of each line. Returns 1,
// without output, for bad input and parallel lines. `overlaps`: the clothoids turn too far. `hasNoArc`: they just meet.
PELMORA_EXPORT long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                             const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                                             const VekMathVector2D& side1, const VekMathPoint2D& point2,
                                             const VekMathVector2D& direction2, const VekMathVector2D& side2,
                                             double length1, double length2, double radius, VekMathPoint2D& start1,
                                             VekMathPoint2D& centre, VekMathPoint2D& start2, uchar& overlaps,
                                             uchar& hasNoArc);
// Joins two circles by a clothoid of `length1`, a straight stretch and a clothoid of `length2`. Gives both ends of the
// straight stretch, where the clothoids start, and the direction of each clothoid there. Orientation 1: that circle
// lies on the right of the stretch, seen from the first one. Returns 1 when they are too close.
PELMORA_EXPORT long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                             const VekMathPoint2D& centre1, double radius1, uchar orientation1,
                                             const VekMathPoint2D& centre2, double radius2, uchar orientation2,
                                             double length1, double length2, VekMathPoint2D& start1,
                                             VekMathPoint2D& start2, VekMathVector2D& tangent1,
                                             VekMathVector2D& tangent2);

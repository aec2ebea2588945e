#pragma once

#include "VekCivilCurveType.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekMathPoint2D;
class VekMathVector2D;
class VekSoftwareConfiguration;
class VekTolerance;

// Solves a clothoid and turns it into a curve on a plane, by its length. The queries are those of VekApproxCivilCurve.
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
  // Null for what is not wanted; 1 when one of the values is not there.
  virtual long GetClothoideProperties(double* a2, double* length, double* radius, double* angle,
                                      double* shifting) const = 0;
  virtual void VisualizeSolution() = 0;  // for developers
};

// Finds where clothoids of two lengths and the arc of a radius between them join two lines, which the curves leave on
// the given sides. Returns S_OK, or 1 for bad input and parallel lines, without output. `overlaps` reports that the
// clothoids turn farther than the lines, `hasNoArc` that they just meet.
PELMORA_EXPORT long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                             const VekMathPoint2D& point1, const VekMathVector2D& direction1,
                                             const VekMathVector2D& side1, const VekMathPoint2D& point2,
                                             const VekMathVector2D& direction2, const VekMathVector2D& side2,
                                             double length1, double length2, double radius, VekMathPoint2D& start1,
                                             VekMathPoint2D& centre, VekMathPoint2D& start2, uchar& overlaps,
                                             uchar& hasNoArc);
// Finds where clothoids of two lengths, with a straight stretch between them, join two circles: they start on their
// common tangent, each along its own direction, and end on the circles. `orientation1`, `orientation2`: 1 for a circle
// on the right of the tangent from the first to the second. Returns S_OK, or 1 for circles too close, without output.
PELMORA_EXPORT long VekComputeParamClothoide(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                             const VekMathPoint2D& centre1, double radius1, uchar orientation1,
                                             const VekMathPoint2D& centre2, double radius2, uchar orientation2,
                                             double length1, double length2, VekMathPoint2D& start1,
                                             VekMathPoint2D& start2, VekMathVector2D& tangent1,
                                             VekMathVector2D& tangent2);

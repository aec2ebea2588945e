#pragma once

#include "VekCivilCurveType.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCivilCurveEvaluator;
class VekMathPoint2D;
class VekMathVector2D;
class VekPGMCivilTransitionInfo;
class VekSoftwareConfiguration;

// Joins two lines of an alignment: by two transitions with an arc between them, or by one parabola. The trimmed lines
// and the arc are available beside these curves.
//
// To walk through the curves, call BeginCivilCurve, then NextCivilCurve while it returns true. An evaluator that is
// taken belongs to the caller. Queries that return a status return S_OK or 1.
class PELMORA_EXPORT VekComputeCivilTransitionCurves : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;

  virtual void SetReverseMode() = 0;             // the curve goes the other way round, through a loop
  virtual long GetRunStatus() const = 0;         // S_OK or E_FAIL
  virtual uchar IsSelfIntersecting() const = 0;  // the two transitions alone turn farther than the lines do
  virtual void BeginCivilCurve() = 0;
  virtual uchar NextCivilCurve() = 0;
  virtual long GetCivilCurve(VekCivilCurveEvaluator*& curve) = 0;
  // Whether its parameter runs from the first line to the second.
  virtual long GetCivilCurveOrientation(uchar& isForward) const = 0;
  virtual long GetCivilCurveExtremities(VekMathPoint2D& start, VekMathPoint2D& end) const = 0;  // in that direction
  virtual uchar IsEndExtremityConfusedWithNext() const = 0;  // whether both extremities are one point
  // The line or arc before and after the current curve. `position`: 0 the first line, 1 the last one, -1 between. For
  // the one after the last curve the call returns 1, since no curve follows it.
  virtual long GetPreviousTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) = 0;
  virtual long GetNextTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) = 0;
};

// These do all in one call. They return S_OK, 1, or E_FAIL when the info is of another type or nothing could be made.
// The parabola between two lines, which becomes the caller's.
PELMORA_EXPORT long VekComputeCivilTransitionCurvesInformation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type, VekMathPoint2D& start, VekCivilCurveEvaluator*& curve, VekMathPoint2D& end);
// Where the transitions of a corner start and end, and the circle between them.
PELMORA_EXPORT long VekComputeCivilTransitionCurvesInformation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre, double& radius, VekMathPoint2D& end,
    uchar& isSelfIntersecting, uchar& isConfused, uchar reverse);
PELMORA_EXPORT long VekComputeCivilTransitionCurvesInformation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type, VekMathPoint2D& start, VekMathPoint2D& centre, VekMathPoint2D& end,
    uchar& isSelfIntersecting, uchar& isConfused, uchar reverse);

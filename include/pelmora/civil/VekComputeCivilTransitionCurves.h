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
// To walk through the curves, call BeginCivilCurve, then NextCivilCurve while it returns true. The caller deletes the
// evaluators that it takes. Queries return S_OK, or 1 when there is no answer. Created by
// CreateComputeCivilTransitionCurves (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekComputeCivilTransitionCurves : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;

  virtual void SetReverseMode() = 0;             // the curves turn the other way round and form a loop
  virtual long GetRunStatus() const = 0;         // S_OK or E_FAIL
  virtual uchar IsSelfIntersecting() const = 0;  // whether the two transitions alone turn farther than the lines do
  virtual void BeginCivilCurve() = 0;
  virtual uchar NextCivilCurve() = 0;
  virtual long GetCivilCurve(VekCivilCurveEvaluator*& curve) = 0;
  // Whether its parameter runs from the first line to the second.
  virtual long GetCivilCurveOrientation(uchar& isForward) const = 0;
  virtual long GetCivilCurveExtremities(VekMathPoint2D& start, VekMathPoint2D& end) const = 0;  // in that direction
  virtual uchar IsEndExtremityConfusedWithNext() const = 0;  // whether both extremities are one point
  // Give the line or arc before and after the current curve. `position`: 0 for the first line, 1 for the last one, -1
  // for anything between. After the last curve there is none, and the second function returns 1. With one transition
  // only, at either end of the arc, they always give the first line and the arc.
  virtual long GetPreviousTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) = 0;
  virtual long GetNextTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) = 0;
};

// These functions create the operator, run it and read the results in one call. They return S_OK, 1, or E_FAIL when the
// info is of another type or nothing could be made. Computes the parabola between two lines, which the caller deletes.
PELMORA_EXPORT long VekComputeCivilTransitionCurvesInformation(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint2D& point1,
    const VekMathVector2D& direction1, const VekMathVector2D& side1, const VekMathPoint2D& point2,
    const VekMathVector2D& direction2, const VekMathVector2D& side2, const VekPGMCivilTransitionInfo* info,
    VekCivilCurveType type, VekMathPoint2D& start, VekCivilCurveEvaluator*& curve, VekMathPoint2D& end);
// Computes where the two transitions between two lines start and end, and the circle between them.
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

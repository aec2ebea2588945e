#pragma once

#include "VekReflectCurveSign.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;
class VekSurLimits;

// The reflect lines of a surface: where its normal makes a given angle with the light. At a right angle these are the
// silhouettes.
//
// A run replaces the former results and puts both cursors before the first one.
class PELMORA_EXPORT VekReflectCurve : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;  // one for all operators that find reflect lines
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  // A new curve of the factory at each call, which belongs to the caller; null when none could be made.
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;  // the same
  // On which side of the line the light falls: the sign of (tangent x normal) * light, one all along a line. None where
  // the light lies in the plane of both, and without a current line.
  virtual VekReflectCurveSign GetSignatureOn() = 0;
  virtual int GetNumberOfPCurves() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;  // null changes nothing
  // Surfaces that have the given angle everywhere.
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  // Numbers of the current line's ends, from 1. A line with a corner is several that follow each other, and the end of
  // one has the number of the next one's start.
  virtual void GetEndPointIndexes(int& start, int& end) = 0;
  // On which side of the line, in the parameter plane, the angle to the light is smaller: 1 to the right of its
  // tangent, -1 to the left, 0 when neither.
  virtual int GetIntrinsicSignatureOn() = 0;
  // Pieces of lines that run along an iso line of the surface become lines of their own.
  virtual void SetExtractIsoCurves(uchar on) = 0;  // only 1 has an effect
  virtual void EnableExtractIsoCurves() = 0;
  virtual void EnableBorderSolutionFilter() = 0;  // no lines that run along a border of the limits
};

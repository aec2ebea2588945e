#pragma once

#include "VekReflectCurveSign.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekPCurve;
class VekSurLimits;

// Finds the reflect lines of a surface: the curves along which its normal makes a given angle with the light. For a
// right angle these are the silhouettes. A wall that leans 3 degrees from the light is found at 87 or at 93 degrees,
// depending on the side to which its normals point.
//
// A line that runs along the seam of a closed surface is told twice, once on either side.
//
// A run replaces the former results. Both cursors then stand before the first result. Created by VekCreateReflectCurve
// or VekCreateSweepCharacteristicCurve (pelmora/factories/CharacteristicFactories.h).
class PELMORA_EXPORT VekReflectCurve : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;  // one for all operators that find reflect lines
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  // Creates a curve in the factory at each call, which the caller removes; null when none could be made.
  virtual VekPCurve* GetPCurve() = 0;
  virtual VekPCurve* GetCurve() = 0;  // the same
  // Returns on which side of the line the light falls: the sign of (tangent x normal) * light, which is the same all
  // along a line: where it changes, a line ends and another one begins, with a number of its own. There is no sign when
  // the light lies in the plane of tangent and normal, and without a current line.
  virtual VekReflectCurveSign GetSignatureOn() = 0;
  virtual int GetNumberOfPCurves() = 0;
  virtual void SetLimits(const VekSurLimits* limits) = 0;  // null changes nothing
  // Surface solutions: parts of the surface that have the given angle everywhere.
  virtual void BeginningSurface() = 0;
  virtual uchar NextSurface() = 0;
  // Gives the numbers of both ends of the current line, from 1. A line with corners is reported as several lines that
  // follow each other: the end of one has the same number as the start of the next.
  virtual void GetEndPointIndexes(int& start, int& end) = 0;
  // Returns on which side of the line, in the parameter plane, the angle to the light is smaller: 1 right of the
  // tangent, -1 left, 0 when neither is.
  virtual int GetIntrinsicSignatureOn() = 0;
  // Reports pieces that run along a line of constant u or v as separate lines.
  virtual void SetExtractIsoCurves(uchar on) = 0;  // only 1 has an effect
  virtual void EnableExtractIsoCurves() = 0;
  virtual void EnableBorderSolutionFilter() = 0;  // leaves out lines that run along a border of the limits
};

#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathLine;
class VekMathPlane;
class VekMathPoint;

// Finds the smallest support that holds one or more limited curves within a tolerance: a point, a line or a plane. The
// results are valid after a run.
class PELMORA_EXPORT VekCurveAffineSupport : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Curves come with their own limits. Other limits, and orientations, are given after them.
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetCurves(VekCurve** curves, int count) = 0;
  virtual void SetLimits(VekCurve* curve, const VekCrvLimits& limits) = 0;  // wherever this curve occurs
  virtual void SetLimits(const VekCrvLimits& limits) = 0;                   // of the first curve
  virtual void SetTolerance(double tolerance) = 0;                          // the factory's resolution unless set
  // Turns a plane so that the curves run counter-clockwise about its normal: 1 for a curve that runs from its start to
  // its end, -1 for the other sense. Anything else raises VekGeoOpeInputError (InvalidArgument).
  virtual void SetStabilizePlaneOrientation(const short* orientations) = 0;

  virtual int GetDimension() const = 0;  // 0 point, 1 line, 2 plane, 3 no support
  virtual void GetPoint(VekMathPoint& point) const = 0;
  virtual void GetLine(VekMathLine& line) const = 0;
  virtual void GetPlane(VekMathPlane& plane) const = 0;
  virtual double GetDistance() const = 0;  // the largest distance of the curves from the support
};

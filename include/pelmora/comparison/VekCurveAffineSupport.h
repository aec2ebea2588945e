#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathLine;
class VekMathPlane;
class VekMathPoint;

// Finds the smallest support that contains one or more limited curves within a tolerance: a point, a line or a
// plane. Created by VekCreateCurveAffineSupport (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekCurveAffineSupport : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Sets the curves, with their own limits. Set other limits, and orientations, afterwards.
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetCurves(VekCurve** curves, int count) = 0;
  virtual void SetLimits(VekCurve* curve, const VekCrvLimits& limits) = 0;  // at every place where this curve occurs
  virtual void SetLimits(const VekCrvLimits& limits) = 0;                   // of the first curve
  virtual void SetTolerance(double tolerance) = 0;                          // the factory's resolution by default
  // Chooses the normal of a plane so that the curves run counter-clockwise about it. Each curve has an orientation: 1
  // from its start to its end, -1 back; others raise InvalidArgument.
  virtual void SetStabilizePlaneOrientation(const short* orientations) = 0;

  virtual int GetDimension() const = 0;  // 0 point, 1 line, 2 plane, 3 no support
  virtual void GetPoint(VekMathPoint& point) const = 0;
  virtual void GetLine(VekMathLine& line) const = 0;
  virtual void GetPlane(VekMathPlane& plane) const = 0;
  virtual double GetDistance() const = 0;  // the largest distance of the curves from the support
};

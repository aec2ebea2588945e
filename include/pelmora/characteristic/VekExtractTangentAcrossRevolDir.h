#pragma once

#include "VekOzmOperator.h"

class VekCurve;
class VekMathDirection;
class VekPointOnCurve;

// Finds the points where a curve runs along the circle that its point describes about an axis, the last found first. A
// stretch that does so all along gives its start. Points on the axis don't count.
class PELMORA_EXPORT VekExtractTangentAcrossRevolDir : public VekOzmOperator {
 public:
  explicit VekExtractTangentAcrossRevolDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

  // These settings take effect at the next run.
  virtual void SetCurve(VekCurve* curve) = 0;
  virtual void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) = 0;
  virtual void SetDirection(const VekMathDirection& axis) = 0;  // the origin stays
  virtual void SetTolerance(double angle) = 0;                  // radians; 0 by default: parallel to rounding

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  // The given limit when the point coincides with it, else a new point of the factory.
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
};

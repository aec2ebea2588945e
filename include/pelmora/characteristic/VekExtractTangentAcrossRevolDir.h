#pragma once

#include "VekOzmOperator.h"

class VekCurve;
class VekMathDirection;
class VekPointOnCurve;

// Finds the points where a curve runs in the direction in which it would turn about an axis. The last point found comes
// first. A stretch that runs so all along gives its start only. Points on the axis do not count. Created by
// VekCreateTangentAcrossRevolDir (pelmora/factories/CharacteristicFactories.h).
class PELMORA_EXPORT VekExtractTangentAcrossRevolDir : public VekOzmOperator {
 public:
  explicit VekExtractTangentAcrossRevolDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

  // These settings take effect at the next run.
  virtual void SetCurve(VekCurve* curve) = 0;  // set limits on it, too: a run with those of the former one fails
  virtual void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) = 0;
  virtual void SetDirection(const VekMathDirection& axis) = 0;  // the origin stays
  virtual void SetTolerance(double angle) = 0;                  // radians; 0 by default: parallel to rounding

  virtual int GetNumberOfPoints() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  // Returns the given limit when it is at the same place, else a new point of the factory.
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
};

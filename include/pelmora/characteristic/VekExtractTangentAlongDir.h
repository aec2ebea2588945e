#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCurve;
class VekMathDirection;
class VekPointOnCurve;

// Finds where the tangent of a curve is parallel to a direction: single points, and stretches that run along it. The
// last found comes first. Created by VekCreateTangentAlongDir (pelmora/factories/CharacteristicFactories.h).
class PELMORA_EXPORT VekExtractTangentAlongDir : public VekOzmOperator {
 public:
  explicit VekExtractTangentAlongDir(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // These settings take effect at the next run.
  virtual void SetCurve(VekCurve* curve) = 0;  // set limits on it, too: a run with those of the former one fails
  virtual void SetLimits(VekPointOnCurve* start, VekPointOnCurve* end) = 0;
  virtual void SetDirection(const VekMathDirection& direction) = 0;
  virtual void SetTolerance(double angle) = 0;  // radians; half a degree by default

  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  // Returns the given limit when it is at the same place, else a new point of the factory.
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual void GetPartOfCurves(VekCrvLimits& limits) = 0;
};

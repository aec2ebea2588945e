#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekPointOnCurve;

// Finds where the normal of the surface below a curve is perpendicular to a direction, the silhouette in parallel
// light: single points, and stretches. The last found comes first.
class PELMORA_EXPORT VekExtractNormalAlongDir : public VekOzmOperator {
 public:
  explicit VekExtractNormalAlongDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

  // Radians, for the next run. The cosine between normal and direction may reach the square of the angle's sine.
  virtual void SetTolerance(double angle) = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;  // a new point of the factory
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual void GetPartOfCurves(VekCrvLimits& limits) = 0;
};

#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekPointOnCurve;

// Follows a curve on a surface and finds where it passes the silhouette in parallel light: there, the surface normal is
// perpendicular to a direction. Results are single points, and stretches of the curve; the last found comes first.
// Created by VekCreateNormalAlongDir (pelmora/factories/CharacteristicFactories.h).
class PELMORA_EXPORT VekExtractNormalAlongDir : public VekOzmOperator {
 public:
  explicit VekExtractNormalAlongDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

  // In radians, for the next run. The cosine between normal and direction must be at most sin(angle) squared.
  virtual void SetTolerance(double angle) = 0;
  virtual int GetNumberOfPoints() = 0;
  virtual int GetNumberOfCurves() = 0;
  virtual void BeginningPoint() = 0;
  virtual uchar NextPoint() = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;  // creates a point in the factory
  virtual void BeginningCurve() = 0;
  virtual uchar NextCurve() = 0;
  virtual void GetPartOfCurves(VekCrvLimits& limits) = 0;
};

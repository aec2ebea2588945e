#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekPointOnCurve;

// Finds where a curve on a surface passes the silhouette for a rotation: there, the surface normal is perpendicular to
// the motion of the point about the axis. Results are points and stretches; the last found comes first. Created by
// VekCreateNormalAcrossRevolDir (pelmora/factories/CharacteristicFactories.h).
class PELMORA_EXPORT VekExtractNormalAcrossRevolDir : public VekOzmOperator {
 public:
  explicit VekExtractNormalAcrossRevolDir(VekGeoFactory* factory) : VekOzmOperator(factory) {}

  // In radians, for the next run. The cosine between normal and motion must be at most sin(angle) squared.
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

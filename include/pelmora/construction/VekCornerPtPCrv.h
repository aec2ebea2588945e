#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekPointOnCurve;

// Finds the arcs of a given radius that touch a curve of a surface on the required side and end at a point of that
// surface. See VekCornerPCrvPCrv for everything else. Without limits, the curve is used as far as it can be
// extended. Created by VekCreateCornerPtPCrv or VekCreateCorner (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekCornerPtPCrv : public VekGeoOperator {
 public:
  explicit VekCornerPtPCrv(VekGeoFactory* factory) : VekGeoOperator(factory) {}

  virtual int GetNumberOfCorners() const = 0;
  virtual void BeginningCorner() = 0;
  virtual bool NextCorner() = 0;
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;
  virtual VekPCurve* GetCircle() = 0;
  virtual VekCurve* GetCircleCurve() = 0;
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;
  virtual bool HasConfusion() const = 0;
  virtual bool IsCircleTooShort() const = 0;  // of the current corner; valid after GetCircle
  virtual void SetKeepTooShortCircle() = 0;
};

#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekPointOnCurve;

// Finds the arcs of a given radius that touch a curve of a surface on the required side and end at a point of that
// surface. Everything else is as in VekCornerPCrvPCrv, except the limits: without any, the curve counts as far as it
// can be extended.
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
  virtual bool IsCircleTooShort() const = 0;  // of the current corner, once GetCircle returned a full circle
  virtual void SetKeepTooShortCircle() = 0;
};

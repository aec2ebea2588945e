#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekPointOnCurve;

// Finds the arcs of a given radius that round the corner between two curves of a surface. Each arc touches both curves,
// and its centre lies on the required side of each: 1 left of the curve, -1 right. Radius and sides are measured in the
// parameter plane.
//
// Corners come in the order of their contacts on the first curve. Getters called without a current corner raise
// VekGeoOpeInputError (InvalidGetUse). They create new geometry at every call, which stays in the factory. Created by
// VekCreateCornerPCrvPCrv and VekCreateCorner (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekCornerPCrvPCrv : public VekOzmOperator {
 public:
  explicit VekCornerPCrvPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfCorners() const = 0;
  virtual void BeginningCorner() = 0;
  virtual bool NextCorner() = 0;  // returns false after the last corner; the next call then starts again
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;  // the contact; null for another curve
  virtual VekPCurve* GetCircle() = 0;      // the arc between the contacts; null when it is shorter than the resolution
  virtual VekCurve* GetCircleCurve() = 0;  // the arc as a curve in space, or as a p-curve if none is exact
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;  // the current ones by default
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual bool HasConfusion() const = 0;     // whether this run or an earlier one met infinitely many arcs
  virtual void SetKeepTooShortCircle() = 0;  // GetCircle then returns arcs that are too short, lengthened by a radian
};

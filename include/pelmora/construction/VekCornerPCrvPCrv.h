#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;
class VekPointOnCurve;

// Finds the arcs of a given radius that round the corner between two curves of a surface. Each arc touches both curves,
// with its centre on the required side: 1 left of the curve's direction, -1 right. Radius and sides are those of the
// parameter plane.
//
// Corners come in the order of their contacts on the first curve. Reading without a current one raises
// VekGeoOpeInputError (InvalidGetUse). Geometry that the getters return is new at every call and stays in the factory.
class PELMORA_EXPORT VekCornerPCrvPCrv : public VekOzmOperator {
 public:
  explicit VekCornerPCrvPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int GetNumberOfCorners() const = 0;
  virtual void BeginningCorner() = 0;
  virtual bool NextCorner() = 0;  // false after the last; the next call starts again
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) = 0;  // the contact; null for another curve
  virtual VekPCurve* GetCircle() = 0;      // from contact to contact; null when shorter than the resolution
  virtual VekCurve* GetCircleCurve() = 0;  // the same in space; without a support where its kind is exact
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;  // the current ones by default
  virtual void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) = 0;
  virtual bool HasConfusion() const = 0;     // whether this run or an earlier one met a whole family of arcs
  virtual void SetKeepTooShortCircle() = 0;  // GetCircle then returns such arcs one radian longer
};

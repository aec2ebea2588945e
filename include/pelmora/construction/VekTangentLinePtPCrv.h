#pragma once

#include "VekOzmOperator.h"

class VekCrvLimits;
class VekLine;
class VekPCurve;
class VekPLine;
class VekPointOnCurve;
class VekPointOnSurface;

// Finds the straight lines of a surface's parameter plane that pass through a point and touch a curve of that surface.
//
// When the curve itself is such a line, there are no lines, and IsSingular returns 1. Getters called without a current
// line raise VekGeoOpeInputError (InvalidGetUse). The geometry that they create belongs to the factory. Created by
// VekCreateTangentLinePtPCrv (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekTangentLinePtPCrv : public VekOzmOperator {
 public:
  explicit VekTangentLinePtPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int Run() override = 0;  // 0
  virtual short IsSingular() const = 0;
  virtual int GetNumberOfTangentLines() const = 0;
  virtual void BeginningTangentLine() = 0;
  virtual bool NextTangentLine() = 0;
  // The contact. `singular`: 1 when the curve has no derivative there. `confused`: 1 when it is the given point.
  virtual VekPointOnCurve* GetPointOnPCurve(short& singular, short& confused) = 0;
  virtual VekPLine* GetPLine() = 0;  // from the point to the contact, or along the tangent when both are one point
  virtual VekLine* GetLine() = 0;    // in space, between the ends of a new p-line
  // The new curve is searched within the limits of the former one, also when none were set: set its own afterwards.
  virtual void SetPCurve(const VekPCurve* curve) = 0;
  virtual void SetPoint(const VekPointOnSurface* point) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
};

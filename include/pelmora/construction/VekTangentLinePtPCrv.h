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
// When the whole curve is such a line, there are no lines and the singular flag is set. Reading without a current line
// raises VekGeoOpeInputError (InvalidGetUse). What is created belongs to the factory.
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
  // The contact. `singular`: the curve's derivative is zero there; `confused`: the contact is the point itself.
  virtual VekPointOnCurve* GetPointOnPCurve(short& singular, short& confused) = 0;
  virtual VekPLine* GetPLine() = 0;  // from the point to the contact; along the tangent when they are one
  virtual VekLine* GetLine() = 0;    // in space, between the ends of a new p-line
  // The new curve keeps the limits that were set.
  virtual void SetPCurve(const VekPCurve* curve) = 0;
  virtual void SetPoint(const VekPointOnSurface* point) = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
};

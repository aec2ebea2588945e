#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekLine;
class VekPCurve;
class VekPLine;
class VekPointOnCurve;

// Finds the straight lines of a surface's parameter plane that touch two curves of that surface, by increasing
// parameter on the first one. Where the curves touch each other, their common tangent is one of the lines.
//
// When the curves coincide, when a p-line touches the other curve, or when the search ended early, there are no lines,
// and IsSingular returns 1. Getters called without a current line raise VekGeoOpeInputError (InvalidGetUse). The
// geometry that they create belongs to the factory. Created by VekCreateTangentLinePCrvPCrv
// (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekTangentLinePCrvPCrv : public VekGeoOperator {
 public:
  explicit VekTangentLinePCrvPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual short IsSingular() const = 0;
  virtual int GetNumberOfTangentLines() const = 0;
  virtual void BeginningTangentLine() = 0;
  virtual bool NextTangentLine() = 0;
  // Returns the contact on one of the curves. `singular`: 1 when the derivative of the curve vanishes there.
  // `confused`: 1 when both contacts are the same point.
  virtual VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve, short& singular, short& confused) = 0;
  virtual VekPLine* GetPLine() = 0;  // from contact to contact, or along the common tangent when both are one point
  virtual VekLine* GetLine() = 0;    // in space, between the ends of a new p-line
  virtual void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) = 0;  // another curve is ignored
};

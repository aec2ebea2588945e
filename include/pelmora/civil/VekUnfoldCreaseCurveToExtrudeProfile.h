#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPCurve;

// Finds the profile that, extruded, folds along a crease: a curve on a plane across the extrusion, by its length, which
// starts at the crease point.
class PELMORA_EXPORT VekUnfoldCreaseCurveToExtrudeProfile : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // of the crease
  virtual void SetR(const double& R) = 0;                  // 0 by default
  virtual long GetRunDiagnostic() const = 0;               // S_OK; 1 for inputs that do not fit; E_FAIL
  // Returns 1 when the crease becomes too steep to be folded somewhere, and gives the place.
  virtual long GetInvalidHDerivative(VekCrvParam* place) const = 0;
  virtual long GetResult(VekCurve*& result) = 0;  // 1, and null, without one; else the caller's
  virtual long GetPCurveResult(VekPCurve*& result) = 0;
  virtual long TakeResult() = 0;  // the result stays in the container
};

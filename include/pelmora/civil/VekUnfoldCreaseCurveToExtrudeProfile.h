#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPCurve;

// Finds the profile of an extruded surface that can be folded along a given crease. The profile is a curve on a plane
// across the extrusion; it starts at the crease point, and its parameter is its length. Once folded, the sheet on one
// side of the crease is extruded along the first direction, the one on the other side along the second. Created by
// VekCreateVekUnfoldCreaseCurveToExtrudeProfile (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekUnfoldCreaseCurveToExtrudeProfile : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // of the crease
  virtual void SetR(const double& R) = 0;                  // tilts the folded crease; 0 by default
  virtual long GetRunDiagnostic() const = 0;               // S_OK; 1 for inputs that do not fit; E_FAIL
  // Returns 1 when the crease is too steep somewhere to be folded, and gives that place.
  virtual long GetInvalidHDerivative(VekCrvParam* place) const = 0;
  virtual long GetResult(VekCurve*& result) = 0;  // the caller removes it; 1, and null, when there is none
  virtual long GetPCurveResult(VekPCurve*& result) = 0;
  virtual long TakeResult() = 0;  // keeps the result in the container when the operator is deleted
};

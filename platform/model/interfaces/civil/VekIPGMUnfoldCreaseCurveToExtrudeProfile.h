#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekPCurve;

// The protected interface of VekUnfoldCreaseCurveToExtrudeProfile, whose header describes each operation.
class PELMORA_EXPORT VekIPGMUnfoldCreaseCurveToExtrudeProfile : public VekIPGMGeoOperator {
 public:
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
  virtual void SetR(const double& R) = 0;
  virtual long GetRunDiagnostic() const = 0;
  virtual long GetInvalidHDerivative(VekCrvParam* place) const = 0;
  virtual long GetResult(VekCurve*& result) = 0;
  virtual long GetPCurveResult(VekPCurve*& result) = 0;
};

inline constexpr GUID IID_VekIPGMUnfoldCreaseCurveToExtrudeProfile =
    VekMakeInterfaceId("VekIPGMUnfoldCreaseCurveToExtrudeProfile");

/*
 * Abstract contract for canonical curve conversion on the protected operator base; it offers the
 * same four calls as the public counterpart, but the two share no declared interface type, so a
 * signature change has to be made in both.
 */
#pragma once

#include "VekIPGMGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;

// The protected interface of VekConvertCurveToCanonic, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConvertCurveToCanonic : public VekIPGMGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
  virtual VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) = 0;
  virtual void SetRecognitionMode(unsigned char mode) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};

inline constexpr GUID IID_VekIPGMConvertCurveToCanonic = VekMakeInterfaceId("VekIPGMConvertCurveToCanonic");

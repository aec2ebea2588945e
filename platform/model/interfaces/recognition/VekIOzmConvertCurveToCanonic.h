/*
 * Abstract contract for turning a curve into a canonical one, with the mode and tolerance as
 * inputs and the result available as a space curve or as a curve on a surface.
 */
#pragma once

#include "VekIOzmGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;

// The public interface of VekConvertCurveToCanonic, whose header describes each operation.
class PELMORA_EXPORT VekIOzmConvertCurveToCanonic : public VekIOzmGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
  virtual VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) = 0;
  virtual void SetRecognitionMode(unsigned char mode) = 0;
  virtual void SetTolerance(double tolerance) = 0;
};

inline constexpr GUID IID_VekIOzmConvertCurveToCanonic = VekMakeInterfaceId("VekIOzmConvertCurveToCanonic");

/*
 * Abstract contract for recognizing canonical curves that extends the canonical projection
 * interface, so supports, limits and the curve cursor are inherited and the recognition settings
 * are added here. Settings such as tolerance and requested type are inputs to RunOperator, whose
 * int is its status.
 */
#pragma once

#include "VekIPGMCanonicalProjectionCrvSur.h"

class VekCrvLimits;
class VekCurve;
class VekPCurve;

// The protected interface of VekCurveToCanonic, whose header describes each operation.
class PELMORA_EXPORT VekIPGMCurveToCanonic : public VekIPGMCanonicalProjectionCrvSur {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
  virtual VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits) = 0;
  virtual void SetLogicalMode(unsigned char mode) = 0;
  virtual void SetTolerance(double tolerance) = 0;
  virtual void SetSideContinuity(short continuity) = 0;
  virtual void Set2DDetection(unsigned char isOn) = 0;
  virtual void SetRequestedType(unsigned int typeId) = 0;
  virtual int RunOperator() = 0;
};

inline constexpr GUID IID_VekIPGMCurveToCanonic = VekMakeInterfaceId("VekIPGMCurveToCanonic");

#pragma once

#include "VekIPGMOperator.h"

class VekCartesianPoint;
class VekCrvLimits;
class VekCrvParam;
class VekPointOnCurve;

// The protected interface of VekExtractSameTangent, whose header describes each operation.
class PELMORA_EXPORT VekIPGMExtractSameTangent : public VekIPGMOperator {
 public:
  virtual int GetNumberOfPoints() const = 0;
  virtual void BeginningPoint() = 0;
  virtual bool NextPoint() = 0;
  virtual void GetParam(VekCrvParam& param) const = 0;
  virtual VekPointOnCurve* GetPointOnCurve() = 0;
  virtual VekCartesianPoint* GetCartesianPoint() = 0;
  virtual void SetLimits(const VekCrvLimits& limits) = 0;
};

inline constexpr GUID IID_VekIPGMExtractSameTangent = VekMakeInterfaceId("VekIPGMExtractSameTangent");

#pragma once

#include "VekCrvParam.h"
#include "VekIPGMOperator.h"

// The protected interface of VekDynMassProperties1D, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDynMassProperties1D : public VekIPGMOperator {
 public:
  virtual void SetEstimateInit(const unsigned char& flag) = 0;
  virtual VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) = 0;
  virtual double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const = 0;
  virtual double GetLength() const = 0;
};

inline constexpr GUID IID_VekIPGMDynMassProperties1D = VekMakeInterfaceId("VekIPGMDynMassProperties1D");

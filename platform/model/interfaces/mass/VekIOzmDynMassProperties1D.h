#pragma once

#include "VekCrvParam.h"
#include "VekIOzmOperator.h"

// The public interface of VekDynMassProperties1D, whose header describes each operation.
class PELMORA_EXPORT VekIOzmDynMassProperties1D : public VekIOzmOperator {
 public:
  virtual VekCrvParam GetParamFromLength(const VekCrvParam& start, const double& length) = 0;
  virtual double GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const = 0;
  virtual double GetLength() const = 0;
};

inline constexpr GUID IID_VekIOzmDynMassProperties1D = VekMakeInterfaceId("VekIOzmDynMassProperties1D");

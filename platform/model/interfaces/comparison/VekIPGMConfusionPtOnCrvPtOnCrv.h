#pragma once

#include "VekIPGMOperator.h"

class VekCrvParam;

// The protected interface of VekConfusionPtOnCrvPtOnCrv, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConfusionPtOnCrvPtOnCrv : public VekIPGMOperator {
 public:
  virtual bool GetConfusion() const = 0;
  virtual void SetParams(const VekCrvParam& first, const VekCrvParam& second) = 0;
};

inline constexpr GUID IID_VekIPGMConfusionPtOnCrvPtOnCrv = VekMakeInterfaceId("VekIPGMConfusionPtOnCrvPtOnCrv");

#pragma once

#include "VekIOzmOperator.h"

// The public interface of VekConfusionPtOnCrvPtOnCrv, whose header describes each operation.
class PELMORA_EXPORT VekIOzmConfusionPtOnCrvPtOnCrv : public VekIOzmOperator {
 public:
  virtual bool GetConfusion() const = 0;
};

inline constexpr GUID IID_VekIOzmConfusionPtOnCrvPtOnCrv = VekMakeInterfaceId("VekIOzmConfusionPtOnCrvPtOnCrv");

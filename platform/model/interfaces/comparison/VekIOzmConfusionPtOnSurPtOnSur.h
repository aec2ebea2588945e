#pragma once

#include "VekIOzmOperator.h"

// The public interface of VekConfusionPtOnSurPtOnSur, whose header describes each operation.
class PELMORA_EXPORT VekIOzmConfusionPtOnSurPtOnSur : public VekIOzmOperator {
 public:
  virtual bool GetConfusion() const = 0;
};

inline constexpr GUID IID_VekIOzmConfusionPtOnSurPtOnSur = VekMakeInterfaceId("VekIOzmConfusionPtOnSurPtOnSur");

#pragma once

#include "VekIPGMOperator.h"

class VekSurParam;

// The protected interface of VekConfusionPtOnSurPtOnSur, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConfusionPtOnSurPtOnSur : public VekIPGMOperator {
 public:
  virtual bool GetConfusion() const = 0;
  virtual void SetParams(const VekSurParam& first, const VekSurParam& second) = 0;
};

inline constexpr GUID IID_VekIPGMConfusionPtOnSurPtOnSur = VekMakeInterfaceId("VekIPGMConfusionPtOnSurPtOnSur");

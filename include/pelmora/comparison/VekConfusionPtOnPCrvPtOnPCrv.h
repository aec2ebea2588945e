#pragma once

#include "VekOzmOperator.h"

class VekCrvParam;

// Reports whether two parameters of a curve on a surface are the same place: the curve between them is not longer than
// a tolerance, both measured in the parameter plane.
class PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnPCrvPtOnPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual uchar GetConfusion() = 0;  // 0 before a run
  // Clears the result; run again for the new one.
  virtual void SetParams(const VekCrvParam& first, const VekCrvParam& second) = 0;
};

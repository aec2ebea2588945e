#pragma once

#include "VekOzmOperator.h"

class VekCrvParam;

// Finds out whether two parameters of a curve on a surface are the same place: the curve between them must not be
// longer than a tolerance. Both lengths are measured in the parameter plane. Created by VekCreateConfusionOnSurface
// (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrv : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnPCrvPtOnPCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual uchar GetConfusion() = 0;  // 0 before a run
  // Deletes the result; run again.
  virtual void SetParams(const VekCrvParam& first, const VekCrvParam& second) = 0;
};

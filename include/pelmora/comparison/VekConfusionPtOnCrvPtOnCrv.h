#pragma once

#include "VekOzmOperator.h"

class VekCrvParam;

// Finds out whether two parameters of a curve are the same place on it: the curve between them must not be longer than
// a tolerance. It is not enough that the points are close: the two ends of a closed curve are different places. Created
// by VekCreateConfusion (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnCrvPtOnCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;  // false before a run
  // Deletes the result; run again.
  virtual void SetParams(const VekCrvParam& first, const VekCrvParam& second) = 0;
};

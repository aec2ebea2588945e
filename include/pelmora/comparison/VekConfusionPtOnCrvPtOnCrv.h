#pragma once

#include "VekOzmOperator.h"

class VekCrvParam;

// Reports whether two parameters of one curve are the same place on it: the curve between them is not longer than a
// tolerance. Close points alone are not enough, so the two ends of a closed curve are different places.
class PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrv : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnCrvPtOnCrv(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;  // false before a run
  // Clears the result; run again for the new one.
  virtual void SetParams(const VekCrvParam& first, const VekCrvParam& second) = 0;
};

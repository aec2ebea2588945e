#pragma once

#include "VekOzmOperator.h"

class VekSurParam;

// Reports whether two parameters of one surface are the same place on it: neither the distance of the points nor the
// way between them on the surface exceeds a tolerance. Parameters on both sides of a seam are different places.
class PELMORA_EXPORT VekConfusionPtOnSurPtOnSur : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnSurPtOnSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;  // false before a run
  // Clears the result; run again for the new one.
  virtual void SetParams(const VekSurParam& first, const VekSurParam& second) = 0;
};

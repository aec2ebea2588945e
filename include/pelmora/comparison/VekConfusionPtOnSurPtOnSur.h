#pragma once

#include "VekOzmOperator.h"

class VekSurParam;

// Finds out whether two parameters of a surface are the same place on it: neither the distance of the points nor the
// way between them on the surface may exceed a tolerance. Parameters on the two sides of a seam are different places.
// Created by VekCreateConfusion (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConfusionPtOnSurPtOnSur : public VekOzmOperator {
 public:
  explicit VekConfusionPtOnSurPtOnSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual bool GetConfusion() const = 0;  // false before a run
  // Deletes the result; run again.
  virtual void SetParams(const VekSurParam& first, const VekSurParam& second) = 0;
};

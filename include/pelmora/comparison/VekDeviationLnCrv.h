#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;

// Finds the largest distance between a limited curve and an unlimited line, and where it occurs. Created by
// VekCreateDeviationLnCrv (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekDeviationLnCrv : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLimits(const VekCrvLimits& limits) = 0;  // those of the curve by default
  virtual double GetDistance() const = 0;                  // the largest distance
  virtual void GetParam(VekCrvParam& param) const = 0;     // where it occurs; the first place of several
};

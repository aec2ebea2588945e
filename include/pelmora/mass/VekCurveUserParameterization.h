#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Makes a curve anew, within a tolerance, that runs over the same points with a parameter that is a function of the old
// one. The function must rise, or fall, over the whole curve.
class PELMORA_EXPORT VekCurveUserParameterization : public VekGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;  // the caller's; null without a successful run
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

 protected:
  using VekGeoOperator::VekGeoOperator;
};

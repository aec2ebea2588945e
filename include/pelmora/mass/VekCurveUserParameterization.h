#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Creates a copy of a curve, within a tolerance, whose parameter is a given function of the old one. The function,
// which is borrowed, must increase, or decrease, along the whole curve. Created by VekCreateCurveUserParameterization
// (pelmora/factories/MassFactories.h).
class PELMORA_EXPORT VekCurveUserParameterization : public VekGeoOperator {
 public:
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;  // belongs to the caller; null without a successful run
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

 protected:
  using VekGeoOperator::VekGeoOperator;
};

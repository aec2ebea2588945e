#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Creates a copy of a curve, within a tolerance, whose parameter is the length from its start. Created by
// VekCreateCurveCurvilinearParameterization (pelmora/factories/MassFactories.h).
class PELMORA_EXPORT VekCurveCurvilinearParameterization : public VekGeoOperator {
 public:
  // The result belongs to the caller. Null without a successful run. If it was not read, the operator removes it.
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

 protected:
  using VekGeoOperator::VekGeoOperator;
};

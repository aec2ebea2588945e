#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;

// Makes a curve anew, within a tolerance, that runs over the same points with the length from its start as parameter.
class PELMORA_EXPORT VekCurveCurvilinearParameterization : public VekGeoOperator {
 public:
  // The caller's; null without a successful run. What is not fetched is removed with the operator.
  virtual VekCurve* GetResult(VekCrvLimits& limits) = 0;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

 protected:
  using VekGeoOperator::VekGeoOperator;
};

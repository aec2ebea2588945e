#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/framework/VekGeoOperator.h"

// The protected interface of any geometric operator. Its record is the parent of those of the single operators.
class PELMORA_EXPORT VekIPGMGeoOperatorImpl
    : public VekIPGMOperatorImplementation<VekIPGMGeoOperatorImpl, VekIPGMGeoOperator, VekGeoOperator> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMGeoOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMGeoOperator_MetaClass(); }

  VekGeoOpTimer* GetTimer() override;
};

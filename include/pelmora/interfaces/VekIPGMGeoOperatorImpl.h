#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/framework/VekGeoOperator.h"

// The operations that the protected interfaces of all geometric operators share.
template <class Self, class Interface, class Wrapped>
class VekIPGMGeoOperatorImplementation : public VekIPGMOperatorImplementation<Self, Interface, Wrapped> {
  using Base = VekIPGMOperatorImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  VekGeoOpTimer* GetTimer() override {
    return this->Call([](Wrapped& op) { return op.GetTimer(); });
  }
};

// The protected interface of any geometric operator. Its record is the parent of those of the single operators.
class PELMORA_EXPORT VekIPGMGeoOperatorImpl
    : public VekIPGMGeoOperatorImplementation<VekIPGMGeoOperatorImpl, VekIPGMGeoOperator, VekGeoOperator> {
 public:
  using VekIPGMGeoOperatorImplementation::VekIPGMGeoOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMGeoOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMGeoOperator_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekIPGMGeoOperatorImplementation<S, I, W>;
};

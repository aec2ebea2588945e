#pragma once

#include "VekIPGMOperator.h"
#include "VekOperatorItfImplementation.h"

// The protected interface of any operator.
class PELMORA_EXPORT VekIPGMOperatorImpl
    : public VekIPGMOperatorImplementation<VekIPGMOperatorImpl, VekIPGMOperator, VekOzmOperator> {
 public:
  using VekIPGMOperatorImplementation::VekIPGMOperatorImplementation;
  static const VekOzmItfMetaClass& VekIPGMOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMOperator_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekIPGMOperatorImplementation<S, I, W>;  // what implementations of further interfaces start from
};

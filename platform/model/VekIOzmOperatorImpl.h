#pragma once

#include "VekIOzmOperator.h"
#include "VekOperatorItfImplementation.h"

// The public interface of any operator.
class PELMORA_EXPORT VekIOzmOperatorImpl
    : public VekIOzmOperatorImplementation<VekIOzmOperatorImpl, VekIOzmOperator, VekOzmOperator> {
 public:
  using VekIOzmOperatorImplementation::VekIOzmOperatorImplementation;
  static const VekOzmItfMetaClass& VekIOzmOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIOzmOperator_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekIOzmOperatorImplementation<S, I, W>;  // what implementations of further interfaces start from
};

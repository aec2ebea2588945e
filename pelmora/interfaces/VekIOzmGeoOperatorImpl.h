#pragma once

#include "VekIOzmGeoOperator.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/framework/VekGeoOperator.h"

// The public interface of any geometric operator. Its record is the parent of those of the single operators.
class VekIOzmGeoOperatorImpl
    : public VekIOzmOperatorImplementation<VekIOzmGeoOperatorImpl, VekIOzmGeoOperator, VekGeoOperator> {
 public:
  using VekIOzmOperatorImplementation::VekIOzmOperatorImplementation;
  static const VekOzmItfMetaClass& VekIOzmGeoOperator_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIOzmGeoOperator_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekIOzmOperatorImplementation<S, I, W>;
};

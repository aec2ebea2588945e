#include "VekIOzmGeoOperatorImpl.h"

#include "VekIOzmOperatorImpl.h"

const VekOzmItfMetaClass& VekIOzmGeoOperatorImpl::VekIOzmGeoOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmGeoOperator, &VekIOzmOperatorImpl::VekIOzmOperator_MetaClass(),
                                         VekGeoOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any operator was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmGeoOperatorImpl::VekIOzmGeoOperator_MetaClass();

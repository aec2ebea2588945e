#include "VekIOzmGeoOperatorImpl.h"

#include "VekIOzmOperatorImpl.h"

const VekOzmItfMetaClass& VekIOzmGeoOperatorImpl::VekIOzmGeoOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmGeoOperator, &VekIOzmOperatorImpl::VekIOzmOperator_MetaClass(),
                                         VekGeoOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an operator.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmGeoOperatorImpl::VekIOzmGeoOperator_MetaClass();

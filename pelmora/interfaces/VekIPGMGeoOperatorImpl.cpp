#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMGeoOperator, &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekGeoOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an operator.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass();

/*
 * Builds the record once, under that of VekIPGMGeoOperatorImpl, whichever caller comes first.
 */
#include "VekIPGMBendOperatorImpl.h"

#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMBendOperatorImpl::VekIPGMBendOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMBendOperator,
                                         &VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass(),
                                         VekBendOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// The reference is not read: its initializer runs at load time and so builds the record without
// waiting for a wrapper.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMBendOperatorImpl::VekIPGMBendOperator_MetaClass();

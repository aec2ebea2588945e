#include "VekIPGMOperatorImpl.h"

#include "VekIPGMVirtualImpl.h"

const VekOzmItfMetaClass& VekIPGMOperatorImpl::VekIPGMOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMOperator, &VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass(),
                                         VekOzmOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an operator.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMOperatorImpl::VekIPGMOperator_MetaClass();

#include "VekIPGMOperatorImpl.h"

#include "VekIPGMVirtualImpl.h"

const VekOzmItfMetaClass& VekIPGMOperatorImpl::VekIPGMOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMOperator, &VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass(),
                                         VekOzmOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any operator was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMOperatorImpl::VekIPGMOperator_MetaClass();

#include "VekIOzmOperatorImpl.h"

#include "VekIOzmVirtualImpl.h"

const VekOzmItfMetaClass& VekIOzmOperatorImpl::VekIOzmOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmOperator, &VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass(),
                                         VekOzmOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any operator was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmOperatorImpl::VekIOzmOperator_MetaClass();

#include "VekIOzmOperatorImpl.h"

#include "VekIOzmVirtualImpl.h"

const VekOzmItfMetaClass& VekIOzmOperatorImpl::VekIOzmOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmOperator, &VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass(),
                                         VekOzmOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an operator.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmOperatorImpl::VekIOzmOperator_MetaClass();

#include "VekIOzmVirtualImpl.h"

const VekOzmItfMetaClass& VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmVirtual, nullptr, VekOzmVirtual::StaticMetaClass(), &MakeRootItf,
                                         &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass();

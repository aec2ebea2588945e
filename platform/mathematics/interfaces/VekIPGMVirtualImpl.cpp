#include "VekIPGMVirtualImpl.h"

const VekOzmItfMetaClass& VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMVirtual, nullptr, VekOzmVirtual::StaticMetaClass(), &MakeRootItf,
                                         &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass();

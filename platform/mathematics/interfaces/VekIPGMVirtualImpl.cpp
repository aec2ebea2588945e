#include "VekIPGMVirtualImpl.h"

const VekOzmItfMetaClass& VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMVirtual, nullptr, VekOzmVirtual::StaticMetaClass(), &MakeRootItf,
                                         &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass();

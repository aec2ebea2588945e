#include "VekIOzmVirtualImpl.h"

const VekOzmItfMetaClass& VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmVirtual, nullptr, VekOzmVirtual::StaticMetaClass(), &MakeRootItf,
                                         &MakeLinkedItf);
  return record;
}

// Known from the start, so that the identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass();

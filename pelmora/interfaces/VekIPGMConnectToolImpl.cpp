#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMConnectToolImpl::VekIPGMConnectTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMConnectTool, &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekConnectTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Registered at load time, so that the identifier is found before any tool was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMConnectToolImpl::VekIPGMConnectTool_MetaClass();

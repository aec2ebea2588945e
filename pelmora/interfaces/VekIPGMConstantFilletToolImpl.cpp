/*
 * Builds the record once, below the connect tool's, which is itself below VekIPGMOperatorImpl's.
 */
#include "VekIPGMConstantFilletToolImpl.h"

const VekOzmItfMetaClass& VekIPGMConstantFilletToolImpl::VekIPGMConstantFilletTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMConstantFilletTool,
                                         &VekIPGMConnectToolImpl::VekIPGMConnectTool_MetaClass(),
                                         VekConstantFilletTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// This also builds the parents' records at load time, as a record's arguments are evaluated before
// its constructor runs.
[[maybe_unused]] static const VekOzmItfMetaClass& known =
    VekIPGMConstantFilletToolImpl::VekIPGMConstantFilletTool_MetaClass();

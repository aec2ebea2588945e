/*
 * Builds the connect tool's record once, with VekIPGMOperatorImpl's as parent; the constant fillet
 * tool's record names it as parent in turn.
 */
#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMConnectToolImpl::VekIPGMConnectTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMConnectTool, &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekConnectTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

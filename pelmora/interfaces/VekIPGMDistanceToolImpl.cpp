/*
 * Builds the record once, directly under VekIPGMVirtualImpl's and not under an operator's, and
 * hands out a reference to it.
 */
#include "pelmora/interfaces/VekIPGMDistanceToolImpl.h"

#include "VekIPGMVirtualImpl.h"

const VekOzmItfMetaClass& VekIPGMDistanceToolImpl::VekIPGMDistanceTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMDistanceTool, &VekIPGMVirtualImpl::VekIPGMVirtual_MetaClass(),
                                         VekDistanceTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

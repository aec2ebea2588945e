/*
 * Builds the record of IID_VekIOzmDistanceTool on the first call, after its parent's, and returns
 * that same object from then on.
 */
#include "pelmora/interfaces/VekIOzmDistanceToolImpl.h"

#include "VekIOzmVirtualImpl.h"

const VekOzmItfMetaClass& VekIOzmDistanceToolImpl::VekIOzmDistanceTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmDistanceTool, &VekIOzmVirtualImpl::VekIOzmVirtual_MetaClass(),
                                         VekDistanceTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

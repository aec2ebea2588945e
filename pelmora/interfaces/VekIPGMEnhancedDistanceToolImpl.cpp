/*
 * Builds the record once under the plain distance tool's, so its chain runs on from there to
 * VekIPGMVirtualImpl's record.
 */
#include "pelmora/interfaces/VekIPGMEnhancedDistanceToolImpl.h"

const VekOzmItfMetaClass& VekIPGMEnhancedDistanceToolImpl::VekIPGMEnhancedDistanceTool_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMEnhancedDistanceTool, &VekIPGMDistanceToolImpl::Record(),
                                         VekEnhancedDistanceTool::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

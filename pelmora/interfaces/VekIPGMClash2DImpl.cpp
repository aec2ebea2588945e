/*
 * Builds the record once, with VekIPGMGeoOperatorImpl's as parent, so that one exists first.
 */
#include "VekIPGMClash2DImpl.h"

#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMClash2DImpl::VekIPGMClash2D_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMClash2D, &VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass(),
                                         VekClash2D::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Static to this file, so that other files can use the name known for the same purpose.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMClash2DImpl::VekIPGMClash2D_MetaClass();

/*
 * Builds the record once, as a child of the geometric operator's, and returns the same object on
 * later calls.
 */
#include "VekIPGMPLineOnMultiSurfaceImpl.h"

#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMPLineOnMultiSurfaceImpl::VekIPGMPLineOnMultiSurface_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMPLineOnMultiSurface,
                                         &VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass(),
                                         VekPLineOnMultiSurface::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// Binds to the static itself, without a copy; the call in the initializer is what matters.
[[maybe_unused]] static const VekOzmItfMetaClass& known =
    VekIPGMPLineOnMultiSurfaceImpl::VekIPGMPLineOnMultiSurface_MetaClass();

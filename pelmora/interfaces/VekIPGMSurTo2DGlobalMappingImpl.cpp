/*
 * Builds the record once, with VekIPGMOperatorImpl's as parent, and ties the identifier to the
 * VekSurTo2DGlobalMapping class and to the two Make functions of the wrapper.
 */
#include "pelmora/interfaces/VekIPGMSurTo2DGlobalMappingImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMSurTo2DGlobalMappingImpl::VekIPGMSurTo2DGlobalMapping_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMSurTo2DGlobalMapping,
                                         &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekSurTo2DGlobalMapping::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

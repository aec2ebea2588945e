/*
 * Builds the record that the bend, clash and multi-surface line records name as parent; its own
 * parent is VekIPGMOperatorImpl's.
 */
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMGeoOperatorImpl::VekIPGMGeoOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMGeoOperator, &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekGeoOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

/*
 * Keeps one record for the interface in a function-local static; building it first builds the
 * VekIOzmOperatorImpl record it names as parent.
 */
#include "VekIOzmGeoOperatorImpl.h"

#include "VekIOzmOperatorImpl.h"

const VekOzmItfMetaClass& VekIOzmGeoOperatorImpl::VekIOzmGeoOperator_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIOzmGeoOperator, &VekIOzmOperatorImpl::VekIOzmOperator_MetaClass(),
                                         VekGeoOperator::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

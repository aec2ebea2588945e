/*
 * Builds the record once, directly under VekIPGMOperatorImpl's, without the geometric operator's
 * record in between.
 */
#include "VekIPGMCombiViewPCrvImpl.h"

#include "VekIPGMOperatorImpl.h"

const VekOzmItfMetaClass& VekIPGMCombiViewPCrvImpl::VekIPGMCombiViewPCrv_MetaClass() {
  static const VekOzmItfMetaClass record(IID_VekIPGMCombiViewPCrv, &VekIPGMOperatorImpl::VekIPGMOperator_MetaClass(),
                                         VekCombiViewPCrv::StaticMetaClass(), &MakeRootItf, &MakeLinkedItf);
  return record;
}

// The load order of the files does not matter: the call builds the parent's record if it is not
// there yet.
[[maybe_unused]] static const VekOzmItfMetaClass& known = VekIPGMCombiViewPCrvImpl::VekIPGMCombiViewPCrv_MetaClass();

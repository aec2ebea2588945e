#pragma once

#include "VekIPGMVirtual.h"
#include "VekOzmItfImplementation.h"

// The protected interface of any object of the library. It only gives access to the object's other interfaces.
class PELMORA_EXPORT VekIPGMVirtualImpl
    : public VekOzmItfImplementation<VekIPGMVirtualImpl, VekIPGMVirtual, VekOzmVirtual> {
 public:
  using VekOzmItfImplementation::VekOzmItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMVirtual_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMVirtual_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekOzmItfImplementation<S, I, W>;  // what implementations of further interfaces start from
};

#pragma once

#include "VekIPGMVirtual.h"
#include "VekOzmItfImplementation.h"

// The protected interface of any object of the library: what it can do is ask for the others.
class PELMORA_EXPORT VekIPGMVirtualImpl
    : public VekOzmItfImplementation<VekIPGMVirtualImpl, VekIPGMVirtual, VekOzmVirtual> {
 public:
  using VekOzmItfImplementation::VekOzmItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMVirtual_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMVirtual_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekOzmItfImplementation<S, I, W>;  // what implementations of further interfaces start from
};

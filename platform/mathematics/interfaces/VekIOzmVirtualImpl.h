#pragma once

#include "VekIOzmVirtual.h"
#include "VekOzmItfImplementation.h"

// The public interface of any object of the library. It only gives access to the object's other interfaces.
class PELMORA_EXPORT VekIOzmVirtualImpl
    : public VekOzmItfImplementation<VekIOzmVirtualImpl, VekIOzmVirtual, VekOzmVirtual> {
 public:
  using VekOzmItfImplementation::VekOzmItfImplementation;
  static const VekOzmItfMetaClass& VekIOzmVirtual_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIOzmVirtual_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekOzmItfImplementation<S, I, W>;  // what implementations of further interfaces start from
};

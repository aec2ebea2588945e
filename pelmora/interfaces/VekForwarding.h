#pragma once

#include <type_traits>
#include <utility>

#include "VekOzmItfMetaClass.h"
#include "VekOzmVirtual.h"

// The implementation of an interface whose operations go to the wrapped object one by one. The record and the
// operations of the interfaces below come from the parent's implementation.
//
//   class VekIPGMThingImpl
//       : public VekForwarding<VekIPGMThingImpl, VekIPGMThing, IID_VekIPGMThing, VekThing, VekIPGMGeoOperatorImpl> {
//    public:
//     using VekForwarding::VekForwarding;
//     int GetCount() const override { return To(&Op::GetCount); }
//     void SetLimits(const VekCrvLimits& limits) override {   // one of several of that name
//       Call([&](Op& op) { op.SetLimits(limits); });
//     }
//   };
//
// An interface is registered in KnownInterfaces.cpp. One that others build on has its operations in a template,
// `Forwards`, as VekIPGMConnectToolImpl.
template <class Self, class Interface, const GUID& kId, class Wrapped, class Parent,
          template <class, class, class> class Operations = Parent::template Forwards>
class VekForwarding : public Operations<Self, Interface, Wrapped> {
 public:
  using Op = Wrapped;
  using Operations<Self, Interface, Wrapped>::Operations;

  static const VekOzmItfMetaClass& Record() {
    static_assert(std::is_same_v<decltype(&Wrapped::GetMetaClass), const VekOzmVirtualMetaClass& (Wrapped::*)() const>,
                  "the class needs a record of its own: else any operator would answer for this interface");
    static const VekOzmItfMetaClass record(kId, &Parent::Record(), Wrapped::StaticMetaClass(), &Self::MakeRootItf,
                                           &Self::MakeLinkedItf);
    return record;
  }

 protected:
  // Calls an operation that has no overloads. It must take these very types: a number that would be converted on the
  // way does not compile.
  template <class Result, class Class, class... Parameters, class... Arguments>
  Result To(Result (Class::*operation)(Parameters...), Arguments&&... arguments) const {
    static_assert((std::is_same_v<std::remove_cvref_t<Parameters>, std::remove_cvref_t<Arguments>> && ...));
    return this->Call([&](Wrapped& op) { return (op.*operation)(std::forward<Arguments>(arguments)...); });
  }
  template <class Result, class Class, class... Parameters, class... Arguments>
  Result To(Result (Class::*operation)(Parameters...) const, Arguments&&... arguments) const {
    static_assert((std::is_same_v<std::remove_cvref_t<Parameters>, std::remove_cvref_t<Arguments>> && ...));
    return this->Call([&](Wrapped& op) { return (op.*operation)(std::forward<Arguments>(arguments)...); });
  }
};

// The implementation of an interface that has just the operations of a template that other interfaces of the object
// share:
//
//   using VekIOzmThingImpl =
//       VekForwardingAll<VekThingForwards, VekIOzmThing, IID_VekIOzmThing, VekThing, VekIOzmGeoOperatorImpl>;
template <template <class> class Operations, class Interface, const GUID& kId, class Wrapped, class Parent>
class VekForwardingAll : public Operations<VekForwarding<VekForwardingAll<Operations, Interface, kId, Wrapped, Parent>,
                                                         Interface, kId, Wrapped, Parent>> {
  using Base = Operations<VekForwarding<VekForwardingAll, Interface, kId, Wrapped, Parent>>;

 public:
  using Base::Base;
};

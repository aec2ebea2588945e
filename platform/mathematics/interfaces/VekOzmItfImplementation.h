#pragma once

#include <type_traits>
#include <utility>

#include "VekOzmItfInternalData.h"
#include "VekOzmItfMetaClass.h"
#include "VekOzmVirtual.h"
#include "VekOzmnull.h"

// The common part of all implementations of interfaces: the link, the count, and the first six operations.
//
// `Self` is the implementation class, `Interface` the one it implements, `Wrapped` the class of the wrapped objects.
// Self declares it as a friend, inherits its constructors and provides the record:
//
//   class VekIOzmThingImpl : public VekOzmItfImplementation<VekIOzmThingImpl, VekIOzmThing, VekThing> {
//    public:
//     using VekOzmItfImplementation::VekOzmItfImplementation;
//     static const VekOzmItfMetaClass& VekIOzmThing_MetaClass();   // built with &MakeRootItf and &MakeLinkedItf
//     static const VekOzmItfMetaClass& Record() { return VekIOzmThing_MetaClass(); }
//     int Count() override { return Call([](VekThing& thing) { return thing.Count(); }); }
//   };
template <class Self, class Interface, class Wrapped>
class VekOzmItfImplementation : public Interface {
 public:
  VekOzmItfImplementation(Wrapped& object, VekOzmItfDestrBehavior behaviour) {
    link_.Initialize(this, object, behaviour);
  }

  int QueryInterface(const GUID& iid, void** out) override { return link_.OwnerQueryInterface(this, iid, out); }
  uint32_t AddRef() override { return ++references_; }
  uint32_t Release() override {
    const uint32_t left = --references_;
    if (left == 0) delete this;
    return left;
  }
  const VekOzmItfMetaClass& GetItfMetaClass() const override { return Self::Record(); }

  // An interface object with its first reference; null when there is no memory.
  static VekOzmVirtualItf* MakeRootItf(VekOzmVirtual& object, VekOzmItfDestrBehavior behaviour) {
    return new Self(static_cast<Wrapped&>(object), behaviour);
  }
  static VekOzmVirtualItf* MakeLinkedItf(VekOzmVirtualItf& other) { return new Self(other); }

 protected:
  explicit VekOzmItfImplementation(VekOzmVirtualItf& other) { link_.Initialize(this, other); }
  ~VekOzmItfImplementation() override {
    VekOzmVirtual* toDelete = nullptr;
    link_.Remove(this, toDelete);
    delete toDelete;
  }
  VekOzmItfInternalData& GetInternalData() override { return link_; }

  // Returns the wrapped object. Without one, reports a null fault and returns null.
  Wrapped* Object() const {
    if (!link_.Object) VekOzmnull();
    return static_cast<Wrapped*>(link_.Object);
  }
  // Forwards a call; without an object it reports the null fault and returns the neutral value.
  template <class F>
  auto Call(F&& call) const -> decltype(call(std::declval<Wrapped&>())) {
    using Result = decltype(call(std::declval<Wrapped&>()));
    Wrapped* object = Object();
    if (object) return call(*object);
    if constexpr (!std::is_void_v<Result>) return Result{};
  }

 private:
  VekOzmItfInternalData link_;
  uint32_t references_ = 1;
};

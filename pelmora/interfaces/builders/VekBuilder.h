#pragma once

#include <memory>

#include "VekFillDictionary.h"
#include "VekOMModule.h"
#include "VekObjectModel.h"
#include "VekOzmItfProtectedServices.h"

// An interface object that owns the new operator; null for null.
template <class Implementation>
Implementation* Wrap(typename Implementation::Op* made) {
  std::unique_ptr<typename Implementation::Op> op(made);
  if (!op) return nullptr;
  auto* const itf = new Implementation(*op, VekOzmItfDelete);  // null without memory
  if (itf) op.release();
  return itf;
}

// The common part of builders. `Self` has its name in kName; its Register goes into a table for VekOMModule.
template <class Self, class Interface, const GUID& kId>
class VekBuilder : public Interface {
 public:
  static VekMetaClass* MetaObject() {
    static VekMetaClass* const meta = kfr::internal::fct_RetrieveMetaObject(
        Self::kName, 4, Interface::MetaObject(), "VekOzmObjectBuilder", "Pelmora", sizeof(Self));
    return meta;
  }
  VekMetaClass* GetMetaObject() const override { return MetaObject(); }

  static VekBaseUnknown* Create(VekBaseUnknown* object, VekBaseUnknown* owner) {
    return ToCreateBOA(object, owner, MetaObject(), kId, []() -> VekBaseUnknown* { return new Self; });
  }
  static void* Register() {
    VekFillDictionary::Register(MetaObject(), Interface::MetaObject(), reinterpret_cast<void*>(&Create), nullptr, 1);
    return nullptr;
  }

 protected:
  // The object that an interface object stands for, or null.
  template <class Implementation>
  static typename Implementation::Op* Behind(const VekOzmVirtualItf* itf) {
    return static_cast<typename Implementation::Op*>(VekOzmItfProtectedServices::GetHandledObject(itf));
  }
};

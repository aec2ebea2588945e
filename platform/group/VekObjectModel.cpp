#include "VekObjectModel.h"

#include <deque>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "VekFillDictionary.h"
#include "VekLasting.h"
#include "VekOMModule.h"

namespace {

struct Pair {
  VekMetaClass* implementation;
  VekMetaClass* interfaceClass;
  VekCreateImplementation create;
};

struct ObjectModel {
  std::recursive_mutex lock;
  std::deque<std::string> texts;  // never move; the callers' own may go with their library
  std::deque<VekMetaClass> classes;
  std::unordered_map<std::string_view, VekMetaClass*> byName;
  std::vector<Pair> pairs;
  VekOMModule* modules = nullptr;

  const char* Keep(const char* text) { return text ? texts.emplace_back(text).c_str() : ""; }
};

ObjectModel& Model() { return VekLasting<ObjectModel>(); }

VekCreateImplementation FindCreate(const char* className, const char* interfaceName) {
  VekRunPendingModules();
  const kfr::internal::om_guard guard;
  for (const Pair& pair : Model().pairs)
    if (std::string_view(interfaceName) == pair.interfaceClass->IsA() &&
        (std::string_view(className) == pair.implementation->GetExtendedClass() ||
         std::string_view(className) == pair.implementation->IsA()))
      return pair.create;
  return nullptr;
}

}  // namespace

namespace kfr::internal {

om_guard::om_guard() { Model().lock.lock(); }
om_guard::~om_guard() { Model().lock.unlock(); }

VekMetaClass* fct_RetrieveMetaObject(const char* name, int kind, VekMetaClass* parent, const char* extends,
                                     const char* library, size_t size) {
  if (!name) return nullptr;
  const om_guard guard;
  ObjectModel& model = Model();
  if (const auto known = model.byName.find(name); known != model.byName.end()) return known->second;
  VekMetaClass& made =
      model.classes.emplace_back(model.Keep(name), kind, parent, model.Keep(extends), model.Keep(library), size);
  model.byName.emplace(made.IsA(), &made);
  return &made;
}

}  // namespace kfr::internal

VekMetaClass::VekMetaClass(const char* name, int kind, VekMetaClass* parent, const char* extends, const char*, size_t)
    : name_(name), kind_(kind), parent_(parent), extends_(extends) {}

int VekMetaClass::IsAKindOf(const char* name) const {
  if (!name) return 0;
  for (const VekMetaClass* meta = this; meta; meta = meta->parent_)
    if (std::string_view(name) == meta->name_) return 1;
  return 0;
}

int VekFillDictionary::Register(VekMetaClass* implementation, VekMetaClass* interfaceClass, void* create, void*, int) {
  if (!implementation || !interfaceClass || !create) return 0;
  const kfr::internal::om_guard guard;
  ObjectModel& model = Model();
  for (const Pair& pair : model.pairs)
    if (pair.implementation == implementation && pair.interfaceClass == interfaceClass) return 1;
  model.pairs.push_back({implementation, interfaceClass, reinterpret_cast<VekCreateImplementation>(create)});
  return 1;
}

VekOMModule::VekOMModule(const VekOMModuleInfo& info) noexcept : info_(info) {
  const kfr::internal::om_guard guard;
  next_ = Model().modules;
  Model().modules = this;
}

VekOMModule::~VekOMModule() {
  const kfr::internal::om_guard guard;
  for (VekOMModule** link = &Model().modules; *link; link = &(*link)->next_)
    if (*link == this) {
      *link = next_;
      return;
    }
}

void VekRunPendingModules() {
  const kfr::internal::om_guard guard;
  for (VekOMModule* module = Model().modules; module; module = module->next_) {
    if (module->called_) continue;
    module->called_ = true;
    for (auto entry = module->info_.first; entry != module->info_.end; ++entry)
      if (*entry) (*entry)();
  }
}

VekBaseUnknown* ToCreateBOA(VekBaseUnknown*, VekBaseUnknown*, VekMetaClass*, const GUID&,
                            VekBaseUnknown* (*allocate)()) {
  return allocate ? allocate() : nullptr;
}

VekBaseUnknown* VekCreateInstance(const char* className, const char* interfaceName) {
  if (!className || !interfaceName) return nullptr;
  const VekCreateImplementation create = FindCreate(className, interfaceName);
  return create ? create(nullptr, nullptr) : nullptr;
}

// Root of the components.

VekBaseUnknown::~VekBaseUnknown() = default;

int VekBaseUnknown::QueryInterface(const GUID&, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  return E_NOINTERFACE;
}

uint32_t VekBaseUnknown::AddRef() { return references_.fetch_add(1, std::memory_order_relaxed) + 1; }

uint32_t VekBaseUnknown::Release() {
  const uint32_t left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left == 0) delete this;
  return left;
}

int VekBaseUnknown::GetTypeInfoCount(unsigned*) { return E_NOTIMPL; }
int VekBaseUnknown::GetTypeInfo(unsigned, unsigned, void**) { return E_NOTIMPL; }
int VekBaseUnknown::GetIDsOfNames(const GUID&, const char* const*, unsigned, unsigned, int*) { return E_NOTIMPL; }
int VekBaseUnknown::Invoke(int, const GUID&, unsigned, unsigned, void*, void*) { return E_NOTIMPL; }

void* VekBaseUnknown::QueryInterface(const char* interfaceName) {
  if (!interfaceName) return nullptr;
  if (IsAKindOf(interfaceName)) {
    AddRef();
    return this;
  }
  for (const VekMetaClass* meta = GetMetaObject(); meta; meta = meta->GetParent())
    if (const VekCreateImplementation create = FindCreate(meta->IsA(), interfaceName)) return create(this, nullptr);
  return nullptr;
}

VekMetaClass* VekBaseUnknown::GetMetaObject() const { return MetaObject(); }
const char* VekBaseUnknown::IsA() const { return GetMetaObject()->IsA(); }
int VekBaseUnknown::IsAKindOf(const char* name) const { return GetMetaObject()->IsAKindOf(name); }
VekBaseUnknown* VekBaseUnknown::GetImpl(int) const { return const_cast<VekBaseUnknown*>(this); }
int VekBaseUnknown::IsNull() const { return 0; }
int VekBaseUnknown::IsEqual(const VekBaseUnknown* other) const { return other == this; }
int VekBaseUnknown::ChangeComponentState(int, int, void*) { return E_NOTIMPL; }

VekMetaClass* VekBaseUnknown::MetaObject() {
  static VekMetaClass* const meta =
      kfr::internal::fct_RetrieveMetaObject(ClassName(), 1, nullptr, "VekNull", "Pelmora", sizeof(VekBaseUnknown));
  return meta;
}
const char* VekBaseUnknown::ClassId() { return ClassName(); }
const char* VekBaseUnknown::ClassName() { return "VekBaseUnknown"; }

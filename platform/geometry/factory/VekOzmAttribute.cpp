/*
 * Keeps one registry of attribute classes for the process and gives the root class its defaults,
 * which amount to no copy, no saving and no definition. Register and Find go through the registry
 * under its mutex, whereas Create needs only the definition it is given.
 */
#include "VekOzmAttribute.h"

#include <deque>
#include <mutex>

#include "VekLasting.h"
#include "VekOzmAttributeDef.h"

// Definitions live until the library is unloaded; their addresses stay.
struct VekOzmAttributeRegistry {
  std::mutex mutex;
  // A deque leaves its elements in place on push_back; a vector would move them and break the
  // pointers handed out.
  std::deque<VekOzmAttributeDef> definitions;

  // Find and Add don't lock: the caller holds the mutex.
  VekOzmAttributeDef* Find(const char* name) {
    for (VekOzmAttributeDef& definition : definitions)
      if (definition.name_ == name) return &definition;
    return nullptr;
  }
  VekOzmAttributeDef* Add(const char* name, const char* application, int parentId, VekOzmAttribute* (*create)()) {
    VekOzmAttributeDef definition;
    definition.name_ = name;
    definition.application_ = application ? application : "";
    // Numbers follow the order of registration from 1, which leaves 0 free for no parent and no
    // definition.
    definition.id_ = static_cast<int>(definitions.size()) + 1;
    definition.parentId_ = parentId;
    definition.create_ = create;
    definitions.push_back(definition);
    return &definitions.back();
  }
};

VekOzmAttribute* VekOzmAttribute::Clone() const { return nullptr; }
int VekOzmAttribute::Stream(VekOzmStream&) const { return 0; }
int VekOzmAttribute::UnStream(VekOzmStream&) { return 0; }
int VekOzmAttribute::GetOzmAttrId() const {
  const VekOzmAttributeDef* const definition = GetAttributeDef();
  return definition ? definition->GetId() : 0;
}
const VekOzmAttributeDef* VekOzmAttribute::GetAttributeDef() const { return nullptr; }

int VekOzmAttribute::Register(const char* name, const char* application, int parentId, VekOzmAttribute* (*create)(),
                              VekOzmAttributeDef*& definition) {
  VekOzmAttributeRegistry& registry = VekLasting<VekOzmAttributeRegistry>();
  const std::lock_guard guard(registry.mutex);
  definition = registry.Find(name);
  // For a known name, the application and the parent of the first registration stay; only the
  // creating function may be replaced.
  if (!definition)
    definition = registry.Add(name, application, parentId, create);
  else if (create)
    definition->create_ = create;  // the library that held the former one may have been loaded anew
  return definition->GetId();
}

const VekOzmAttributeDef* VekOzmAttribute::Find(const char* name) {
  VekOzmAttributeRegistry& registry = VekLasting<VekOzmAttributeRegistry>();
  const std::lock_guard guard(registry.mutex);
  return registry.Find(name);
}

VekOzmAttribute* VekOzmAttribute::Create(const VekOzmAttributeDef* definition) {
  return definition && definition->create_ ? definition->create_() : nullptr;
}

int VekOzmAttribute::GetId() {
  // Registers the root on first use, so derived classes can ask for it in any order. As an
  // argument of their own Register call it is evaluated before that call takes the mutex, which
  // would otherwise be locked twice.
  static const int id = [] {
    VekOzmAttributeDef* definition = nullptr;
    return Register("VekOzmAttribute", "", 0, nullptr, definition);
  }();
  return id;
}

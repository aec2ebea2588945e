#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "VekOzmVirtualItf.h"

class VekOzmVirtual;

// Services on interface objects for code that has only the bare object.
class PELMORA_EXPORT VekOzmItfProtectedServices {
 public:
  // Returns the wrapped object, borrowed, or null for null.
  static VekOzmVirtual* GetHandledObject(const VekOzmVirtualItf* itf);
  // Returns an interface of a bare object with a new reference, or null when the object has none with this identifier.
  // With VekOzmItfDelete, its interface objects own the object from now on.
  static VekOzmVirtualItf* QueryInterface(VekOzmVirtual* object, const GUID& iid, VekOzmItfDestrBehavior behaviour);

  // Called by the destructor of an operator: interface objects that still exist lose their object. Other objects that
  // are wrapped without being owned must outlive their interface objects.
  static void Forget(const VekOzmVirtual* object) noexcept {
    if (mayBeWrapped_[Slot(object)].load(std::memory_order_relaxed) != 0) [[unlikely]]
      Clear(object);
  }

 private:
  friend class VekOzmItfInternalData;
  static constexpr size_t kSlots = 4096;
  static size_t Slot(const void* object) {
    return static_cast<size_t>((reinterpret_cast<uintptr_t>(object) >> 4) * 0x9E3779B97F4A7C15ull >> 52);
  }
  static void Clear(const VekOzmVirtual* object) noexcept;
  // Wrapped objects by a hash of their address, so that the destructor of an unwrapped one costs a single load.
  static std::atomic<uint32_t> mayBeWrapped_[kSlots];
};

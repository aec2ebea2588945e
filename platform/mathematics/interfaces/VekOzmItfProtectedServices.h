#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "VekOzmVirtualItf.h"

class VekOzmVirtual;

// What holders of bare objects need of the interface objects.
class PELMORA_EXPORT VekOzmItfProtectedServices {
 public:
  // The wrapped object, borrowed; null for null.
  static VekOzmVirtual* GetHandledObject(const VekOzmVirtualItf* itf);
  // An interface of a bare object with a new reference; null when the object has none with this identifier. With
  // VekOzmItfDelete its interface objects own the object from now on.
  static VekOzmVirtualItf* QueryInterface(VekOzmVirtual* object, const GUID& iid, VekOzmItfDestrBehavior behaviour);

  // Called by the destructor of an operator: interface objects that are still there lose their object. Others that are
  // wrapped without being owned must outlive their interface objects.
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

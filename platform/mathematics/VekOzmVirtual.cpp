/*
 * Gives the defaults that derived classes inherit until they override them, and ends the chain of
 * class records with a null parent.
 */
#include "VekOzmVirtual.h"

size_t VekOzmVirtual::GetDynamicMemoryBytes() const { return 0; }
size_t VekOzmVirtual::GetStaticMemoryBytes() const { return sizeof(*this); }
const VekOzmVirtualMetaClass& VekOzmVirtual::GetMetaClass() const { return StaticMetaClass(); }

const VekOzmVirtualMetaClass& VekOzmVirtual::StaticMetaClass() {
  static constexpr VekOzmVirtualMetaClass kMeta("VekOzmVirtual", nullptr);
  return kMeta;
}

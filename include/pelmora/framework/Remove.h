#pragma once

#include <concepts>

#include "VekOzmVirtual.h"

// Deletes an operator, a tool or a record. A pointer that is not constant becomes null. The class must be complete
// here: include its header.
template <std::derived_from<VekOzmVirtual> T>
void Remove(T*& object) {
  delete object;
  object = nullptr;
}
template <std::derived_from<VekOzmVirtual> T>
void Remove(T* const& object) {
  delete object;
}

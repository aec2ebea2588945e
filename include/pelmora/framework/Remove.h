#pragma once

#include <concepts>

#include "VekOzmVirtual.h"

// Deletes an operator, a tool or a record and nulls a non-constant pointer. Include the header of the class.
template <std::derived_from<VekOzmVirtual> T>
void Remove(T*& object) {
  delete object;
  object = nullptr;
}
template <std::derived_from<VekOzmVirtual> T>
void Remove(T* const& object) {
  delete object;
}

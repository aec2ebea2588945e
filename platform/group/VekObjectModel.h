#pragma once

#include <cstddef>

#include "PelmoraExport.h"
#include "VekBaseUnknown.h"

namespace kfr::internal {

// Holds the one lock of the object model, which a thread may take again while it has it.
struct PELMORA_EXPORT om_guard {
  om_guard();
  ~om_guard();
  om_guard(const om_guard&) = delete;
  om_guard& operator=(const om_guard&) = delete;
};

}  // namespace kfr::internal

// How the dictionary makes an implementation: for an object (null when the component itself is created) and its owner.
using VekCreateImplementation = VekBaseUnknown* (*)(VekBaseUnknown* object, VekBaseUnknown* owner);

// Makes an implementation that is itself the interface object. The caller owns the one reference; null when `allocate`
// gives nothing.
PELMORA_EXPORT VekBaseUnknown* ToCreateBOA(VekBaseUnknown* object, VekBaseUnknown* owner, VekMetaClass* implementation,
                                           const GUID& interfaceId, VekBaseUnknown* (*allocate)());

// Makes a component and returns the interface asked for, with one reference for the caller; null when the dictionary
// has no such pair. This is how hosts get the operator builders.
PELMORA_EXPORT VekBaseUnknown* VekCreateInstance(const char* className, const char* interfaceName);

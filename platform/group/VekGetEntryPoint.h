#pragma once

#include "PelmoraExport.h"

// Finds a function by the name of its library and its own name: first among the registered entries, then in the library
// itself. "VekPelmora" and "Pelmora" mean this library. Other libraries are loaded only from the folder of this one, or
// from the absolute folder that the host set with VekSetEntryPointFolder; a name with a path in it finds nothing.
// Returns null when nothing is found; a later call searches again. The last four arguments are accepted without effect.
// Never call it with names that come from a file: use VekFindRegisteredEntryPoint, which loads nothing.
PELMORA_EXPORT void* VekGetEntryPoint(const char* library, const char* entry, const char* third = nullptr, int = 0,
                                      int = 0, int = 0);
PELMORA_EXPORT void* VekFindRegisteredEntryPoint(const char* library, const char* entry);

// Registers an entry. The texts are copied. A later registration of the same names replaces the address, and null
// removes it. Works during static initialisation.
PELMORA_EXPORT void VekRegisterEntryPoint(const char* library, const char* entry, void* address);

// Sets the absolute folder from which libraries are loaded, besides this library's own. Returns false without a change
// for a relative one; null removes the setting.
PELMORA_EXPORT bool VekSetEntryPointFolder(const char* folder);

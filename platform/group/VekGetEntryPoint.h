#pragma once

#include "PelmoraExport.h"

// Finds a function by the name of its library and its own name: first among the registered entries, then in the
// library itself. "VekPelmora" and "Pelmora" mean this library. Other libraries are loaded only from the folder of this
// one, or from the absolute folder that the host set with VekSetEntryPointFolder; a name with a path in it finds
// nothing. Null when not found; a failure is not remembered. The last four arguments are accepted without effect. Never
// call it with names that come from a file: ask VekFindRegisteredEntryPoint, which loads nothing.
PELMORA_EXPORT void* VekGetEntryPoint(const char* library, const char* entry, const char* third = nullptr, int = 0,
                                      int = 0, int = 0);
PELMORA_EXPORT void* VekFindRegisteredEntryPoint(const char* library, const char* entry);

// Registers an entry; the texts are copied, a later registration of the same names replaces the address, null removes
// it. Works during static initialisation.
PELMORA_EXPORT void VekRegisterEntryPoint(const char* library, const char* entry, void* address);

// An absolute folder to load libraries from, besides this library's own. False, and no change, for a relative one;
// null forgets the folder.
PELMORA_EXPORT bool VekSetEntryPointFolder(const char* folder);

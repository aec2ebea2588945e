#pragma once

#include "PelmoraExport.h"

// Switches of developers, read from the environment. Without debugging (VekOzmDebugAvailable) they are 0 and false.
// Read a switch once, in a static constant of the code that it changes.
PELMORA_EXPORT int VekSwitchInteger(const char* name);   // 0 when unset
PELMORA_EXPORT bool VekSwitchPresent(const char* name);  // whether it is set, to any value

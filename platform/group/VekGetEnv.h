#pragma once

#include "PelmoraExport.h"

// Returns the value that an environment variable had when this function was first called with its name; null when it
// was not set. The pointer stays valid. Works during static initialisation and in any thread.
PELMORA_EXPORT const char* VekGetEnv(const char* name);

#pragma once

#include "PelmoraExport.h"

// The value of an environment variable as it was when this name was first asked for; null when it was unset then. The
// pointer stays valid for the life of the process. Works during static initialisation and in any thread.
PELMORA_EXPORT const char* VekGetEnv(const char* name);

#pragma once

#include "PelmoraExport.h"

// Whether this process runs with debugging: the environment variable "VekOzmDebug" was set, not empty and not "0" at
// the first question. The answer never changes; false in a normal process. Works during static initialisation.
PELMORA_EXPORT bool VekOzmDebugAvailable() noexcept;

#pragma once

#include "PelmoraExport.h"

// Returns whether this process runs with debugging: the environment variable "VekOzmDebug" was set, not empty and not
// "0" at the first call. The result never changes; it is false in a normal process. Works during static initialisation.
PELMORA_EXPORT bool VekOzmDebugAvailable() noexcept;

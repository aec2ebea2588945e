#pragma once

#include "PelmoraExport.h"

// Registers a function to be called once when the process ends normally or this library is unloaded, the last
// registered first. The trace outputs still work then. Registering a function again changes nothing.
PELMORA_EXPORT void VekCGAMEM_BeforeExit(int (*function)());

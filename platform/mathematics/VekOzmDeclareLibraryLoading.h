#pragma once

#include "PelmoraExport.h"

using VekOzmLibraryName = int;  // 5 is this library

// Called by each library of the system when it is loaded. Traces the call when debugging is available.
PELMORA_EXPORT void VekOzmDeclareLibraryLoading(VekOzmLibraryName library);

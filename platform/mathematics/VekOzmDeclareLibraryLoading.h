#pragma once

#include "PelmoraExport.h"

using VekOzmLibraryName = int;  // 5 is this library

// Told by each library of the system when it is loaded; traced while debugging is available.
PELMORA_EXPORT void VekOzmDeclareLibraryLoading(VekOzmLibraryName library);

#pragma once

#include "PelmoraExport.h"

// Reports a broken invariant on the error output and throws a VekInternalError with that text. It never ends the host
// process: that would lose the user's data.
[[noreturn]] PELMORA_EXPORT void VekFatalError(const char* text, const char* file, int line);

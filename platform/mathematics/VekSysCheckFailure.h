#pragma once

#include "PelmoraExport.h"

// Reports a check that failed to the trace output, and returns.
PELMORA_EXPORT void VekSysCheckFailure(const char* expression, const char* file, int line);

#pragma once

#include "PelmoraExport.h"

// The run log of other tools. It is never active here, and logging does nothing.
struct PELMORA_EXPORT VekCX_MEMORY {
  static bool IsActive() noexcept { return false; }
  static void OzmLogLine(const char* /*name*/, const char* /*text*/) noexcept {}
};

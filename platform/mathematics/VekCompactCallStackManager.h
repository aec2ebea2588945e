#pragma once

#include "PelmoraExport.h"

// Prints the call stack where the platform records one. This platform records none: Dump prints one line that says so.
struct PELMORA_EXPORT VekCompactCallStackManager {
  void SetDepth(int depth);
  void Dump(int, int);
};

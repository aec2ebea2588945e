#pragma once

#include "PelmoraExport.h"

// Prints the call stack where the platform records one. It records none here: Dump says so in one line.
struct PELMORA_EXPORT VekCompactCallStackManager {
  void SetDepth(int depth);
  void Dump(int, int);
};

#pragma once

#include "PelmoraExport.h"

// Gives threads small numbers for traces: 0 is the thread that called Reset last; the others are numbered in the order
// of their first call.
class PELMORA_EXPORT VekMathThreadMap {
 public:
  static void Reset() noexcept;
  static int GetCurrentThreadID() noexcept;
};

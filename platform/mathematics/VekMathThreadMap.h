#pragma once

#include "PelmoraExport.h"

// Small numbers for threads, for traces: 0 is the thread that called Reset last, the others count up as they first ask.
class PELMORA_EXPORT VekMathThreadMap {
 public:
  static void Reset() noexcept;
  static int GetCurrentThreadID() noexcept;
};

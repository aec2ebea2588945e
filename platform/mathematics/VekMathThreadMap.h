#pragma once

#include "PelmoraExport.h"

// Numbers threads for traces: 0 is the thread that called Reset last, the others follow in the order of their calls.
class PELMORA_EXPORT VekMathThreadMap {
 public:
  static void Reset() noexcept;
  static int GetCurrentThreadID() noexcept;
};

#pragma once

#include "PelmoraExport.h"

// The pool of threads for mathematics. It is empty: callers work in their own thread.
class PELMORA_EXPORT VekMathPoolThread {
 public:
  static VekMathPoolThread* Get() noexcept { return nullptr; }
  static int _MaxThreads;  // 1
};

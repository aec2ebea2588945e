#pragma once

#include "PelmoraExport.h"

// The pool of threads for mathematics. There is none: callers then work in their own thread.
class PELMORA_EXPORT VekMathPoolThread {
 public:
  static VekMathPoolThread* Get() noexcept { return nullptr; }
  static int _MaxThreads;  // 1
};

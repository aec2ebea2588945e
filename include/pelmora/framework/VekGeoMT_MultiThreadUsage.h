#pragma once

#include <cstdint>

#include "PelmoraExport.h"

// Reports which computations may run their tasks in threads.
class PELMORA_EXPORT VekGeoMT_MultiThreadUsage {
 public:
  enum VekGeoMT_UsageType : int32_t { ConstantFilletInit = 0, General = 1 };  // others always run in sequence
  static bool IsActive(VekGeoMT_UsageType type) { return type == ConstantFilletInit || type == General; }
  VekGeoMT_MultiThreadUsage() = delete;
};

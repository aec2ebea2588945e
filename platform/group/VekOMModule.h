#pragma once

#include "PelmoraExport.h"

// A library's table of registration functions, from the first to the one past the last; null entries are skipped.
struct VekOMModuleInfo {
  void* (*const* first)();
  void* (*const* end)();
};

// Registers such a table when the library is loaded. Its functions are called when the dictionary is first used, so
// loading costs nothing. Make it a static object beside the table; the table must live as long as the module.
class PELMORA_EXPORT VekOMModule {
 public:
  explicit VekOMModule(const VekOMModuleInfo& info) noexcept;
  ~VekOMModule();
  VekOMModule(const VekOMModule&) = delete;
  VekOMModule& operator=(const VekOMModule&) = delete;

 private:
  friend void VekRunPendingModules();
  VekOMModuleInfo info_;
  VekOMModule* next_ = nullptr;
  bool called_ = false;
};

// Calls the tables registered since the last call. The dictionary does this itself.
void VekRunPendingModules();

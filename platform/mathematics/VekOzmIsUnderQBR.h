#pragma once

#include "PelmoraExport.h"

// Whether the replay driver runs in its batch mode, in which operators leave no debug geometry behind.
struct PELMORA_EXPORT VekOzmIsUnderQBR {
  static bool IsUnderQBR() noexcept;

  // The driver keeps one during a batch run.
  struct PELMORA_EXPORT Batch {
    Batch() noexcept;
    ~Batch();
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;
  };
};

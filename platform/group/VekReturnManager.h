#pragma once

#include "PelmoraExport.h"
#include "VekError.h"

// Keeps an error until the end of a function and raises it when the scope is left without another exception in flight.
// Declare it first in the function.
class PELMORA_EXPORT VekReturnManager {
 public:
  VekReturnManager() noexcept;
  ~VekReturnManager() noexcept(false);
  VekReturnManager(const VekReturnManager&) = delete;
  VekReturnManager& operator=(const VekReturnManager&) = delete;
  void SetError(VekError* error);  // takes the reference; the first one wins, later ones are flushed
  void SetErrorForNullPointer();   // VekInternalError, key "NullPointer"
  bool HasError() const { return error_ != nullptr; }
  void Discard() noexcept;  // the error is dropped, the function's own result stands

 private:
  VekError* error_ = nullptr;
  int exceptionsAtStart_;
};

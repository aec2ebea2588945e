#pragma once

#include "VekResourceError.h"

// A failed allocation. The one error that operators never swallow.
class PELMORA_EXPORT VekOzmNoMoreMemoryError : public VekErrorClass<VekOzmNoMoreMemoryError, VekResourceError> {
 public:
  explicit VekOzmNoMoreMemoryError(size_t bytes);
  static const char* ClassName() { return "VekOzmNoMoreMemoryError"; }
};

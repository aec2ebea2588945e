#pragma once

#include "VekOzmnull.h"

// Reports a null fault when something is wrong with what was given, and returns whether it is: the caller then returns
// its neutral result.
inline bool VekReportIf(bool isWrong) noexcept {
  if (isWrong) VekOzmnull();
  return isWrong;
}

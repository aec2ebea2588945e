#pragma once

#include "PelmoraExport.h"

struct PELMORA_EXPORT VekAdvMathTools {
  // Fills `order` with 0 to n - 1 so that the keys ascend in it; equal keys keep their order. The keys are not moved.
  static void ShellSort2(int n, const double* keys, int* order);
};

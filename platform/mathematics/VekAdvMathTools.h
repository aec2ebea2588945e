#pragma once

#include "PelmoraExport.h"

struct PELMORA_EXPORT VekAdvMathTools {
  // Sorts the n indices in `order` so that their keys ascend; equal keys keep their order. The keys stay.
  static void ShellSort2(int n, const double* keys, int* order);
};

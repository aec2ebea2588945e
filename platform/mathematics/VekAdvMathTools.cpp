/*
 * Orders indices by the keys they name: keys 3, 1, 2 give 1, 2, 0.
 */
#include "VekAdvMathTools.h"

#include <algorithm>
#include <numeric>

void VekAdvMathTools::ShellSort2(int n, const double* keys, int* order) {
  std::iota(order, order + n, 0);
  std::stable_sort(order, order + n, [keys](int a, int b) { return keys[a] < keys[b]; });
}

/*
 * Sorts a flat array of doubles in place by viewing it as three-value records.
 */
#include "VekMathSortedArray.h"

#include <algorithm>

void VekMathSortedArray::VekMathDoubleDirSort(double* triples, int n) {
  struct Triple {
    double values[3];
  };
  // Padding would shift every record after the first.
  static_assert(sizeof(Triple) == 3 * sizeof(double));
  auto* first = reinterpret_cast<Triple*>(triples);
  std::stable_sort(first, first + n, [](const Triple& a, const Triple& b) { return a.values[2] < b.values[2]; });
}

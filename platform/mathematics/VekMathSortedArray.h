#pragma once

#include "PelmoraExport.h"

struct PELMORA_EXPORT VekMathSortedArray {
  // Sorts n triples of doubles, stored one after the other, by their third value, ascending and stable.
  static void VekMathDoubleDirSort(double* triples, int n);
};

#pragma once

#include "VekOzmOutput.h"

// A title between two lines, with which an operator begins the report of its results.
inline void VekWriteBanner(VekOzmOutput& out, const char* line, const char* title) {
  out << line << "\n" << title << "\n" << line << "\n";
}

// Reports whether there are as many results of a kind as recorded.
inline bool VekIsSameNumber(VekOzmOutput& out, const char* results, int recorded, int found) {
  if (recorded == found) return true;
  out << " !! Number of " << results << " solution are different. !! \n";
  return false;
}

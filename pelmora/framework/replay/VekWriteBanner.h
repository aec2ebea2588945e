#pragma once

#include "VekOzmOutput.h"

// A title between two lines, with which an operator begins the report of its results.
inline void VekWriteBanner(VekOzmOutput& out, const char* line, const char* title) {
  out << line << "\n" << title << "\n" << line << "\n";
}

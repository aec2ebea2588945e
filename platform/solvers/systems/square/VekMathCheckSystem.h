#pragma once

#include "PelmoraExport.h"

class VekMathSystem;

// Compares the Jacobian that a square system supplies with central differences of its values.
struct PELMORA_EXPORT VekMathCheckSystem {
  VekMathCheckSystem(VekMathSystem* system, double step);  // borrows the system; the step is in unknowns
  int CheckAll(const double* x);  // 0: they agree; else 1 + the index (row by row) of the worst element

 private:
  VekMathSystem* system_;
  double step_;
};

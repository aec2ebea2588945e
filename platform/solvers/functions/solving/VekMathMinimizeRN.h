#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"

class VekMathFunctionRN;
class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekTolerance;

// Descends from a start to a minimum of a box, in n variables. Borrows the function.
class PELMORA_EXPORT VekMathMinimizeRN {
 public:
  VekMathMinimizeRN(const VekMathFunctionRN&, const VekTolerance&, VekSoftwareConfiguration*);
  VekMathDiagnostic MinimizeNewton(double* x, const VekMathIntervalND& box);  // x: start, then minimum

 private:
  const VekMathFunctionRN& f_;
  const VekTolerance& tolerance_;
};

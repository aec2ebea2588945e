#pragma once

#include "VekMathDiagnostic.h"

class VekMathAttrList;
class VekMathFunctionRN;
class VekMathIntervalND;
class VekMathSetOfPointsND;

// Descents in n variables: Newton's method where the Hessian is offered, else a Hessian learnt from the gradients,
// always on the variables that no bound holds.
class VekMinimizerRN {
 public:
  static VekMathDiagnostic Minimize(const VekMathFunctionRN&, const VekMathIntervalND&, VekMathSetOfPointsND&,
                                    const VekMathAttrList*);
  // One descent; x is never left for a higher value. 7 when the steps end first, 9 without a finite value at the start.
  static VekMathDiagnostic Descend(const VekMathFunctionRN&, const VekMathIntervalND&, double* x, double& value,
                                   double valueUnit, bool withoutHessian);
};

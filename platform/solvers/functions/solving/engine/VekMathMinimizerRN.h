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
  // Runs one descent; x never moves to a higher value. VekMathMaxIteration when the steps are used up,
  // VekMathNoConvergence for a start without a value.
  static VekMathDiagnostic Descend(const VekMathFunctionRN&, const VekMathIntervalND&, double* x, double& value,
                                   double valueUnit, bool withoutHessian);
};

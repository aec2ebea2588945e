#pragma once

#include "VekMathSetOfPointsND.h"
#include "VekMathSystemXYs.h"

// The equations for the intersection of two plane curves: X1(x) = X2(y), Y1(x) = Y2(y). Borrows its functions.
//
// Solve finds every crossing once, with the accuracy of rounding. Places where the curves only come within the
// resolution of each other, and the ends of common stretches, are no roots: GetUndecidedPoints returns them. The
// resolution has the same unit as the functions.
class PELMORA_EXPORT VekSystemPCrvPCrv : public VekMathSystemXYs {
 public:
  VekSystemPCrvPCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x1, const VekMathFunctionX* y1,
                    const VekMathFunctionX* x2, const VekMathFunctionX* y2, double resolution,
                    const VekTolerance& tolerance);
  const char* IsA() const override { return "VekSystemPCrvPCrv"; }
  bool IsAKindOf(const char* name) const override;

  VekMathDiagnostic Solve(const VekMathInterval2D& box, VekMathSetOfPointsND& roots,
                          const VekMathAttrList* attributes = nullptr) override;
  // The result of the last Solve, a set of dimension 2.
  const VekMathSetOfPointsND& GetUndecidedPoints() const { return undecided_; }

 private:
  double resolution_;
  VekMathSetOfPointsND undecided_;
};

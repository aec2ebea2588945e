#pragma once

#include "VekMathSetOfPointsND.h"
#include "VekMathSystemXYs.h"

// Where two plane curves meet: X1(x) = X2(y), Y1(x) = Y2(y). Borrows its functions.
//
// Solve gives every crossing once, as exact as rounding allows. Places where the curves only come within the resolution
// of each other, and the ends of stretches that they share, are no roots: they are gathered apart, one for each place.
// Resolution and functions are in the same unit.
class PELMORA_EXPORT VekSystemPCrvPCrv : public VekMathSystemXYs {
 public:
  VekSystemPCrvPCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x1, const VekMathFunctionX* y1,
                    const VekMathFunctionX* x2, const VekMathFunctionX* y2, double resolution,
                    const VekTolerance& tolerance);
  const char* IsA() const override { return "VekSystemPCrvPCrv"; }
  bool IsAKindOf(const char* name) const override;

  VekMathDiagnostic Solve(const VekMathInterval2D& box, VekMathSetOfPointsND& roots,
                          const VekMathAttrList* attributes = nullptr) override;
  // Of the last Solve; dimension 2.
  const VekMathSetOfPointsND& GetUndecidedPoints() const { return undecided_; }

 private:
  double resolution_;
  VekMathSetOfPointsND undecided_;
};

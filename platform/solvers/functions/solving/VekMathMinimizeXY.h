#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"

class VekMathFunctionXY;
class VekSoftwareConfiguration;
class VekTolerance;

// Descends from a start to a minimum of a box. Borrows the function.
class PELMORA_EXPORT VekMathMinimizeXY {
 public:
  VekMathMinimizeXY(const VekMathFunctionXY&, const VekTolerance&, VekSoftwareConfiguration* = nullptr);
  void SetOKScaleReviewed() {}         // accepted; changes nothing
  void ForceLocalMinBugCorrected() {}  // accepted: the corrected search is the only one

  // A minimum of the closed box, reached from (x, y); the value never rises above the start's. Not 0: no minimum, and
  // the point is of no use.
  VekMathDiagnostic LocalMinimization(double xLow, double xHigh, double yLow, double yHigh, double& x, double& y);
  // Does the same, but tries again from the other side when the first descent ends at a saddle, or on a border that it
  // only touches. The bounds are returned as the searched box, which is the given one.
  VekMathDiagnostic AdvancedLocalMinimization(double& xLow, double& xHigh, double& yLow, double& yHigh, double& x,
                                              double& y);

 private:
  const VekMathFunctionXY& f_;
  const VekTolerance& tolerance_;
};

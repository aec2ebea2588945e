/*
 * Tells by 1 or -1 which way a curve runs, from the sign of its chord along a fixed skew
 * direction, or of its tangent at the low end when the chord says too little.
 */
#include "pelmora/mass/VekStabilizedOrientation.h"

#include <cmath>

#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

int GetStabilizedOrientation(VekSoftwareConfiguration*, const VekCurve* curve, const VekCrvLimits& limits,
                             int& orientation, const VekTolerance& tolerance) {
  orientation = 0;
  if (!curve) return 1;
  const VekMathVector fixed(VekPI, std::exp(1.0), 1);  // no curve of a model is likely to run across it
  // From (0, 0, 0) to (1, 0, 0) this is pi, hence 1; the way back gives -1.
  double along = fixed * (curve->EvalPoint(limits.GetHigh()) - curve->EvalPoint(limits.GetLow()));
  if (std::fabs(along) < tolerance.Resolution()) {  // as on closed curves: its start decides
    VekMathVector tangent;
    curve->Eval(limits.GetLow(), VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
    const double length = fixed.Norm() * tangent.Norm();
    // Undecided is no failure: the orientation stays 0, and only a missing curve returns 1.
    if (length <= tolerance.MinLength()) return 0;
    along = fixed * tangent / length;
    if (std::fabs(along) <= tolerance.AngleEpsilon()) return 0;
  }
  orientation = along > 0 ? 1 : -1;
  return 0;
}

int GetStabilizedOrientation(const VekCurve* curve, const VekCrvLimits& limits, int& orientation,
                             const VekTolerance& tolerance) {
  return GetStabilizedOrientation(nullptr, curve, limits, orientation, tolerance);
}

// Checks the bend that was found, on the curves that a caller gets.

#include <cmath>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekSmoothEdge.h"
#include "pelmora/curve_tools/VekBendSolver.h"

// 0: from the first place to the last each piece goes on where the former one ended, in the same direction; else the
// number of the first joint that does not fit, the start being 1.
int VekBendSolver::CheckJoints() const {
  const double resolution = GetFactory()->GetResolution();
  VekMathPoint place = start_;
  VekMathVector direction = startDirection_;
  const auto fits = [&](const VekMathPoint& next, const VekMathVector& along) {
    return place.DistanceTo(next) <= 2 * resolution && direction * along > 0 &&
           (direction ^ along).Norm() <= VekCornerSine * direction.Norm() * along.Norm();
  };
  int joint = 1;
  for (const auto& piece : results_) {
    const VekCurve* const curve = piece->GetCurve();
    VekCrvLimits limits;
    piece->GetCurveLimits(limits);
    if (!curve || !fits(curve->EvalPoint(limits.GetLow()), curve->EvalFirstDeriv(limits.GetLow()))) return joint;
    place = curve->EvalPoint(limits.GetHigh()), direction = curve->EvalFirstDeriv(limits.GetHigh());
    ++joint;
  }
  return fits(end_, endDirection_) ? 0 : joint;
}

void VekBendSolver::TellCheck(VekOzmOutput& out, bool isFlat, const char* what) const {
  if (!GetFactory() || diagnostic_ != 0 || explicitCase_ > 0) return;
  const VekMathVector across = startDirection_ ^ endDirection_;
  if ((std::fabs(across * (end_ - start_)) <= 0.5 * GetFactory()->GetResolution() * across.Norm()) != isFlat) return;
  const int diagnosis = CheckJoints();
  out << "\n - Check " << what << " is " << (diagnosis == 0 ? " correct " : " invalid ") << " , with diagnosis "
      << diagnosis << "\n\n";
}

void VekBendSolver::CheckBendFunction(VekOzmOutput& out) const { TellCheck(out, true, "BendFunctionX"); }
void VekBendSolver::CheckBendSystem(VekOzmOutput& out) const { TellCheck(out, false, "BendSystem"); }

/*
 * Fits one function over an interval by polynomial arcs. The setters store options, and Run hands
 * them to an engine that lives for that call alone, with cuts taken from the function itself. The
 * engine's polynomial is then kept until GetResult gives it away, so options come first, then Run,
 * then GetResult.
 */
#include "VekApproxFunctionXByPiecewisePolCx5.h"

#include <algorithm>

#include "VekFrFApproxCutting.h"
#include "VekFrFApproxPure3DFunc.h"
#include "VekFrFApproxXCx2.h"
#include "VekMathFunctionX.h"
#include "VekReportIf.h"
#include "pelmora/factories/ApproximationFactories.h"

VekApproxFunctionXByPiecewisePolCx5::VekApproxFunctionXByPiecewisePolCx5(const VekMathFunctionX* function,
                                                                         const VekMathInterval& interval,
                                                                         double tolerance, const VekTolerance& lengths)
    : function_(function), interval_(interval), tolerance_(tolerance), lengths_(lengths) {}

// Returns 0 whether or not the engine succeeds: a caller tells failure by a null GetResult and by
// the diagnostic.
int VekApproxFunctionXByPiecewisePolCx5::Run() {
  // Dropped first, so that a failed run cannot leave the result of an earlier one behind.
  result_.reset();
  VekFrFApproxPure3DFunc function({function_});
  VekFrFApproxCutting cutting = VekFrFApproxCutting::BuildCuttingFromFunctions({function_}, lengths_);
  cutting.SetMargin(margin_);
  VekFrFApproxXCx2 engine(lengths_, function, cutting, interval_.GetMin(), interval_.GetMax());
  engine.SetTolerance(tolerance_);
  engine.SetContinuities(inner_, side_, side_);
  engine.SetDegreeAndSegments(maxDegree_, maxArcs_);
  const bool isDone = engine.Run();
  // Read before the test for success, so that it also describes a run that failed.
  diagnostic_ = engine.GetDiagnostic();
  if (!isDone) return 0;
  // The largest deviation over all successful runs: 0.02 and then 0.01 leaves 0.02.
  deviation_ = std::max(deviation_, engine.GetDeviation());
  result_.reset(engine.GetPiecewisePolynomial(0));
  return 0;
}

// Gives up ownership, so a second call returns null until another run succeeds.
VekMathFunctionX* VekApproxFunctionXByPiecewisePolCx5::GetResult() { return result_.release(); }

VekApproxFunctionXByPiecewisePol* CreateApproxFunctionXByPiecewisePol(VekSoftwareConfiguration*,
                                                                      const VekMathFunctionX* function,
                                                                      const VekMathInterval& interval, double tolerance,
                                                                      const VekTolerance& lengths) {
  if (VekReportIf(!function)) return nullptr;
  return new VekApproxFunctionXByPiecewisePolCx5(function, interval, tolerance, lengths);
}

VekApproxFunctionXByPiecewisePol* VekCreateApproxFunctionXByPiecewisePol(VekSoftwareConfiguration* configuration,
                                                                         const VekMathFunctionX* function,
                                                                         const VekMathInterval& interval,
                                                                         double tolerance,
                                                                         const VekTolerance& lengths) {
  return CreateApproxFunctionXByPiecewisePol(configuration, function, interval, tolerance, lengths);
}

/*
 * Approximates several functions together over one interval: one engine run serves them all and
 * leaves one piecewise polynomial for each. GetResult hands out duplicates of these, whereas the
 * Eval methods work on the original functions and need no run. The functions are held as pointers
 * and must stay alive as long as the object is used.
 */
#include "pelmora/approximation/VekCheapApproximation.h"

#include <algorithm>

#include "VekFactoryTools.h"
#include "VekFrFApproxCutting.h"
#include "VekFrFApproxPure3DFunc.h"
#include "VekFrFApproxXCx2.h"
#include "VekMathFunctionX.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ApproximationFactories.h"

VekCheapApproximation::VekCheapApproximation(VekSoftwareConfiguration*, int n, double a, double b,
                                             VekMathFunctionX** functions, double tolerance)
    : a_(a), b_(b), tolerance_(tolerance) {
  // With items missing the list stays empty, and Run then returns 1.
  if (!VekReportMissingItems(n, functions)) functions_.assign(functions, functions + n);
}

VekCheapApproximation::~VekCheapApproximation() = default;

int VekCheapApproximation::Run() {
  results_.clear();
  if (VekReportIf(functions_.empty() || std::find(functions_.begin(), functions_.end(), nullptr) != functions_.end()))
    return 1;
  // Written as a negation so that a bound that is not a number is refused too.
  if (!(a_ < b_)) return 1;
  // An interval of length 0.01 gives the scale 0.01, one of length 50 gives 1.
  const VekTolerance lengths(std::min(b_ - a_, 1.));  // what is small depends on the interval: there is no model
  VekFrFApproxPure3DFunc function(functions_, false);
  const VekFrFApproxCutting cutting = VekFrFApproxCutting::BuildCuttingFromFunctions(functions_, lengths);
  VekFrFApproxXCx2 engine(lengths, function, cutting, a_, b_);
  engine.SetTolerance(tolerance_);
  engine.SetContinuities(inner_, 1, 1);
  // The depth counts halvings: 5 allows 32 arcs. The clamp keeps the shift valid and the limit
  // between 1 and 65536.
  engine.SetDegreeAndSegments(8, 1 << std::clamp(maxDepth_, 0, 16));
  if (!engine.Run()) return 1;
  for (size_t i = 0; i < functions_.size(); ++i)
    results_.emplace_back(engine.GetPiecewisePolynomial(static_cast<int>(i)));
  // A diagnostic other than 0 also returns 1, but the results stay available.
  return engine.GetDiagnostic() != 0;
}

VekMathFunctionX* VekCheapApproximation::GetResult(int i) const {
  // The caller owns the duplicate. A wrong index, or a run without results, gives null.
  return i >= 0 && i < static_cast<int>(results_.size()) ? results_[i]->DeepDuplicate() : nullptr;
}

void VekCheapApproximation::Eval(double t, double* out, int i) const {
  if (!out || i >= static_cast<int>(functions_.size())) return VekOzmnull();
  // A negative index asks for all functions, and then out needs room for one value of each.
  if (i >= 0) out[0] = functions_[i]->Eval(t);
  for (size_t k = 0; i < 0 && k < functions_.size(); ++k) out[k] = functions_[k]->Eval(t);
}

void VekCheapApproximation::EvalFirstDeriv(double t, double* out, int i) const {
  if (!out || i >= static_cast<int>(functions_.size())) return VekOzmnull();
  if (i >= 0) out[0] = functions_[i]->EvalFirstDeriv(t);
  for (size_t k = 0; i < 0 && k < functions_.size(); ++k) out[k] = functions_[k]->EvalFirstDeriv(t);
}

VekCheapApproximation* VekCreateCheapApproximation(VekSoftwareConfiguration* configuration, int n, double a, double b,
                                                   VekMathFunctionX** functions, double tolerance) {
  if (VekReportMissingItems(n, functions)) return nullptr;
  return new VekCheapApproximation(configuration, n, a, b, functions, tolerance);
}

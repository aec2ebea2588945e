/*
 * Offers VekCheapApproximation through the interface for a set of functions on one interval. Run
 * and GetResult pass straight through, while the error queries sample the difference between each
 * function and its result, so they tell something only after a successful Run.
 */
#include <algorithm>
#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekOzmnull.h"
#include "pelmora/approximation/VekCheapApproxFunctionXByPiecewisePol.h"
#include "pelmora/approximation/VekCheapApproximation.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

class VekCheapApproxFunctionXByPiecewisePolImp : public VekCheapApproxFunctionXByPiecewisePol {
 public:
  VekCheapApproxFunctionXByPiecewisePolImp(VekSoftwareConfiguration* configuration, int n, VekMathFunctionX** functions,
                                           const VekMathInterval& interval, double tolerance)
      : approximation_(configuration, n, interval.GetMin(), interval.GetMax(), functions, tolerance),
        n_(n),
        interval_(interval),
        tolerance_(tolerance) {
    // Order 2 at inner joints unless the caller sets another before Run.
    approximation_.SetInternalContinuity(2);
  }

  int Run() override { return approximation_.Run(); }
  VekMathFunctionX* GetResult(int i) override {
    if (i < 0 || i >= n_) VekOzmnull();
    return approximation_.GetResult(i);
  }
  double GetMaxError(int i) override {
    // GetResult hands out a duplicate, which this method has to delete itself.
    const std::unique_ptr<VekMathFunctionX> result(GetResult(i));
    double error = 0;
    for (int k = 0; result && k < 1000; ++k) {
      // Both ends are among the 1000 places: k = 0 gives the minimum and k = 999 the maximum. On
      // an interval of length 10 they stand about 0.01 apart, and a narrower peak between two of
      // them goes unseen.
      const double t = interval_.GetMin() + k * interval_.Length() / 999;
      double value;
      // This evaluates the original function, not its approximation, so the difference below is
      // the true error at t.
      approximation_.Eval(t, &value, i);
      error = std::max(error, std::fabs(value - result->Eval(t)));
    }
    return error;
  }
  void SetSideContinuity(int) override {}  // the ends always share the first derivative
  void SetInternalContinuity(int order) override { approximation_.SetInternalContinuity(order); }
  void SetCutMargin(double) override {}
  // Samples all 1000 places again at each call, so keep the answer rather than ask in a loop.
  int IsOutOfTolerance(int i) override { return GetMaxError(i) > tolerance_; }
  VekSplineCurve* GetSplineCurve(VekGeoFactory*) override {
    VekOzmnull();
    return nullptr;
  }
  VekPSpline* GetPSpline(VekGeoFactory*, VekSurface*) override {
    VekOzmnull();
    return nullptr;
  }

 private:
  VekCheapApproximation approximation_;
  int n_;
  VekMathInterval interval_;
  double tolerance_;
};

}  // namespace

VekCheapApproxFunctionXByPiecewisePol* VekCreateCheapApproxFunctionXByPiecewisePol(
    VekSoftwareConfiguration* configuration, int n, VekMathFunctionX** functions, const VekMathInterval& interval,
    double tolerance, const VekTolerance&) {
  if (VekReportMissingItems(n, functions)) return nullptr;
  return new VekCheapApproxFunctionXByPiecewisePolImp(configuration, n, functions, interval, tolerance);
}

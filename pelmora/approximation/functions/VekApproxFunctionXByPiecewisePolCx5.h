#pragma once

#include <memory>

#include "VekApproxFunctionXByPiecewisePol.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

// The approximation of one function by polynomial arcs. The function is borrowed.
class VekApproxFunctionXByPiecewisePolCx5 : public VekApproxFunctionXByPiecewisePol {
 public:
  VekApproxFunctionXByPiecewisePolCx5(const VekMathFunctionX* function, const VekMathInterval& interval,
                                      double tolerance, const VekTolerance& lengths);
  int Run() override;                      // 0; without a result where the interval has no length
  VekMathFunctionX* GetResult() override;  // the caller's from then on; null without one
  double GetMaxDeviation() const override { return deviation_; }
  int GetDiagnostic() const override { return diagnostic_; }
  void SetSideContinuity(int order) override { side_ = order; }
  void SetInternalContinuity(int order) override { inner_ = order; }
  void SetCutMargin(double margin) override { margin_ = margin; }  // from an arc's ends to a cut
  void SetMaxNumberOfArcs(int arcs) override { maxArcs_ = arcs; }
  void SetMaxDegree(int degree) override { maxDegree_ = degree; }

 private:
  const VekMathFunctionX* function_;
  VekMathInterval interval_;
  double tolerance_;
  VekTolerance lengths_;
  int side_ = 1, inner_ = 2, maxArcs_ = 64, maxDegree_ = 5;
  double margin_ = 0, deviation_ = 0;
  int diagnostic_ = 0;
  std::unique_ptr<VekMathFunctionX> result_;
};

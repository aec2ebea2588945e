#pragma once

#include "VekMathFunctionXY.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"

// How badly a family of lines fits the samples, by the difference and the sum of its two slopes. Borrows the operator.
class VekRollLinesEnergieFunctionXY : public VekMathFunctionXY {
 public:
  using Frame = VekRollLinesComputation::Frame;
  VekRollLinesEnergieFunctionXY(const VekRollLinesComputation* owner, const Frame& frame)
      : owner_(owner), frame_(frame) {}

  static VekRollLinesComputation::Slopes GetSlopes(double x, double y) { return {(x + y) / 2, (y - x) / 2}; }
  using VekMathFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override {
    return owner_ ? owner_->EvalTotalEnergy(frame_, GetSlopes(x, y)) : 0;
  }
  const char* IsA() const override { return "VekRollLinesEnergieFunctionXY"; }
  VekMathFunctionXY* Duplicate() const override { return new VekRollLinesEnergieFunctionXY(owner_, frame_); }

 private:
  const VekRollLinesComputation* owner_;
  const Frame frame_;
};

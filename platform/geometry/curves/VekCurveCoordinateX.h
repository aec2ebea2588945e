#pragma once

#include <cstdint>

#include "VekMathAnalyticFunctionX.h"

class VekCurve;
class VekTolerance;

// One coordinate of a curve that has no closed form, over one arc or, with arc kWhole, over the whole curve. The three
// coordinates of a curve share their evaluations: the last one is remembered, for each thread by itself.
class VekCurveCoordinateX : public VekMathAnalyticFunctionX {
 public:
  static constexpr int kWhole = INT32_MIN;
  // `stamp` is the same for the three coordinates of a set, and for no other set.
  VekCurveCoordinateX(const VekCurve* curve, int arc, int coordinate, uint64_t stamp);
  static uint64_t MakeStamp();

  const char* IsA() const override { return "VekCurveCoordinateX"; }
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  const VekTolerance& GetTolerance() const override;

 private:
  const VekCurve* curve_;
  int arc_, coordinate_;
  uint64_t stamp_;
};

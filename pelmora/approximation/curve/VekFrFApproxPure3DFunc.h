#pragma once

#include <vector>

#include "VekFrFApproxFunctionX.h"

class VekMathFunctionX;

// Functions of one variable: the coordinates of one place, or numbers that are approximated side by side.
class VekFrFApproxPure3DFunc : public VekFrFApproxFunctionX {
 public:
  explicit VekFrFApproxPure3DFunc(std::vector<const VekMathFunctionX*> functions, bool areCoordinates = true)
      : functions_(std::move(functions)), areCoordinates_(areCoordinates) {}
  int GetNumberOfComponents() const override { return areCoordinates_ ? 1 : static_cast<int>(functions_.size()); }
  int GetComponentDimension() const override { return areCoordinates_ ? static_cast<int>(functions_.size()) : 1; }
  void Eval(double t, Side side, double* value, double* first, double* second) override;

 private:
  std::vector<const VekMathFunctionX*> functions_;
  bool areCoordinates_;
};

#pragma once

#include <vector>

#include "VekFrFApproxFunctionX.h"
#include "VekFrFApproxSurfaceSource.h"

// Several lines of a surface along one direction, side by side: what all of them need, the whole surface needs.
class VekFrFApproxIsoparFunc : public VekFrFApproxFunctionX {
 public:
  // The lines run along `direction` (0 for u) at these values of the other parameter.
  VekFrFApproxIsoparFunc(const VekFrFApproxSurfaceSource& source, int direction, std::vector<double> lines)
      : source_(source), direction_(direction), lines_(std::move(lines)) {}
  int GetNumberOfComponents() const override { return static_cast<int>(lines_.size()); }
  int GetComponentDimension() const override { return 3; }
  void Eval(double t, Side side, double* value, double* first, double* second) override {
    for (size_t i = 0; i < lines_.size(); ++i) {
      const double u = direction_ == 0 ? t : lines_[i], v = direction_ == 0 ? lines_[i] : t;
      source_.Eval(u, v, direction_, side, value + 3 * i, first ? first + 3 * i : nullptr,
                   second ? second + 3 * i : nullptr);
    }
  }

 private:
  const VekFrFApproxSurfaceSource& source_;
  const int direction_;
  const std::vector<double> lines_;
};

#pragma once

#include <vector>

#include "VekFrFApproxFunctionX.h"

class VekCurve;
class VekMathCurveFunction;

// Several curves side by side, each run through while the common parameter goes from `low` to `high`.
class VekFrFApproxMultiCurveFunc : public VekFrFApproxFunctionX {
 public:
  struct Element {
    const VekCurve* curve;
    const VekMathCurveFunction* function;  // when there is no curve
    double low, high;                      // its own parameters
    int orientation = 1;                   // -1: from high to low
    double weight = 1;                     // what its distances count
    double margin = 0;                     // no cut closer to the ends of an arc, along the curve
  };
  VekFrFApproxMultiCurveFunc(std::vector<Element> elements, double low, double high)
      : elements_(std::move(elements)), low_(low), high_(high) {}
  int GetNumberOfComponents() const override { return static_cast<int>(elements_.size()); }
  int GetComponentDimension() const override { return 3; }
  void Eval(double t, Side side, double* value, double* first, double* second) override;
  double Distance(int component, const double* a, const double* b) const override {
    return elements_[component].weight * VekFrFApproxFunctionX::Distance(component, a, b);
  }
  double GetCutMargin(double low, double high) override;
  void SetMarginMode(int mode) { takesSmallestMargin_ = mode != 0; }  // else the largest of all counts
  double ToCommon(int i, double own) const;

 private:
  std::vector<Element> elements_;
  double low_, high_;
  bool takesSmallestMargin_ = false;
};

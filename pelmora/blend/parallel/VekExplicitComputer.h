#pragma once

#include <utility>

#include "VekConnectComputer.h"

// Marches a contact on a surface whose place is given for each parameter of a curve.
class VekExplicitComputer : public VekConnectComputer {
 public:
  // The place and its derivative; false where there is none.
  using Places = std::function<bool(double t, double uv[2], double duv[2])>;

 protected:
  VekExplicitComputer(const VekBlendInput& input, Places places);
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}

  Places places_;  // by the parameter of the side, as good as a length

 private:
  struct Place {
    double x[3], way[2];
    bool isKnown, isInside;
  };
  static std::pair<double, double> FindRange(int coordinate, const Place& a, const Place& b);
  static bool MayEnter(const VekMathIntervalND& domain, const Place& a, const Place& b);
  static bool MayLeave(const VekMathIntervalND& domain, const Place& a, const Place& b);
};

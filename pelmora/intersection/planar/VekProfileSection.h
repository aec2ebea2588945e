#pragma once

#include <memory>

#include "VekMathFunctionX.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekPlaneSection.h"

class VekCurve;
class VekSoftwareConfiguration;

// The section of a plane with an extruded curve: v, x and y are combinations of the three coordinates of the profile.
// Borrows the functions of the profile, which must stay locked.
class VekProfileSection : public VekPlaneSection {
 public:
  // Each value is a vector times (C(t) - origin), plus a constant.
  struct Part {
    VekMathVector factors;
    double constant;
  };
  VekProfileSection(const VekCurve& profile, const VekMathPoint& origin, const Part& v, const Part& x, const Part& y);
  void Eval(double t, double* values, double* slopes) const override;

 protected:
  void FindCuts(double low, double high, const Bounds& bounds, std::vector<double>& cuts) const override;

 private:
  const VekMathFunctionX* coordinates_[3];
  double factors_[3][3], constants_[3];
};

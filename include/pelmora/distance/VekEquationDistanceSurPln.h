#pragma once

#include "VekMathBasisFunctionXY.h"
#include "VekMathJetFunctionXY.h"
#include "VekMathParts.h"
#include "pelmora/framework/VekConfigurationRef.h"

// The squared height of a point S(x, y) of a surface above a plane, which is given by a point and its normal. The
// normal must have length 1. The coordinate functions are borrowed.
class PELMORA_EXPORT VekEquationDistanceSurPln
    : public VekMathJetFunctionXY<VekEquationDistanceSurPln, VekMathBasisFunctionXY> {
 public:
  VekEquationDistanceSurPln(VekSoftwareConfiguration* configuration, const double origin[3], const double normal[3],
                            const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z,
                            const VekTolerance& tolerance);
  const char* IsA() const override { return "VekEquationDistanceSurPln"; }
  bool IsAKindOf(const char* name) const override;
  bool IsOption(int options) const override;
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override {
    return s_.Components(n, components);
  }

  void EvalJet(double x, double y, int order, double* jet) const;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, const VekTolerance&, int order,
               VekMathInterval* jet) const;
  VekMathFunctionXY* Duplicate() const override { return new VekEquationDistanceSurPln(*this); }
  bool GetBernstein(const VekMathInterval2D& box, VekMathBernsteinXY& out) const override;

 private:
  // Intervals are evaluated with a tolerance.
  template <class T, class... Tolerance>
  void ComputeJet(const T& x, const T& y, int order, T* jet, const Tolerance&... tolerance) const;

  VekMathParts<VekMathFunctionXY> s_;  // x, y, z
  double origin_[3], normal_[3];
  VekConfigurationRef configuration_;
};

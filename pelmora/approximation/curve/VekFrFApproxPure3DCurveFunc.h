#pragma once

#include "VekCrvParam.h"
#include "VekFrFApproxFunctionX.h"

class VekCurve;

// The parameter of a curve at a global value. At a knot the arc on the given side counts.
VekCrvParam VekFindKnotAtParameter(const VekCurve& curve, double t, VekFrFApproxFunctionX::Side side);

// The points of a curve.
class VekFrFApproxPure3DCurveFunc : public VekFrFApproxFunctionX {
 public:
  explicit VekFrFApproxPure3DCurveFunc(const VekCurve& curve) : curve_(curve) {}
  int GetComponentDimension() const override { return 3; }
  void Eval(double t, Side side, double* value, double* first, double* second) override;

 private:
  const VekCurve& curve_;
};

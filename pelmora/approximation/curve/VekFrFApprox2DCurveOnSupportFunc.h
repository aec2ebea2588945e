#pragma once

#include "VekFrFApproxFunctionX.h"
#include "VekSurLimits.h"

class VekPCurve;
class VekSurface;

// A curve in the parameter plane of a surface.
//
// Distances are measured in that plane or, when requested, in space. The approximation shall not leave the surface by
// more than a gap, unless the curve itself does.
class VekFrFApprox2DCurveOnSupportFunc : public VekFrFApproxFunctionX {
 public:
  explicit VekFrFApprox2DCurveOnSupportFunc(const VekPCurve& curve, bool toleranceIn3D);
  // `plane` gives u and v.
  VekFrFApprox2DCurveOnSupportFunc(VekFrFApproxFunctionX& plane, const VekSurface& support, bool toleranceIn3D)
      : plane_(&plane), support_(support), in3D_(toleranceIn3D) {}

  void SetSupportGap(double gap);                   // not above 0: no demand
  double GetInputGap() const { return inputGap_; }  // how far what was evaluated left the surface; -1: never

  int GetComponentDimension() const override { return 2; }
  void Eval(double t, Side side, double* value, double* first, double* second) override;
  double Distance(int component, const double* a, const double* b) const override;
  double SecondaryErrorRatio(const double* value) const override;

 private:
  double GetGap(const double* uv) const;
  double DistanceInSpace(const double* a, const double* b) const;
  VekFrFApproxFunctionX* plane_ = nullptr;
  const VekPCurve* curve_ = nullptr;
  const VekSurface& support_;
  const bool in3D_;
  double gap_ = -1, inputGap_ = -1;
  VekSurLimits limits_;
};

#pragma once

#include "VekCurve.h"
#include "VekMixingFunctionIdeal.h"
#include "VekSurface.h"

// Between two curves, seen from a surface: (alpha, beta, t1, t2, u, v).
class VekMixingFunctionCrvCrvIdeal : public VekMixingFunctionIdeal {
 public:
  VekMixingFunctionCrvCrvIdeal(VekSoftwareConfiguration* configuration, double alphaMin, double betaMin,
                               double smoothing, const VekCurve* curve1, const VekCurve* curve2,
                               const VekSurface* surface)
      : VekMixingFunctionIdeal(configuration, alphaMin, betaMin, smoothing, 6, {curve1, curve2, surface}) {}
  const char* IsA() const override { return "VekMixingFunctionCrvCrvIdeal"; }
};

#pragma once

#include "VekMixingFunctionIdeal.h"
#include "VekSurface.h"

// Between two surfaces, seen from a third one: (alpha, beta, u1, v1, u2, v2, u3, v3).
class VekMixingFunctionIdeal1 : public VekMixingFunctionIdeal {
 public:
  VekMixingFunctionIdeal1(VekSoftwareConfiguration* configuration, double alphaMin, double betaMin, double smoothing,
                          const VekSurface* const* supports, const VekSurface* third)
      : VekMixingFunctionIdeal(configuration, alphaMin, betaMin, smoothing, 8, {supports[0], supports[1], third}) {}
  const char* IsA() const override { return "VekMixingFunctionIdeal1"; }
};

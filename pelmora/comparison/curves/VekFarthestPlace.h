#pragma once

#include <functional>
#include <memory>

#include "VekCrvParam.h"

class VekMathFunctionX;

// The place of a limited curve where a squared distance is largest; the first of several. Negative for empty limits.
struct VekFarthestPlace {
  double square = -1;
  VekCrvParam param;

  // `create` makes the squared distance of one arc from its coordinate functions. The curve is locked by the caller.
  using Create = std::function<std::unique_ptr<VekMathFunctionX>(const VekMathFunctionX* const* xyz)>;
  static VekFarthestPlace Find(const VekCurve& curve, const VekCrvLimits& limits, const VekTolerance& tolerance,
                               VekSoftwareConfiguration* configuration, const Create& create);
};

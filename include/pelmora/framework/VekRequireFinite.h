#pragma once

#include <cmath>

#include "VekCrvLimits.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekString.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekRaiseInput.h"

// A search that starts from an infinity or NaN can end anywhere: operators refuse such inputs before they run. A
// point's squared length must be finite, too. Empty limits count as finite.

inline bool VekIsFinite(double value) { return std::isfinite(value); }
inline bool VekIsFinite(const VekMathPoint& point) {
  return std::isfinite(point[0] * point[0] + point[1] * point[1] + point[2] * point[2]);
}
inline bool VekIsFinite(const VekCrvParam& param) { return std::isfinite(param.GetParam()); }
inline bool VekIsFinite(const VekSurParam& param) {
  return std::isfinite(param.GetParamU()) && std::isfinite(param.GetParamV());
}
inline bool VekIsFinite(const VekMathBox& box) { return box.IsContaining(box); }  // but a box may end at infinity
template <class Limits>
requires requires(const Limits& limits) { limits.GetLow(), limits.IsEmpty(); }
bool VekIsFinite(const Limits& limits) {
  return limits.IsEmpty() || (VekIsFinite(limits.GetLow()) && VekIsFinite(limits.GetHigh()));
}

// Raises InvalidImplementation with the kind of the object and the operator's name when an input is not finite.
template <class Operator, class... Inputs>
void VekRequireFinite(Operator& op, const char* object, const Inputs&... inputs) {
  if (!(VekIsFinite(inputs) && ...)) [[unlikely]]
    VekRaiseInput(VekGeoOpeInputError::InvalidImplementation, object, op.GetOperatorId()->ConvertToChar());
}

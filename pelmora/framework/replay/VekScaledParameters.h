#pragma once

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

// Parameters and limits carried from a curve or surface onto a copy of it that is larger by `ratio`. The copy has the
// same arcs and patches, so they are kept, and with them the side of a knot that a parameter stands on.

inline VekCrvParam VekScaledOnto(const VekCrvParam& param, double ratio, const VekCurve* copy) {
  if (!param.GetReference()) return copy->CreateParam(param.GetParam() * ratio);
  return copy->CreateParam(param.GetLocalParam() * ratio, param.GetArc());
}

inline VekSurParam VekScaledOnto(const VekSurParam& param, double ratio, const VekSurface* copy) {
  VekSurParam result = copy->CreateParam(param.GetParamU() * ratio, param.GetParamV() * ratio);
  if (param.GetReference()) result.SetPatches(param.GetPatchU(), param.GetPatchV());
  return result;
}

inline VekCrvLimits VekScaledOnto(const VekCrvLimits& limits, double ratio, const VekCurve* copy) {
  if (limits.IsEmpty()) return {};
  return {VekScaledOnto(limits.GetLow(), ratio, copy), VekScaledOnto(limits.GetHigh(), ratio, copy)};
}

inline VekSurLimits VekScaledOnto(const VekSurLimits& limits, double ratio, const VekSurface* copy) {
  if (limits.IsEmpty()) return {};
  return {VekScaledOnto(limits.GetLow(), ratio, copy), VekScaledOnto(limits.GetHigh(), ratio, copy)};
}

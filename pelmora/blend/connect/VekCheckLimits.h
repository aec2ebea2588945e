#pragma once

#include "VekCrvLimits.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekRaiseInput.h"

// Refuse limits of curves that are reversed, and limits that are not numbers. A run with these would find no blend, and
// not say why.

inline const VekCrvLimits& VekCheckLimits(const VekCrvLimits& limits, const char* setter,
                                          const char* owner = "VekConnect") {
  if (!limits.IsEmpty() && !(limits.GetLowParam() <= limits.GetHighParam()))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekCrvLimits", setter, owner);
  return limits;
}

inline const VekSurLimits& VekCheckLimits(const VekSurLimits& limits, const char* setter,
                                          const char* owner = "VekConnect") {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  if (!limits.IsEmpty() && !(u0 <= u1 && v0 <= v1))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurLimits", setter, owner);
  return limits;
}

#pragma once

#include <cmath>

#include "VekGeoFactory.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"

// A shape as other programs write it: a NURBS surface whose control points are multiples of `unit`.
inline VekSurface* MakeRoundedCopy(VekSurface* shape, double unit) {
  const VekSurLimits limits = shape->GetLimits();
  VekNurbsSurface* const copy =
      VekMathNurbsBipar(shape, &limits, shape->GetToleranceObject()).ConvertToNurbsSurface(shape->GetFactory());
  VekNurbsBiparData data = copy->GetDefinition();
  for (double& coordinate : data.points) coordinate = std::round(coordinate / unit) * unit;
  copy->SetDefinition(data);
  return copy;
}

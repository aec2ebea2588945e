#pragma once

#include <cmath>

#include "VekBSpline.h"
#include "VekGeoFactory.h"
#include "VekMathNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"

// A shape as other programs write it: a NURBS surface whose control points are multiples of `unit`. `slim`: the share
// of it along both parameters that has patches of its own at the high ends.
inline VekSurface* MakeRoundedCopy(VekSurface* shape, double unit, double slim = 0) {
  const VekSurLimits limits = shape->GetLimits();
  VekNurbsSurface* const copy =
      VekMathNurbsBipar(shape, &limits, shape->GetToleranceObject()).ConvertToNurbsSurface(shape->GetFactory());
  VekNurbsBiparData data = copy->GetDefinition();
  for (int direction = 1; direction <= 2 && slim > 0; ++direction) {
    VekBSpline rows = data.GetRows(direction);
    rows.InsertKnot(std::lerp(rows.knots.back(), rows.knots.front(), slim), rows.degree);
    data.SetRows(rows, direction);
  }
  for (double& coordinate : data.points) coordinate = std::round(coordinate / unit) * unit;
  copy->SetDefinition(data);
  return copy;
}

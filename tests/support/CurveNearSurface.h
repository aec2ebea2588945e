#pragma once

#include <string>
#include <vector>

#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekSurLimits.h"

class VekCurve;
class VekSurface;

// A random curve that lies on a random surface, or is a small one near it that crosses its borders, poles, seams and
// creases. Models are small and large, and knots run from 0 to 1 in every other case. Each seed gives one case.
struct CurveNearSurface {
  CurveNearSurface(const std::string& surfaceKind, const std::string& curveKind, unsigned seed);
  static const std::vector<std::string>& CurveKinds();

  const double scale, size, resolution;
  TestModel model;
  VekSurface* surface;
  VekSurLimits onSurface;
  VekCurve* curve;
  VekCrvLimits onCurve;
  double reach;  // the curve keeps within that of the surface, wherever it is near it
};

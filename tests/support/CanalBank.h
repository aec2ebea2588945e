#pragma once

#include <vector>

#include "MakeKnots.h"
#include "VekGeoFactory.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"

// The bank of a canal along y, of flat patches that each turn a little. Water at z = 5 meets each in a short curve.
inline VekSurface* MakeCanalBank(VekGeoFactory* factory, int patches) {
  VekMathGridOfPoints places(2, patches + 1);
  std::vector<double> values;
  for (int j = 0; j <= patches; ++j) {
    values.push_back(10 * j);
    for (const int i : {0, 1}) places(i, j) = VekMathPoint(10 * i, 10 * j, 10 * i + j % 2);
  }
  return factory->CreateNurbsSurface(MakeKnots(1, {0, 10}), MakeKnots(1, values), 0, places, nullptr);
}

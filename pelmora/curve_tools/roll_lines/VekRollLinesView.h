#pragma once

#include "VekMathPoint2D.h"

class VekGeoFactory;

// Shows developers what the roll lines are found from, as lines in the container, when the environment variable
// "Ozm_VISU_RollLinesComputation" is set.
struct VekRollLinesView {
  static bool IsOn();
  static void DrawDirection(VekGeoFactory* factory, const VekMathPoint2D& at, double angle);
  // At a height; null: in the colour of the display.
  static void DrawLine(VekGeoFactory* factory, const VekMathPoint2D& from, const VekMathPoint2D& to, double height,
                       const int* colour = nullptr);
};

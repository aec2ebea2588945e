/*
 * Draws segments of the plane at a chosen height, and directions as segments of fixed length; both
 * pass through DrawLine, which does nothing while the switch is off.
 */
#include "VekRollLinesView.h"

#include <cmath>

#include "VekGetEnv.h"
#include "VekMathPoint.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekGeoOpDebug.h"

bool VekRollLinesView::IsOn() {
  // Read once per process, so a later change of the variable has no effect. Its text is not looked
  // at.
  static const bool isOn = VekGetEnv("Ozm_VISU_RollLinesComputation") != nullptr;
  return isOn;
}

void VekRollLinesView::DrawDirection(VekGeoFactory* factory, const VekMathPoint2D& at, double angle) {
  constexpr double kLength = 100;
  DrawLine(factory, at, at + VekMathVector2D(std::cos(angle), std::sin(angle)) * kLength, 0);
}

void VekRollLinesView::DrawLine(VekGeoFactory* factory, const VekMathPoint2D& from, const VekMathPoint2D& to,
                                double height, const int* colour) {
  if (!IsOn()) return;
  if (!factory) return VekOzmnull();
  VekGeoOpDebug::DrawLine(factory, VekMathPoint(from[0], from[1], height), VekMathPoint(to[0], to[1], height), colour);
}

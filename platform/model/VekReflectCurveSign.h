#pragma once

// On which side of a reflect line the light falls.
enum VekReflectCurveSign {
  VekReflectCurveSignNegative = -1,
  VekReflectCurveSignUndefined = 0,
  VekReflectCurveSignPositive = 1,
  VekReflectCurveSignNone = 4
};

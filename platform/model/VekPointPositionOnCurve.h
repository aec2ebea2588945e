#pragma once

// Where a point lies on a limited curve.
enum VekPointPositionOnCurve {
  VekPointPositionOnCurveBegin = 1,
  VekPointPositionOnCurveEnd,
  VekPointPositionOnCurveInterior,
  VekPointPositionOnCurveUnknown,
  VekPointPositionOnCurveUnset
};

#pragma once

class VekCurve;
class VekGeometry;
class VekMathSetOfPointsND;

// The arguments of CreateSweepSegmentSurface. Nothing is owned; the sets are copied.
struct VekSweepSegmentSurfaceCreationData {
  const VekMathSetOfPointsND* params = nullptr;
  const VekMathSetOfPointsND* values = nullptr;
  const VekMathSetOfPointsND* d1 = nullptr;
  const VekMathSetOfPointsND* d2 = nullptr;
  int i1 = 0, i2 = 3;  // columns of the two end points
  VekGeometry* support1 = nullptr;
  VekGeometry* support2 = nullptr;
  VekGeometry* joining1 = nullptr;  // where the segments meet the supports
  VekGeometry* joining2 = nullptr;
  VekCurve* spine = nullptr;  // or the second curve
  short orientation1 = 0;     // 0 unknown
  short orientation2 = 0;
};

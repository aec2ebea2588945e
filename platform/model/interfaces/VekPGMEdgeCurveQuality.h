#pragma once

#include "VekMathInterval.h"
#include "VekOzmVirtual.h"

class VekCrvParam;

// Measures how well the curves of an edge curve fit together; implemented by the operator library.
class PELMORA_EXPORT VekPGMEdgeCurveQuality : public VekOzmVirtual {
 public:
  virtual double ComputeMaxGap(VekCrvParam* low, VekCrvParam* high, double tolerance) = 0;
  virtual double ComputeGlobalMaxGap(VekCrvParam* low, VekCrvParam* high, double tolerance) = 0;
  virtual VekMathInterval ComputeMinMaxAngle() = 0;
  virtual VekMathInterval ComputeOrientedMinMaxAngle(int, int, int) = 0;
  virtual double ComputeMaxCurvature() = 0;
  virtual void SetNumberOfPoints(int n) = 0;
  virtual void SetNumberOfPointsPerArcForNurbsCurve(int n) = 0;
  virtual void SetReconvergeMaxGap() = 0;
  virtual void SetSymmetrizedMapping() = 0;
};

#pragma once

#include "VekCrvLimits.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// Finds out whether a stretch of a curve is closed: its ends are the same point (G0), the first derivatives there are
// parallel (G1), and the second ones, too (G2). Each result is computed at its first call.
class PELMORA_EXPORT VekCurveClosure : public VekOzmOperator {
 public:
  VekCurveClosure(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits);
  VekCurveClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                  const VekCrvLimits& limits);

  void SetLimits(const VekCrvLimits& limits);  // deletes the results
  int Run() override;                          // 1 when the ends are the same point
  int IsClosedG0();
  int IsClosedG1();
  int IsClosedG2();

 protected:
  int ComputeG1Closure();
  int ComputeG2Closure();

 private:
  static constexpr int kUnknown = -1;
  VekConfigurationRef configuration_;
  VekCurve* curve_;
  VekCrvLimits limits_;
  int g0_ = kUnknown, g1_ = kUnknown, g2_ = kUnknown;
};

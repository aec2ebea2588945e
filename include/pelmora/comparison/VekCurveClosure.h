#pragma once

#include "VekCrvLimits.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// Reports whether a stretch of a curve closes on itself: in place (G0), with parallel first derivatives (G1), and with
// parallel second derivatives, too (G2). Each result is computed at its first call.
class PELMORA_EXPORT VekCurveClosure : public VekOzmOperator {
 public:
  VekCurveClosure(VekGeoFactory* factory, VekCurve* curve, const VekCrvLimits& limits);
  VekCurveClosure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                  const VekCrvLimits& limits);

  void SetLimits(const VekCrvLimits& limits);  // forgets the results
  int Run() override;                          // 1 when closed in place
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

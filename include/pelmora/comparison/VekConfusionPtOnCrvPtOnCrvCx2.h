#pragma once

#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Runs the cheap tests first (equal parameters, the chord, straight curves, a bound of the speed, two polylines) and
// measures the length only when these leave the result open. The curve is locked from the first run that needs its
// functions until the operator is deleted. Points are kept while their parameters and the curve
// do not change.
class PELMORA_EXPORT VekConfusionPtOnCrvPtOnCrvCx2 : public VekConfusionPtOnCrvPtOnCrv {
 public:
  // The parameters may come in any order. The factory is the curve's.
  VekConfusionPtOnCrvPtOnCrvCx2(VekSoftwareConfiguration* configuration, const VekCrvParam& first,
                                const VekCrvParam& second, const VekCurve* curve, const double& tolerance);
  ~VekConfusionPtOnCrvPtOnCrvCx2() override;

  bool GetConfusion() const override { return confusion_; }
  void SetParams(const VekCrvParam& first, const VekCrvParam& second) override;

  // Makes the same test for two parameters whose points are known to lie within the tolerance. It may lock the curve
  // and set `curveLocked`; the caller therefore calls VekReleaseHeldGeometry at the end.
  static bool ComputeConfusion(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& low,
                               const VekCrvParam& high, const VekMathPoint& atLow, const VekMathPoint& atHigh,
                               const double& tolerance, int& curveLocked);

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  void Order();  // finds which parameter is the smaller one

  VekMathPoint points_[2];  // at the parameters, when evaluated_ says so
  VekCrvParam params_[2];   // as given
  bool evaluated_[2] = {false, false};
  unsigned changes_ = 0;    // of the curve, when they were evaluated
  int low_ = 0, high_ = 1;  // indices of the smaller and the larger parameter
  const VekCurve* curve_;
  double tolerance_;
  bool confusion_ = false;
  VekConfigurationRef configuration_;
  int curveLocked_ = 0;  // whether this operator holds a lock on the curve
};

// Unlocks a curve that ComputeConfusion has locked, if `locked` is set and `release` is not 0.
PELMORA_EXPORT void VekReleaseHeldGeometry(int& locked, const VekCurve* curve, int release);

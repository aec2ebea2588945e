#pragma once

#include "VekCrvParam.h"
#include "pelmora/comparison/VekConfusionPtOnPCrvPtOnPCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;

// Runs the cheap tests first (equal parameters, the chord, straight lines, a bound of the speed, a chain of chords) and
// measures the length only when these leave the result open.
class PELMORA_EXPORT VekConfusionPtOnPCrvPtOnPCrvCx2 : public VekConfusionPtOnPCrvPtOnPCrv {
 public:
  // The parameters may come in any order.
  VekConfusionPtOnPCrvPtOnPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekCrvParam& first, const VekCrvParam& second, const VekPCurve* curve,
                                  double tolerance);
  ~VekConfusionPtOnPCrvPtOnPCrvCx2() override;

  uchar GetConfusion() override { return confusion_; }
  void SetParams(const VekCrvParam& first, const VekCrvParam& second) override;

  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  bool IsWithinTolerance() const;
  VekCrvParam low_, high_;
  VekPCurve* curve_;
  double tolerance_;
  bool confusion_ = false;
  VekConfigurationRef configuration_;
};

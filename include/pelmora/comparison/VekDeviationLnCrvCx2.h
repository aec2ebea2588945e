/*
 * Measures how far a curve strays from a line: the constructor and SetLimits supply the input, a
 * run leaves the place in param_ and the squared distance in deviation_, and the getters read
 * these.
 */
#pragma once

#include "VekCrvLimits.h"
#include "VekMathLine.h"
#include "pelmora/comparison/VekDeviationLnCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

class PELMORA_EXPORT VekDeviationLnCrvCx2 : public VekDeviationLnCrv {
 public:
  VekDeviationLnCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathLine& line,
                       VekCurve* curve);
  // Leaves param_ and deviation_ alone, so the getters still give the former result until the next
  // run.
  void SetLimits(const VekCrvLimits& limits) override { limits_ = limits; }
  double GetDistance() const override;
  void GetParam(VekCrvParam& param) const override { param = param_; }
  // Returns whether the point of the curve at the resulting parameter has the resulting distance from the line.
  virtual bool CheckDeviation() const;

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  using VekDeviationLnCrv::DumpOutput;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  bool IsSameDeviation(double reference, double other) const;

  VekMathLine line_;
  VekCurve* curve_;
  VekCrvLimits limits_;
  VekCrvParam param_;
  // A distance of 3 is kept as 9. Test the sign before taking a root, as a negative value is a
  // marker and not a square.
  double deviation_ = 0;  // squared; negative when the limits cover nothing
  VekConfigurationRef configuration_;
};

#pragma once

#include "VekCrvParam.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;

// The operator behind VekLocalAnalysis1D. A run computes the quantities that were requested and are not known yet for
// the current place.
class PELMORA_EXPORT VekLocalAnalysis1DImpl : public VekOzmOperator {
 public:
  enum Quantity : unsigned { kCurvature = 1, kTorsion = 2, kRegular = 4, kMainNormal = 8, kBiNormal = 16 };
  struct Values {
    double curvature = 0, torsion = 0;
    double isRegular = 0;  // 1 or 0
    double mainNormal[3] = {0, 0, 0}, biNormal[3] = {0, 0, 0};
  };

  VekLocalAnalysis1DImpl(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& param);
  ~VekLocalAnalysis1DImpl() override;

  // Returns the values, after computing this quantity if necessary.
  const Values& Get(Quantity quantity) {
    ForgetFormerShape();
    if (!(computed_ & quantity)) {
      requested_ |= quantity;
      Run();
    }
    return values_;
  }
  void SetParam(const VekCrvParam& param);

  const VekCurve* GetCurve() const { return curve_; }
  const VekCrvParam& GetParam() const { return param_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;  // an error for a normal of no length
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

  // Reads an analysis from its record, without running it; null when its curve is missing.
  static VekLocalAnalysis1DImpl* Read(VekOzmStream& stream);

 protected:
  int RunOperator() override;  // 0

 private:
  void ForgetFormerShape();  // after a change of the curve

  const VekCurve* curve_;
  VekCrvParam param_;
  unsigned requested_ = 0, computed_ = 0;
  unsigned changes_ = 0;  // of the curve, up to which the values stand
  int order_ = 0;         // up to which the derivatives stand for the place
  VekMathVector d1_, d2_, d3_;
  Values values_;
  VekConfigurationRef configuration_;
};

#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekPointOnCurve;
class VekTolerance;

// Runs the cheap tests first: it compares two straight curves by their ends, others by points at equal ratios of the
// stretches. What these leave open is decided by a walk along both curves that pairs each place of one with the nearest
// point of the other.
//
// May be created on the stack. The curves are locked during a run only.
class PELMORA_EXPORT VekConfusionCrvCrvCx2 : public VekConfusionCrvCrv {
 public:
  using VekConfusionCrvCrv::FillParamMapping;

  // The edge curves may be null. When both are given, the pairs are parameters of these.
  VekConfusionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve1,
                        const VekCurve* curve2, double tolerance, const VekCrvParam& start1, const VekCrvParam& end1,
                        const VekCrvParam& start2, const VekCrvParam& end2, const VekEdgeCurve* edgeCurve1,
                        const VekEdgeCurve* edgeCurve2);
  // Takes two points on one curve, then two on the other; any others raise an input error.
  VekConfusionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnCurve* start1,
                        const VekPointOnCurve* end1, const VekPointOnCurve* start2, const VekPointOnCurve* end2,
                        const double& tolerance);
  ~VekConfusionCrvCrvCx2() override;

  // Returns whether two stretches lie within the tolerance of each other when their parameters correspond linearly.
  // Compares their ends, nine places between them, and for winding curves four more at irregular steps. For two
  // straight curves the ends suffice, unless `alwaysSample` is set. `maxSquareGap`: the largest squared distance found;
  // unchanged when the starts are already too far apart.
  static bool SampleConfusion(const VekCurve* curve1, const VekCurve* curve2, const VekCrvParam& start1,
                              const VekCrvParam& end1, const VekCrvParam& start2, const VekCrvParam& end2,
                              double tolerance, double& maxSquareGap, bool alwaysSample);
  // Replaces each pair of curve parameters by the parameters of the same places on the edge curves.
  static void ConvertMappingToEdgeCurves(VekMathSetOfPointsND* pairs, const VekCurve* curve1,
                                         const VekEdgeCurve* edgeCurve1, const VekCurve* curve2,
                                         const VekEdgeCurve* edgeCurve2);

  bool GetConfusion() const override { return confusion_; }
  void FillParamMapping(VekMathSetOfPointsND* pairs) override;
  double GetMaxGap() const override;
  bool CheckSampledConfusion(double tolerance) override;
  bool GetUnverifiedConfusion() const override { return unverified_; }
  int ResetResults() override;
  void SetDefaultOptions() override;
  void SetReducedStep() override { reducedStep_ = true; }
  int Propagate(double& t1, double& t2, bool fine) override;
  void SetDetectInvalidMergedCurve() override { detectsInvalid_ = true; }
  void UnsetOnlyPropagation() override { onlyPropagation_ = false; }
  void UnsetVerificationTest() override { verificationTest_ = false; }
  void SetNonExtremityTest() override { extremityTest_ = false; }
  void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                 const VekCrvParam& end2) override;
  void SetTolerance(double tolerance) override;
  void UnsetConfusionTest() override { confusionTest_ = false; }
  int GetDegenerateDiagnostic() const override { return degenerate_; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;  // also draws both stretches
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void KeepSeparation() { keepsSeparation_ = true; }  // for the loader: keeps places for CheckOutput

 protected:
  int RunOperator() override;  // 0

 private:
  struct Stretch {
    VekCrvParam start, end;
    const VekCurve* curve = nullptr;
    const VekEdgeCurve* edgeCurve = nullptr;
  };
  void Init(VekSoftwareConfiguration* configuration, double tolerance);
  void SetCurves(const VekCurve* curve1, const VekCurve* curve2);
  double GetGivenTolerance() const { return tolerance_ - margin_; }
  bool HasShrunk(int i, double length) const;
  void ComputeConfusion();
  bool ComputeLinesConfusion();
  bool IsMiddleOnOther() const;
  void FindFarPair();
  void KeepFarPair(double t1, double t2);
  void ThinMapping();
  void Verify();
  void DrawMapping() const;

  Stretch stretches_[2];
  VekConfigurationRef configuration_;
  double tolerance_ = 0;  // the given one and the margin
  double margin_ = 0;
  short level_ = 0;
  bool confusionTest_ = true, verificationTest_ = true, extremityTest_ = true, onlyPropagation_ = true;
  bool reducedStep_ = false, detectsInvalid_ = false, keepsSeparation_ = false;
  VekMathSetOfPointsND* mapping_ = nullptr;  // the caller's

  bool confusion_ = false, unverified_ = false;
  int degenerate_ = 0;
  double maxSquareGap_ = 0;
  std::unique_ptr<VekMathSetOfPointsND> farPairs_;  // pairs that show the curves apart; null when none was looked for
};

// The same as VekConfusionCrvCrvCx2::ConvertMappingToEdgeCurves.
PELMORA_EXPORT void VekMapConfusionParameters(VekMathSetOfPointsND* pairs, const VekCurve* curve1,
                                              const VekEdgeCurve* edgeCurve1, const VekCurve* curve2,
                                              const VekEdgeCurve* edgeCurve2);

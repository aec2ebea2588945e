/*
 * Pairs two curve stretches and searches for a gap at which they run together. The constructor and
 * the setters supply the stretches and the options, which the next run reads. The run tries gaps
 * through TryGap, and what it finds is kept in gap_, merged_ and mapping_. The getters report this
 * state, so they need a run first.
 */
#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekMathSetOfPointsND.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoOpTimer;
class VekSetOfPointsMapX;

// Compares the curves with growing gaps (VekConfusionCrvCrv), first in the relative direction that the tangents
// suggest, then in the other. May be created on the stack.
class PELMORA_EXPORT VekEdgeCurveComputationCx2 : public VekEdgeCurveComputation {
 public:
  VekEdgeCurveComputationCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                             VekCurve* curve2);
  ~VekEdgeCurveComputationCx2() override;

  VekEdgeCurve* GetEdgeCurve() const override { return result_; }
  void SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                 const VekCrvParam& end2) override;
  void SetLimits(const VekCrvLimits& limits1, const VekCrvLimits& limits2) override;
  void SetMaxGap(double gap) override;
  void SetEdgeCurve(VekEdgeCurve* edgeCurve1, VekEdgeCurve* edgeCurve2) override;
  void SetDetectInvalidMergedCurve() override { detectsInvalid_ = true; }
  void SetNoCreateMergedCurve() override { onlyMeasures_ = true; }
  bool IsMergedCurveComputed(double& gap) const override;
  void SetNonExtremityTest() override { extremityTest_ = false; }
  VekMapX* GetMapX() override;
  int GetDiagnostic() const override { return diagnostic_; }
  // Any mode other than 1 switches this off: a call with 2 after one with 1 restores the default.
  void SetDegenerated(int mode) override { isDegenerated_ = mode == 1; }
  void SetReducedStep() override { reducedStep_ = true; }
  void UpdateMapping(unsigned char invert) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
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
  // Start and end are separate parameters rather than limits, so that the start of one stretch can
  // be paired with either end of the other.
  struct Stretch {
    VekCurve* curve = nullptr;
    VekEdgeCurve* edgeCurve = nullptr;
    VekCrvParam start, end;
  };
  void ClampIntoLimits(short level);
  bool TryGap(double gap, bool isReversed, short level);
  bool Accept(double gap, double confusionGap, short level);
  // The caller owns the map. Its class is only declared above, so code that calls this needs the
  // full definition to destroy it.
  std::unique_ptr<VekSetOfPointsMapX> CreateMap(double gap) const;
  bool HasMapping() const;

  Stretch stretches_[2];
  VekConfigurationRef configuration_;
  bool isOrientationKnown_ = false;
  bool hasNoRange_ = false;  // limits are empty: the curves are apart
  double maxGap_ = 0;
  // Tells a gap of 0 that the caller has set from no gap at all, as maxGap_ is 0 in both cases.
  bool isMaxGapUsed_ = false;
  bool mergesEdgeCurves_ = false, detectsInvalid_ = false, onlyMeasures_ = false, isDegenerated_ = false;
  bool extremityTest_ = true, reducedStep_ = false;
  bool invertsMapping_ = false;

  int diagnostic_ = -1;
  bool isComputed_ = false;  // whether an attempt found the curves the same
  // A gap of 0 is a possible result, so -1 stands for none found.
  double gap_ = -1;
  Stretch merged_[2];             // what was found the same: of the edge curves when these are merged
  VekMathSetOfPointsND mapping_;  // pairs of parameters there
  // Belongs to the factory, so the operator must not delete it.
  VekEdgeCurve* result_ = nullptr;
};

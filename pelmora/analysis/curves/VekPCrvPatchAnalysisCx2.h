/*
 * Finds the patches of a surface that a curve on it passes through, and the stretches of the curve
 * in each. RunOperator fills patches_, and the getters, the dumps and the record all draw on that
 * list, so they have nothing to tell before a run.
 */
#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "pelmora/analysis/VekPCrvPatchAnalysis.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekPCurve;

// Takes the crossings with all patch borders at once, and finds the patch in the middle between two of them.
class VekPCrvPatchAnalysisCx2 : public VekPCrvPatchAnalysis {
 public:
  VekPCrvPatchAnalysisCx2(VekSoftwareConfiguration* configuration, const VekPCurve& pcurve, const VekCrvLimits& limits);

  // Only makes GetCurveLimits refuse; the search, the dumps and the record keep the stretches.
  void SkipCurveLimits() override { recordsLimits_ = false; }
  int GetNumberOfPatches() const override { return static_cast<int>(patches_.size()); }
  int GetPatch(int i, int& iu, int& iv) const override;
  int GetCurveLimits(int i, int passage, VekCrvLimits& limits) const override;

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

 private:
  struct Patch {
    int iu, iv;
    // In order along the curve, and at least one for each patch found.
    std::vector<VekCrvLimits> passages;
  };
  std::vector<Patch> Read(VekOzmStream& stream) const;
  static void Tell(VekOzmOutput& out, const std::vector<Patch>& patches);

  // A reference, so the curve must outlive this operator.
  const VekPCurve& pcurve_;
  VekCrvLimits limits_;
  bool recordsLimits_ = true;
  std::vector<Patch> patches_;  // by rows
  VekConfigurationRef configuration_;
};

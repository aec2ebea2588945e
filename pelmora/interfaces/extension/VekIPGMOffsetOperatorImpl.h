#pragma once

#include "VekForwarding.h"
#include "VekIPGMOffsetOperator.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMOffsetOperatorImpl
    : public VekForwarding<VekIPGMOffsetOperatorImpl, VekIPGMOffsetOperator, IID_VekIPGMOffsetOperator,
                           VekOffsetOperator, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetCutting(int canCut, const VekSurLimits* zone) override { To(&Op::SetCutting, canCut, zone); }
  void SetApproximation(double tolerance, int continuityAtCuts, int continuityInPatches) override {
    To(&Op::SetApproximation, tolerance, continuityAtCuts, continuityInPatches);
  }
  int GetDiagnostic() override { return To(&Op::GetDiagnostic); }
  int GetNumberOfResults() override { return To(&Op::GetNumberOfResults); }
  void GetNumberOfCuts(int& u, int& v) override { To(&Op::GetNumberOfCuts, u, v); }
  void GetCuts(double*& u, double*& v) override { To(&Op::GetCuts, u, v); }
  void GetResult(VekSurface*& surface) override { To(&Op::GetResult, surface); }
  void GetPatch(VekSurface*& surface) override { To(&Op::GetPatch, surface); }
  void GetResults(VekSurface***& surfaces) override { To(&Op::GetResults, surfaces); }
  void GetPatches(VekSurface***& surfaces) override { To(&Op::GetPatches, surfaces); }
};

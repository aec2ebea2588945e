#pragma once

#include "VekForwarding.h"
#include "VekIPGMExtrapolSurface.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMExtrapolSurfaceImpl
    : public VekForwarding<VekIPGMExtrapolSurfaceImpl, VekIPGMExtrapolSurface, IID_VekIPGMExtrapolSurface,
                           VekExtrapolSurface, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  VekSurface* GetResult(VekSurParam** param) override { return To(&Op::GetResult, param); }
  VekSurface* CheckForExistingResult(VekSurface* surface, VekSurfaceSide side) override {
    return To(&Op::CheckForExistingResult, surface, side);
  }
  void StoreAsExistingResult(VekSurface* surface, VekSurface* result, VekSurfaceSide side) override {
    To(&Op::StoreAsExistingResult, surface, result, side);
  }
  void RunOnPlane() override { To(&Op::RunOnPlane); }
  void RunOnCylinder() override { To(&Op::RunOnPlane); }
  void RunOnNurbsSurface() override { To(&Op::RunOnNurbsSurface); }
  void RunOnSweepSurface() override { To(&Op::RunOnSweepSurface); }
  void RunOnConnect() override { To(&Op::RunOnConnect); }
  void RunOnGenericFillet() override { To(&Op::RunOnGenericFillet); }
  void RunOnDraft() override { To(&Op::RunOnDraft); }
  void RunOnTabCylinder() override { To(&Op::RunOnTabCylinder); }
  void RunOnRevolSurface() override { To(&Op::RunOnRevolSurface); }
  void RunOnOffsetSurface() override { To(&Op::RunOnOffsetSurface); }
  void RunOnDirectionalSurface() override { To(&Op::RunOnDirectionalSurface); }
  void RunOnSpecSurface() override { To(&Op::RunOnSpecSurface); }
  void RunOnSubdivSurface() override { To(&Op::RunOnSubdivSurface); }
  void GenerateLongerSurface() override { To(&Op::GenerateLongerSurface); }
  void GetOtherSurfaceEnd() override { To(&Op::GetOtherSurfaceEnd); }
  void RunOnOffsetWithRepGenericFillet() override { To(&Op::RunOnOffsetWithRepGenericFillet); }
  short NeedsExtrapolationOnSide(VekSurfaceSide side) const override { return To(&Op::NeedsExtrapolationOnSide, side); }
  void AllowLargeGapInBisector(VekEdgeCurveTransientExtrapolManager* manager) override {
    To(&Op::AllowLargeGapInBisector, manager);
  }
};

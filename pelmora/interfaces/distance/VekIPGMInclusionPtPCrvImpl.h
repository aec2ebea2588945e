#pragma once

#include "VekForwarding.h"
#include "VekIPGMInclusionPtPCrv.h"
#include "VekIPGMOperatorImpl.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"

class VekIPGMInclusionPtPCrvImpl
    : public VekForwarding<VekIPGMInclusionPtPCrvImpl, VekIPGMInclusionPtPCrv, IID_VekIPGMInclusionPtPCrv,
                           VekInclusionPtPCrv, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetTolerance(double tolerance) override { To(&Op::SetTolerance, tolerance); }
  void SetSurParam(const VekSurParam& place) override { To(&Op::SetSurParam, place); }
  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  unsigned char NextPoint() override { return To(&Op::NextPoint); }
  VekPointOnEdgeCurve* GetPointOnEdgeCurve() override { return To(&Op::GetPointOnEdgeCurve); }
  VekPointOnCurve* GetPointOnCurve() override { return To(&Op::GetPointOnCurve); }
  void GetParam(VekCrvParam& param) override { To(&Op::GetParam, param); }
  double GetDistance() override { return To(&Op::GetDistance); }
  VekPointPositionOnCurve GetPointPosition() override { return To(&Op::GetPointPosition); }
  int GetSide() override { return To(&Op::GetSide); }
  void SetLimits(const VekCrvLimits& limits) override { To(&Op::SetLimits, limits); }
  double GetTolerance() override { return To(&Op::GetTolerance); }
};

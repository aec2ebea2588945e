#pragma once

#include "VekForwarding.h"
#include "VekIPGMAutoIntersectionPCrv.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"

class VekIPGMAutoIntersectionPCrvImpl
    : public VekForwarding<VekIPGMAutoIntersectionPCrvImpl, VekIPGMAutoIntersectionPCrv,
                           IID_VekIPGMAutoIntersectionPCrv, VekAutoIntersectionPCrv, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetMaximumNumSolutions(int most) override { To(&Op::SetMaximumNumSolutions, most); }
  int GetNumberOfCuttingLimits() const override { return To(&Op::GetNumberOfCuttingLimits); }
  void BeginningCutout() override { To(&Op::BeginningCutout); }
  int NextCuttingLimits() override { return To(&Op::NextCuttingLimits); }
  void GetCuttingLimits(VekCrvLimits& limits) const override { To(&Op::GetCuttingLimits, limits); }
  int GetNumberOfSelfIntersection() const override { return To(&Op::GetNumberOfSelfIntersection); }
  void BeginningSelfIntersection() override { To(&Op::BeginningSelfIntersection); }
  int NextSelfIntersection() override { return To(&Op::NextSelfIntersection); }
  void GetSelfIntersection(double params[2]) const override { To(&Op::GetSelfIntersection, params); }
};

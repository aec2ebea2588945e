#pragma once

#include "VekForwarding.h"
#include "VekIPGMIntersectionTriSur.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"

class VekIPGMIntersectionTriSurImpl
    : public VekForwarding<VekIPGMIntersectionTriSurImpl, VekIPGMIntersectionTriSur, IID_VekIPGMIntersectionTriSur,
                           VekIntersectionTriSur, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetNumberOfPoints() override { return To(&Op::GetNumberOfPoints); }
  void BeginningPoint() override { To(&Op::BeginningPoint); }
  uchar NextPoint() override { return To(&Op::NextPoint); }
  void GetSurParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) override {
    To(&Op::GetParams, onFirst, onSecond, onThird);
  }
  VekPointOnSurface* GetPointOnSurface(VekSurface* surface) override { return To(&Op::GetPointOnSurface, surface); }
  VekCartesianPoint* GetCartesianPoint() override { return To(&Op::GetCartesianPoint); }
  void SetLimits(const VekSurLimits* first, const VekSurLimits* second, const VekSurLimits* third) override {
    To(&Op::SetLimits, first, second, third);
  }
};

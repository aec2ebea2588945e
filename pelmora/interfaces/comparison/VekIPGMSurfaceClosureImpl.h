#pragma once

#include "VekForwarding.h"
#include "VekIPGMOperatorImpl.h"
#include "VekIPGMSurfaceClosure.h"
#include "pelmora/comparison/VekSurfaceClosure.h"

class VekIPGMSurfaceClosureImpl
    : public VekForwarding<VekIPGMSurfaceClosureImpl, VekIPGMSurfaceClosure, IID_VekIPGMSurfaceClosure,
                           VekSurfaceClosure, VekIPGMOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetLimits(const VekSurLimits& limits) override { To(&Op::SetLimits, limits); }
  void SetIsoparType(VekIsoParameter type) override { To(&Op::SetIsoparType, type); }
  bool IsClosedG0() override { return To(&Op::IsClosedG0); }
  bool IsClosedG1() override { return To(&Op::IsClosedG1); }
  VekSurParamTrivialReport* GetParamReport() override { return To(&Op::GetParamReport); }
};

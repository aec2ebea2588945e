#pragma once

#include "VekForwarding.h"
#include "VekIPGMBendOperator.h"
#include "pelmora/curve_tools/VekBendOperator.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMBendOperatorImpl : public VekForwarding<VekIPGMBendOperatorImpl, VekIPGMBendOperator,
                                                     IID_VekIPGMBendOperator, VekBendOperator, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetStatus() const override { return To(&Op::GetStatus); }
  int GetFailureIndex(int* diagnostic) const override { return To(&Op::GetFailureIndex, diagnostic); }
  int GetNumberOfCurves() const override { return To(&Op::GetNumberOfCurves); }
  void BeginningCurve() override { To(&Op::BeginningCurve); }
  bool NextCurve() override { return To(&Op::NextCurve); }
  VekCurve* GetCurve() override { return To(&Op::GetCurve); }
  void GetCurveLimits(VekCrvLimits& limits) const override { To(&Op::GetCurveLimits, limits); }
};

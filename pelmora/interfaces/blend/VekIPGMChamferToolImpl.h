/*
 * Exposes the chamfer operator through VekIPGMChamferTool, on top of the connect tool wrapper.
 * Values, type and modes pass through To to the operator, and the queries bring its answers back
 * without keeping a copy in this class.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMChamferTool.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

class VekIPGMChamferToolImpl : public VekForwarding<VekIPGMChamferToolImpl, VekIPGMChamferTool, IID_VekIPGMChamferTool,
                                                    VekChamferTool, VekIPGMConnectToolImpl> {
 public:
  using VekForwarding::VekForwarding;

  double GetFirstValue() const override { return To(&Op::GetFirstValue); }
  double GetSecondValue() const override { return To(&Op::GetSecondValue); }
  void SetConfig(VekSoftwareConfiguration* configuration) override { To(&Op::SetConfig, configuration); }
  void SetType(int type) override { To(&Op::SetType, type); }
  void SetFirstValue(double value) override { To(&Op::SetFirstValue, value); }
  void SetSecondValue(double value) override { To(&Op::SetSecondValue, value); }
  /* This spelling is shared by the interface and the operator, so renaming it here alone would
     break both the override and the member pointer. */
  void SetBadShapeStaus(bool status) override { To(&Op::SetBadShapeStaus, status); }
  bool GetBadShapeStatus() const override { return To(&Op::GetBadShapeStatus); }
  /* Takes no argument, so a call can request the mode but cannot pass false. */
  void SetApproxChamferMode() override { To(&Op::SetApproxChamferMode); }
  bool GetStatusOfApproxChamferMode() const override { return To(&Op::GetStatusOfApproxChamferMode); }
  void SetOriginalChamferValues(double first, double second) override {
    To(&Op::SetOriginalChamferValues, first, second);
  }
  /* Both values come back through the references, in the order the setter takes them. */
  void GetOriginalChamferValues(double& first, double& second) const override {
    To(&Op::GetOriginalChamferValues, first, second);
  }
};

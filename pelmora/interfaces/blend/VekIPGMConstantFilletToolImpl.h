/*
 * Lets callers of VekIPGMConstantFilletTool drive a VekConstantFilletTool: each call goes through
 * To to the operator method of the same name, and nothing is stored here.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMConstantFilletTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

class VekIPGMConstantFilletToolImpl
    : public VekForwarding<VekIPGMConstantFilletToolImpl, VekIPGMConstantFilletTool, IID_VekIPGMConstantFilletTool,
                           VekConstantFilletTool, VekIPGMConnectToolImpl> {
 public:
  using VekForwarding::VekForwarding;

  /* Units and range are the operator's affair: the value goes on as given. */
  void SetRadius(double radius) override { To(&Op::SetRadius, radius); }
  double GetRadius() override { return To(&Op::GetRadius); }
  void SetConicalSection(double parameter) override { To(&Op::SetConicalSection, parameter); }
  void SetG2Section() override { To(&Op::SetG2Section); }
  double GetConicParameter() override { return To(&Op::GetConicParameter); }
};

/*
 * Forwards the calls for radius and section to the wrapped VekConstantFilletTool; what it shares
 * with other connect tools comes from the base template VekConnectToolItfImplementation. No value
 * is kept here, so a getter reports what the tool answers at that moment.
 */
#pragma once

#include "VekIPGMConstantFilletTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

class VekIPGMConstantFilletToolImpl
    : public VekConnectToolItfImplementation<VekIPGMConstantFilletToolImpl, VekIPGMConstantFilletTool,
                                             VekConstantFilletTool> {
 public:
  using VekConnectToolItfImplementation::VekConnectToolItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMConstantFilletTool_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMConstantFilletTool_MetaClass(); }

  void SetRadius(double radius) override {
    Call([&](VekConstantFilletTool& tool) { tool.SetRadius(radius); });
  }
  double GetRadius() override {
    return Call([](VekConstantFilletTool& tool) { return tool.GetRadius(); });
  }
  /* The number goes on without a range check; the tool decides what it accepts. */
  void SetConicalSection(double parameter) override {
    Call([&](VekConstantFilletTool& tool) { tool.SetConicalSection(parameter); });
  }
  void SetG2Section() override {
    Call([](VekConstantFilletTool& tool) { tool.SetG2Section(); });
  }
  double GetConicParameter() override {
    return Call([](VekConstantFilletTool& tool) { return tool.GetConicParameter(); });
  }
};

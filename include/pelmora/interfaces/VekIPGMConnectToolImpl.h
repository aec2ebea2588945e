/*
 * Forwards calls on an interface to a wrapped blend tool, in two layers. The template holds the
 * overrides and gives Call a lambda that gets the tool as Wrapped&; the class at the end fills in
 * the general interface and tool. Another tool can use the same template with its own type,
 * against which the calls are then resolved.
 */
#pragma once

#include "VekIPGMConnectTool.h"
#include "VekOperatorItfImplementation.h"
#include "pelmora/blend/VekConnectTool.h"

// What the protected interfaces of all blend tools share: each call goes to the tool.
template <class Self, class Interface, class Wrapped>
class VekConnectToolItfImplementation : public VekIPGMOperatorImplementation<Self, Interface, Wrapped> {
  using Base = VekIPGMOperatorImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  int GetType() override {
    return this->Call([](Wrapped& tool) { return tool.GetType(); });
  }
  void SetOriginCurveSupport(VekSurface* surface, int orientation) override {
    this->Call([&](Wrapped& tool) { tool.SetOriginCurveSupport(surface, orientation); });
  }
  // Both arguments are captured by reference, so what the tool assigns reaches the caller's
  // variables.
  void GetOriginCurveSupport(VekSurface*& surface, int& orientation) override {
    this->Call([&](Wrapped& tool) { tool.GetOriginCurveSupport(surface, orientation); });
  }
  VekGeoQBRScaleManager* GetScaleManager() override {
    return this->Call([](Wrapped& tool) { return tool.GetScaleManager(); });
  }
  void SetScaleManager(VekGeoQBRScaleManager* owned) override {
    this->Call([&](Wrapped& tool) { tool.SetScaleManager(owned); });
  }
  int GetSectionType() override {
    return this->Call([](Wrapped& tool) { return tool.GetSectionType(); });
  }
};

// The protected interface of any blend tool.
class PELMORA_EXPORT VekIPGMConnectToolImpl
    : public VekConnectToolItfImplementation<VekIPGMConnectToolImpl, VekIPGMConnectTool, VekConnectTool> {
 public:
  using VekConnectToolItfImplementation::VekConnectToolItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMConnectTool_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIPGMConnectTool_MetaClass(); }
  // Names the template through this class, so that code given only the class can build the same
  // forwarding for another interface and tool.
  template <class S, class I, class W>
  using Forwards = VekConnectToolItfImplementation<S, I, W>;
};

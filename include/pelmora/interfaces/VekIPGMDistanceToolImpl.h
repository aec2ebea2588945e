/*
 * Passes calls on a distance tool's protected interface to the tool. The overrides sit in a
 * template over the implementing class, the interface and the tool, so a more special tool reuses
 * them with its own types; the concrete class binds them to VekDistanceTool.
 */
#pragma once

#include "VekIPGMDistanceTool.h"
#include "VekOzmItfImplementation.h"
#include "pelmora/blend/VekDistanceTool.h"

// What the protected interfaces of all distance tools share: each call goes to the tool.
template <class Self, class Interface, class Wrapped>
class VekDistanceToolItfImplementation : public VekOzmItfImplementation<Self, Interface, Wrapped> {
  using Base = VekOzmItfImplementation<Self, Interface, Wrapped>;

 public:
  using Base::Base;
  // The lambda takes a non-const Wrapped&, so even a const call reaches the tool as an object that
  // can change: const covers the interface, not the tool.
  short GetType() const override {
    return this->Call([](Wrapped& tool) { return tool.GetType(); });
  }
  VekCompositeLaw* GetCompositeLaw() const override {
    return this->Call([](Wrapped& tool) { return tool.GetCompositeLaw(); });
  }
  VekCompositeLaw* GetLaw() const override {
    return this->Call([](Wrapped& tool) { return tool.GetLaw(); });
  }
  short GetSide() const override {
    return this->Call([](Wrapped& tool) { return tool.GetSide(); });
  }
  void SetSide(short side) override {
    this->Call([&](Wrapped& tool) { tool.SetSide(side); });
  }
};

// The protected interface of any distance tool.
class PELMORA_EXPORT VekIPGMDistanceToolImpl
    : public VekDistanceToolItfImplementation<VekIPGMDistanceToolImpl, VekIPGMDistanceTool, VekDistanceTool> {
 public:
  using VekDistanceToolItfImplementation::VekDistanceToolItfImplementation;
  static const VekOzmItfMetaClass& VekIPGMDistanceTool_MetaClass();
  // The same record under a name that does not contain the interface's, so that templates can ask
  // for it.
  static const VekOzmItfMetaClass& Record() { return VekIPGMDistanceTool_MetaClass(); }
  template <class S, class I, class W>
  using Forwards = VekDistanceToolItfImplementation<S, I, W>;
};

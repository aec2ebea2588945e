/*
 * Lets code that holds only the interface query a distance tool: each override passes Call a small
 * function that receives the wrapped tool, and what it returns goes back to the caller.
 */
#pragma once

#include "VekIOzmDistanceTool.h"
#include "VekOzmItfImplementation.h"
#include "pelmora/blend/VekDistanceTool.h"

// The public interface of a host's distance tool.
class PELMORA_EXPORT VekIOzmDistanceToolImpl
    : public VekOzmItfImplementation<VekIOzmDistanceToolImpl, VekIOzmDistanceTool, VekDistanceTool> {
 public:
  using VekOzmItfImplementation::VekOzmItfImplementation;
  static const VekOzmItfMetaClass& VekIOzmDistanceTool_MetaClass();
  static const VekOzmItfMetaClass& Record() { return VekIOzmDistanceTool_MetaClass(); }

  short GetType() const override {
    return Call([](VekDistanceTool& tool) { return tool.GetType(); });
  }
  // Answers with the tool's GetLaw(), whereas the protected interface calls the tool's
  // GetCompositeLaw() under this name.
  VekCompositeLaw* GetCompositeLaw() const override {
    return Call([](VekDistanceTool& tool) { return tool.GetLaw(); });
  }
  short GetSide() const override {
    return Call([](VekDistanceTool& tool) { return tool.GetSide(); });
  }
};

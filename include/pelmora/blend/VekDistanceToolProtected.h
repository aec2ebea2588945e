#pragma once

#include "VekLists.h"
#include "VekMathFunctionGeneral.h"
#include "pelmora/blend/VekDistanceTool.h"

class VekSoftwareConfiguration;

// A distance tool that can store a function of the host, for example the position of the parallel. Only the derived
// class of the host computes and reads it.
class PELMORA_EXPORT VekDistanceToolProtected : public VekDistanceTool {
 public:
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekDistanceToolProtected_MetaClass() { return StaticMetaClass(); }

  virtual void ComputeExplicitFunction(VekSoftwareConfiguration*, VekGeoFactory*, VekParallelConnectTool*,
                                       VekRawColldouble&) {}
  void RemoveExpliFunction() { explicitFunction_.reset(); }

 protected:
  VekDistanceToolProtected(VekGeoFactory* factory, VekCompositeLaw* law) : VekDistanceTool(factory, law) {}
  VekDistanceToolProtected(VekGeoFactory* factory, VekLaw* law) : VekDistanceTool(factory, law) {}

  std::shared_ptr<VekMathFunctionGeneral> explicitFunction_;  // shared with copies of the tool
};

#pragma once

#include "VekLists.h"
#include "VekMathFunctionGeneral.h"
#include "pelmora/blend/VekDistanceTool.h"

class VekSoftwareConfiguration;

// A distance tool that keeps a function of its own, such as where the parallel lies. Only the host that derives it
// computes and reads one.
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

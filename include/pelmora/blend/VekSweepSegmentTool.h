#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a swept surface whose sections are straight: each touches a surface, and touches another one or ends on a
// curve. CreateConnect for two surfaces and a curve, or for a surface and two curves, takes it
// (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekSweepSegmentTool : public VekConnectTool {
 public:
  VekSweepSegmentTool();

  int GetType() const override { return VekSweepSegmentToolType; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
};

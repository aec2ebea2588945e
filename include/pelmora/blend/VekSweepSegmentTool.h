#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a swept surface whose sections are straight.
class PELMORA_EXPORT VekSweepSegmentTool : public VekConnectTool {
 public:
  VekSweepSegmentTool();

  int GetType() const override { return VekSweepSegmentToolType; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
};

#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a swept surface whose sections are circles of constant radius. They lead from a surface to a curve, such as
// the crest of a thread; from one surface to another, only VekSweepSegmentTool leads.
class PELMORA_EXPORT VekSweepCircleTool : public VekConnectTool {
 public:
  explicit VekSweepCircleTool(double radius);

  int GetType() const override { return VekSweepCircleToolType; }
  double GetRadius() const { return radius_; }

  int GetCutterDimension(CutterType) const override { return 14; }
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  double radius_;
};

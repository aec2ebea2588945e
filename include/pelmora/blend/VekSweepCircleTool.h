#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Describes a swept surface whose sections are circles of constant radius: each touches a surface and ends on a curve.
// CreateConnect for a surface and two curves takes it (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekSweepCircleTool : public VekConnectTool {
 public:
  explicit VekSweepCircleTool(double radius);

  int GetType() const override { return VekSweepCircleToolType; }
  double GetRadius() const { return radius_; }

  int GetCutterDimension(CutterType) const override { return 14; }
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  double radius_;
};

#pragma once

#include "pelmora/blend/VekConnectTool.h"

class VekCurve;

// Describes a fillet with circular sections that ends on a given curve. The sections lie in planes across a spine.
class PELMORA_EXPORT VekHoldCurveCircleFilletTool : public VekConnectTool {
 public:
  VekHoldCurveCircleFilletTool(VekSoftwareConfiguration* configuration, VekCurve* circleSpine);  // borrowed

  int GetType() const override { return VekHoldCurveCircleFilletToolType; }
  VekCurve* GetCircleSpine() const { return circleSpine_; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve* const circleSpine_;
};

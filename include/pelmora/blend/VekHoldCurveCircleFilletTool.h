#pragma once

#include "pelmora/blend/VekConnectTool.h"

class VekCurve;

// A fillet of circular sections that ends on a given curve; the sections stand across a spine.
class PELMORA_EXPORT VekHoldCurveCircleFilletTool : public VekConnectTool {
 public:
  VekHoldCurveCircleFilletTool(VekSoftwareConfiguration* configuration, VekCurve* circleSpine);  // borrowed

  int GetType() const override { return VekHoldCurveCircleFilletToolType; }
  VekCurve* GetCircleSpine() const { return circleSpine_; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  VekCurve* const circleSpine_;
};

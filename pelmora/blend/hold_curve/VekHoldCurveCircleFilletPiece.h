#pragma once

#include "VekArcPiece.h"

class VekHoldCurveCircleFilletTool;

// A piece of a blend whose sections are circles across the tool's spine.
class VekHoldCurveCircleFilletPiece : public VekArcPiece {
 public:
  VekHoldCurveCircleFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                const VekBlendKind& kind, const VekConnectSupport* supports,
                                const VekHoldCurveCircleFilletTool& tool, int rest, VekBlendArc arc);
  bool IsTwistDetectionPertinent() const override;  // only up to an edge

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};

#pragma once

#include "VekArcPiece.h"

class VekHoldCurveFilletTool;

// A piece of a fillet whose radius follows a curve that holds it.
class VekHoldCurveFilletPiece : public VekArcPiece {
 public:
  VekHoldCurveFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                          const VekBlendKind& kind, const VekConnectSupport* supports,
                          const VekHoldCurveFilletTool& tool, int rest, VekBlendArc arc);
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;  // of the ball

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};

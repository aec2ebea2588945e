#pragma once

#include "VekArcPiece.h"

class VekVariableCircleFilletTool;

// A piece of a fillet whose sections stand across a spine.
class VekVariableCircleFilletPiece : public VekArcPiece {
 public:
  VekVariableCircleFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                               const VekBlendKind& kind, const VekConnectSupport* supports,
                               const VekVariableCircleFilletTool& tool, int rest, VekBlendArc arc);
  bool IsTwistDetectionPertinent() const override;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;

 private:
  const VekVariableCircleFilletTool& fillet_;
};

#pragma once

#include "VekArcPiece.h"

class VekVariableChordalFilletTool;

// A piece of a fillet between two surfaces whose contacts are a distance apart that varies along a spine.
class VekVariableChordalFilletPiece : public VekArcPiece {
 public:
  VekVariableChordalFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                const VekBlendKind& kind, const VekConnectSupport* supports,
                                const VekVariableChordalFilletTool& tool, int rest, VekBlendArc arc);
  bool IsTwistDetectionPertinent() const override;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;

 private:
  const VekVariableChordalFilletTool& fillet_;
};

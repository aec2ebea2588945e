#pragma once

#include "VekArcPiece.h"

class VekChordalFilletTool;

// A piece of a fillet whose contacts are a constant distance apart.
class VekChordalFilletPiece : public VekArcPiece {
 public:
  VekChordalFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                        const VekBlendKind& kind, const VekConnectSupport* supports, const VekChordalFilletTool& tool,
                        int configuration, VekBlendArc arc);

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};

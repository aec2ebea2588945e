#pragma once

#include "VekArcPiece.h"

class VekConstantFilletTool;

// A piece of a fillet of constant radius, whatever its supports.
class VekConstantFilletPiece : public VekArcPiece {
 public:
  VekConstantFilletPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                         const VekBlendKind& kind, const VekConnectSupport* supports, const VekConstantFilletTool& tool,
                         int rest, VekBlendArc arc);

 protected:
  VekSurface* CreateArcSurface(const VekBlendArc& rows, int& orientation) override;
};

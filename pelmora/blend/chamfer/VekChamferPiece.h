#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

class VekChamferTool;

// A piece of a chamfer between two surfaces.
class VekChamferPiece : public VekConnectPieceCx2 {
 public:
  VekChamferPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
                  const VekConnectSupport* supports, const VekChamferTool& tool, int configuration, VekBlendArc arc);
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  const VekChamferTool& chamfer_;
};

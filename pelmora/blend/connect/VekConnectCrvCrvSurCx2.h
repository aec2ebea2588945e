#pragma once

#include "VekConnectCx2.h"
#include "VekConnectEdge.h"

// Blends two edges and a surface: drafts that leave the edges and meet on the surface.
class VekConnectCrvCrvSurCx2 : public VekConnectCx2 {
 public:
  VekConnectCrvCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectEdge& first,
                         const VekConnectEdge& second, VekSurface* surface, VekIPGMConnectTool* tool);
  ~VekConnectCrvCrvSurCx2() override;
  const VekString* GetOperatorId() override;

 protected:
  bool CompleteInput(VekBlendInput& input) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  const VekConnectEdge edges_[2];
};

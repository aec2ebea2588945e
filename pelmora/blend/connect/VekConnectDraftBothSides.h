#pragma once

#include "VekConnectCx2.h"
#include "VekConnectEdge.h"

// Two drafts that meet on a common surface: they leave two edges, or touch two surfaces.
class VekConnectDraftBothSides : public VekConnectCx2 {
 public:
  VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectEdge& first,
                           const VekConnectEdge& second, VekSurface* common, VekIPGMConnectTool* tool);
  VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                           int firstSide, VekSurface* second, int secondSide, VekSurface* common,
                           VekIPGMConnectTool* tool);
  ~VekConnectDraftBothSides() override;
  const VekString* GetOperatorId() override;

 protected:
  bool CompleteInput(VekBlendInput& input) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  const VekConnectEdge edges_[2];  // empty between surfaces
};

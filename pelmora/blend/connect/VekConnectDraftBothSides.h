#pragma once

#include "VekConnectEdge.h"
#include "VekConnectThreeCx2.h"

// Two drafts that meet on a common surface, the third support: they leave two edges, or touch two surfaces.
class VekConnectDraftBothSides : public VekConnectThreeCx2 {
 public:
  // Edges: null between surfaces.
  VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                           const VekConnectSupport* supports, const VekConnectEdge* edges, VekIPGMConnectTool* tool);
  const VekString* GetOperatorId() override;

 protected:
  bool CompleteInput(VekBlendInput& input) const override;
  void AddInputGeometry(VekGeometryPack& pack) const override;
  void WriteInputData(VekOzmStream& stream) const override;

 private:
  const VekConnectEdge edges_[2];
};

/*
 * Builds the blend driver for two drafts on a common third support and restores it from a replay
 * stream. The first edge's curve decides between the two operator names and whether the edges
 * enter the blend input. Recording adds the face curves to the pack and writes their records, and
 * the loader reads them back in the same edge and face order before it makes the driver.
 */
#include "VekConnectDraftBothSides.h"

#include "VekConnectComputer.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekString.h"
#include "pelmora/framework/VekReplayLoader.h"

// The edge array is copied, so the loader can pass a local one. Without it both entries have a
// null curve, which marks a blend between surfaces.
VekConnectDraftBothSides::VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekConnectSupport* supports, const VekConnectEdge* edges,
                                                   VekIPGMConnectTool* tool)
    : VekConnectThreeCx2(factory, configuration, supports, tool),
      edges_{edges ? edges[0] : VekConnectEdge(), edges ? edges[1] : VekConnectEdge()} {}

const VekString* VekConnectDraftBothSides::GetOperatorId() {
  static const VekString surfaces("VekConnectDraftBothSides"), edges("VekConnectDraftBothSidesNtrlNtrl");
  return edges_[0].curve ? &edges : &surfaces;
}

bool VekConnectDraftBothSides::CompleteInput(VekBlendInput& input) const {
  if (edges_[0].curve) input.edges = edges_;
  return true;
}

// --- Replay

void VekConnectDraftBothSides::AddInputGeometry(VekGeometryPack& pack) const {
  for (const VekConnectEdge& edge : edges_) edge.AddFaces(pack);
}

void VekConnectDraftBothSides::WriteInputData(VekOzmStream& stream) const {
  for (const VekConnectEdge& edge : edges_) edge.WriteFaces(stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectDraftBothSides(VekOzmStream& stream, short, short) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 3 || !input.supports[2].surface) return nullptr;
  VekConnectEdge edges[2];
  // Face records are read for surfaces too, because WriteInputData writes them for both edges in
  // either case.
  for (int i = 0; i < 2; ++i) {
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    if (!edges[i].ReadFaces(stream, input.pack)) return nullptr;
  }
  // One support that is just a curve and one that is just a surface fit neither kind, so nothing
  // is loaded.
  const bool hasEdges = edges[0].curve && edges[1].curve;
  if (!hasEdges && !(input.supports[0].surface && input.supports[1].surface)) return nullptr;
  auto driver = std::make_unique<VekConnectDraftBothSides>(input.factory, input.configuration, input.supports,
                                                           hasEdges ? edges : nullptr, input.tool);
  driver->TakeInput(input);
  return driver.release();
}
static const VekReplayLoader surfaces("VekConnectDraftBothSides", &VekLoadVekConnectDraftBothSides);
static const VekReplayLoader edges("VekConnectDraftBothSidesNtrlNtrl", &VekLoadVekConnectDraftBothSides);

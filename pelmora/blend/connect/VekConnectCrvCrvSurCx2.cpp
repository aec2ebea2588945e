/*
 * Sets up a blend between two edges and a surface and carries it through replays. The edges become
 * supports 0 and 1 and the surface support 2, an order that the loader expects too. The
 * constructor locks the curves and the surface itself, and the destructor gives back exactly these
 * locks.
 */
#include "VekConnectCrvCrvSurCx2.h"

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekString.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectCrvCrvSurCx2::VekConnectCrvCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekConnectEdge& first, const VekConnectEdge& second,
                                               VekSurface* surface, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::SurfaceCurveCurve), edges_{first, second} {
  for (int i = 0; i < 2; ++i) {
    supports_[i].kind = VekConnectSupport::kCurve, supports_[i].curve = edges_[i].curve, supports_[i].orientation = 0;
    VekLockCurve(edges_[i].curve, this);
  }
  supports_[2].SetSurface(surface, 1);
  VekLockSurface(surface, this);
}

VekConnectCrvCrvSurCx2::~VekConnectCrvCrvSurCx2() {
  // The results go first, while the geometry they were computed from is still locked.
  ForgetResults();
  for (const VekConnectEdge& edge : edges_) VekUnlockCurve(edge.curve, this);
  VekUnlockSurface(supports_[2].surface, this);
}

const VekString* VekConnectCrvCrvSurCx2::GetOperatorId() {
  // Made at the first call and kept, so the returned pointer stays valid. The text is the same as
  // the name the loader is registered under.
  static const VekString id("VekConnectDraftBothSidesNtrlNtrl");
  return &id;
}

bool VekConnectCrvCrvSurCx2::CompleteInput(VekBlendInput& input) const {
  input.edges = edges_;
  return true;
}

// --- Replay

void VekConnectCrvCrvSurCx2::AddInputGeometry(VekGeometryPack& pack) const {
  for (const VekConnectEdge& edge : edges_) edge.AddFaces(pack);
}

void VekConnectCrvCrvSurCx2::WriteInputData(VekOzmStream& stream) const {
  for (const VekConnectEdge& edge : edges_) edge.WriteFaces(stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectDraftBothSidesNtrlNtrl(VekOzmStream& stream, short, short) {
  VekConnectInput input;
  // The third support must be a surface, since the constructor locks it and makes a support of it.
  if (!input.Read(stream) || input.count != 3 || !input.supports[2].surface) return nullptr;
  VekConnectEdge edges[2];
  for (int i = 0; i < 2; ++i) {
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    // Faces are read edge by edge, in the order WriteInputData wrote them.
    if (!edges[i].curve || !edges[i].ReadFaces(stream, input.pack)) return nullptr;
  }
  auto driver = std::make_unique<VekConnectCrvCrvSurCx2>(input.factory, input.configuration, edges[0], edges[1],
                                                         input.supports[2].surface, input.tool);
  driver->TakeInput(input);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectDraftBothSidesNtrlNtrl", &VekLoadVekConnectDraftBothSidesNtrlNtrl);

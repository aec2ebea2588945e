#include "VekConnectDraftBothSides.h"

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekString.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectDraftBothSides::VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekConnectEdge& first, const VekConnectEdge& second,
                                                   VekSurface* common, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::SurfaceCurveCurve), edges_{first, second} {
  for (int i = 0; i < 2; ++i) {
    supports_[i].kind = VekConnectSupport::kCurve, supports_[i].curve = edges_[i].curve, supports_[i].orientation = 0;
    VekLockCurve(edges_[i].curve, this);
  }
  supports_[2].SetSurface(common, 1);
  VekLockSurface(common, this);
}

VekConnectDraftBothSides::VekConnectDraftBothSides(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* first, int firstSide, VekSurface* second, int secondSide,
                                                   VekSurface* common, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::SurfaceSurfaceSurface) {
  supports_[0].SetSurface(first, firstSide), supports_[1].SetSurface(second, secondSide);
  supports_[2].SetSurface(common, 1);
  for (int i = 0; i < 3; ++i) VekLockSurface(supports_[i].surface, this);
}

VekConnectDraftBothSides::~VekConnectDraftBothSides() {
  ForgetResults();
  for (int i = 0; i < 3; ++i) {
    if (supports_[i].curve) VekUnlockCurve(supports_[i].curve, this);
    if (supports_[i].surface) VekUnlockSurface(supports_[i].surface, this);
  }
}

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
  for (int i = 0; i < 2; ++i) {
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    if (!edges[i].ReadFaces(stream, input.pack)) return nullptr;
  }
  const VekConnectSupport *const a = &input.supports[0], *const b = &input.supports[1];
  VekSurface* const common = input.supports[2].surface;
  std::unique_ptr<VekConnectDraftBothSides> driver;
  if (edges[0].curve && edges[1].curve)
    driver = std::make_unique<VekConnectDraftBothSides>(input.factory, input.configuration, edges[0], edges[1], common,
                                                        input.tool);
  else if (a->surface && b->surface)
    driver = std::make_unique<VekConnectDraftBothSides>(input.factory, input.configuration, a->surface, a->orientation,
                                                        b->surface, b->orientation, common, input.tool);
  else
    return nullptr;
  driver->TakeInput(input);
  return driver.release();
}
static const VekReplayLoader surfaces("VekConnectDraftBothSides", &VekLoadVekConnectDraftBothSides);
static const VekReplayLoader edges("VekConnectDraftBothSidesNtrlNtrl", &VekLoadVekConnectDraftBothSides);

/*
 * Sets up a blend between two edges and carries it through replays. The constructor turns the
 * edges into the first two supports and locks them, and the base class does the rest, asking
 * CompleteInput for the edges and the limits of the spine, which are kept with the third support.
 * For a replay, WriteInputData and the loader at the end must handle the same items in the same
 * order.
 */
#include "VekConnectCrvCrvCx2.h"

#include "VekBlendInput.h"
#include "VekBlendKind.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectCrvCrvCx2::VekConnectCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekConnectEdge& first, const VekConnectEdge& second,
                                         VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::CurveCurve), edges_{first, second} {
  for (int i = 0; i < 2; ++i)
    supports_[i].kind = VekConnectSupport::kCurve, supports_[i].curve = edges_[i].curve, supports_[i].orientation = 0;
  for (int i = 0; i < 2; ++i) supports_[i].SetFaces(edges_[i]);
  HoldOnFace(first);
  LockSupports();
}

VekConnectCrvCrvCx2::~VekConnectCrvCrvCx2() { ForgetResults(); }

const VekString* VekConnectCrvCrvCx2::GetOperatorId() { return VekIdOf<"VekConnectCrvCrv">(); }

bool VekConnectCrvCrvCx2::CompleteInput(VekBlendInput& input) const {
  // Lends the member itself, not a copy, so the input must not be used after this object is gone.
  input.edges = edges_;
  if (supports_[2].hasLimits) input.spineLimits = supports_[2].crvLimits;
  return true;
}

void VekConnectCrvCrvCx2::Dump(VekOzmOutput& out) {
  VekConnectCx2::Dump(out);
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) {
      const VekConnectEdge::OnFace& face = edges_[i].faces[k];
      const char* const name = k == 0 ? "_In" : "_Out";
      if (face.curve)
        out << name << "PCurve :" << i << "\n"
            << face.curve->IsA() << "_" << face.curve->GetPersistentTag() << "\n"
            << name << "SurfOrientation :" << face.orientation << "\n"
            << name << "PCurveSide :" << face.side << "\n";
    }
  // An edge is listed as covered as soon as one of its two faces has a side other than 0.
  for (int i = 0; i < 2; ++i)
    if (edges_[i].faces[0].side != 0 || edges_[i].faces[1].side != 0) out << "_FirstIsCovered[" << i << "]\n";
}

// --- Replay

void VekConnectCrvCrvCx2::AddInputGeometry(VekGeometryPack& pack) const {
  for (const VekConnectEdge& edge : edges_) edge.AddFaces(pack);
}

void VekConnectCrvCrvCx2::WriteInputData(VekOzmStream& stream) const {
  for (const VekConnectEdge& edge : edges_) edge.WriteFaces(stream);
  // The loader tests the same condition before it reads the limits. If the two differed,
  // everything read afterwards would be out of step.
  if (supports_[0].onFace) WriteSpineLimits(stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvCrv(VekOzmStream& stream, short, short version) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 2) return nullptr;
  VekConnectEdge edges[2];
  for (int i = 0; i < 2; ++i) {
    // A curve of another type gives null here, and the loading stops without a driver.
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    if (!edges[i].curve || !edges[i].ReadFaces(stream, input.pack)) return nullptr;
  }
  auto driver =
      std::make_unique<VekConnectCrvCrvCx2>(input.factory, input.configuration, edges[0], edges[1], input.tool);
  driver->TakeInput(input);
  if (input.supports[0].onFace) driver->ReadSpineLimits(stream, input.scale);
  driver->ReadSupportIndices(stream, version);
  // The caller takes over the driver. Until here an early exit would delete it.
  return driver.release();
}
static const VekReplayLoader loader("VekConnectCrvCrv", &VekLoadVekConnectCrvCrv);

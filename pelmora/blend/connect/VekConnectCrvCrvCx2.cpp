#include "VekConnectCrvCrvCx2.h"

#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekConnectComputer.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekLockCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekString.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectCrvCrvCx2::VekConnectCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekConnectEdge& first, const VekConnectEdge& second,
                                         VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::CurveCurve), edges_{first, second} {
  for (int i = 0; i < 2; ++i) {
    supports_[i].kind = VekConnectSupport::kCurve, supports_[i].curve = edges_[i].curve, supports_[i].orientation = 0;
    VekLockCurve(edges_[i].curve, this);
  }
}

VekConnectCrvCrvCx2::~VekConnectCrvCrvCx2() {
  ForgetResults();
  for (const VekConnectEdge& edge : edges_) VekUnlockCurve(edge.curve, this);
}

const VekString* VekConnectCrvCrvCx2::GetOperatorId() {
  static const VekString id("VekConnectCrvCrv");
  return &id;
}

bool VekConnectCrvCrvCx2::ReportInit(VekGeometry*, int support, double* point, double& param, uchar& unmoved,
                                     const VekCrvLimits*) {
  if (!point) {
    VekOzmnull();
    return false;
  }
  bool isUnmoved;
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer();
  if (!computer || !computer->ReportInit(nullptr, VekCrvLimits(), support, point, param, isUnmoved)) return false;
  unmoved = isUnmoved;
  VekMathSetOfPointsND start(computer->GetLayout().unknowns);
  start.AddPoint(point);
  SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  return true;
}

bool VekConnectCrvCrvCx2::CompleteInput(VekBlendInput& input) const {
  input.edges = edges_;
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
  for (int i = 0; i < 2; ++i)
    if (edges_[i].faces[0].side != 0 || edges_[i].faces[1].side != 0) out << "_FirstIsCovered[" << i << "]\n";
}

// --- Replay

void VekConnectCrvCrvCx2::AddInputGeometry(VekGeometryPack& pack) const {
  for (const VekConnectEdge& edge : edges_)
    for (const VekConnectEdge::OnFace& face : edge.faces)
      if (face.curve) pack.AddCurve(face.curve);
}

void VekConnectCrvCrvCx2::WriteInputData(VekOzmStream& stream) const {
  for (const VekConnectEdge& edge : edges_)
    for (const VekConnectEdge::OnFace& face : edge.faces) {
      stream.WriteBoolean(face.curve != nullptr);
      stream.WriteLong(face.orientation), stream.WriteLong(face.side);
    }
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvCrv(VekOzmStream& stream, short, short) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 2) return nullptr;
  VekConnectEdge edges[2];
  for (int i = 0; i < 2; ++i) {
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    if (!edges[i].curve) return nullptr;
    for (VekConnectEdge::OnFace& face : edges[i].faces) {
      uchar isThere;
      stream.ReadBoolean(isThere);
      stream.ReadLong(face.orientation), stream.ReadLong(face.side);
      if (isThere && !(face.curve = dynamic_cast<VekPCurve*>(input.pack.GetCurve()))) return nullptr;
    }
  }
  auto driver =
      std::make_unique<VekConnectCrvCrvCx2>(input.factory, input.configuration, edges[0], edges[1], input.tool);
  driver->TakeInput(input);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectCrvCrv", &VekLoadVekConnectCrvCrv);

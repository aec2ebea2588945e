// The record of the search for a section, its checks and its dumps.

#include <cmath>

#include "VekConnectToolNames.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectStartInPlaneBase.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasSpineLimits = 2, kNewest = 2 };

}  // namespace

using Start = VekConnectStartInPlaneBase;
using ScaleManager = VekGeoQBRScaleManager;

const VekString* Start::GetOperatorId() { return VekIdOf<"VekConnectStartInPlane">(); }

// The loader below reads the items back in exactly this order: configuration, tool, geometry, side
// and edge parameter of each support, place, spine limits. A change here needs the same change
// there, and a new version if older records are to stay readable.
void Start::WriteInput(VekOzmStream& stream) {
  if (!tool_) return VekOzmnull();
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  auto* const tool = const_cast<VekConnectTool*>(tool_);
  short level, version;
  VekExtOzmReplay* const replay = tool->IsRecordable(level, version);
  {
    // The block ends the scaling right after the tool is saved, so that the geometry below is
    // written outside it.
    const VekConnectTool::ModelScale scaled(GetModelTolerance().Scale());
    replay->VekSaveOzmReplay(tool, stream, 999, 1, 0, nullptr);
  }
  replay->Release();
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (const Support& support : supports_) {
    pack.AddSurface(support.surface, support.limits);
    pack.AddCurve(support.edge);
  }
  pack.Stream(stream);
  for (const Support& support : supports_) {
    stream.WriteLong(support.side);
    // The parameter is written only for supports with an edge. The loader decides from the number
    // of curves in the pack whether to read it.
    if (support.edge) stream.WriteCrvParam(support.place, support.edge);
  }
  stream.WritePoint(place_);
  // The flag tells the loader whether two more numbers follow, low end first.
  stream.WriteBoolean(!spineLimits_.IsEmpty());
  if (spineLimits_.IsEmpty()) return;
  stream.WriteDouble(spineLimits_.GetLowParam()), stream.WriteDouble(spineLimits_.GetHighParam());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectStartInPlane(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The configuration is set just for the loading of the tool and cleared before any early return,
  // so it can't leak into tools created later.
  VekConnectToolSetCreationConfig(configuration);
  VekExtOzmReplay* const recorded = VekExtOzmReplay::VekLoadOzmReplay(stream);
  VekConnectToolSetCreationConfig(nullptr);
  auto* const tool = recorded ? dynamic_cast<VekConnectTool*>(recorded->GetOperator()) : nullptr;
  if (VekReportIf(!tool)) return nullptr;
  // The operator built below gets the tool as a borrowed pointer without `owned`, so it won't
  // release it. The replay context is told to delete it instead.
  if (stream.GetReplayContext()) stream.GetReplayContext()->AddToolsToDelete(recorded);
  VekPackedInput input(stream, configuration);
  const int count = input.pack.GetNumberOfSurfaces(), edges = input.pack.GetNumberOfCurves();
  // Either no support has an edge or each has one: three surfaces with two curves are refused.
  if (!input.factory || count < 2 || count > 3 || (edges != 0 && edges != count)) return nullptr;
  ScaleManager* const scale = input.scale.get();
  std::vector<Start::Support> supports;
  for (int i = 0; i < count; ++i) {
    Start::Support support{nullptr, 1, {}};
    support.surface = input.pack.GetSurface(support.limits);
    stream.ReadLong(support.side);
    if (edges > 0) {
      support.edge = dynamic_cast<VekPCurve*>(input.pack.GetCurve());
      ScaleManager::ReadCrvParam(scale, stream, support.edge, support.place);
    }
    supports.push_back(support);
  }
  const VekMathPoint place = ScaleManager::ReadPoint(scale, stream);
  // If the supports have edges, the constructor replaces the place just read by the point on the
  // first edge.
  auto start = std::make_unique<Start>(input.factory, configuration, std::move(supports), place, tool);
  // The version is tested first because records before version 2 hold no flag, and reading one
  // would take bytes that belong to something else.
  if (version >= kHasSpineLimits && stream.Read<bool>()) {
    double ends[2];
    for (double& end : ends) ScaleManager::ReadDouble(scale, stream, 1, end);
    start->SetSpineLimits(VekCrvLimits(ends[0], ends[1], nullptr));
  }
  return input.HandOver(std::move(start));
}
// One loader serves all five names, as the record itself tells how many supports there are and
// whether they have edges. GetOperatorId returns the first name, so new records go under that one,
// and it alone is registered with the newest version.
static const VekReplayLoader loaders[] = {{"VekConnectStartInPlane", &VekLoadVekConnectStartInPlane, kNewest},
                                          {"VekConnectStartInPlane3D", &VekLoadVekConnectStartInPlane},
                                          {"VekVariableConnectStartInPlane", &VekLoadVekConnectStartInPlane},
                                          {"VekVariableConnectStartInPlane3D", &VekLoadVekConnectStartInPlane},
                                          {"VekTritangentConnectStartInPlane3D", &VekLoadVekConnectStartInPlane}};

// All three values are written even when nothing was found, so the readers can take them in
// without looking at the diagnostic first.
void Start::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(diagnostic_);
  stream.WriteDouble(radius_);
  stream.WritePoint(centre_);
}

// Returns 1 if the record agrees with this run and 0 if not. The whole record is read before the
// first return, so the stream ends up at the same position in every case.
uchar Start::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  int diagnostic;
  double radius;
  VekMathPoint centre;
  stream.ReadLong(diagnostic), stream.ReadDouble(radius), stream.ReadPoint(centre);
  if (diagnostic != diagnostic_) return 0;
  // Both runs found nothing, so the radius and the centre mean nothing and are not compared.
  if (diagnostic == kNothing) return 1;
  // The recorded lengths must be brought to the current scale before they are held against the
  // resolution. With a resolution of 0.001, radii of 5 and 5.0005 agree.
  if (scale) scale->ScaleDouble(radius), scale->ScalePoint(centre);
  const double resolution = GetFactory()->GetResolution();
  return std::fabs(radius - radius_) <= resolution && centre.DistanceTo(centre_) <= resolution;
}

// --- Dumps

void Start::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  // The tool is dereferenced below, so the dump stops here without one.
  if (!tool_) return;
  out << "Tool\t\t: " << VekConnectToolNames::Find(*tool_).type << "\nSupports\t\t: ";
  for (const Support& support : supports_)
    out << support.surface->IsA() << "_" << support.surface->GetPersistentTag() << " (side " << support.side << ") ";
  out << "\nPlace\t\t: " << place_.GetX() << " " << place_.GetY() << " " << place_.GetZ() << "\n";
}

// Shared by both DumpOutput methods, so that a fresh result and a recorded one read alike and can
// be compared line by line.
static void Tell(VekOzmOutput& out, int diagnostic, double radius, const VekMathPoint& centre) {
  out << "Diagnostic\t\t: "
      << (diagnostic == Start::kFound      ? "solution found"
          : diagnostic == Start::kOnlyNear ? "only an estimate"
                                           : "no solution has been found")
      << "\n";
  if (diagnostic == Start::kNothing) return;
  out << "Radius\t\t: " << radius << "\nCentre\t\t: " << centre.GetX() << " " << centre.GetY() << " " << centre.GetZ()
      << "\n";
}

void Start::DumpOutput(VekOzmOutput& out) { Tell(out, diagnostic_, radius_, centre_); }

void Start::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic;
  double radius;
  VekMathPoint centre;
  // Same order as in WriteOutput. Unlike ValidateOutput, this applies no scale and shows the
  // numbers as they were recorded.
  stream.ReadLong(diagnostic), stream.ReadDouble(radius), stream.ReadPoint(centre);
  Tell(out, diagnostic, radius, centre);
}

// The record of the search for the common contact of two fillets, its checks and its dumps.

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSphereReconverge.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasTools = 2, kNewest = 2 };

}  // namespace

using Op = VekConnectSphereReconverge;
using ScaleManager = VekGeoQBRScaleManager;

// The loader further down is registered under the same name, so the two must be changed together.
const VekString* Op::GetOperatorId() { return VekIdOf<"VekConnectSphereReconverge">(); }

// The order of these writes is the format of the record, and the load function reads in the same
// order. A change here needs a new version number and a branch for older records.
void Op::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The loader reads this number and drops it, but it keeps its place in the format.
  stream.WriteLong(1);
  stream.WriteBoolean(isExhaustive_);
  const VekConnectTool::ModelScale scaled(GetModelTolerance().Scale());
  for (VekConnectTool* tool : tools_) {
    if (!tool) return VekOzmnull();
    short level, version;
    VekExtOzmReplay* const replay = tool->IsRecordable(level, version);
    replay->VekSaveOzmReplay(tool, stream, 999, 1, 0, nullptr);
    // The replay object is needed just for writing this tool, so its reference is given back at
    // once.
    replay->Release();
  }
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  // The surfaces go in as supports 1, 2 and 3, and the loader takes them out in that order
  // together with their limits.
  for (const Support& support : supports_) pack.AddSurface(support.surface, support.limits);
  pack.Stream(stream);
  stream.WriteLong(sides_, 4);
  // Start parameters follow the geometry because reading them back requires the surface they lie
  // on.
  for (const Support& support : supports_) stream.WriteSurParam(support.start, support.surface);
  // Both items are written even when extending is off, which keeps the layout the same for either
  // mode.
  stream.WriteBoolean(isExtending_);
  stream.WriteShort(mustStay_, 3);
}

// Before version 2 records held the radii of two constant fillets in place of the tools.
static VekConnectTool* ReadTool(VekOzmStream& stream, short version) {
  VekExtOzmReplay* const context = stream.GetReplayContext();
  if (version < kHasTools) {
    const double radius = stream.Read<double>();
    auto* const tool = new VekConstantFilletTool(nullptr, radius);
    // The operator holds plain pointers to its tools and does not delete them, so the replay
    // context is asked to do it.
    if (context) context->AddToolsToDelete(tool);
    return tool;
  }
  VekExtOzmReplay* const recorded = VekExtOzmReplay::VekLoadOzmReplay(stream);
  if (VekReportIf(!recorded)) return nullptr;
  if (context) context->AddToolsToDelete(recorded);
  // A recorded operator that is not a connect tool yields null here, and the loader then gives up.
  return dynamic_cast<VekConnectTool*>(recorded->GetOperator());
}

// Rebuilds the operator from what WriteInput stored. It returns null if a tool cannot be read, if
// there is no factory or fewer than three surfaces, or if the two tools are of different kinds.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectSphereReconverge(VekOzmStream& stream, short,
                                                                            short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  stream.Read<int>();  // unused
  const bool isExhaustive = stream.Read<bool>();
  VekConnectTool* tools[2];
  for (VekConnectTool*& tool : tools) {
    VekConnectToolSetCreationConfig(configuration);
    tool = ReadTool(stream, version);
    // Reset before the null test, so that the setting does not outlast the reading of the tool on
    // either way out.
    VekConnectToolSetCreationConfig(nullptr);
    if (!tool) return nullptr;
  }
  VekPackedInput input(stream, configuration);
  if (!input.factory || input.pack.GetNumberOfSurfaces() < 3) return nullptr;
  VekSurface* surfaces[3];
  VekSurLimits limits[3];
  VekSurParam starts[3];
  for (int i = 0; i < 3; ++i) surfaces[i] = input.pack.GetSurface(limits[i]);
  int sides[4];
  stream.ReadLong(sides, 4);
  for (int i = 0; i < 3; ++i) ScaleManager::ReadSurParam(input.scale.get(), stream, surfaces[i], starts[i]);
  const bool isExtending = stream.Read<bool>();
  short mustStay[3];
  stream.ReadShort(mustStay, 3);

  // The types of the tools choose between the constant and the variable constructor. The middle
  // surface takes two sides, sides[1] for the first tool and sides[2] for the second.
  const auto make = [&](auto* tool1, auto* tool2) {
    return std::make_unique<Op>(input.factory, configuration, surfaces[0], sides[0], limits[0], starts[0], tool1,
                                surfaces[1], sides[1], sides[2], limits[1], starts[1], surfaces[2], sides[3], limits[2],
                                starts[2], tool2, isExhaustive);
  };
  std::unique_ptr<Op> op;
  auto* const constant1 = dynamic_cast<VekConstantFilletTool*>(tools[0]);
  auto* const constant2 = dynamic_cast<VekConstantFilletTool*>(tools[1]);
  auto* const variable1 = dynamic_cast<VekVariableFilletTool*>(tools[0]);
  auto* const variable2 = dynamic_cast<VekVariableFilletTool*>(tools[1]);
  // Both tools must be of one kind; a constant fillet paired with a variable one leaves op empty.
  if (constant1 && constant2) op = make(constant1, constant2);
  if (variable1 && variable2) op = make(variable1, variable2);
  if (!op) return nullptr;
  // The call itself switches extending on, so it must be left out when the record says no, even
  // though flags were read.
  if (isExtending) op->SetExtrapolationMode(mustStay);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekConnectSphereReconverge", &VekLoadVekConnectSphereReconverge, kNewest);

// The parameters are written whatever the status. The planes are not recorded, so they are not
// compared on replay either.
void Op::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(status_);
  for (int i = 0; i < 3; ++i) stream.WriteSurParam(results_[i], supports_[i].surface);
}

// Returns 1 if this run agrees with the record and 0 if not. The status must be equal, while the
// parameters may differ within the tolerance.
uchar Op::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  const int status = stream.Read<int>();
  if (status != status_) return 0;
  // Without a solution the recorded parameters mean nothing and are not compared.
  if (status == kNone) return 1;
  bool agrees = true;
  for (int i = 0; i < 3; ++i) {
    const VekSurParam recorded =
        ScaleManager::ReadSurParam(ScaleManager::GetScaleManager(this), stream, supports_[i].surface);
    // The reading stands outside this condition, so all three parameters are consumed even after a
    // mismatch.
    agrees = agrees && recorded.DistanceTo(results_[i]) <= tolerance_.Epsg();
  }
  return agrees;
}

// --- Dumps

// With a display, the place is shown on its support: red, green and blue for supports 1, 2 and 3.
static void Draw(const VekSurface* surface, const VekSurParam& param, int support) {
  if (!VekOzmDebug::VekOzmDebugUI(surface)) return;
  int colour[3] = {0, 0, 0};
  // The support counts from 0 here, so support 2 arrives as 1 and is drawn green.
  colour[support] = 15;
  VekOzmDebug::PutColor(surface, colour[0], colour[1], colour[2]);
  VekOzmDebug::Show(surface);
  VekGeoOpDebug::DrawPointOnSurface(surface, param, colour);
}

static void Tell(VekOzmOutput& out, const VekSurParam& param) {
  out << "U = " << param.GetParamU() << ", V = " << param.GetParamV() << "\n";
}

void Op::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "OzmLevel: " << GetOzmLevel(configuration_.Get(), "VekConnectSphereReconverge::Dump") << "\n";
  int i = 0;
  for (const Support& support : supports_) {
    out << "Init " << ++i << ":\n";
    if (!support.surface) return VekOzmnull();
    out << "  Surface:" << support.surface->IsA() << "_" << support.surface->GetPersistentTag() << "\n  Parameter: ";
    Tell(out, support.start);
    // The counter was already raised for the heading, hence the step back to an index from 0.
    Draw(support.surface, support.start, i - 1);
  }
  // Radii of variable fillets are known only after a run has found a solution, because
  // ComputeResults evaluates them at the solved spine places.
  out << "Tool 1:\n  Radius: " << radii_[0] << "\nTool 3:\n  Radius: " << radii_[1]
      << "\nOrientations: \n  1:   " << sides_[0] << "\n  1-2: " << sides_[1] << "\n  2-3: " << sides_[2]
      << "\n  3:   " << sides_[3] << "\nExtrapolMode: " << (isExtending_ ? "TRUE" : "FALSE") << "\n";
  // TRUE means that the support must stay as it is and may not be extended.
  for (i = 0; i < 3 && isExtending_; ++i)
    out << " _ExtrapolFlags[" << i << "]: " << (mustStay_[i] ? "TRUE" : "FALSE") << "\n";
}

static void Tell(VekOzmOutput& out, int status, const VekSurParam results[3]) {
  out << "Diagnostic = " << status << "\n";
  for (int i = 0; i < 3 && status != Op::kNone; ++i) {
    out << "Reconverged parameter " << i + 1 << ": ";
    Tell(out, results[i]);
  }
}

// Shows the result of this run. The overload below prints a recorded one in the same layout, so
// the two texts can be compared.
void Op::DumpOutput(VekOzmOutput& out) {
  Tell(out, status_, results_);
  for (int i = 0; i < 3 && status_ != kNone; ++i) Draw(supports_[i].surface, results_[i], i);
}

void Op::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int status = stream.Read<int>();
  // Read into local values, so dumping a record leaves the operator's own results untouched.
  VekSurParam recorded[3];
  for (int i = 0; i < 3 && status != kNone; ++i)
    ScaleManager::ReadSurParam(ScaleManager::GetScaleManager(this), stream, supports_[i].surface, recorded[i]);
  Tell(out, status, recorded);
}

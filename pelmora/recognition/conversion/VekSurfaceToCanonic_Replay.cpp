// The dumps of the conversion of surfaces, and its record.

#include <memory>
#include <string>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

using ScaleManager = VekGeoQBRScaleManager;

// Prints, records and replays a run of the surface recognition. WriteInput puts the arguments on a
// stream, and Read takes them off in the same order to build an operator that can run again, so
// both must change together. Of the result only the type name is recorded, and ValidateOutput
// compares it with the one found now. CheckOutput instead measures the present result against the
// tolerance.
const VekString* VekSurfaceToCanonic::GetOperatorId() { return VekIdOf<"VekSurfaceToCanonic">(); }
VekGeoOpTimer* VekSurfaceToCanonic::GetTimer() { return VekTimerOf<"VekSurfaceToCanonic">(); }

void VekSurfaceToCanonic::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  out << " OzmLevel = " << GetOzmLevel(configuration_.Get(), "") << "\n";
  int index = 0;
  // A null surface is printed with an empty type and tag 0, so a dump also works on input that
  // Read would reject.
  for (const Input& input : inputs_) {
    out << " Surface" << index++ << " = " << (input.surface ? input.surface->IsA() : "") << "_"
        << (input.surface ? input.surface->GetPersistentTag() : 0) << "\n";
    double u0, v0, u1, v1;
    // The extremities come as both low values, then both high ones; the print regroups them by
    // parameter.
    input.limits.GetExtremities(u0, v0, u1, v1);
    out << " Limits = [" << u0 << ", " << u1 << "] x [" << v0 << ", " << v1 << "]\n";
  }
  out << " Tolerance = " << tolerance_ << "\n CylinderRecognitionAsked = " << recognisesCylinders_
      << "\n GeometricDetection Specs = " << requests_ << "\n";
  static constexpr struct {
    int request;
    const char* name;
  } kNames[] = {{kIsoCylinder, " SearchIsoCylinder"},
                {kIsoCone, " SearchIsoCone"},
                {kIsoPlane, " SearchIsoPlane"},
                {kPlane, " SearchPlane"},
                {kNoIsoCylinder, " SearchNoIsoCylinder"},
                {kCylinder, " SearchCylinder"},
                {kNoIsoTorus, " SearchNoIsoTore"},
                {kIsoSphere, " SearchIsoSphere"},
                {kTorus, " Torus"}};
  // One shared bit is enough for a name to appear, so a combined request prints several lines.
  for (const auto& known : kNames)
    if (requests_ & known.request) out << known.name << "\n";
  if (torusControl_ != 0) out << " Torus control:" << torusControl_ << "\n";
}

void VekSurfaceToCanonic::WriteInput(VekOzmStream& stream) {
  stream.WriteBoolean(isList_, "IsList");
  stream.WriteLong(static_cast<int>(inputs_.size()));
  std::vector<VekGeometry*> surfaces;
  for (const Input& input : inputs_) surfaces.push_back(input.surface);
  stream.WriteGeometryZ9(surfaces.data(), static_cast<int>(surfaces.size()), "InputGeometry");
  // Limits follow the geometry because Read needs each surface at hand to interpret its limits.
  for (const Input& input : inputs_) stream.WriteSurLimits(input.limits, input.surface, "_Limits");
  stream.WriteDouble(tolerance_, "_tol");
  // Read picks these by position: a new option belongs at the end, with the length 5 changed on
  // both sides.
  const int options[] = {wantsMapping_, recognisesCylinders_, requests_, ruleRequest_, torusControl_};
  stream.WriteLong(options, 5, "Options");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

VekSurfaceToCanonic* VekSurfaceToCanonic::Read(VekOzmStream& stream) {
  const bool isList = stream.Read<bool>();
  const int count = stream.ReadCount();
  if (count == 0) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekSurfaceToCanonic", count);
  ScaleManager* const scale = input.scale.get();
  const std::vector<VekGeometry*>& surfaces = input.all;
  // Every type is checked before the static_cast below relies on it; one null or foreign geometry
  // gives up the whole replay.
  for (const VekGeometry* surface : surfaces)
    if (VekReportIf(!surface || !surface->IsATypeOf(VekSurface::kType))) return nullptr;
  std::vector<Input> inputs(count);
  for (int i = 0; i < count; ++i) {
    inputs[i].surface = static_cast<VekSurface*>(surfaces[i]);
    ScaleManager::ReadSurLimits(scale, stream, inputs[i].surface, inputs[i].limits, nullptr, "_Limits");
  }
  double tolerance = 0;
  int options[5];
  // The tolerance passes through the scale manager, as the limits do, while the options are plain
  // numbers and are read directly.
  ScaleManager::ReadDouble(scale, stream, 1, tolerance, "_tol");
  stream.ReadLong(options, 5, "Options");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  std::unique_ptr<VekSurfaceToCanonic> op(new VekSurfaceToCanonic(input.factory, configuration, tolerance));
  op->isList_ = isList != 0;
  op->inputs_ = std::move(inputs);
  op->wantsMapping_ = options[0] != 0, op->recognisesCylinders_ = options[1] != 0;
  op->requests_ = options[2], op->ruleRequest_ = options[3], op->torusControl_ = options[4];
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSurfaceToCanonic(VekOzmStream& stream, short, short) {
  return VekSurfaceToCanonic::Read(stream);
}
static const VekReplayLoader loader("VekSurfaceToCanonic", &VekLoadVekSurfaceToCanonic, 4);

void VekSurfaceToCanonic::WriteOutput(VekOzmStream& stream) { stream.WriteString(result_ ? result_->IsA() : ""); }

static void Tell(VekOzmOutput& out, const std::string& name) {
  if (name.empty())
    out << " === No canonic surface detected === \n";
  else
    out << "NbSurfaces = 1\n Surface = " << name << "\n";
}

// A result may come without a mapping, for instance when the best affine map misses the samples by
// more than the tolerance.
void VekSurfaceToCanonic::DumpOutput(VekOzmOutput& out) {
  Tell(out, result_ ? result_->IsA() : "");
  if (!result_) return;
  if (!isMapped_) {
    out << " No Mapping \n";
    return;
  }
  // FitMap's order is the factors of u, those of v, then the shift: 2 0 0 3 5 7 takes (1, 1) to
  // (7, 10).
  double coefs[6];
  map_.GetCoef(coefs);
  out << " Mapping ";
  for (const double coef : coefs) out << coef << " ";
  out << "\n";
}

void VekSurfaceToCanonic::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) { Tell(out, stream.ReadText()); }

VekOzmOperator::VekCheckDiagnostic VekSurfaceToCanonic::CheckOutput(VekOzmOutput& out) {
  // Finding no canonic surface is a legitimate outcome and counts as passed.
  if (!result_) {
    out << " No Result, no check. \n\n";
    return VekCheckOK;
  }
  double gap;
  const bool isNear = CheckResult(gap) != 0;
  // For a list of inputs, only the last one is named in the report.
  const VekSurface& input = *inputs_.back().surface;
  out << "Checking result " << result_->IsA() << "_" << result_->GetPersistentTag() << "\nfrom input surface "
      << input.IsA() << "_" << input.GetPersistentTag() << "\n\n"
      << (isNear ? "Test SUCCEDED, max. gap " : "Test FAILED, max. gap ") << gap << " (tol. " << tolerance_ << ")\n\n";
  return isNear ? VekCheckOK : VekCheckError;
}

uchar VekSurfaceToCanonic::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Returns before the recorded name is read, so under these conditions any outcome is accepted.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const std::string recorded = stream.ReadText(), present = result_ ? result_->IsA() : "";
  // Only types are compared: cylinders of radius 5 and 6 agree, and so do two runs without a
  // result, both giving an empty name.
  if (recorded == present) return 1;
  out << "ERROR : Got a " << present << " while a " << recorded << " was expected.\n";
  return 0;
}

// Record, replay and dumps of the deviation of a curve from a line.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/comparison/VekDeviationLnCrvCx2.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasConfiguration = 2, kNewest = 2 };

}  // namespace

const VekString* VekDeviationLnCrvCx2::GetOperatorId() { return VekIdOf<"VekDeviationLnCrv">(); }

// The loader reads these items back in the same order; a new one needs a higher kNewest and a
// version test there.
void VekDeviationLnCrvCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* curve = curve_;
  stream.WriteGeometryZ9(&curve, 1, "InputGeometry");
  // Written after the curve because the loader passes the curve it has read to ReadCrvLimits.
  stream.WriteCrvLimits(limits_, curve_);
  stream.WritePoint(line_.GetOrigin());
  stream.WriteVector(line_.GetDirection());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDeviationLnCrv(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* configuration = nullptr;
  // A version 1 record starts with the geometry, so the configuration stays null for it.
  if (version >= kHasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekScaledInput input(stream, "InputGeometry", "VekDeviationLnCrv");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  auto* curve = VekReadAs<VekCurve>(input.geometry);
  const VekCrvLimits limits = VekGeoQBRScaleManager::ReadCrvLimits(input.scale.get(), stream, curve);
  const VekMathPoint origin = VekGeoQBRScaleManager::ReadPoint(input.scale.get(), stream);
  VekMathVector direction;
  // Read without the scale manager, unlike the origin: a direction stays the same when lengths are
  // scaled.
  stream.ReadVector(direction);
  auto op = std::make_unique<VekDeviationLnCrvCx2>(input.factory, configuration, VekMathLine(origin, direction), curve);
  // The constructor has taken the limits of the curve itself, which the recorded ones replace
  // here.
  op->SetLimits(limits);
  return input.HandOver(std::move(op));
}
// Constructed when the program or library is loaded, which ties the operator's name to its loader
// and newest record version.
static const VekReplayLoader loader("VekDeviationLnCrv", &VekLoadVekDeviationLnCrv, kNewest);

void VekDeviationLnCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteDouble(deviation_);
  stream.WriteDouble(param_.GetParam());
}

uchar VekDeviationLnCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // The 2 is the power of length: deviation_ is a square, so lengths scaled by 10 change it by
  // 100.
  const double deviation = VekGeoQBRScaleManager::ReadDouble(scale, stream, 2);
  // Read to move past it; only the deviation is compared.
  stream.Read<double>();  // the parameter
  return IsSameDeviation(deviation, deviation_);
}

void VekDeviationLnCrvCx2::Dump(VekOzmOutput& out) {
  VekDeviationLnCrv::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekDeviationLnCrvCx2::Dump") << "\n";
  if (!VekReportMissing(curve_)) out << " Curve = " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n";
  const VekMathPoint o = line_.GetOrigin();
  const VekMathVector d = line_.GetDirection();
  out << " Limits = [" << limits_.GetLowParam() << ", " << limits_.GetHighParam() << "]\nLine Origin : (" << o[0]
      << ", " << o[1] << ", " << o[2] << ")\nLine Direction : (" << d[0] << ", " << d[1] << ", " << d[2] << ")\n";
}

void VekDeviationLnCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const double deviation = stream.Read<double>();
  const double param = stream.Read<double>();
  // The record holds the square, so the root is taken here; a -1 from a run without result prints
  // as 0.
  out << "Distance = " << std::sqrt(std::max(deviation, 0.)) << "\nParameter = " << param << "\n";
}

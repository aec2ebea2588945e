// Record, replay and dumps of the length of a curve.

#include <cmath>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/mass/VekCrvLength.h"

const VekString* VekCrvLength::GetOperatorId() { return VekIdOf<"VekCrvLength">(); }
VekGeoOpTimer* VekCrvLength::GetTimer() { return VekTimerOf<"VekCrvLength">(); }

// The order of the fields is the format: curve, start, end, tolerance, configuration. The loader
// below reads them in the same order, so a change here needs the same change there. Without a
// curve only the part of the base class is written.
void VekCrvLength::WriteInput(VekOzmStream& stream) {
  VekGeoOperator::WriteInput(stream);
  if (VekReportMissing(curve_)) return;
  VekGeometry* curve = const_cast<VekCurve*>(curve_);
  stream.WriteGeometryZ9(&curve, 1);
  stream.WriteCrvParam(start_, curve_);
  stream.WriteCrvParam(end_, curve_);
  stream.WriteDouble(tolerance_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvLength(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "", "VekCrvLength");
  // A record without a curve is given up before the other fields are read, since reading the
  // parameters needs the curve.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekCurve>(input.geometry);
  const VekCrvParam start = VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve);
  const VekCrvParam end = VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve);
  const double tolerance = VekGeoQBRScaleManager::ReadDouble(input.scale.get(), stream, 1);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The unique pointer owns the new operator until `HandOver` receives it.
  return input.HandOver(std::unique_ptr<VekCrvLength>(VekCreateCrvLength(configuration, curve, start, end, tolerance)));
}
static const VekReplayLoader loader("VekCrvLength", &VekLoadVekCrvLength, 1);

void VekCrvLength::WriteOutput(VekOzmStream& stream) {
  VekGeoOperator::WriteOutput(stream);
  stream.WriteDouble(length_);
}

// Compares the recorded length with the present one. The base class has to read first, because
// `WriteOutput` puts its part before the length. The length is read even if the base part didn't
// match, and the scale of the replay is applied to it. A difference passes only below the
// resolution of the factory: with a resolution of 0.001, 0.0005 passes and 0.001 doesn't.
uchar VekCrvLength::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const uchar isValid = VekGeoOperator::ValidateOutput(stream, out, version);
  const double recorded = VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1);
  // An operator made without a curve has no factory, and so no resolution to compare by.
  if (VekReportMissing(GetFactory())) return 0;
  return isValid && std::fabs(recorded - length_) < GetFactory()->GetResolution();
}

VekOzmOperator::VekCheckDiagnostic VekCrvLength::CheckOutput(VekOzmOutput& out) {
  // Puts the notice into the output; the answer itself is that of the base class.
  VekCheckNotImplemented(out);
  return VekGeoOperator::CheckOutput(out);
}

void VekCrvLength::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekCrvLength::Dump") << "\n";
  // The curve is null when an input was missing, and the other settings are still worth printing.
  if (!VekReportMissing(curve_)) out << "Input Curve : " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n";
  out << "Start Curve Param = " << start_.GetParam() << "\nEnd Curve Param = " << end_.GetParam()
      << "\nTolerance = " << tolerance_ << "\n";
}

void VekCrvLength::DumpOutput(VekOzmOutput& out) { out << "Result Length = " << length_ << "\n"; }

// Prints a recorded length instead of the one of this operator. No scale is applied, unlike in
// `ValidateOutput`, so the number appears as it was stored.
void VekCrvLength::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const double recorded = stream.Read<double>();
  out << "Result Length = " << recorded << "\n";
}

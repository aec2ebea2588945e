// Record, replay and dumps of the projection of a curve on a surface, for callers without a configuration.

#include <memory>

#include "VekCurve.h"
#include "VekCurveAndSurfaceRecord.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/projection/VekProjectionCrvSurCx2.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasConfiguration = 3,
  kHasCuspCut = 4,
  kBeginsWithConfiguration = 5,
  kHasMaxDistance = 6,
  // Has to follow the highest item version above, because IsRecordable passes it on as the version
  // of the stream. A new item needs its own entry here, a write at the end of WriteInput and a
  // guarded read in ReadInput.
  kNewest = 6,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekProjectionCrvSurCx2::GetOperatorId() { return VekIdOf<"VekProjectionCrvSur">(); }
VekGeoOpTimer* VekProjectionCrvSurCx2::GetTimer() { return VekTimerOf<"VekProjectionCrvSur">(); }

VekExtOzmReplay* VekProjectionCrvSurCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// --- Inputs

double VekProjectionCrvSurCx2::GetTolerance() const {
  // Without a tolerance from SetTolerance, sameWithin_ is not reported; the model resolution takes
  // its place, in the record as well as in the dump.
  return searchesRest_ ? sameWithin_ : GetModelTolerance().Resolution();
}

// The order of the writes is the format. The pack and the configuration after it are consumed by
// VekCurveAndSurfaceRecord in the loader, and everything from the direction on by ReadInput, so a
// change here needs the same change there.
void VekProjectionCrvSurCx2::WriteInput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddSurface(surface_, onSurface_);
  pack.AddCurve(curve_, onCurve_);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // Three zeros mean that there is no direction; ReadInput recognizes them by their norm.
  for (int c = 0; c < 3; ++c) stream.WriteDouble(direction_ ? (*direction_)[c] : 0);
  stream.WriteDouble(GetTolerance());
  stream.WriteLong(options_.closest);
  // The reader takes these two as flags[1] and flags[2] and ignores them, but they must be written
  // to keep the later flags in place.
  for (int i = 0; i < 2; ++i) stream.WriteLong(0);  // states of a run
  stream.WriteLong(searchesRest_);
  stream.WriteLong(start_.has_value()), stream.WriteLong(options_.noClosed);
  if (start_) stream.WriteDouble(start_->data(), 3);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteBoolean(options_.cuspCut);
  stream.WriteDouble(options_.maxDistance);
}

// Expects the stream just behind the geometry and its configuration. A null scale means that
// lengths are taken as they were recorded.
void VekProjectionCrvSurCx2::ReadInput(VekOzmStream& stream, int version, ScaleManager* scale) {
  ScaleManager::SetScaleManager(this, scale);
  VekMathVector direction;
  for (int c = 0; c < 3; ++c) stream.ReadDouble(direction[c]);
  direction_.reset();
  // Normalizing again removes what rounding in the stream may have done to the length; the test
  // before it keeps zeros from being divided.
  if (direction.SquareNorm() > 0) direction_ = direction * (1 / direction.Norm());
  double tolerance = stream.Read<double>();
  if (scale) scale->ScaleDouble(tolerance);
  int flags[6];
  // In order: closest, two ignored states, searchesRest_, whether a start follows, and noClosed.
  for (int& flag : flags) stream.ReadLong(flag);
  options_.closest = flags[0] != 0, options_.noClosed = flags[5] != 0;
  // SetTolerance raises searchesRest_ itself, so the flag comes back together with its value.
  if (flags[3]) SetTolerance(tolerance);  // else that of the container holds
  if (flags[4]) {
    start_.emplace();
    for (double& value : *start_) ScaleManager::ReadDouble(scale, stream, 1, value);
  }
  if (version >= kHasConfiguration) {
    VekSoftwareConfiguration* const again = VekExtOzmReplay::UnStreamConfig(stream);
    // The configuration has to be read in either case to move the stream on, but it is adopted
    // only when the operator has none yet.
    if (again && !configuration_.Get()) configuration_ = VekConfigurationRef(again);
  }
  if (version >= kHasCuspCut) {
    options_.cuspCut = stream.Read<bool>();
  }
  if (version >= kHasMaxDistance) {
    double maxDistance = stream.Read<double>();
    // Only a positive bound is a length to scale; zero and negative values go to SetMaxDistance as
    // recorded.
    if (scale && maxDistance > 0) scale->ScaleDouble(maxDistance);
    SetMaxDistance(maxDistance);
  }
}

// Null when the geometry cannot be read. The operator is built without a direction because
// ReadInput sets it, and it stays in the unique_ptr until then, so that an exception while reading
// does not leak it. The caller owns what is returned.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionCrvSur(VekOzmStream& stream, short, short version) {
  VekCurveAndSurfaceRecord record;
  if (!record.Read(stream, version >= kBeginsWithConfiguration)) return nullptr;
  auto op = std::make_unique<VekProjectionCrvSurCx2>(record.factory, record.configuration, record.surface,
                                                     record.onSurface, record.curve, record.onCurve, nullptr);
  op->ReadInput(stream, version, record.scale);
  return op.release();
}
static const VekReplayLoader loader("VekProjectionCrvSur", &VekLoadVekProjectionCrvSur);

// --- Results

void VekProjectionCrvSurCx2::WriteOutput(VekOzmStream& stream) {
  // Both counts come first, and the pack follows only if there are curves; ValidateOutput relies
  // on exactly this layout.
  stream.WriteLong(GetNumberOfPoints()), stream.WriteLong(GetNumberOfCurves());
  if (GetNumberOfCurves() == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (BeginningCurve(); NextCurve();)
    if (VekPCurve* const image = GetPCurve()) pack.AddCurve(image);
  pack.Stream(stream);
}

// Compares a fresh run with the recorded one and returns 1 for agreement, 0 otherwise. Geometry is
// compared only after both counts agree.
uchar VekProjectionCrvSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return 0;
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (!VekIsSameNumber(out, "points", points, GetNumberOfPoints()) ||
      !VekIsSameNumber(out, "curves", curves, GetNumberOfCurves()))
    return 0;
  out << " @@ Same numbers of point or/and curve solution.\n";
  // No pack was written for zero curves, so reading on would run past this record.
  if (curves == 0) return 1;
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
  // The recorded images need the scale that ReadInput registered for this operator, or they would
  // be compared in other units than the current ones.
  recorded.UnStream(
      stream, ScaleManager::GetScaleManager(this) ? VekGeometryPack::XScaleReference : VekGeometryPack::XScaleNone);
  for (BeginningCurve(); NextCurve();)
    if (VekPCurve* const image = GetPCurve()) current.AddCurve(image);
  const double resolution = GetModelTolerance().Resolution();
  // With a resolution of 0.001 the two bounds handed over are 0.005 and 0.001.
  return current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

// --- Dumps

namespace {

void WriteName(VekOzmOutput& out, const char* before, const VekGeometry* object, const char* between) {
  out << before << object->IsA() << between << object->GetPersistentTag();
}

}  // namespace

void VekProjectionCrvSurCx2::Dump(VekOzmOutput& out) {
  if (!surface_ || !curve_) return VekOzmnull();
  const short level = GetOzmLevel(configuration_.Get(), "VekProjectionCrvSurCx2::Dump");
  out << "OzmLevel : " << level << "\n";
  VekGeoOperator::Dump(out);
  double low[2], high[2];
  onSurface_.GetExtremities(low[0], low[1], high[0], high[1]);
  WriteName(out, " Curve = ", curve_, "_");
  out << "\n Limits = [ " << curve_->GetLimits().GetLowParam() << ", " << curve_->GetLimits().GetHighParam() << "]\n";
  WriteName(out, " Surface = ", surface_, "_");
  out << "\n Limits = [" << low[0] << ", " << high[0] << "] x [" << low[1] << ", " << high[1]
      << "]\n Tolerance = " << GetTolerance() << "\n";
  if (configuration_.Get()) out << " OzmLevel = " << level << "\n";
}

void VekProjectionCrvSurCx2::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << GetNumberOfPoints() << "\nNbCurves   = " << GetNumberOfCurves() << "\n";
  // Serves both loops below. The curves have to be run through first: once NextCurve has returned
  // false there is no current curve, and GetLimitsOnCurve answers for the current point.
  const auto writeLimits = [&] {
    VekCrvParam low, high;
    GetLimitsOnCurve(low, high);
    out << " corresponding to Limits on initial curve = [ " << low.GetParam() << ", " << high.GetParam() << "]\n";
  };
  int i = 0;
  for (BeginningCurve(); NextCurve();) {
    ++i;
    int begin, end;
    GetStartingPointsIndex(begin, end);
    // A curve without an image still gets its limits, distance and indices printed, under the
    // number it has in the iteration.
    if (const VekPCurve* const image = GetPCurve()) {
      out << " ** Curve " << i;
      WriteName(out, " : ", image, ", ");
      WriteName(out, " lying on ", image->GetSurface(), ", ");
      out << "\n";
      VekOzmDebug::Show(image);
    }
    writeLimits();
    out << " at distance " << GetDistance() << "\nIndexBegin, " << begin << "IndexEnd, " << end << "\n";
  }
  for (BeginningPoint(); NextPoint();) {
    if (const VekPointOnSurface* const point = GetPointOnSurface()) {
      out << "solution point : \n";
      VekOzmDebug::Dump(point, out);
    }
    writeLimits();
  }
}

void VekProjectionCrvSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << "Version de la stream : " << version << "\n\n";
  // Streams of version 4 and older do not start with the configuration, and the reader of the dump
  // is warned of it.
  if (version < kBeginsWithConfiguration)
    out << "WARNING : Software configuration non prise en compte par cette version de stream ! \n\n";
  DumpRecorded(stream, out, version, false);
}

VekOzmOperator::VekCheckDiagnostic VekProjectionCrvSurCx2::CheckOutput(VekOzmOutput& out) {
  if (VekReportIf(!GetFactory())) return VekCheckOK;
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  out << "***** End of checkoutput : " << 0 << " and " << 0 << " errors. \n";
  return VekCheckOK;
}

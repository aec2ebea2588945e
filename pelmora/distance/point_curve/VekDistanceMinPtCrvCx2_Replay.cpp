// The dumps of a distance from a point to a curve, and its record.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

using ScaleManager = VekGeoQBRScaleManager;

// One result, taken either from the live operator or from a recorded stream. DumpOutput fills it
// by position, so the order of the fields matters.
struct Record {
  double distance = 0;
  VekCrvParam param;
  VekMathPoint point;
  uchar isSolution = 0;
  // ReadRecord leaves this true, so a recorded point is always printed. The live dump sets it
  // false without a curve, when GetPlace has only a default point to give.
  bool hasPoint = true;
};

// Reads in the order in which WriteOutput writes: distance, parameter, point, flag. The first
// three go through the scale manager; the flag has no size to scale and is read straight from the
// stream.
Record ReadRecord(const VekOzmOperator* op, VekOzmStream& stream, const VekCurve* curve) {
  ScaleManager* manager = ScaleManager::GetScaleManager(op);
  Record record;
  ScaleManager::ReadDouble(manager, stream, 1, record.distance, "_DistMin");
  ScaleManager::ReadCrvParam(manager, stream, curve, record.param);
  ScaleManager::ReadPoint(manager, stream, record.point, "PointOnCurve");
  stream.ReadBoolean(record.isSolution, "_IsSolution");
  return record;
}

void WriteRecord(VekOzmOutput& out, const Record& record, const char* afterDistance) {
  out << "Minimum Distance between Point and Curve :" << record.distance << afterDistance
      << "Curve Parameter : " << record.param.GetParam() << "\n";
  if (record.hasPoint)
    out << "Result point on the curve : X : " << record.point.GetX() << " ;    Y : " << record.point.GetY()
        << " ;    Z : " << record.point.GetZ() << "\n";
  out << (record.isSolution ? "Solution Exists !! " : "Solution does not Exists !!") << "\n";
}

}  // namespace

const VekString* VekDistanceMinPtCrvCx2::GetOperatorId() { return VekIdOf<"VekDistanceMinPtCrv">(); }

VekMathPoint VekDistanceMinPtCrvCx2::GetPlace() const { return curve_ ? curve_->EvalPoint(param_) : VekMathPoint(); }

void VekDistanceMinPtCrvCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!curve_) {
    out << "No input curve specified (STREAM_ERROR)\n";
    return;
  }
  // The limits may be stored in either order: 5 and 2 are printed as Low 2 and High 5.
  const double low = std::min(low_.GetParam(), high_.GetParam()), high = std::max(low_.GetParam(), high_.GetParam());
  out << "\nInput curve : " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
      << "\nCrvLimits :Low : " << low << " ; High : " << high << "\nInput Point : X : " << point_.GetX()
      << ";    Y : " << point_.GetY() << ";    Z : " << point_.GetZ() << "\nInitial Mode : " << initMode_ << "\n";
}

void VekDistanceMinPtCrvCx2::DumpOutput(VekOzmOutput& out) {
  WriteRecord(out, {GetDistance(), param_, GetPlace(), isSolution_, curve_ != nullptr}, "\n");
}

void VekDistanceMinPtCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  WriteRecord(out, ReadRecord(this, stream, curve_), "\n\n");
}

// The loader below reads these fields back in this same order, so a change here needs the same
// change there. The curve goes before the parameters because reading them takes the curve.
void VekDistanceMinPtCrvCx2::WriteInput(VekOzmStream& stream) {
  stream.WriteBoolean(multiForm_ != nullptr, "IsMultiForm");
  VekGeometry* curve = const_cast<VekCurve*>(curve_.Get());
  stream.WriteGeometryZ9(&curve, 1, "_Crv");
  stream.WritePoint(point_, "_Pt");
  stream.WriteCrvParam(low_, curve_, "_StartParam");
  stream.WriteCrvParam(high_, curve_, "_EndParam");
  // In mode 1 the given start is kept. Otherwise the slot holds the current parameter, which the
  // loader reads to stay in step with the stream but does not use.
  stream.WriteCrvParam(initMode_ == 1 ? start_ : param_, curve_, "Param");
  stream.WriteLong(static_cast<int>(initMode_), "InitMode");
  stream.WriteDouble(maxSquareDistance_, "_MaxSqrDist");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

void VekDistanceMinPtCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteDouble(GetDistance(), "_DistMin");
  stream.WriteCrvParam(param_, curve_);
  stream.WritePoint(GetPlace(), "PointOnCurve");
  stream.WriteBoolean(isSolution_, "_IsSolution");
}

// Compares the live result with the recorded one and returns 1 if they agree, 0 if not. Mismatches
// in parameter, flag and distance are all reported before the coordinates are compared.
uchar VekDistanceMinPtCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return 0;
  // This counts as agreement without the record being read, so the stream is not moved past it.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const Record recorded = ReadRecord(this, stream, curve_);
  const double resolution = GetFactory()->GetResolution();
  uchar agrees = 1;
  const VekMathPoint place = GetPlace();
  // Between places that are equally near, rounding decides.
  const bool isAsNear = std::fabs(place.DistanceTo(point_) - recorded.distance) <= resolution;
  // At the centre of a circle of radius 5 every parameter gives distance 5. If the record has
  // parameter 0 and the live result 3, isAsNear holds, and neither the parameters nor the
  // coordinates count as a mismatch.
  if (!isAsNear && std::fabs(recorded.param - param_) > GetModelTolerance().Epsg()) {
    out << "Curve Parameters not matching KO !!! \n";
    agrees = 0;
  }
  if (static_cast<bool>(recorded.isSolution) != isSolution_) {
    out << "Solution does not match ---> KO !!! !!\n";
    agrees = 0;
  } else {
    out << "Solution Matching !!\n";
  }
  // Written as a negated <= so that a NaN difference counts as a failure; a plain > would let it
  // pass.
  if (const double difference = std::fabs(recorded.distance - GetDistance()); !(difference <= resolution)) {
    out << "Quick tests NOT completed successfully." << difference << "\n";
    agrees = 0;
  } else {
    out << "Quick tests completed successfully.\n";
  }
  for (int i = 0; i < 3 && !isAsNear; ++i)
    if (!(std::fabs(recorded.point[i] - place[i]) <= resolution)) {
      out << "XYZ"[i] << " - Point Mapping KO !!\n";
      return 0;
    }
  return agrees;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceMinPtCrv(VekOzmStream& stream, short, short) {
  if (VekReportIf(stream.Read<bool>())) return nullptr;  // a multi-form is not in its record
  VekScaledInput input(stream, "_Crv", "VekDistanceMinPtCrv");
  // A missing geometry, or one that is not a curve, ends the load before it is read as a curve.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekCurve>(input.geometry);
  ScaleManager* const scale = input.scale.get();

  VekMathPoint point;
  VekCrvParam low, high, start;
  double maxSquareDistance = 0;
  ScaleManager::ReadPoint(scale, stream, point, "_Pt");
  ScaleManager::ReadCrvParam(scale, stream, curve, low, nullptr, "_StartParam");
  ScaleManager::ReadCrvParam(scale, stream, curve, high, nullptr, "_EndParam");
  ScaleManager::ReadCrvParam(scale, stream, curve, start, nullptr, "Param");
  const int initMode = stream.Read<int>();
  ScaleManager::ReadDouble(scale, stream, 2, maxSquareDistance, "_MaxSqrDist");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);

  std::unique_ptr<VekDistanceMinPtCrv> op(
      VekCreateDistanceMin(input.factory, configuration, point, curve, VekSkillUnrun));
  if (!op) return nullptr;
  op->SetLimits(VekCrvLimits(low, high, 1));
  if (initMode == 1) op->SetPointWithInit(point, start);
  // The record keeps the square while the setter takes the distance itself: 25 in the stream
  // becomes 5.
  op->SetMaxDistance(std::sqrt(maxSquareDistance));
  return input.HandOver(std::move(op));
}
// Built during static initialization, it ties the name used by GetOperatorId to the load function.
static const VekReplayLoader loader("VekDistanceMinPtCrv", &VekLoadVekDistanceMinPtCrv, 1);

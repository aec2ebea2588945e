// The dumps of the projection of a point on a curve, and its record.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasCurrentLimits = 2, kNewest = 2 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekProjectionPtCrvCx2::GetOperatorId() { return VekIdOf<"VekProjectionPtCrvCx2">(); }

void VekProjectionPtCrvCx2::Dump(VekOzmOutput& out) {
  if (!GetFactory() || !curve_) return VekOzmnull();
  out << " Curve = " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n Limits = [ " << low_.GetParam()
      << " ; " << high_.GetParam() << " ] \n Limits are "
      << (hasCurrentLimits_ ? " CurrentLimits Of the Curve " : " set by caller") << "\n Point = (" << point_.GetX()
      << ", " << point_.GetY() << ", " << point_.GetZ() << ")\n";
  if (direction_)
    out << "Projection in Direction : " << direction_->GetX() << " " << direction_->GetY() << " " << direction_->GetZ()
        << "\n";
  if (testsLimits_) out << "BoundaryMode is on \n";
  out << "Tolerance = " << tolerance_ << "\n";
  VekGeoOpDebug::DrawPoint(GetFactory(), point_);
  VekGeoOpDebug::DrawCurveLimits(curve_, VekCrvLimits(low_, high_));
}

void VekProjectionPtCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << GetNumberOfPoints() << "\n";
  int i = 0;
  // Walks the operator's own cursor, so a caller's place among the feet is lost.
  for (BeginningPoint(); NextPoint(); ++i) {
    out << "-----------------------\n dump of point no " << i << "\n";
    VekOzmDebug::Dump(VekGeoOpDebug::DrawPointOnCurve(curve_, GetParam()), out);
    out << "Distance = " << GetDistance() << "\n";
  }
  BeginningPoint();
  out << "NbCurves   = " << GetNumberOfCurves() << "\n";
}

// Prints a stored result instead of the one found by this operator. The reads must keep the order
// of WriteOutput: both counts, then a parameter and a distance for each foot. Stretches are stored
// as a number without limits, so there is nothing more to read for them.
void VekProjectionPtCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  out << "NbPoints   = " << points << "\nNbCurves   = " << curves << "\n";
  for (int i = 0; i < points; ++i) {
    const VekCrvParam param = ScaleManager::ReadCrvParam(scale, stream, curve_);
    const double distance = ScaleManager::ReadDouble(scale, stream, 1);
    out << "-----------------------\n dump of point no " << i
        << " ____________________________\n Parameter is : ( GlobalParam=" << param.GetParam()
        << " ) ( ArcNumber=" << param.GetArc() << ", LocalParam=" << param.GetLocalParam()
        << " )\n Distance = " << distance << "\n";
  }
}

// Load reads these items back in the same order and types, so a change here needs its match there.
// The flag hasCurrentLimits_ comes last, which lets an older record end before it.
void VekProjectionPtCrvCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = const_cast<VekCurve*>(curve_.Get());
  stream.WriteGeometryZ9(&curve, 1, "InputGeometry");
  stream.WritePoint(point_);
  stream.WriteCrvParam(low_, curve_), stream.WriteCrvParam(high_, curve_);
  // This number tells Load whether a vector follows.
  stream.WriteShort(direction_ ? 1 : 0);
  if (direction_) stream.WriteVector(*direction_);
  stream.WriteBoolean(testsLimits_);
  stream.WriteDouble(tolerance_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteBoolean(hasCurrentLimits_);  // since version 2
}

// Rebuilds the operator from what WriteInput wrote. It returns null if the geometry read is
// missing or not a curve.
VekOzmOperator* VekProjectionPtCrvCx2::Load(VekOzmStream& stream, int version) {
  VekScaledInput input(stream, "InputGeometry", "VekProjectionPtCrvCx2");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  auto* const curve = VekReadAs<VekCurve>(input.geometry);
  ScaleManager* const scale = input.scale.get();
  VekMathVector along;
  uchar hasCurrentLimits = 0;
  const VekMathPoint point = ScaleManager::ReadPoint(scale, stream);
  const VekCrvParam low = ScaleManager::ReadCrvParam(scale, stream, curve);
  const VekCrvParam high = ScaleManager::ReadCrvParam(scale, stream, curve);
  const short hasDirection = stream.Read<short>();
  if (hasDirection) stream.ReadVector(along);
  const bool testsLimits = stream.Read<bool>();
  const double tolerance = ScaleManager::ReadDouble(scale, stream, 1);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // Older records end before this flag, so it keeps its initial 0, as if a caller had set the
  // limits.
  if (version >= kHasCurrentLimits) stream.ReadBoolean(hasCurrentLimits);

  // Made even without a stored direction, from the vector as it was constructed; the operator then
  // gets a null pointer instead.
  const VekMathDirection direction(along);
  auto op = std::make_unique<VekProjectionPtCrvCx2>(input.factory, configuration, point, curve,
                                                    hasDirection ? &direction : nullptr);
  op->SetTolerance(tolerance);
  // The order matters: the constructor has set the curve's own limits and the flag for them, and
  // SetLimits replaces the former and clears the latter, so the stored flag must come after it.
  op->SetLimits(VekCrvLimits(low, high, 1));
  op->hasCurrentLimits_ = hasCurrentLimits != 0;
  op->testsLimits_ = testsLimits != 0;
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionPtCrvCx2(VekOzmStream& stream, short, short version) {
  return VekProjectionPtCrvCx2::Load(stream, version);
}
// A static object, so the name, the function and version 2 are handed to VekReplayLoader during
// static initialisation, without a call from elsewhere.
static const VekReplayLoader loader("VekProjectionPtCrvCx2", &VekLoadVekProjectionPtCrvCx2, kNewest);

void VekProjectionPtCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPoints()), stream.WriteLong(GetNumberOfCurves());
  // Feet are written last stored first, as NextPoint gives them; ValidateOutput does not depend on
  // that order.
  for (BeginningPoint(); NextPoint();) {
    stream.WriteCrvParam(GetParam(), curve_);
    stream.WriteDouble(GetDistance());
  }
  BeginningPoint();
}

uchar VekProjectionPtCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // A scaled replay may end here with 1, before anything is read or compared.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  if (points != GetNumberOfPoints()) {
    out << "Number of points KO, " << GetNumberOfPoints() << " found, " << points << " expected\n";
    return 0;
  }
  if (curves != GetNumberOfCurves()) return 0;
  uchar agrees = 1;
  for (int i = 0; i < points; ++i) {
    const VekCrvParam param = ScaleManager::ReadCrvParam(scale, stream, curve_);
    const double distance = ScaleManager::ReadDouble(scale, stream, 1);
    // The allowed difference grows with the distance, and the model scale keeps it from vanishing
    // for a foot on the point itself. For a distance of 3 and a scale of 1000 it is 100300
    // relative epsilons.
    const double noise = 100 * GetModelTolerance().RelativeEpsilon() * (distance + GetModelTolerance().Scale());
    // A foot must agree in both distance and place, since several feet can be equally far away.
    const bool isFound = std::any_of(points_.begin(), points_.end(), [&](const Foot& foot) {
      return std::fabs(foot.distance - distance) < noise && IsOnePlace(foot.param, param);
    });
    if (isFound) continue;
    out << "Output stored point number " << i << " is not found.\n";
    // The loop goes on, so each stored foot without a match is reported.
    agrees = 0;
  }
  BeginningPoint();
  return agrees;
}

// What an inclusion of a point in a curve says about itself, and its record.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

struct VekInclusionPtCrvImp::Record {
  double distance = 0;
  VekMathPoint point;
  short position = VekPointPositionOnCurveUnset;
  VekCrvParam param;
  VekMathPoint onEdgeCurve;
};

namespace {

const char* GetName(int position) {
  static const char* const names[] = {"VekPointPositionOnCurveBegin", "VekPointPositionOnCurveEnd",
                                      "VekPointPositionOnCurveInterior", "VekPointPositionOnCurveUnknown",
                                      "VekPointPositionOnCurveUnset"};
  return position >= 1 && position <= 5 ? names[position - 1] : "Not Defined !!!";
}

}  // namespace

const VekString* VekInclusionPtCrvImp::GetOperatorId() {
  static const VekString id("VekInclusionPtCrv");
  return &id;
}

VekExtOzmReplay* VekInclusionPtCrvImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

// The current solution as it is recorded.
VekInclusionPtCrvImp::Record VekInclusionPtCrvImp::GetRecord() {
  Record record{GetDistance(), curve_->EvalPoint(GetParam()), static_cast<short>(GetPositionOnCurve()), GetParam(), {}};
  VekCrvParam onEdge;
  if (edgeCurve_ && edgeCurve_->GetEquivalentParam(record.param, curve_, edgeCurve_, onEdge) == 0)
    record.onEdgeCurve = edgeCurve_->EvalPoint(onEdge);
  return record;
}

VekInclusionPtCrvImp::Record VekInclusionPtCrvImp::ReadRecord(VekOzmStream& stream) const {
  Record record;
  stream.ReadDouble(record.distance, "_DistMin");
  stream.ReadPoint(record.point, "PointOnCurve");
  stream.ReadShort(record.position, "Position");
  stream.ReadCrvParam(record.param, curve_);
  if (edgeCurve_) stream.ReadPoint(record.onEdgeCurve, "PointOnEdgeCurve");
  return record;
}

void VekInclusionPtCrvImp::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (curve_) {
    const double low = std::min(low_.GetParam(), high_.GetParam()), high = std::max(low_.GetParam(), high_.GetParam());
    out << "\nInput curve : " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
        << "\nCrvLimits : Low : " << low << " ; High : " << high << "\nInput Point : X : " << point_.GetX()
        << ";    Y : " << point_.GetY() << ";    Z : " << point_.GetZ();
  } else {
    out << "No input curve specified (STREAM_ERROR)";
  }
  out << "\n";
  if (edgeCurve_)
    out << "\nEdge curve : " << edgeCurve_->IsA() << "; Tag -- " << edgeCurve_->GetPersistentTag() << "\n";
}

void VekInclusionPtCrvImp::DumpOutput(VekOzmOutput& out) {
  if (solutions_.empty()) out << "No Solution exists\n";
  BeginningPoint();
  for (int i = 1; NextPoint(); ++i) {
    const Record record = GetRecord();
    out << " Solution : " << i << " Distance : " << record.distance << "\nPoint on Curve : Solution : " << i
        << " X : " << record.point.GetX() << " Y : " << record.point.GetY() << " Z : " << record.point.GetZ()
        << "\nPosition of Point on Curve is  :  " << GetName(record.position) << "\nCurve parameter : Solution : " << i
        << " ---> " << record.param.GetParam() << "\n";
    if (edgeCurve_)
      out << "Result point on the Edge Curve : X : " << record.onEdgeCurve.GetX()
          << " ;    Y : " << record.onEdgeCurve.GetY() << " ;    Z : " << record.onEdgeCurve.GetZ() << "\n";
  }
  BeginningPoint();
}

void VekInclusionPtCrvImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (!curve_) return;
  int count = 0;
  stream.ReadLong(count, "_NbProjections");
  if (count == 0) out << "No Solution exists\n";
  for (int i = 1; i <= count; ++i) {
    const Record record = ReadRecord(stream);
    out << " Solution : " << i << " Distance : " << record.distance << "\nPoint on Curve : Solution : " << i
        << " X : " << record.point.GetX() << " Y : " << record.point.GetY() << " Z : " << record.point.GetZ()
        << "\nPosition of Point on Curve is  :  " << GetName(record.position) << "\nCurve parameter : Solution : " << i
        << "  ---> " << record.param.GetParam() << "\n";
    if (edgeCurve_)
      out << "Point on Edge Curve : Solution : " << i << " X : " << record.onEdgeCurve.GetX()
          << " Y : " << record.onEdgeCurve.GetY() << " Z : " << record.onEdgeCurve.GetZ() << "\n";
  }
}

void VekInclusionPtCrvImp::WriteInput(VekOzmStream& stream) {
  stream.WriteBoolean(edgeCurve_ != nullptr, "IsEdgeCurve");
  stream.WriteBoolean(curve_ != nullptr, "IsCurve");
  VekGeometry* geometry[2];
  int count = 0;
  if (edgeCurve_) geometry[count++] = const_cast<VekEdgeCurve*>(edgeCurve_);
  if (curve_) geometry[count++] = const_cast<VekCurve*>(curve_);
  stream.WriteGeometryZ9(geometry, count, "InputGeometry");
  stream.WriteCrvParam(low_, curve_, "_StartParam");
  stream.WriteCrvParam(high_, curve_, "_EndParam");
  stream.WritePoint(point_, "_Point");
  stream.WriteDouble(givenTolerance_, "_Tolerance");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

void VekInclusionPtCrvImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPoints(), "_NbProjections");
  BeginningPoint();
  while (NextPoint()) {
    const Record record = GetRecord();
    stream.WriteDouble(record.distance, "_DistMin");
    stream.WritePoint(record.point, "PointOnCurve");
    stream.WriteShort(record.position, "Position");
    stream.WriteCrvParam(record.param, curve_);
    if (edgeCurve_) stream.WritePoint(record.onEdgeCurve, "PointOnEdgeCurve");
  }
  BeginningPoint();
}

uchar VekInclusionPtCrvImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (!GetFactory()) {
    VekOzmnull();
    return 0;
  }
  uchar agrees = 1;
  const auto check = [&](bool matches, const char* ok, const char* ko) {
    out << (matches ? ok : ko) << "\n";
    if (!matches) agrees = 0;
  };
  int count = 0;
  stream.ReadLong(count, "_NbProjections");
  const bool isSameCount = count == GetNumberOfPoints();
  check(isSameCount, "Number of Solutions Matching - OK !!!", "Number of Solutions not Matching - KO !!!");
  if (!isSameCount || count == 0) {
    out << "No Solution exists\n";
    return agrees;
  }
  const double resolution = GetFactory()->GetResolution();
  BeginningPoint();
  for (int i = 1; NextPoint(); ++i) {
    const Record recorded = ReadRecord(stream), present = GetRecord();
    if (edgeCurve_)
      check(recorded.onEdgeCurve.DistanceTo(present.onEdgeCurve) < resolution, "Point on Edge Curve matching -- OK !!!",
            "Point on Edge Curve not matching -- KO !!!");
    check(recorded.point.DistanceTo(present.point) < resolution, "Point on Curve matching -- OK !!!",
          "Point on Curve not matching -- KO !!!");
    check(recorded.position == present.position, "Position matching -- OK !!!", "Postion not matching -- KO !!!");
    check(std::fabs(recorded.param - present.param) <= lengthEpsilon_, "Parameters matching -- OK !!!",
          "Parameters not matching -- KO !!!");
    if (const double difference = std::fabs(recorded.distance - present.distance); difference < resolution) {
      out << "Quick tests completed successfully.\n";
    } else {
      out << "Quick tests NOT completed successfully. Solution No.  " << i << "  " << difference << "\n";
      agrees = 0;
    }
  }
  BeginningPoint();
  return agrees;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekInclusionPtCrv(VekOzmStream& stream, short, short) {
  uchar hasEdgeCurve = 0, hasCurve = 0;
  stream.ReadBoolean(hasEdgeCurve, "IsEdgeCurve");
  stream.ReadBoolean(hasCurve, "IsCurve");
  VekGeometry* geometry[2] = {nullptr, nullptr};
  const int count = (hasEdgeCurve ? 1 : 0) + (hasCurve ? 1 : 0);
  stream.ReadGeometryZ9(geometry, count, "InputGeometry");
  VekGeometry* const last = count > 0 ? geometry[count - 1] : nullptr;
  const bool isEdgeCurve = !hasEdgeCurve || (geometry[0] && geometry[0]->IsATypeOf(VekEdgeCurve::kType));
  if (!hasCurve || !last || !last->IsATypeOf(VekCurve::kType) || !isEdgeCurve) {
    VekOzmnull();
    return nullptr;
  }
  const auto* curve = static_cast<const VekCurve*>(last);
  VekCrvParam low, high;
  VekMathPoint point;
  double tolerance = 0;
  stream.ReadCrvParam(low, curve, "_StartParam");
  stream.ReadCrvParam(high, curve, "_EndParam");
  stream.ReadPoint(point, "_Point");
  stream.ReadDouble(tolerance, "_Tolerance");
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekGeoFactory* factory = curve->GetFactory();
  VekInclusionPtCrv* op =
      hasEdgeCurve ? VekCreateInclusion(factory, configuration, point, static_cast<const VekEdgeCurve*>(geometry[0]),
                                        curve, tolerance, VekSkillUnrun)
                   : VekCreateInclusion(factory, configuration, point, curve, tolerance, VekSkillUnrun);
  if (op) op->SetLimits(VekCrvLimits(low, high, 1));
  return op;
}
static const VekReplayLoader loader("VekInclusionPtCrv", &VekLoadVekInclusionPtCrv);

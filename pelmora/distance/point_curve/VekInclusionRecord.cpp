/*
 * Holds the solutions of an inclusion of a point on a curve as plain values, and writes, reads,
 * prints and compares them. A solution is built by evaluating the curve, and the edge curve if
 * there is one, at one parameter of the curve. Each Read takes the fields in the order in which
 * its Write puts them, so the two must change together. The records do not stream their curve or
 * their edge curve flag: both must be set before Read.
 */
#include "VekInclusionRecord.h"

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"

namespace {

// Positions count from 1: 1 gives the first name and 5 the last, while 0 or 6, which a stream may
// hold, gives the fallback text instead of an access outside the table.
const char* GetName(int position) {
  static const char* const names[] = {"VekPointPositionOnCurveBegin", "VekPointPositionOnCurveEnd",
                                      "VekPointPositionOnCurveInterior", "VekPointPositionOnCurveUnknown",
                                      "VekPointPositionOnCurveUnset"};
  return position >= 1 && position <= 5 ? names[position - 1] : "Not Defined !!!";
}

}  // namespace

// The ends are tested before the inside, so a parameter slightly outside the range still counts as
// an end. With a range of 0 to 10 and an epsilon of 0.001, 10.0005 is the end and 10.002 is
// unknown. In a range shorter than the epsilon, the begin wins.
VekPointPositionOnCurve VekInclusionRange::GetPosition(const VekCrvParam& param, double lengthEpsilon) const {
  if (std::fabs(param - low) < lengthEpsilon) return VekPointPositionOnCurveBegin;
  if (std::fabs(param - high) < lengthEpsilon) return VekPointPositionOnCurveEnd;
  return param > low && param < high ? VekPointPositionOnCurveInterior : VekPointPositionOnCurveUnknown;
}

VekPointOnEdgeCurve* VekInclusionRange::CreatePointOnEdgeCurve(VekGeoFactory* factory, const VekCrvParam& param) const {
  VekCrvParam onEdge;
  // The parameter belongs to the curve and must first be turned into one of the edge curve; a
  // result of 0 means that this worked.
  if (factory && edgeCurve && edgeCurve->GetEquivalentParam(param, curve, edgeCurve, onEdge) == 0)
    return static_cast<VekPointOnEdgeCurve*>(factory->CreatePointOnCurve(onEdge, const_cast<VekEdgeCurve*>(edgeCurve)));
  VekOzmnull();
  return nullptr;
}

void VekInclusionRange::Write(VekOzmStream& stream) const {
  stream.WriteBoolean(edgeCurve != nullptr, "IsEdgeCurve");
  stream.WriteBoolean(curve != nullptr, "IsCurve");
  VekGeometry* geometry[2];
  int count = 0;
  // The edge curve goes first and the curve last. Read relies on this order to tell them apart.
  if (edgeCurve) geometry[count++] = const_cast<VekEdgeCurve*>(edgeCurve);
  if (curve) geometry[count++] = const_cast<VekCurve*>(curve);
  stream.WriteGeometryZ9(geometry, count, "InputGeometry");
  stream.WriteCrvParam(low, curve, "_StartParam");
  stream.WriteCrvParam(high, curve, "_EndParam");
}

bool VekInclusionRange::Read(VekOzmStream& stream, unsigned curveType) {
  const bool hasEdgeCurve = stream.Read<bool>();
  const bool hasCurve = stream.Read<bool>();
  VekGeometry* geometry[2] = {nullptr, nullptr};
  const int count = (hasEdgeCurve ? 1 : 0) + (hasCurve ? 1 : 0);
  stream.ReadGeometryZ9(geometry, count, "InputGeometry");
  // With both flags set this is geometry[1], with the curve alone geometry[0]. With an edge curve
  // alone it would be that edge curve, which is why hasCurve is tested separately below.
  VekGeometry* const last = count > 0 ? geometry[count - 1] : nullptr;
  const bool isEdgeCurve = !hasEdgeCurve || (geometry[0] && geometry[0]->IsATypeOf(VekEdgeCurve::kType));
  // Neither member is assigned before this test, so a failed read leaves the range as it was. The
  // two parameters are then still unread in the stream.
  if (VekReportIf(!hasCurve || !last || !last->IsATypeOf(curveType) || !isEdgeCurve)) return false;
  curve = static_cast<const VekCurve*>(last);
  edgeCurve = hasEdgeCurve ? VekReadAs<VekEdgeCurve>(geometry[0]) : nullptr;
  // The parameters are read with respect to the curve, so the curve must be set by now.
  stream.ReadCrvParam(low, curve, "_StartParam");
  stream.ReadCrvParam(high, curve, "_EndParam");
  return true;
}

// The curve must not be null, but the edge curve may be. Without one, or where it has no
// equivalent parameter, onEdgeCurve keeps its default value.
VekInclusionRecord::VekInclusionRecord(const VekCurve* curve, const VekEdgeCurve* edgeCurve, const VekCrvParam& at,
                                       double apart, VekPointPositionOnCurve where)
    : distance(apart), point(curve->EvalPoint(at)), position(static_cast<short>(where)), param(at) {
  VekCrvParam onEdge;
  if (edgeCurve && edgeCurve->GetEquivalentParam(at, curve, edgeCurve, onEdge) == 0)
    onEdgeCurve = edgeCurve->EvalPoint(onEdge);
}

void VekInclusionRecords::Write(VekOzmStream& stream) const {
  stream.WriteLong(static_cast<int>(items.size()), "_NbProjections");
  for (const VekInclusionRecord& item : items) {
    stream.WriteDouble(item.distance, "_DistMin");
    stream.WritePoint(item.point, "PointOnCurve");
    stream.WriteShort(item.position, "Position");
    stream.WriteCrvParam(item.param, curve);
    // This field depends on a flag that is not in the stream. A reader with the other value of the
    // flag would take all later fields from the wrong place.
    if (hasEdgeCurve) stream.WritePoint(item.onEdgeCurve, "PointOnEdgeCurve");
  }
}

void VekInclusionRecords::Read(VekOzmStream& stream) {
  const int count = stream.Read<int>();
  items.clear();
  for (int i = 0; i < count; ++i) {
    VekInclusionRecord item;
    stream.ReadDouble(item.distance, "_DistMin");
    stream.ReadPoint(item.point, "PointOnCurve");
    stream.ReadShort(item.position, "Position");
    stream.ReadCrvParam(item.param, curve);
    if (hasEdgeCurve) stream.ReadPoint(item.onEdgeCurve, "PointOnEdgeCurve");
    items.push_back(item);
  }
}

// The flag isRecorded changes only the wording and the separators, not the values printed.
// Solutions are numbered from 1.
void VekInclusionRecords::Dump(VekOzmOutput& out, bool isRecorded) const {
  if (items.empty()) out << "No Solution exists\n";
  int i = 0;
  for (const VekInclusionRecord& item : items) {
    const auto tell = [&](const VekMathPoint& point, const char* y, const char* z) {
      out << "X : " << point.GetX() << y << point.GetY() << z << point.GetZ() << "\n";
    };
    ++i;
    out << " Solution : " << i << " Distance : " << item.distance << "\nPoint on Curve : Solution : " << i << " ";
    tell(item.point, " Y : ", " Z : ");
    out << "Position of Point on Curve is  :  " << GetName(item.position) << "\nCurve parameter : Solution : " << i
        << (isRecorded ? "  ---> " : " ---> ") << item.param.GetParam() << "\n";
    if (!hasEdgeCurve) continue;
    if (isRecorded) {
      out << "Point on Edge Curve : Solution : " << i << " ";
      tell(item.onEdgeCurve, " Y : ", " Z : ");
    } else {
      out << "Result point on the Edge Curve : ";
      tell(item.onEdgeCurve, " ;    Y : ", " ;    Z : ");
    }
  }
}

bool VekInclusionRecords::Compare(const VekInclusionRecords& recorded, VekOzmOutput& out, double resolution,
                                  double lengthEpsilon) const {
  bool agrees = true;
  // Prints each result and remembers a failure without stopping, so that the output shows every
  // difference and not just the first.
  const auto check = [&](bool matches, const char* ok, const char* ko) {
    out << (matches ? ok : ko) << "\n";
    agrees = agrees && matches;
  };
  const bool isSameCount = recorded.items.size() == items.size();
  check(isSameCount, "Number of Solutions Matching - OK !!!", "Number of Solutions not Matching - KO !!!");
  // The loop below indexes both lists with one counter, so unequal counts must end here. Two empty
  // lists agree.
  if (!isSameCount || items.empty()) {
    out << "No Solution exists\n";
    return agrees;
  }
  for (size_t i = 0; i < items.size(); ++i) {
    const VekInclusionRecord &old = recorded.items[i], &present = items[i];
    if (hasEdgeCurve)
      check(old.onEdgeCurve.DistanceTo(present.onEdgeCurve) < resolution, "Point on Edge Curve matching -- OK !!!",
            "Point on Edge Curve not matching -- KO !!!");
    check(old.point.DistanceTo(present.point) < resolution, "Point on Curve matching -- OK !!!",
          "Point on Curve not matching -- KO !!!");
    check(old.position == present.position, "Position matching -- OK !!!", "Postion not matching -- KO !!!");
    // Unlike the point tests, this one includes its limit: with an epsilon of 0 equal parameters
    // still match, while with a resolution of 0 even equal points do not.
    check(std::fabs(old.param - present.param) <= lengthEpsilon, "Parameters matching -- OK !!!",
          "Parameters not matching -- KO !!!");
    // The text printed here speaks of the distance alone; the returned value also covers the tests
    // above.
    if (const double difference = std::fabs(old.distance - present.distance); difference < resolution) {
      out << "Quick tests completed successfully.\n";
    } else {
      out << "Quick tests NOT completed successfully. Solution No.  " << static_cast<int>(i + 1) << "  " << difference
          << "\n";
      agrees = false;
    }
  }
  return agrees;
}

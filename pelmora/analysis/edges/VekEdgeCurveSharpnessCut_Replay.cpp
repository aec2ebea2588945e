// The dumps of the sharpness cut, and its record.

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// GetOperatorId, GetTimer and the replay loader at the end use the same string, so a renamed
// operator must change in each of them.
const VekString* VekEdgeCurveSharpnessCut::GetOperatorId() { return VekIdOf<"VekEdgeCurveSharpnessCut">(); }
VekGeoOpTimer* VekEdgeCurveSharpnessCut::GetTimer() { return VekTimerOf<"VekEdgeCurveSharpnessCut">(); }

void VekEdgeCurveSharpnessCut::Dump(VekOzmOutput& out) {
  const struct {
    const char* title;
    const VekGeometry* object;
  } inputs[] = {{"EdgeCurve = ", edgeCurve_},
                {"PCurve1 = ", pcurves_[0]},
                {"PCurve2 = ", pcurves_[1]},
                {"Support PCurve1 = ", surfaces_[0]},
                {"Support PCurve2 = ", surfaces_[1]},
                {"StartPOEC = ", start_},
                {"EndPOEC = ", end_}};
  // A null input prints an empty type and tag 0, so a missing start point reads "StartPOEC = _0".
  for (const auto& [title, object] : inputs)
    out << title << (object ? object->IsA() : "") << "_" << (object ? object->GetPersistentTag() : 0) << "\n";
  out << "  SideOnDace1:" << side_ << "  OrnFaceVsSurf1:" << orientations_[0] << "  OrnFaceVsSurf2:" << orientations_[1]
      << "  MinMaxAngle Option:" << extremes_ << "\n";
}

void VekEdgeCurveSharpnessCut::DumpOutput(VekOzmOutput& out) {
  // Coordinates are printed divided by the scale of the edge: at scale 10, a zone end at x = 50
  // prints as 5. The edge must be set.
  const double scale = edgeCurve_->GetToleranceObject().Scale();
  const auto tell = [&](const char* title, const VekPoint* point) {
    VekMathPoint place;
    point->GetCoord(place);
    out << title << place[0] / scale << " " << place[1] / scale << " " << place[2] / scale << "\n";
  };
  out << "Nombre de Zone = " << static_cast<int>(zones_.size()) << "\n";
  int index = 0;
  for (const Zone& zone : zones_) {
    out << "Zone  " << index++ << " : \n    Sharpness   = " << zone.sharpness << "\n";
    tell(" Start : ", zone.start);
    tell(" End   : ", zone.end);
  }
  out << "    Angle Max   = " << largest_.angle << "\n    At location = " << largest_.param
      << "\n    Angle Min   = " << least_.angle << "\n    At location = " << least_.param << "\n";
}

// Prints a recorded output rather than the present one. It reads the count and the sharpnesses,
// which WriteOutput puts first, and leaves the points and angles after them unread.
void VekEdgeCurveSharpnessCut::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int count = stream.ReadCount();
  out << "Nombre de Zone = " << count << "\n";
  for (int i = 0; i < count; ++i) {
    const short sharpness = stream.Read<short>();
    out << "Sharpness de la Zone  " << i << " = " << sharpness << "\n";
  }
}

void VekEdgeCurveSharpnessCut::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // Read casts by these indexes: surfaces 0 and 1, curves 2 and 3, points 4 and 5, edge 6. A
  // change of order here needs the same change in its kTypes and in its constructor call.
  VekGeometry* const inputs[7] = {surfaces_[0], surfaces_[1], pcurves_[0], pcurves_[1], start_, end_, edgeCurve_};
  stream.WriteGeometryZ9(inputs, 7, "InputGeometry");
  for (const short value : {side_, orientations_[0], orientations_[1]}) stream.WriteShort(value);
  stream.WriteDouble(threshold_);
  stream.WriteShort(extremes_);
}

// The order is the format that ValidateOutput reads back. Two zones give one count, two
// sharpnesses, four points and two angles.
void VekEdgeCurveSharpnessCut::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(zones_.size()));
  for (const Zone& zone : zones_) stream.WriteShort(zone.sharpness);
  for (const Zone& zone : zones_)
    for (const VekPoint* point : {zone.start, zone.end}) {
      VekMathPoint place;
      point->GetCoord(place);
      stream.WritePoint(place, "Place");
    }
  // The least angle goes before the largest, and the parameters where they occur are not recorded.
  for (const Extreme& extreme : {least_, largest_}) stream.WriteDouble(extreme.angle, "Angle");
}

// Returns 1 for agreement and 0 at the first difference, which may leave the rest of the record
// unread.
uchar VekEdgeCurveSharpnessCut::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  // Equal counts are needed before the loops below, which read one entry for each present zone and
  // would otherwise run out of step with the record.
  if (stream.ReadCount() != static_cast<int>(zones_.size())) return 0;
  for (const Zone& zone : zones_) {
    const short sharpness = stream.Read<short>();
    if (sharpness != zone.sharpness) return 0;
  }
  const VekTolerance& tolerance = edgeCurve_->GetToleranceObject();
  for (const Zone& zone : zones_)
    for (const VekPoint* point : {zone.start, zone.end}) {
      VekMathPoint recorded, place;
      ScaleManager::ReadPoint(scale, stream, recorded, "Place");
      point->GetCoord(place);
      // The negated comparison also refuses a distance that is not a number. Squares are compared
      // to spare a root.
      if (!(place.SquareDistanceTo(recorded) < tolerance.SquareResolution())) return 0;
    }
  for (const Extreme& extreme : {least_, largest_}) {
    // An angle has no length in it, so it is read without the scale that the points get.
    const double recorded = stream.Read<double>();
    if (!(std::fabs(recorded - extreme.angle) <= tolerance.AngularTolerance())) return 0;
  }
  return 1;
}

VekEdgeCurveSharpnessCut* VekEdgeCurveSharpnessCut::Read(VekOzmStream& stream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekEdgeCurveSharpnessCut", 7);
  const std::vector<VekGeometry*>& inputs = input.all;
  constexpr unsigned kTypes[7] = {VekSurface::kType,  VekSurface::kType,          VekPCurve::kType,
                                  VekPCurve::kType,   VekPointOnEdgeCurve::kType, VekPointOnEdgeCurve::kType,
                                  VekEdgeCurve::kType};
  // The static casts below rely on this check. A null input is refused too, although Dump can
  // print one.
  for (int i = 0; i < 7; ++i)
    if (VekReportIf(!inputs[i] || !inputs[i]->IsATypeOf(kTypes[i]))) return nullptr;
  short values[3];
  for (short& value : values) stream.ReadShort(value);
  // The constructor groups each curve with its surface and orientation, unlike the record:
  // values[0] is the side, values[1] and values[2] are the orientations of the first and second
  // face.
  auto cut = std::make_unique<VekEdgeCurveSharpnessCut>(
      input.factory, configuration, static_cast<VekEdgeCurve*>(inputs[6]), static_cast<VekPointOnEdgeCurve*>(inputs[4]),
      static_cast<VekPointOnEdgeCurve*>(inputs[5]), values[0], static_cast<VekPCurve*>(inputs[2]),
      static_cast<VekSurface*>(inputs[0]), values[1], static_cast<VekPCurve*>(inputs[3]),
      static_cast<VekSurface*>(inputs[1]), values[2]);
  // These two are not constructor arguments, so they are set afterwards, in the order WriteInput
  // wrote them.
  stream.ReadDouble(cut->threshold_);
  stream.ReadShort(cut->extremes_);
  return input.HandOver(std::move(cut));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEdgeCurveSharpnessCut(VekOzmStream& stream, short, short) {
  return VekEdgeCurveSharpnessCut::Read(stream);
}
// Its constructor runs during static initialization and ties the operator's name to the load
// function.
static const VekReplayLoader loader("VekEdgeCurveSharpnessCut", &VekLoadVekEdgeCurveSharpnessCut, 1);

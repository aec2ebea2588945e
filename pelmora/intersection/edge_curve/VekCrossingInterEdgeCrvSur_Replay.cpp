// Record, replay and dumps of the crossings of an edge curve with a surface.

#include <memory>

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
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekCrossingInterEdgeCrvSur.h"

using ScaleManager = VekGeoQBRScaleManager;

// Holds the results of a run in one form for both sources. With a pack they come from a stream and
// the geometry is in the pack; without one they are copies of this operator's results and carry
// their own pointers. Tell decides by this.
struct VekCrossingInterEdgeCrvSur::Record {
  bool isMixed = false;
  std::vector<Crossing> crossings;  // without their points
  std::vector<Stretch> stretches;   // places only
  std::unique_ptr<VekGeometryPack> pack;
};

const VekString* VekCrossingInterEdgeCrvSur::GetOperatorId() { return VekIdOf<"VekCrossingInterEdgeCrvSur">(); }
VekGeoOpTimer* VekCrossingInterEdgeCrvSur::GetTimer() { return VekTimerOf<"VekCrossingInterEdgeCrvSur">(); }

VekOzmOperator::VekCheckDiagnostic VekCrossingInterEdgeCrvSur::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// The loader below reads the same fields in the same order, so the two have to change together.
void VekCrossingInterEdgeCrvSur::WriteInput(VekOzmStream& stream) {
  // The four objects are written without leaving any out, so the loader can expect exactly 4 and
  // take them by position.
  VekGeometry* geometry[4] = {edgeCurve_, ends_[0], ends_[1], surface_};
  stream.WriteGeometryZ9(geometry, 4);
  stream.WriteSurLimits(limits_, surface_);
  stream.WriteBoolean(findsAllConfusions_);
  stream.WriteDouble(tolerance_);
  // The order in this list gives the loader its indices: options[0] is usesGap_ and options[3] is
  // findsBorders_.
  for (const bool option : {usesGap_, treatsMixed_, adjustsEnds_, findsBorders_}) stream.WriteBoolean(option);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Rebuilds the operator with its options but does not run it. Null is returned if the geometry
// cannot be read or has an unexpected type. The version is ignored, as there is a single layout.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrossingInterEdgeCrvSur(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "", "VekCrossingInterEdgeCrvSur", 4);
  if (!input.geometry) return nullptr;
  auto* const edge = dynamic_cast<VekEdgeCurve*>(input.all[0]);
  VekPointOnEdgeCurve* const ends[2] = {dynamic_cast<VekPointOnEdgeCurve*>(input.all[1]),
                                        dynamic_cast<VekPointOnEdgeCurve*>(input.all[2])};
  auto* const surface = dynamic_cast<VekSurface*>(input.all[3]);
  if (VekReportIf(!edge || !ends[0] || !ends[1] || !surface)) return nullptr;
  // The limits can only be read once the surface is known, which is why they follow the geometry
  // in the record.
  const VekSurLimits limits = ScaleManager::ReadSurLimits(input.scale.get(), stream, surface);
  uchar allConfusions = 0, options[4];
  stream.ReadBoolean(allConfusions);
  const double tolerance = ScaleManager::ReadDouble(input.scale.get(), stream, 1);
  for (uchar& option : options) stream.ReadBoolean(option);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  std::unique_ptr<VekCrossingInterEdgeCrvSur> op(
      VekCreateCrossingInterEdgeCrvSur(input.factory, configuration, edge, ends[0], ends[1], surface, limits));
  op->SetAllConfusions(allConfusions);
  // SetTolerance applies its upper bound again, this time with the factory of the replay.
  op->SetTolerance(tolerance);
  if (!options[0]) op->SetComputeMaxGap();
  // This setter takes no value, so it is called only if the option was on; the two below receive
  // the recorded value either way.
  if (options[1]) op->SetMixedSolutionTreatment();
  op->SetExtremityAdjust(options[2]);
  op->SetBorderSolutions(options[3]);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCrossingInterEdgeCrvSur", &VekLoadVekCrossingInterEdgeCrvSur, 1);

// Fixes the order of the geometry in a pack: the points of the crossings, then for each stretch
// two curves and four points. Two crossings and one stretch give 6 points and 2 curves. Tell and
// the comparison in ValidateOutput depend on this order.
void VekCrossingInterEdgeCrvSur::Fill(VekGeometryPack& pack) const {
  for (const Crossing& crossing : crossings_) pack.AddPoint(crossing.point);
  for (const Stretch& stretch : stretches_) {
    pack.AddCurve(stretch.onSurface);
    pack.AddCurve(stretch.edgeCurve);
    // The ends on the new edge curve go before the related points, which matches the four names
    // printed in Tell.
    for (const auto& points : {stretch.ends, stretch.related})
      for (int i = 0; i < 2; ++i) pack.AddPoint(points[i]);
  }
}

// Writes the plain values first and the geometry as a pack at the end. Read takes them in the same
// order.
void VekCrossingInterEdgeCrvSur::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(isMixed_);
  stream.WriteLong(static_cast<int>(crossings_.size()));
  for (const Crossing& crossing : crossings_) {
    stream.WriteShort(static_cast<short>(crossing.sign));
    // The number of member curves is not written. Read goes through its own curves_, so the
    // replayed edge curve must have as many curves as the recorded one.
    for (size_t i = 0; i < curves_.size(); ++i)
      stream.WriteSurParam(crossing.onSurface[i], surface_), stream.WriteCrvParam(crossing.onCurves[i], curves_[i]);
  }
  stream.WriteLong(GetNumberOfCurves());
  for (const Stretch& stretch : stretches_)
    for (const VekSurParam& place : stretch.places) stream.WriteSurParam(place, surface_);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  Fill(pack);
  pack.Stream(stream);
  // Both cursors go back before the first result, so a caller can walk through the results from
  // the start.
  currentCrossing_ = currentStretch_ = -1;
}

// Reads what WriteOutput wrote. The surface and the member curves of this operator are needed to
// read the parameters, so it works only on an operator that was built from the matching input.
VekCrossingInterEdgeCrvSur::Record VekCrossingInterEdgeCrvSur::Read(VekOzmStream& stream) const {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  Record record;
  record.isMixed = stream.Read<bool>();
  int count = stream.Read<int>();
  for (int k = 0; k < count; ++k) {
    Crossing crossing;
    crossing.sign = stream.Read<short>();
    for (const VekCurve* const curve : curves_) {
      // An empty entry is appended first and then filled in place, one per member curve.
      ScaleManager::ReadSurParam(scale, stream, surface_, crossing.onSurface.emplace_back());
      ScaleManager::ReadCrvParam(scale, stream, curve, crossing.onCurves.emplace_back());
    }
    record.crossings.push_back(std::move(crossing));
  }
  // The same variable now takes the number of stretches; the number of crossings is no longer
  // needed.
  stream.ReadLong(count);
  for (int k = 0; k < count; ++k)
    for (VekSurParam& place : record.stretches.emplace_back().places)
      ScaleManager::ReadSurParam(scale, stream, surface_, place);
  record.pack = std::make_unique<VekGeometryPack>(configuration_.Get(), nullptr);
  // The pack has to know whether a scale manager is in use, because its geometry must be scaled
  // like the parameters read above.
  record.pack->UnStream(stream, VekBoolean(scale != nullptr));
  return record;
}

// Compares a recorded result with the present one and returns 1 if they agree. The mixed flag, the
// two counts, the signs and the geometry in the packs decide; differences in parameters are only
// printed.
uchar VekCrossingInterEdgeCrvSur::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  const Record record = Read(stream);
  bool isValid = record.isMixed == isMixed_;
  out << (isValid ? "Mixed solution same \n" : " mixed solution different\n");
  // The loop below uses one index for both lists, so different counts have to end the comparison
  // here.
  if (record.crossings.size() != crossings_.size()) {
    out << " @@ Different number of Point Solutions.!\n";
    return 0;
  }
  out << " !! Number of Point Solutions are Same !\n";
  const double resolution = GetModelTolerance().Resolution(), epsg = GetModelTolerance().Epsg();
  for (size_t k = 0; k < crossings_.size(); ++k) {
    const Crossing &is = crossings_[k], &was = record.crossings[k];
    isValid = isValid && is.sign == was.sign;
    out << (is.sign == was.sign ? "the Sign are same !\n" : "the Sign are different !\n");
    for (size_t i = 0; i < curves_.size(); ++i) {
      // Both the place on the surface and the parameter on the curve must agree within epsg for
      // the line that reports a match.
      if (is.onSurface[i].DistanceTo(was.onSurface[i]) <= epsg && std::abs(is.onCurves[i] - was.onCurves[i]) <= epsg)
        out << " same parameters \n";
      else
        out << "different paramters for the " << static_cast<int>(i + 1) << "th curve\n";
    }
  }
  // Reached after all the signs have been printed, so the output shows each difference before a
  // wrong sign or mixed flag ends the comparison.
  if (!isValid) return 0;
  if (record.stretches.size() != stretches_.size()) {
    out << " !! Numbers of Curve Solutions are different ! !!\n";
    return 0;
  }
  if (!stretches_.empty()) out << " @@ Same numbers of Curve Solutions.\n";
  for (size_t k = 0; k < stretches_.size(); ++k) {
    bool isSame = true;
    // As with the crossings, the places are compared for the printed text, and isSame does not
    // enter the result.
    for (int i = 0; i < 2; ++i)
      isSame = isSame && stretches_[k].places[i].DistanceTo(record.stretches[k].places[i]) <= epsg;
    out << (isSame ? " Surface Parameter  match \n" : " Surface Parameter doesn't match \n");
  }
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  Fill(pack);
  // At a resolution of 0.001 the limits passed are 0.005 and 0.001.
  return pack.Compare(record.pack.get(), &out, 5 * resolution, resolution) == VekCheckOK;
}

// --- Dumps

void VekCrossingInterEdgeCrvSur::Dump(VekOzmOutput& out) {
  const auto id = [](const VekGeometry* geometry) { return VekGeoOpDebug::StringForID(geometry); };
  const auto tell = [&](const char* name, bool value) { out << name << (value ? " = TRUE\n" : " = FALSE\n"); };
  double u0 = 0, v0 = 0, u1 = 0, v1 = 0;
  // Empty limits have no extremities to ask for, so zeros are printed for them.
  if (!limits_.IsEmpty()) limits_.GetExtremities(u0, v0, u1, v1);
  out << "EDGE CURVE : " << id(edgeCurve_) << "\nSTART POINT ON EDGE CURVE : " << id(ends_[0])
      << "\nEND POINT ON EDGE CURVE : " << id(ends_[1]) << "\nSURFACE : " << id(surface_)
      << "\nSURFACE LIMITS : UMIN = " << u0 << " ; VMIN = " << v0 << " ; UMAX = " << u1 << " ; VMAX = " << v1 << "\n";
  tell("_AllConfusions", findsAllConfusions_);
  out << "TOLERANCE = " << tolerance_ << "\n";
  tell("_ComputeMaxGap", usesGap_);
  tell("_MixedSolutionTreatment", treatsMixed_);
  tell("_ExtremityAdjust", adjustsEnds_);
  tell("_BorderSolutions", findsBorders_);
}

// Prints a result from either source, so the dump of a record and that of a live operator can be
// compared line by line.
void VekCrossingInterEdgeCrvSur::Tell(VekOzmOutput& out, const Record& record) {
  out << (record.isMixed ? "Mixed Solution  \n" : "No Mixed Solution \n") << "No. of Point Solutions are-> "
      << static_cast<int>(record.crossings.size()) << "\n";
  int index = 0;
  for (const Crossing& crossing : record.crossings) {
    // The pack is asked without an index, so the calls in this method must keep the order in which
    // Fill added the geometry. An extra or a skipped call would shift all that follows.
    const VekPoint* const point = record.pack ? record.pack->GetPoint() : crossing.point;
    // A missing point is printed with the coordinates of a default VekMathPoint.
    const VekMathPoint p = point ? point->GetMathPoint() : VekMathPoint();
    out << "Result Point on Edge Curve : " << index++ << "; X = " << p[0] << " ; Y = " << p[1] << " ; Z = " << p[2]
        << (record.pack ? "\nSignature: " : "\nSignature : ") << crossing.sign << "\n";
    for (size_t i = 0; i < crossing.onSurface.size(); ++i)
      out << "Surface Param for SubCurve-> " << static_cast<int>(i) << " is" << crossing.onSurface[i].GetParamU()
          << " :  V= " << crossing.onSurface[i].GetParamV() << "\nCurve Param for SubCurve-> " << static_cast<int>(i)
          << " is" << crossing.onCurves[i].GetParam() << "\n";
  }
  out << (record.pack ? "No. of Curve Solutions are-> " : "No of Curve Solutions are -> ")
      << static_cast<int>(record.stretches.size()) << "\n";
  index = 0;
  for (const Stretch& stretch : record.stretches) {
    // The curve on the surface is taken before the edge curve, as in Fill; swapping these two
    // lines would exchange them for a record.
    const VekCurve* const onSurface = record.pack ? record.pack->GetCurve() : stretch.onSurface;
    const VekCurve* const edge = record.pack ? record.pack->GetCurve() : stretch.edgeCurve;
    out << "Result PCurve : " << index << " " << VekGeoOpDebug::StringForID(onSurface) << "\nResult Edge : " << index
        << " " << VekGeoOpDebug::StringForID(edge) << "\n";
    const char* const names[4] = {"Start Point", "End Point", "Start Point INITS", "End Point INITS"};
    for (int i = 0; i < 4; ++i) {
      // Indices 0 and 1 are the ends, 2 and 3 the related points: i = 3 gives related[1], named
      // "End Point INITS". With a pack the four calls simply follow one another.
      const VekPoint* const point = record.pack ? record.pack->GetPoint()
                                    : i < 2     ? stretch.ends[i]
                                                : stretch.related[i - 2];
      const VekMathPoint p = point ? point->GetMathPoint() : VekMathPoint();
      out << "Result " << names[i] << " on above Edge Curve : " << index << " " << p[0] << " " << p[1] << " " << p[2]
          << "\n";
    }
    for (int i = 0; i < 2; ++i)
      out << (i == 0 ? "Start" : "End") << " Extremities on surface : U = " << stretch.places[i].GetParamU()
          << "  ;  V = " << stretch.places[i].GetParamV() << "\n";
    ++index;
  }
}

// Copies the results into a record without a pack, which makes Tell use the pointers in the
// crossings and stretches. The cursors are reset afterwards, as in WriteOutput.
void VekCrossingInterEdgeCrvSur::DumpOutput(VekOzmOutput& out) {
  Record record;
  record.isMixed = isMixed_, record.crossings = crossings_, record.stretches = stretches_;
  Tell(out, record);
  currentCrossing_ = currentStretch_ = -1;
}

// Shows the recorded results instead of those of this operator, whose own results and cursors stay
// untouched.
void VekCrossingInterEdgeCrvSur::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) { Tell(out, Read(stream)); }

// Record, replay, checks and dumps of the simplification of edge curves.
//
// The record ends with a point that was made for it: edge curves may belong to several containers, and the point to the
// one in which results are made.

#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTemporary.h"
#include "VekWriteBanner.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/curve_tools/VekEdgeCrvSimplify.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

// --- Inputs

void VekEdgeCrvSimplify::WriteInput(VekOzmStream& stream) {
  VekOzmOperator::WriteInput(stream);
  if (VekReportMissing(GetFactory())) return;
  stream.WriteLong(static_cast<int>(merged_.size()));
  stream.WriteLong(static_cast<int>(entries_.size()));
  std::vector<VekGeometry*> all;
  // Each merged curve takes three places even when an end is null, because the loader finds
  // objects by index alone. With two merged curves and two entries, the ends and curves fill 0 to
  // 5, the entries 6 and 7, and the point is at 8.
  for (const Merged& merged : merged_) all.insert(all.end(), {merged.curve, merged.start, merged.end});
  for (const Entry& entry : entries_) all.push_back(entry.curve);
  const VekTemporary<VekCartesianPoint> holder(GetFactory()->CreateCartesianPoint(0, 0, 0));
  all.push_back(holder.get());
  stream.WriteGeometryZ9(all.data(), static_cast<int>(all.size()));
  stream.WriteBoolean(isSimulation_);
  stream.WriteBoolean(forcesReference_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEdgeCrvSimplify(VekOzmStream& stream, short,
                                                                    short versionOfStream) {
  // Both counts come before the geometry, as they tell how many objects to read.
  const int merged = stream.Read<int>();
  const int entries = stream.Read<int>();
  // The limit also keeps the sum below within an int: 5 times 16777216 is 83886080.
  constexpr int kMost = 1 << 24;  // more can only be a damaged record
  if (VekReportIf(merged < 0 || entries < 0 || merged > kMost || entries > kMost)) return nullptr;
  // The oldest records name a surface after each entry.
  const int step = versionOfStream == 1 ? 2 : 1, count = 3 * merged + step * entries;
  // Reads one object more than the inputs and takes the one at index `count`, the point, as the
  // one that names the container. Two merged curves and two entries give a count of 8, or 10 in a
  // record of version 1.
  VekScaledInput input(stream, "", "VekEdgeCrvSimplify", count + 1, count);
  const bool isSimulation = stream.Read<bool>();
  const bool forcesReference = stream.Read<bool>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  if (!input.geometry) return nullptr;

  bool isSound = true;
  // Gives the object at an index as the wanted type; the second argument only selects that type. A
  // null object is let through, since ends may be missing. After one object of a wrong type, every
  // further call gives null, and the operator is dropped once the loops are done.
  const auto get = [&]<class T>(int i, T*) {
    VekGeometry* const one = input.all[static_cast<size_t>(i)];
    if (one && !one->IsATypeOf(T::kType)) isSound = false;
    return isSound ? static_cast<T*>(one) : nullptr;
  };
  auto op = std::make_unique<VekEdgeCrvSimplify>(input.factory, configuration);
  for (int i = 0; i < 3 * merged; i += 3)
    op->AddMergedCurve(get(i, static_cast<VekEdgeCurve*>(nullptr)),
                       get(i + 1, static_cast<VekPointOnEdgeCurve*>(nullptr)),
                       get(i + 2, static_cast<VekPointOnEdgeCurve*>(nullptr)));
  // The step passes over the surfaces of version 1: with one merged curve and two entries, the
  // curves are read at 3 and 5.
  for (int i = 3 * merged; i < count; i += step) op->AddEntry(get(i, static_cast<VekCurve*>(nullptr)), nullptr);
  if (VekReportIf(!isSound)) return nullptr;
  if (isSimulation == 1) op->SetSimulationMode();
  if (forcesReference == 1) op->SetForceFirstCurveToRefCurve();
  // The point has done its work once the container is known. Removing it keeps the replay from
  // running with an object that was not among the inputs.
  input.factory->Remove(input.geometry);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekEdgeCrvSimplify", &VekLoadVekEdgeCrvSimplify, 2);

// --- Results

void VekEdgeCrvSimplify::WriteOutput(VekOzmStream& stream) {
  VekOzmOperator::WriteOutput(stream);
  short orientation = 0, isNew = 0;
  VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  // This must come before GetPoecs, which gives nothing until a result exists. It may build the
  // curve now, and isNew then records 1.
  VekEdgeCurve* const result = GetResult(&orientation, &isNew);
  const short hasPoints = GetPoecs(&start, &end);
  stream.WriteShort(orientation);
  stream.WriteShort(isNew);
  stream.WriteShort(hasPoints);
  // Asked after GetResult, so an existing result answers with true at once. Without one, the test
  // build runs.
  stream.WriteBoolean(IsEdgeCurveSimplifiable());
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // The curve goes first, then start and end. Reading back depends on this order, as the pack
  // hands out its points one after another.
  pack.AddCurve(result);
  pack.AddPoint(start), pack.AddPoint(end);
  pack.Stream(stream);
}

uchar VekEdgeCrvSimplify::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekOzmOperator::ValidateOutput(stream, out, version);
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (VekReportMissing(GetFactory())) return 0;
  short orientation = 0;
  const short recordedOrientation = stream.Read<short>();
  // Not compared, but read so that the next value is the flag for the points.
  stream.Read<short>();  // whether the result was new
  VekEdgeCurve* const result = GetResult(&orientation, nullptr);
  bool isValid = recordedOrientation == orientation;
  const short recordedPoints = stream.Read<short>();
  VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  const short hasPoints = GetPoecs(&start, &end);
  isValid = isValid && recordedPoints == hasPoints;
  isValid = isValid && stream.Read<bool>() == IsEdgeCurveSimplifiable();
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  if (!isValid) return 0;
  // Without a result, `present` stays empty and is compared with the record in that state.
  if (result) {
    const VekCurve* const former = recorded.GetNumberOfCurves() > 0 ? recorded.GetCurve() : nullptr;
    // If the present run has end points, the record must have a curve and two points to set
    // against them.
    if (VekReportIf(hasPoints && (!former || recorded.GetNumberOfPoints() < 2))) return uchar(0);
    // Wraps the names in strings to compare their text; two bare pointers would be compared by
    // address.
    if (former && VekString(former->IsA()) != VekString(result->IsA())) return 0;
    recorded.Beginning();
    present.AddCurve(result);
    present.AddPoint(start), present.AddPoint(end);
  }
  const double resolution = GetFactory()->GetResolution();
  // Only a clean comparison counts as valid. With a resolution of 0.001 the two tolerances passed
  // are 0.005 and 0.001.
  return present.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

VekOzmOperator::VekCheckDiagnostic VekEdgeCrvSimplify::CheckOutput(VekOzmOutput& out) {
  const VekEdgeCurve* const result = GetResult(nullptr, nullptr);
  // In simulation mode having no result is an acceptable outcome; otherwise it is an error.
  if (!result) return isSimulation_ ? VekCheckOK : VekCheckError;
  const std::unique_ptr<VekCheckCurve> check(VekCreateCheckCurve(GetFactory(), configuration_.Get(), result));
  if (!check) return VekCheckError;
  // The limits, the output and the mode have to be set before Run.
  check->SetLimits(result->GetLimits());
  check->SetOutput(out);
  check->SetAdvancedMode();
  check->Run();
  return check->GetNumberOfWarnings() ? VekCheckWarning : check->GetNumberOfErrors() ? VekCheckError : VekCheckOK;
}

// --- Dumps

namespace {

// Reads the point without a test, so callers check for null first.
void TellPoint(VekOzmOutput& out, const char* title, const VekPoint* point) {
  const VekMathPoint at = point->GetMathPoint();
  out << title << VekGeoOpDebug::StringForID(point) << "\nX = " << at[0] << " ;  Y = " << at[1] << " ;  Z = " << at[2]
      << "\n";
}
// This and the helpers below serve both forms of DumpOutput, so a change of wording shows in live
// and in recorded dumps alike. The order of the parts differs between the two.
void TellResult(VekOzmOutput& out, const VekCurve* result) {
  out << "RESULT EDGE CURVE : " << VekGeoOpDebug::StringForID(result) << "\n";
}
void TellEnds(VekOzmOutput& out, const VekPoint* start, const VekPoint* end) {
  out << "Get Point on EdgeCurve Result = " << (start && end ? "TRUE" : "FALSE") << "\n";
  // Both ends or neither: a single one is not shown.
  if (!start || !end) return;
  TellPoint(out, "Start Point on Edge Curve : ", start);
  TellPoint(out, "End Point on Edge Curve : ", end);
}
void TellOrientation(VekOzmOutput& out, short orientation, short isNew) {
  out << "ORIENTATION = " << orientation << "\nISNEW = " << isNew << "\n";
}
void TellSimplifiable(VekOzmOutput& out, bool isSimplifiable) {
  out << (isSimplifiable ? "Edge Curve is simplifiable\n" : "Edge Curve is not simplifiable\n");
}

}  // namespace

void VekEdgeCrvSimplify::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  out << "Number of EdgeCurves = " << static_cast<int>(merged_.size())
      << "\nNumber of Supports = " << static_cast<int>(entries_.size()) << "\n";
  int rank = 0;
  for (const Merged& merged : merged_) {
    // The same number marks an edge curve and its ends, so the third curve and both its points
    // carry 3.
    const std::string number = std::to_string(++rank) + " ";
    out << "EdgeCurve : " << number.c_str() << VekGeoOpDebug::StringForID(merged.curve) << "\n";
    for (const auto& [title, point] :
         {std::pair("Start Point on EdgeCurve : ", merged.start), std::pair("End Point on EdgeCurve : ", merged.end)})
      if (point)
        TellPoint(out, (title + number).c_str(), point);
      else
        VekOzmnull();
  }
  rank = 0;
  for (const Entry& entry : entries_)
    out << "Curve : " << ++rank << " " << VekGeoOpDebug::StringForID(entry.curve) << "\n";
  out << "_SimulationMode = " << (isSimulation_ ? "TRUE" : "FALSE")
      << "\n_ForceFirstCurveToRefCurve = " << (forcesReference_ ? "TRUE" : "FALSE") << "\n";
}

void VekEdgeCrvSimplify::DumpOutput(VekOzmOutput& out) {
  VekOzmOperator::DumpOutput(out);
  short orientation = 0, isNew = 0;
  // A dump is not a mere look: if no result has been built yet, this call builds it, and ISNEW
  // then shows 1.
  const VekEdgeCurve* const result = GetResult(&orientation, &isNew);
  if (!result) {
    out << "No Result Curve: \n";
    return;
  }
  VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  // Its return value is not needed: after a failure both pointers are null, which TellEnds prints
  // as FALSE.
  GetPoecs(&start, &end);
  TellResult(out, result);
  TellOrientation(out, orientation, isNew);
  TellEnds(out, start, end);
  TellSimplifiable(out, IsEdgeCurveSimplifiable());
}

// Reads in the order in which WriteOutput writes. Orientation and flags are printed as they come,
// before it is known whether the record holds a curve.
void VekEdgeCrvSimplify::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekOzmOperator::DumpOutput(stream, out, version);
  const short orientation = stream.Read<short>();
  const short isNew = stream.Read<short>();
  TellOrientation(out, orientation, isNew);
  const short hasPoints = stream.Read<short>();
  const bool isSimplifiable = stream.Read<bool>();
  TellSimplifiable(out, isSimplifiable == 1);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleReference);
  // Points are demanded only if the record says that they were made; a curve without them is still
  // shown.
  if (pack.GetNumberOfCurves() < 1 || (hasPoints == 1 && pack.GetNumberOfPoints() < 2)) {
    out << (hasPoints == 1 ? "No Result EdgeCurve and POECs \n" : "No Result EdgeCurve \n");
    return;
  }
  // The first call yields the start and the second the end, as they were added, so the two
  // declarations must keep their order.
  const VekPoint *const start = hasPoints == 1 ? pack.GetPoint() : nullptr, *const end = hasPoints == 1
                                                                                             ? pack.GetPoint()
                                                                                             : nullptr;
  TellResult(out, pack.GetCurve());
  TellEnds(out, start, end);
}

// Record, replay, checks and dumps of the intersection of two edge curves.

#include <memory>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoOpTimer.h"
#include "VekGeometryChecker.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionEdgeCrvEdgeCrv.h"

using Debug = VekGeoOpDebug;
using ScaleManager = VekGeoQBRScaleManager;

// Indexed by side, 0 for the first edge curve and 1 for the second, in the messages of the checks
// and dumps.
static const char* const kOrdinals[2] = {"first", "second"};

const VekString* VekIntersectionEdgeCrvEdgeCrv::GetOperatorId() { return VekIdOf<"VekIntersectionEdgeCrvEdgeCrv">(); }

// The timer is built on the first call and shared by all operators of this class. Callers get a
// pointer to a static object, so they must not delete it.
VekGeoOpTimer* VekIntersectionEdgeCrvEdgeCrv::GetTimer() const {
  static VekGeoOpTimer timer("VekIntersectionEdgeCrvEdgeCrv");
  return &timer;
}

// The order of the writes is the format. VekLoadVekIntersectionEdgeCrvEdgeCrv reads the same items
// in the same order, so a new field has to be added to both at the same place.
void VekIntersectionEdgeCrvEdgeCrv::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteBoolean(HasLimits());
  // Curves go in as first edge, second edge. Points go in as start and end of the first edge, then
  // start and end of the second, and the loader relies on that order to give each end back to its
  // edge. Without limits the pack holds no points.
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (VekEdgeCurve* const edge : edges_) pack.AddCurve(edge);
  for (const auto& ends : limits_)
    for (VekPointOnEdgeCurve* const end : ends)
      if (HasLimits()) pack.AddPoint(end);
  pack.Stream(stream);
  stream.WriteBoolean(marksCurves_);
  stream.WriteBoolean(reconverges_);
}

// Rebuilds the operator from what WriteInput stored. Everything is read from the stream before
// anything is judged, and the result is null when the recorded geometry is incomplete.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionEdgeCrvEdgeCrv(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const bool hasLimits = stream.Read<bool>();
  VekPackedInput input(stream, configuration);
  const bool marks = stream.Read<bool>();
  const bool reconverges = stream.Read<bool>();
  // These stay null unless the pack holds exactly the expected numbers. With limits recorded but
  // only three points in the pack, all four ends remain null and the load is refused below.
  VekEdgeCurve* edges[2] = {};
  VekPointOnEdgeCurve* ends[4] = {};
  if (input.pack.GetNumberOfCurves() == 2)
    for (VekEdgeCurve*& edge : edges) edge = dynamic_cast<VekEdgeCurve*>(input.pack.GetCurve());
  if (hasLimits && input.pack.GetNumberOfPoints() == 4)
    for (VekPointOnEdgeCurve*& end : ends) end = dynamic_cast<VekPointOnEdgeCurve*>(input.pack.GetPoint());
  // A cast to the wrong type also gives null, so this one test covers wrong counts and wrong types
  // alike. Missing ends matter only when limits were recorded.
  if (VekReportIf(!edges[0] || !edges[1] || (hasLimits && !(ends[0] && ends[1] && ends[2] && ends[3])))) return nullptr;
  // The constructor takes each edge followed by its own two ends, hence ends 0 and 1 for the first
  // edge and 2 and 3 for the second. Without limits all four are passed as null.
  auto op = std::make_unique<VekIntersectionEdgeCrvEdgeCrv>(input.factory, configuration, edges[0], ends[0], ends[1],
                                                            edges[1], ends[2], ends[3]);
  if (marks) op->SetTangentialWarningAttribute();
  op->SetReconvergence(reconverges);
  return input.HandOver(std::move(op));
}
// The constructor of this static object receives the loading function during static
// initialisation. The name is the same text as in GetOperatorId, so a renamed operator needs both
// changed.
static const VekReplayLoader loader("VekIntersectionEdgeCrvEdgeCrv", &VekLoadVekIntersectionEdgeCrvEdgeCrv, 1);

// Shared by WriteOutput and ValidateOutput, so that recorded and recomputed solutions are packed
// in the same order. Each point solution adds two entries, the one on the first edge curve and
// then the one on the second. Three solutions therefore give six points.
void VekIntersectionEdgeCrvEdgeCrv::Fill(VekGeometryPack& pack) {
  for (BeginningPoint(); NextPoint();)
    for (int side = 0; side < 2; ++side) pack.AddPoint(GetPointOnEdgeCurve(edges_[side], side + 1));
  // GetEdgeCurve needs somewhere to return the ends, but only the curve itself goes into the pack.
  VekPointOnEdgeCurve* ends[2];
  for (BeginningCurve(); NextCurve();) pack.AddCurve(GetEdgeCurve(ends[0], ends[1]));
  // Both cursors are rewound, so a caller that was in the middle of its own loop over the
  // solutions loses its place.
  BeginningPoint(), BeginningCurve();
}

void VekIntersectionEdgeCrvEdgeCrv::WriteOutput(VekOzmStream& stream) {
  // The two counts come before the pack because the readers use them to decide whether a pack
  // follows at all.
  stream.WriteLong(GetNumberOfPoints());
  stream.WriteLong(GetNumberOfCurves());
  // With no solutions the stream ends after the counts. ValidateOutput and the stream version of
  // DumpOutput stop on the same condition, so the three tests must stay alike.
  if (GetNumberOfPoints() < 1 && GetNumberOfCurves() < 1) return;
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  Fill(pack);
  pack.Stream(stream);
}

// Returns 1 when the current solutions agree with the recorded ones and 0 otherwise. The counts
// are compared first, and the recorded geometry is unpacked only when they match.
uchar VekIntersectionEdgeCrvEdgeCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, "********************** ", "** Validate output  ** ");
  int points = 0, curves = 0;
  stream.ReadLong(points), stream.ReadLong(curves);
  const auto refuse = [&](const char* reason) {
    out << "** The output validation is KO (" << reason << ").\n";
    return uchar(0);
  };
  if (points != GetNumberOfPoints()) return refuse("as the numbers of point solutions are different");
  if (curves != GetNumberOfCurves()) return refuse("as the numbers of curve solutions are different");
  out << "-- The numbers of point and curve solutions are the same as the reference ones.\n";
  if (points < 1 && curves < 1) {
    out << "-- The output validation is OK (as there are no point or curve solutions).\n";
    return 1;
  }
  // Both tolerances follow from the model resolution. With a resolution of 0.001, the error
  // tolerance is 0.005 and the warning tolerance 0.001.
  const double resolution = GetModelTolerance().Resolution();
  out << "-- The point and curve solutions are compared with the reference ones:\n   The error tolerance is "
      << 5 * resolution << " and the warning tolerance is " << resolution << ".\n";
  VekGeometryPack recorded(configuration_.Get(), nullptr), pack(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, VekBoolean(ScaleManager::GetScaleManager(this) != nullptr));
  Fill(pack);
  const VekCheckDiagnostic diagnostic = pack.Compare(&recorded, &out, 5 * resolution, resolution);
  // A warning refuses the validation just as an error does. Only the reason in the message
  // differs.
  if (diagnostic == VekCheckWarning) return refuse("owing to a warning in the geometry comparison");
  if (diagnostic != VekCheckOK) return refuse("owing to an error in the geometry comparison");
  out << "-- The output validation is OK.\n";
  return 1;
}

// --- Checks

VekOzmOperator::VekCheckDiagnostic VekIntersectionEdgeCrvEdgeCrv::CheckInput(VekOzmOutput& out) {
  // Holds the worst result over both curves. The std::max below works only while the enumerators
  // ascend from OK through warning to error.
  VekCheckDiagnostic worst = VekCheckOK;
  for (int side = 0; side < 2; ++side) {
    if (VekReportMissing(GetFactory(), edges_[side])) continue;
    const auto [errors, warnings] =
        VekGeometryChecker::Check(GetFactory(), configuration_.Get(), edges_[side], out, false);
    if (warnings == 1) out << "!! There is one warning for the " << kOrdinals[side] << " curve.\n";
    if (warnings > 1) out << "!! There are " << warnings << "warnings for the " << kOrdinals[side] << " curve.\n";
    if (errors == 1) out << "** The " << kOrdinals[side] << " curve is not valid (as there is one error).\n";
    if (errors > 1)
      out << "** The " << kOrdinals[side] << " curve is not valid (as there are " << errors << " errors.)\n";
    worst = std::max(worst, errors > 0 ? VekCheckError : warnings > 0 ? VekCheckWarning : VekCheckOK);
  }
  return worst;
}

// Checks the solution curves and adds up their findings. The verdict comes from the totals: three
// warnings and no errors give a warning, while a single error on one curve makes the whole result
// an error.
VekOzmOperator::VekCheckDiagnostic VekIntersectionEdgeCrvEdgeCrv::CheckOutput(VekOzmOutput& out) {
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  if (VekReportIf(!GetFactory() || !edges_[0] || !edges_[1])) return VekCheckError;
  const int count = GetNumberOfCurves();
  if (count == 0) out << "-- There are no curves to check.\n";
  if (count == 1) out << "-- There is one curve to check.\n";
  if (count > 1) out << "-- There are " << count << " curves to check.\n";
  int warnings = 0, errors = 0;
  for (BeginningCurve(); NextCurve();) {
    VekPointOnEdgeCurve* ends[2];
    VekEdgeCurve* const curve = GetEdgeCurve(ends[0], ends[1]);
    if (!curve) {
      out << "!! Warning: the pointer to an edge curve is null.\n";
      continue;
    }
    out << "-- Checking " << Debug::StringForID(curve) << "...\n";
    const VekGeometryChecker::Findings found =
        VekGeometryChecker::Check(GetFactory(), configuration_.Get(), curve, out, true);
    warnings += found.warnings, errors += found.errors;
  }
  // Rewinds the curve cursor that the loop has run to its end, so that the next reader starts from
  // the first curve.
  BeginningCurve();
  out << "-- End of output check: " << warnings << " warnings and " << errors << " errors. \n";
  return errors > 0 ? VekCheckError : warnings > 0 ? VekCheckWarning : VekCheckOK;
}

// --- Dumps

static void TellParam(VekOzmOutput& out, const char* indent, const VekPoint* point) {
  VekCrvParam param;
  // The cast is unchecked, so callers must pass a non-null point on an edge curve. TellPoint tests
  // the type first, and Dump passes pointers that already have this type.
  static_cast<const VekPointOnEdgeCurve*>(point)->GetParam(param);
  out << indent << "Local parameter = " << param.GetLocalParam() << ", arc number = " << param.GetArc()
      << ", global parameter = " << param.GetParam() << ".\n";
}

// The index counts solutions from 1, while side is 0 or 1.
static void TellPoint(VekOzmOutput& out, int index, int side, const VekPoint* point) {
  // A point of another type is reported as null too, since TellParam could not read it.
  if (!point || !point->IsATypeOf(VekPointOnEdgeCurve::kType)) {
    out << "!! " << (side == 0 ? "First" : "Second") << " poec of Point " << index << ": null.\n";
    return;
  }
  out << "-- Point " << index << " on " << kOrdinals[side] << " edge curve is " << Debug::StringForID(point) << ":\n";
  TellParam(out, "   ", point);
}

void VekIntersectionEdgeCrvEdgeCrv::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  // Counts the ends that are not null, from 0 to 4. Zero and four are the regular cases, and
  // anything between gets the warning.
  int given = 0;
  for (int side = 0; side < 2; ++side) {
    out << "Edge Curve " << side + 1 << ": " << Debug::StringForID(edges_[side]) << "\n";
    for (const VekPointOnEdgeCurve* const end : limits_[side]) given += end != nullptr;
  }
  out << (given == 0   ? "There are no input point-on-edge-curves.\n"
          : given == 4 ? "The input point-on-edge-curves have been supplied:-\n"
                       : "Warning: Not all of the input point-on-edge-curves have been supplied.\n");
  // The list is left out when no end was given. With three of four given, all four lines are
  // printed and one of them says null.
  for (int side = 0; side < 2 && given > 0; ++side)
    for (int i = 0; i < 2; ++i) {
      const VekPointOnEdgeCurve* const end = limits_[side][i];
      out << "  " << (i == 0 ? "Start" : "End") << " poec for Edge Curve " << side + 1 << " is ";
      if (end)
        out << Debug::StringForID(end) << ":\n", TellParam(out, "    ", end);
      else
        out << "null.\n";
    }
  out << "Tangential warning attribute: " << (marksCurves_ ? "TRUE" : "FALSE")
      << "\nReconvergence flag: " << (reconverges_ ? "TRUE" : "FALSE") << "\n";
}

// Dumps the live solutions by running both cursors from the start, and rewinds them at the end.
void VekIntersectionEdgeCrvEdgeCrv::DumpOutput(VekOzmOutput& out) {
  VekOzmOperator::DumpOutput(out);
  out << "Number of points = " << GetNumberOfPoints() << "\nNumber of curves = " << GetNumberOfCurves() << "\n";
  int index = 0;
  for (BeginningPoint(); NextPoint();) {
    ++index;
    for (int side = 0; side < 2; ++side) TellPoint(out, index, side, GetPointOnEdgeCurve(edges_[side], side + 1));
  }
  index = 0;
  for (BeginningCurve(); NextCurve();) {
    VekPointOnEdgeCurve* ends[2];
    const VekEdgeCurve* const curve = GetEdgeCurve(ends[0], ends[1]);
    out << "-- Edge Curve " << ++index << ": ";
    if (curve)
      out << Debug::StringForID(curve) << ".\n";
    else
      out << "null.\n";
    out << (GetTangentialWarningDiagnostic() ? "   This confusion is stable.\n" : "   This confusion is unstable!\n");
  }
  BeginningPoint(), BeginningCurve();
}

// Dumps recorded solutions from the stream instead of the live ones, reading the layout that
// WriteOutput produces.
void VekIntersectionEdgeCrvEdgeCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekOzmOperator::DumpOutput(stream, out, version);
  int points = 0, curves = 0;
  stream.ReadLong(points), stream.ReadLong(curves);
  out << "Version of stream: " << version << "\nNumber of points: " << points << "\nNumber of curves: " << curves
      << "\n";
  if (points < 1 && curves < 1) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekBoolean(ScaleManager::GetScaleManager(this) != nullptr));
  if (points == 0) out << "!! There are no point solutions.\n";
  // Undoes the pairing made by Fill. Entry 0 is Point 1 on the first edge curve, entry 1 is Point
  // 1 on the second, and entry 5 is Point 3 on the second, as 5 / 2 + 1 = 3 and 5 % 2 = 1.
  for (int i = 0; i < pack.GetNumberOfPoints(); ++i) TellPoint(out, i / 2 + 1, i % 2, pack.GetPoint());
  if (curves == 0) out << "!! There are no curve solutions.\n";
  for (int i = 0; i < pack.GetNumberOfCurves(); ++i)
    out << "-- Curve " << i + 1 << ": " << Debug::StringForID(pack.GetCurve()) << ".\n";
}

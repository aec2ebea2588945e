// Record, replay, checks and dumps of the least distance between curves.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasConfiguration = 2, kHasMaxDistance = 3, kNewest = 4 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// The loader below is registered under this same name, which is not that of the class. Keep the
// two alike.
const VekString* VekDistanceMinCrvCrvCx2::GetOperatorId() { return VekIdOf<"VekDistanceMinCrvCrv">(); }

// --- Inputs

void VekDistanceMinCrvCrvCx2::WriteInput(VekOzmStream& stream) {
  // The loader refuses any count but 2 and reads the rest in just this order: geometry, both
  // limits, configuration, largest distance. Another item or another order needs a higher version
  // and a branch for it in the loader.
  stream.WriteLong(2);
  VekGeometry* const geometry[2] = {curve_[0], curve_[1]};
  stream.WriteGeometryZ9(geometry, 2, "InputGeometry");
  stream.WriteCrvLimits(limits_[0], curve_[0], "Crv1Limits");
  stream.WriteCrvLimits(limits_[1], curve_[1], "Crv2Limits");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The member holds a square and the record a length: 25 is written as 5. A negative square is
  // written as -1, which the loader does not pass on to SetMaxDistance.
  stream.WriteDouble(maxSquare_ >= 0 ? std::sqrt(maxSquare_) : -1.0);
}

// The oldest records have no configuration, the next ones no largest distance.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceMinCrvCrv(VekOzmStream& stream, short, short version) {
  if (VekReportIf(stream.Read<int>() != 2)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekDistanceMinCrvCrv", 2);
  if (!input.geometry) return nullptr;
  VekCurve* curves[2];
  VekCrvLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    // The type is tested before the cast, since the record may name geometry of another kind.
    if (VekReportIf(!input.all[i]->IsATypeOf(VekCurve::kType))) return nullptr;
    curves[i] = VekReadAs<VekCurve>(input.all[i]);
    ScaleManager::ReadCrvLimits(input.scale.get(), stream, curves[i], limits[i]);
  }
  // Reading an item that an older record lacks would shift every read after it, so the version
  // decides. A record of version 1 gives a null configuration, one of version 2 has a
  // configuration but no largest distance.
  VekSoftwareConfiguration* const configuration =
      version >= kHasConfiguration ? VekExtOzmReplay::UnStreamConfig(stream) : nullptr;
  auto op = std::make_unique<VekDistanceMinCrvCrvCx2>(input.factory, configuration, curves[0], curves[1]);
  // Stays negative for records before version 3, so that no largest distance is set.
  double most = -1;
  if (version >= kHasMaxDistance) ScaleManager::ReadDouble(input.scale.get(), stream, 1, most);
  if (most > 0) op->SetMaxDistance(most);
  op->SetLimits(limits[0], limits[1]);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekDistanceMinCrvCrv", &VekLoadVekDistanceMinCrvCrv, kNewest);

// Looks at both curves even when the first one fails, so that one run tells all findings, and
// returns the gravest. A missing curve counts as one error and is not given to the checker.
VekOzmOperator::VekCheckDiagnostic VekDistanceMinCrvCrvCx2::CheckInput(VekOzmOutput& out) {
  VekCheckDiagnostic worst = VekCheckOK;
  for (int i = 0; i < 2; ++i) {
    const char* const name = i ? "_Crv2" : "_Crv1";
    const VekGeometryChecker::Findings found =
        curve_[i] ? VekGeometryChecker::Check(GetFactory(), configuration_.Get(), curve_[i], out, false)
                  : VekGeometryChecker::Findings{1, 0};
    if (found.warnings > 0) {
      out << found.warnings << " warning(s) found on " << name << "\n";
      // The maximum keeps an error of the first curve when the second has warnings only. This
      // relies on the diagnostics being ordered by gravity.
      worst = std::max(worst, VekCheckWarning);
    }
    if (found.errors > 0) {
      out << " " << name << " not valid : " << found.errors << " error(s) found\n";
      worst = VekCheckError;
    }
    if (curve_[i] && limits_[i].IsEmpty()) {
      out << (i ? " _Crv2Lim is empty." : "_Crv1Lim is empty.") << "\n";
      worst = VekCheckError;
    }
  }
  return worst;
}

static constexpr int kColours[2][3] = {{0, 15, 0}, {14, 0, 0}};  // of each curve and of what lies on it

void VekDistanceMinCrvCrvCx2::Dump(VekOzmOutput& out) {
  static constexpr int kStart[3] = {0, 12, 0}, kEnd[3] = {12, 0, 0};
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekDistanceMinCrvCrvCx2::RunOperator") << "\n";
  VekOzmOperator::Dump(out);
  DumpCurves(out, kStart, kEnd);
}

// A null curve is reported and passed over, and the other one is still shown.
void VekDistanceMinCrvCrvCx2::DumpCurves(VekOzmOutput& out, const int* startColour, const int* endColour) const {
  for (int i = 0; i < 2; ++i) {
    if (!curve_[i]) {
      VekOzmnull();
      continue;
    }
    out << (i ? " _Crv2  = " : " _Crv1  = ") << VekGeoOpDebug::StringForID(curve_[i]) << "\n From "
        << limits_[i].GetLowParam() << " to " << limits_[i].GetHighParam() << "\n";
    VekOzmDebug::PutColor(curve_[i], kColours[i][0], kColours[i][1], kColours[i][2]);
    VekOzmDebug::Show(curve_[i]);
    // Empty limits have no ends to draw. The curve itself is on the screen by now.
    if (limits_[i].IsEmpty()) continue;
    VekGeoOpDebug::DrawPointOnCurve(curve_[i], limits_[i].GetLow(), startColour);
    VekGeoOpDebug::DrawPointOnCurve(curve_[i], limits_[i].GetHigh(), endColour);
  }
  if (maxSquare_ > 0) out << " Imposed Max Distance : " << std::sqrt(maxSquare_) << "\n";
}

// --- Results

static void TellParams(VekOzmOutput& out, const VekCrvParam (&params)[2]) {
  for (int i = 0; i < 2; ++i)
    out << " CrvParam On _Crv" << i + 1 << ". Global : " << params[i].GetParam() << " ; Local : (" << params[i].GetArc()
        << ", " << params[i].GetLocalParam() << ")\n";
}

// Both readers, the dump from a stream and ValidateOutput, rely on this order: flag, distance,
// then the two parameters. When nothing was found the flag stands alone, and they stop after it.
void VekDistanceMinCrvCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(MinDistanceFound());
  if (!MinDistanceFound()) return;
  stream.WriteDouble(GetDistance(), "DistMin");
  stream.WriteCrvParam(param_[0], curve_[0], "Crv1Param");
  stream.WriteCrvParam(param_[1], curve_[1], "Crv2Param");
}

void VekDistanceMinCrvCrvCx2::DumpOutput(VekOzmOutput& out) {
  if (!MinDistanceFound() || !GetFactory()) {
    out << " No Distance min found \n";
    return;
  }
  out << " Distance min found = " << GetDistance() << "\n";
  TellParams(out, param_);
  for (int i = 0; i < 2; ++i) VekGeoOpDebug::DrawPointOnCurve(curve_[i], param_[i], kColours[i]);
  static constexpr int kWhite[3] = {15, 15, 15};
  // Points closer than the resolution count as one, and a line between them would have no useful
  // direction.
  if (GetDistance() >= GetFactory()->GetResolution())
    VekGeoOpDebug::DrawLine(GetFactory(), curve_[0]->EvalPoint(param_[0]), curve_[1]->EvalPoint(param_[1]), kWhite);
}

// Tells the recorded result, not the one this operator holds. The values are printed as they were
// written, without the scale manager that ValidateOutput reads through.
void VekDistanceMinCrvCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool isFound = stream.Read<bool>();
  if (!isFound) {
    out << " No Distance min found \n";
    return;
  }
  VekCrvParam params[2];
  const double distance = stream.Read<double>();
  stream.ReadCrvParam(params[0], curve_[0], "Crv1Param");
  stream.ReadCrvParam(params[1], curve_[1], "Crv2Param");
  out << " Distance min found : " << distance << "\n";
  TellParams(out, params);
}

// Tests the result against the operator's own curves and limits, without a record. Having found
// nothing is a valid result.
VekOzmOperator::VekCheckDiagnostic VekDistanceMinCrvCrvCx2::CheckOutput(VekOzmOutput& out) {
  if (VekReportIf(!curve_[0] || !curve_[1])) return VekCheckError;
  if (!MinDistanceFound()) return VekCheckOK;
  VekCheckDiagnostic worst = VekCheckOK;
  if (square_ < 0) {
    out << " Negative Distance\n";
    worst = VekCheckError;
  }
  for (int i = 0; i < 2; ++i) {
    const char* const name = i ? " _Crv2Param" : " _Crv1Param";
    // A parameter that belongs to another curve makes the tests below meaningless, so this returns
    // at once, while the other findings add up.
    if (param_[i].GetReference() != curve_[i]->GetParamReference()) {
      out << name << " not Valid\n";
      return VekCheckError;
    }
    if (limits_[i].DistanceTo(param_[i]) > GetModelTolerance().Epsg()) {
      out << name << (i ? " not inside _Crv2Lim\n" : " not inside _Crv1Lim\n");
      worst = VekCheckError;
    }
  }
  const double apart = curve_[0]->EvalPoint(param_[0]).DistanceTo(curve_[1]->EvalPoint(param_[1]));
  // Written as a negated "<=" so that NaN fails: if the distance is NaN the comparison is false
  // and the error is told. A plain ">" would let it pass.
  if (!(std::fabs(apart - GetDistance()) <= GetModelTolerance().Resolution())) {
    out << " Distance between _Crv1Param on _Crv1 and _Crv2Param on _Crv2 (" << apart << ") different from _DistMin\n";
    worst = VekCheckError;
  }
  return worst;
}

// Compares the result of this run with the recorded one and returns 1 where they agree, 0 where
// they do not. The distance is compared first, and the places only if the points found do not
// confirm it.
uchar VekDistanceMinCrvCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!curve_[0] || !curve_[1] || !GetFactory())) return 0;
  const bool isFound = stream.Read<bool>();
  if ((isFound != 0) != (MinDistanceFound() != 0)) return 0;
  if (!isFound) return 1;
  ScaleManager* scale = ScaleManager::GetScaleManager(this);
  // With a scale manager and a closed configuration, agreement on whether there is a result is
  // enough. The numbers are then left unread.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const double resolution = GetFactory()->GetResolution();
  double distance = 0;
  VekCrvParam params[2];
  ScaleManager::ReadDouble(scale, stream, 1, distance, "DistMin");
  for (int i = 0; i < 2; ++i) ScaleManager::ReadCrvParam(scale, stream, curve_[i], params[i]);
  if (!(std::fabs(distance - GetDistance()) <= resolution)) {
    out << " Wrong Distance \n";
    return 0;
  }
  // Between places that are equally near, rounding decides.
  const double apart = curve_[0]->EvalPoint(param_[0]).DistanceTo(curve_[1]->EvalPoint(param_[1]));
  if (std::fabs(apart - distance) <= resolution) return 1;
  // Compares points in space, not parameters: on a closed curve the two ends differ as parameters
  // but are one place.
  for (int i = 0; i < 2; ++i)
    if (!(curve_[i]->EvalPoint(param_[i]).DistanceTo(curve_[i]->EvalPoint(params[i])) <= resolution)) {
      out << (i ? " Param found on Crv2 is too far from expected param\n"
                : " Param found on Crv1 is too far from expected param\n");
      return 0;
    }
  return 1;
}

// Record, replay and dumps of the distance between a curve and a surface.

#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCurveAndSurfaceRecord.h"
#include "VekDistanceCrvSurCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReferenceCheck.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

using Debug = VekGeoOpDebug;
using ScaleManager = VekGeoQBRScaleManager;

namespace {

void DumpPlaces(VekOzmOutput& out, const VekCrvParam& w, const VekSurParam& uv) {
  out << w.GetLocalParam() << " sur l'arc " << w.GetArc() << " , globalparam = " << w.GetParam() << "\n"
      << "     param sur la surface (u,v) : ( " << uv.GetParamU() << " , " << uv.GetParamV() << " )\n";
}

}  // namespace

// Writes the replay input in the order in which the loader takes it back: first the geometry with
// its limits and the configuration, which `VekCurveAndSurfaceRecord` reads, then the options from
// `type_` on, which `ReadInputOptions` reads. A value added, dropped or moved here needs the same
// change there, because the stream is read purely by position.
void VekDistanceCrvSurCx2::WriteInput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(curve_, crvLimits_), pack.AddSurface(surface_, surLimits_);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(type_);
  stream.WriteLong(static_cast<int>(inits_.size()));
  // Just the three parameters of a start pair are stored. Its `squareDistance` is left out and
  // comes back as zero.
  for (const VekCrvSurPair& init : inits_)
    for (const double value : init.wuv) stream.WriteDouble(value);
  stream.WriteBoolean(auxiliaryFlag_);
  stream.WriteBoolean(hasBound_);
  stream.WriteDouble(squareBound_);
}

// Reads the tail that `WriteInput` writes after the configuration. The scale manager must already
// be attached to the operator, since it is looked up here before the first scaled value is read.
void VekDistanceCrvSurCx2::ReadInputOptions(VekOzmStream& stream, short /*version*/) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const int type = stream.Read<int>();
  SetDistanceType(static_cast<VekDistanceType>(type));
  const int count = stream.Read<int>();
  Forget();
  inits_.clear();
  for (int i = 0; i < count; ++i) {
    // The braces zero the whole pair, including `squareDistance`, for which the stream has no
    // value.
    VekCrvSurPair init{};
    for (double& value : init.wuv) ScaleManager::ReadDouble(scale, stream, 1, value);
    inits_.push_back(init);
  }
  uchar flag;
  stream.ReadBoolean(flag), auxiliaryFlag_ = flag != 0;
  stream.ReadBoolean(flag), hasBound_ = flag != 0;
  // A squared length scales with the square of the factor, hence the 2 where plain values pass 1.
  // If lengths grow by 10, a bound of 4 has to become 400, not 40.
  ScaleManager::ReadDouble(scale, stream, 2, squareBound_);
}

// Rebuilds the operator from a recorded stream without running it, and hands ownership to the
// caller. A record that can't be read gives null.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceCrvSur(VekOzmStream& stream, short /*level*/,
                                                                   short version) {
  VekCurveAndSurfaceRecord record;
  if (!record.Read(stream)) return nullptr;
  // The distance type given here only fills the argument: `ReadInputOptions` replaces it with the
  // recorded one.
  auto op = std::make_unique<VekDistanceCrvSurCx2>(record.factory, record.configuration, record.curve, record.surface,
                                                   VekAbsoluteMinDist);
  // Has to come before `ReadInputOptions`, which asks for the scale manager of this operator.
  ScaleManager::SetScaleManager(op.get(), record.scale);
  op->ReadInputOptions(stream, version);
  op->SetLimits(record.onCurve), op->SetLimits(record.onSurface);
  return op.release();
}
static const VekReplayLoader loader("VekDistanceCrvSur", &VekLoadVekDistanceCrvSur, 1);

// --- Results

void VekDistanceCrvSurCx2::WriteOutput(VekOzmStream& stream) {
  // The count and the least square come before the points, and both readers below rely on that
  // order.
  stream.WriteLong(static_cast<int>(solutions_.size()));
  stream.WriteDouble(bestSquare_);
  for (const Solution& solution : solutions_) {
    stream.WriteCrvParam(solution.w, curve_);
    stream.WriteSurParam(solution.uv, surface_);
    // The root is written, while the operator keeps squares: a `squareDistance` of 9 goes out as
    // 3. Readers therefore compare it with a root and scale it as a plain length.
    stream.WriteDouble(std::sqrt(solution.squareDistance));
  }
  BeginningPoint();
}

// Compares the solutions of this run with recorded ones, pair by pair in stored order. Returns 0
// when there is no factory or the counts differ, and otherwise the verdict that `check` has
// gathered.
uchar VekDistanceCrvSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  if (VekReportIf(!GetFactory())) return 0;
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const int count = stream.Read<int>();
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  // The loop below reads one record for each solution of this run, so it stays in step with the
  // stream only if the counts agree.
  if (!VekIsSameNumber(out, "points", count, static_cast<int>(solutions_.size()))) return 0;
  out << " @@ Same numbers of point solution.\n";
  // Read to move past it, not to compare it.
  stream.Read<double>();  // the least square distance
  VekReferenceCheck check(out, GetFactory()->GetResolution());
  if (count > 0)
    out << "**** Compare all the CrvParams and SurParams with the reference"
        << " Error tolerance = " << check.GetErrorTolerance()
        << " and warning tolerance = " << check.GetWarningTolerance() << "\n";
  for (const Solution& solution : solutions_) {
    const VekCrvParam w = ScaleManager::ReadCrvParam(scale, stream, curve_);
    const VekSurParam uv = ScaleManager::ReadSurParam(scale, stream, surface_);
    const double distance = ScaleManager::ReadDouble(scale, stream, 1);
    // Between places that are equally near, rounding decides.
    const double apart = curve_->EvalPoint(solution.w).DistanceTo(surface_->EvalPoint(solution.uv));
    // Places are compared only if the distance measured anew at this solution differs from the
    // reference. If two places both lie 5 away and the run found the other one, the point passes.
    // The skip comes after all three reads, so the next round starts at the next record.
    if (std::fabs(apart - distance) <= check.GetWarningTolerance()) continue;
    check.Compare(std::fabs(solution.w - w), "CurveParam");
    check.Compare(std::max(std::fabs(solution.uv.GetParamU() - uv.GetParamU()),
                           std::fabs(solution.uv.GetParamV() - uv.GetParamV())),
                  "SurfaceParam");
    check.Compare(std::fabs(std::sqrt(solution.squareDistance) - distance), "Computed Distance");
  }
  BeginningPoint();
  return check.IsSame();
}

// --- Dumps

void VekDistanceCrvSurCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!curve_ || !surface_) return VekOzmnull();
  double low[2], high[2];
  // The corners come as low u, low v, high u, high v, so index 0 is u and index 1 is v in both
  // arrays.
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  out << " Curve = " << Debug::StringForID(curve_) << "\n"
      << " Limits = [ " << crvLimits_.GetLowParam() << ", " << crvLimits_.GetHighParam() << "]\n"
      << " Surface = " << Debug::StringForID(surface_) << "\n"
      << " Limits = [" << low[0] << ", " << high[0] << "] x [" << low[1] << ", " << high[1] << "]\n"
      << " Nombre d'Init = " << static_cast<int>(inits_.size()) << "\n";
  for (size_t i = 0; i < inits_.size(); ++i)
    out << "Init numero" << static_cast<int>(i) << " = { " << inits_[i].wuv[0] << " ; " << inits_[i].wuv[1] << " ; "
        << inits_[i].wuv[2] << " }\n";
}

void VekDistanceCrvSurCx2::DumpOutput(VekOzmOutput& out) {
  out << " NbPoints               = " << static_cast<int>(solutions_.size()) << "\n"
      << " Distance Min Absolue^2 = " << bestSquare_ << "\n"
      << " Distance Min Absolue   = " << std::sqrt(bestSquare_) << "\n";
  for (size_t i = 0; i < solutions_.size(); ++i) {
    out << " ** Point " << static_cast<int>(i + 1) << " : param sur la curve = ";
    DumpPlaces(out, solutions_[i].w, solutions_[i].uv);
    out << "     Distance  = " << std::sqrt(solutions_[i].squareDistance) << "\n";
  }
  BeginningPoint();
}

// Prints a recorded output straight from the stream, without touching `solutions_`. The curve and
// surface are still needed to read the parameters.
void VekDistanceCrvSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const int count = stream.Read<int>();
  stream.Read<double>();  // the least square distance
  out << "Version de la stream : " << version << "\nNbPoints   = " << count << "\n";
  for (int i = 1; i <= count; ++i) {
    const VekCrvParam w = ScaleManager::ReadCrvParam(scale, stream, curve_);
    const VekSurParam uv = ScaleManager::ReadSurParam(scale, stream, surface_);
    const double distance = ScaleManager::ReadDouble(scale, stream, 1);
    out << "**Point " << i << ": param sur la curve = ";
    DumpPlaces(out, w, uv);
    out << "Distance = " << distance << "\n";
  }
}

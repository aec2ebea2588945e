// Record, replay and dumps of the distance between two surfaces.

#include <cmath>
#include <memory>

#include "VekDistanceSurSurCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPackedInput.h"
#include "VekReferenceCheck.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// One solution as WriteOutput lays it down: a place on each surface, then the plain distance and
// not its square, then the dimension.
struct RecordedPlaces {
  VekSurParam on[2];
  double distance;
  int dimension;
};

// Takes the fields in exactly the order in which WriteOutput writes them. The count and the best
// square must have been read before the first call, and each call leaves the stream at the next
// solution.
RecordedPlaces ReadPlaces(ScaleManager* scale, VekOzmStream& stream, const VekSurface* const surfaces[2]) {
  RecordedPlaces places;
  for (int s = 0; s < 2; ++s) ScaleManager::ReadSurParam(scale, stream, surfaces[s], places.on[s]);
  // The 1 goes with a length, while squared lengths such as squareBound_ and the best square are
  // read with a 2: in a model scaled by 10, a length grows 10 times but its square 100 times.
  ScaleManager::ReadDouble(scale, stream, 1, places.distance);
  stream.ReadLong(places.dimension);
  return places;
}

void DumpParam(VekOzmOutput& out, const char* label, const VekSurParam& param) {
  out << label << param.GetParamU() << " , " << param.GetParamV() << " )\n";
}

}  // namespace

VekExtOzmReplay* VekDistanceSurSurCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

// The order is a contract with the loader, which takes the pack and the configuration itself and
// leaves the four values after them to ReadInput. A value added here has to be read at the same
// position there, or everything behind it is misread.
void VekDistanceSurSurCx2::WriteInput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (int s = 0; s < 2; ++s) pack.AddSurface(surfaces_[s], limits_[s]);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(type_);
  stream.WriteBoolean(reservedOption_);
  stream.WriteBoolean(hasBound_);
  stream.WriteDouble(squareBound_);
}

// Expects the stream just behind the configuration. The loader sees to that.
void VekDistanceSurSurCx2::ReadInput(VekOzmStream& stream, short /*version*/) {
  int type;
  stream.ReadLong(type);
  SetDistanceType(static_cast<VekDistanceType>(type));
  uchar flag;
  // One flag serves both reads, so each value is turned into a bool before the next read
  // overwrites it.
  stream.ReadBoolean(flag), reservedOption_ = flag != 0;
  stream.ReadBoolean(flag), hasBound_ = flag != 0;
  ScaleManager::ReadDouble(ScaleManager::GetScaleManager(this), stream, 2, squareBound_);
}

// Rebuilds the operator from what WriteInput wrote. The surfaces and the configuration come first
// in the stream, and the constructor needs them, so the remaining values are set only once the
// operator exists.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceSurSur(VekOzmStream& stream, short /*level*/,
                                                                   short version) {
  VekPackedInput input(stream, nullptr);
  if (VekReportIf(input.pack.GetNumberOfSurfaces() != 2)) return nullptr;
  VekSurLimits limits[2];
  VekSurface* const first = input.pack.GetSurface(limits[0]);
  VekSurface* const second = input.pack.GetSurface(limits[1]);
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  // The distance type given here is provisional: ReadInput replaces it with the recorded one.
  std::unique_ptr<VekDistanceSurSurCx2> op(input.HandOver(
      std::make_unique<VekDistanceSurSurCx2>(input.factory, configuration, first, second, VekAbsoluteMinDist)));
  op->ReadInput(stream, version);
  op->SetSurfaces(first, second);  // in the recorded order, also when the first one is a plane
  op->SetLimits(first, limits[0]), op->SetLimits(second, limits[1]);
  // Until here the unique_ptr would delete the operator if a step threw. Now the caller receives
  // the bare pointer.
  return op.release();
}
// Static initialization ties the name to the load function, so no code has to call anything here
// first.
static const VekReplayLoader loader("VekDistanceSurSur", &VekLoadVekDistanceSurSur);

// --- Results

void VekDistanceSurSurCx2::WriteOutput(VekOzmStream& stream) {
  // The count comes first because both readers need it before they can go through the solutions.
  stream.WriteLong(static_cast<int>(solutions_.size()));
  stream.WriteDouble(bestSquare_);
  for (const Solution& solution : solutions_) {
    for (int s = 0; s < 2; ++s) stream.WriteSurParam(solution.on[s], surfaces_[s]);
    // The root is written, so a squareDistance of 9 is recorded as 3. ReadPlaces relies on this
    // when it reads a length.
    stream.WriteDouble(std::sqrt(solution.squareDistance));
    stream.WriteLong(solution.dimension);
  }
}

// Compares the solutions with the recorded ones pair by pair, in their order: the first with the
// first, and so on. Returns 0 at once without a factory or when the counts are rejected; otherwise
// the check gathers the differences and decides at the end.
uchar VekDistanceSurSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  if (!GetFactory()) {
    VekOzmnull();
    return 0;
  }
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  int count;
  double best;
  stream.ReadLong(count);
  // Has to be read even though only the solutions are compared, since it stands between the count
  // and the first of them.
  ScaleManager::ReadDouble(scale, stream, 2, best);
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (!VekIsSameNumber(out, "points", count, static_cast<int>(solutions_.size()))) return 0;
  out << " @@ Same numbers of point solution.\n";
  VekReferenceCheck check(out, GetFactory()->GetResolution());
  if (count > 0)
    out << "**** Compare all the SurParams with the reference\n"
        << " Error tolerance = " << check.GetErrorTolerance()
        << " and warning tolerance = " << check.GetWarningTolerance() << "\n";
  for (const Solution& solution : solutions_) {
    // Read before anything can skip the rest of the round, so that the stream keeps in step with
    // the solutions.
    const RecordedPlaces recorded = ReadPlaces(scale, stream, surfaces_);
    if (solution.dimension != recorded.dimension) check.Fail("Dimension of sol is different from the reference.");
    // Between places that are equally near, rounding decides.
    const double apart = surfaces_[0]->EvalPoint(solution.on[0]).DistanceTo(surfaces_[1]->EvalPoint(solution.on[1]));
    // The computed places are evaluated anew on the surfaces. With a warning tolerance of 0.01 and
    // a recorded distance of 5, places 5.004 apart pass, however much their parameters differ from
    // the recorded ones.
    if (std::fabs(apart - recorded.distance) <= check.GetWarningTolerance()) continue;
    // For each surface the larger of the deviations in u and v counts: 0.1 and 0.3 are compared as
    // 0.3.
    for (int s = 0; s < 2; ++s)
      check.Compare(std::max(std::fabs(solution.on[s].GetParamU() - recorded.on[s].GetParamU()),
                             std::fabs(solution.on[s].GetParamV() - recorded.on[s].GetParamV())),
                    "SurfaceParam");
    check.Compare(std::fabs(std::sqrt(solution.squareDistance) - recorded.distance), "Computed Distance");
  }
  BeginningPoint();
  return check.IsSame();
}

// --- Dumps

void VekDistanceSurSurCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!surfaces_[0] || !surfaces_[1]) return VekOzmnull();
  for (int s = 0; s < 2; ++s) {
    double low[2], high[2];
    // The corners come as low u, low v, high u, high v, but are printed by parameter: 0, 1, 2, 3
    // gives [0, 2] x [1, 3].
    limits_[s].GetExtremities(low[0], low[1], high[0], high[1]);
    out << (s == 0 ? " Surface1 = " : " Surface2 = ") << VekGeoOpDebug::StringForID(surfaces_[s]) << "\n"
        << " Limits = [" << low[0] << ", " << high[0] << "] x [" << low[1] << ", " << high[1] << "]\n";
  }
}

void VekDistanceSurSurCx2::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << static_cast<int>(solutions_.size()) << "\n"
      << "Distance Min Absolue   = " << bestSquare_ << "\n";
  for (size_t i = 0; i < solutions_.size(); ++i) {
    out << " ** Point " << static_cast<int>(i + 1);
    DumpParam(out, " : param sur la surface1 (u,v): ( ", solutions_[i].on[0]);
    DumpParam(out, "     param sur la surface2 (u,v) : ( ", solutions_[i].on[1]);
    out << "     Distance  = " << std::sqrt(solutions_[i].squareDistance) << "\n"
        << "Dimension de la solution  = " << solutions_[i].dimension << "\n";
  }
  BeginningPoint();
}

// Prints the recorded solutions from the stream, not those in solutions_. The surfaces must be set
// all the same, because the parameters are read with their help.
void VekDistanceSurSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  int count;
  double best;
  stream.ReadLong(count);
  ScaleManager::ReadDouble(scale, stream, 2, best);
  out << "Version de la stream : " << version << "\nNbPoints   = " << count << "\n";
  for (int i = 1; i <= count; ++i) {
    const RecordedPlaces recorded = ReadPlaces(scale, stream, surfaces_);
    out << "**Point " << i;
    DumpParam(out, ": param sur la surface1 (u,v) : ( ", recorded.on[0]);
    DumpParam(out, "param sur la surface2 (u,v) : ( ", recorded.on[1]);
    out << "Distance = " << recorded.distance << "\nSol dimension = " << recorded.dimension << "\n";
  }
}

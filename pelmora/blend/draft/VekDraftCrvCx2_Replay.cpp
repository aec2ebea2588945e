// The record of a run, its checks and its dumps.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekDraftCrvCx2.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekLaw.h"
#include "VekOzmName.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// Raise kVersion with each change to the record, and let Read ask for the version before it reads
// what was added.
constexpr short kLawUnit = 2;  // the version from which on the unit of the laws is recorded
constexpr short kVersion = kLawUnit;

// Only the edge decides the name, so a law without an edge still goes under the constant one.
const VekString* VekDraftCrvCx2::GetOperatorId() {
  static const VekString constant("VekDraftCrv"), variable("VekVarDraftCrv");
  return draft_.edge ? &variable : &constant;
}

VekGeoOpTimer* VekDraftCrvCx2::GetTimer() { return VekTimerOf<"VekDraftCrv">(); }

void VekDraftCrvCx2::WriteInput(VekOzmStream& stream) {
  // Read picks the first four by their index and takes the neutral curve as the main geometry, so
  // this order is part of the format.
  VekGeometry* const geometry[] = {draft_.edge, draft_.pcurve, draft_.angleLaw, draft_.secondLaw, draft_.neutral};
  stream.WriteGeometryZ9(geometry, 5);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (const double number : draft_.pulling) stream.WriteDouble(number);
  stream.WriteDouble(draft_.angle);
  stream.WriteDouble(draft_.height1);
  stream.WriteDouble(draft_.height2);
  stream.WriteDouble(draft_.lawUnit);
  stream.WriteCrvLimits(draft_.limits, draft_.neutral);
  // Limits are written even if none were set, which keeps the layout fixed; the flag among the
  // numbers below tells whether they count.
  stream.WriteCrvLimits(necessary_ ? *necessary_ : draft_.limits, draft_.neutral);
  for (const int number :
       {draft_.orientation, int(necessary_.has_value()), onlyDraftable_, cutsAtTurns_, splitsAroundTwists_, twistMode_})
    stream.WriteLong(number);
}

// Takes the values in exactly the order in which WriteInput puts them. Returns null when the main
// geometry is missing.
VekDraftCrvCx2* VekDraftCrvCx2::Read(VekOzmStream& stream, short version) {
  VekScaledInput input(stream, "", "VekDraftCrv", 5, 4);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  if (!input.geometry) return nullptr;
  VekSimpleDraftSurfaceCreationData draft;
  draft.edge = static_cast<VekEdgeCurve*>(input.all[0]), draft.pcurve = static_cast<VekPCurve*>(input.all[1]);
  draft.angleLaw = static_cast<VekLaw*>(input.all[2]), draft.secondLaw = static_cast<VekLaw*>(input.all[3]);
  draft.neutral = static_cast<VekCurve*>(input.geometry);
  // Only one law runs over the parameters of the profile: the second one if there is one, since it
  // then supplies the parameter of the first. That law must follow when the profile is scaled.
  if (VekLaw* const byProfile = draft.secondLaw ? draft.secondLaw : draft.angleLaw; byProfile && input.scale)
    byProfile->ScaleParams(input.GetRatio());
  for (double& number : draft.pulling) stream.ReadDouble(number);
  stream.ReadDouble(draft.angle);
  // Heights are scaled as lengths, while the direction and the angle above are read as they stand.
  ScaleManager::ReadDouble(input.scale.get(), stream, 1, draft.height1);
  ScaleManager::ReadDouble(input.scale.get(), stream, 1, draft.height2);
  // Older records lack this number, and reading it from them would shift all that follows; they
  // keep the default of the data.
  if (version >= kLawUnit) stream.ReadDouble(draft.lawUnit);  // the law itself was scaled above
  ScaleManager::ReadCrvLimits(input.scale.get(), stream, draft.neutral, draft.limits);
  const VekCrvLimits necessary = ScaleManager::ReadCrvLimits(input.scale.get(), stream, draft.neutral);
  stream.ReadLong(draft.orientation);
  const int isNecessary = stream.Read<int>();
  // The constructor builds the rulings from the data, so the whole definition has to be read by
  // now. The options come next in the stream and go straight into the members.
  std::unique_ptr<VekDraftCrvCx2> op(new VekDraftCrvCx2(input.factory, configuration, draft));
  for (int* const option : {&op->onlyDraftable_, &op->cutsAtTurns_, &op->splitsAroundTwists_, &op->twistMode_})
    stream.ReadLong(*option);
  // Without the flag the limits read above are mere filling and must not restrict the run.
  if (isNecessary) op->necessary_ = necessary;
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDraftCrv(VekOzmStream& stream, short, short version) {
  return VekDraftCrvCx2::Read(stream, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVarDraftCrv(VekOzmStream& stream, short, short version) {
  return VekDraftCrvCx2::Read(stream, version);
}
// Both names share one reader, because the record has the same layout with and without an edge.
// They match those of GetOperatorId.
static const VekReplayLoader constant("VekDraftCrv", &VekLoadVekDraftCrv, kVersion);
static const VekReplayLoader variable("VekVarDraftCrv", &VekLoadVekVarDraftCrv, kVersion);

// --- Results

// The lengths of the whole draft; then for each area where it begins and ends, and its own lengths.
VekDraftCrvCx2::Result VekDraftCrvCx2::GetResult() {
  // Two areas give ten numbers, the two common lengths and four for each. ReadResult, Tell and the
  // comparison rely on this order.
  Result result{status_, GetCanonicity(), {most_.low, most_.high}};
  for (const Area& area : areas_)
    for (const double length : {area.on.low, area.on.high, area.lengths.low, area.lengths.high})
      result.lengths.push_back(length);
  return result;
}

VekDraftCrvCx2::Result VekDraftCrvCx2::ReadResult(VekOzmStream& stream) const {
  Result result;
  stream.ReadLong(result.status);
  stream.ReadLong(result.canonicity);
  result.lengths.resize(static_cast<size_t>(stream.ReadCount(sizeof(double))));
  const int count = static_cast<int>(result.lengths.size());
  stream.ReadDouble(result.lengths.data(), count);
  // A record made at another scale is brought to the current one before it is compared or shown.
  // The parameters of the areas are scaled along with the lengths.
  if (const ScaleManager* const scale = ScaleManager::GetScaleManager(this))
    scale->ScaleDoubleArray(result.lengths.data(), count);
  return result;
}

void VekDraftCrvCx2::WriteOutput(VekOzmStream& stream) {
  const Result result = GetResult();
  stream.WriteLong(result.status);
  stream.WriteLong(result.canonicity);
  stream.WriteLong(static_cast<int>(result.lengths.size()));
  stream.WriteDouble(result.lengths.data(), static_cast<int>(result.lengths.size()));
}

// Returns 1 if the current results agree with the record and 0 if not, with a message in that
// case.
uchar VekDraftCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Result recorded = ReadResult(stream), current = GetResult();
  const double resolution = draft_.neutral->GetToleranceObject().Resolution();
  const bool agrees =
      recorded.status == current.status && recorded.canonicity == current.canonicity &&
      std::equal(recorded.lengths.begin(), recorded.lengths.end(), current.lengths.begin(), current.lengths.end(),
                 [&](double a, double b) { return std::fabs(a - b) < resolution; });
  if (!agrees) out << "The areas of the draft, or their lengths, are different.\n";
  return agrees;
}

// --- Dumps

void VekDraftCrvCx2::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  const VekGeometry* const geometry[] = {draft_.neutral, draft_.edge, draft_.pcurve, draft_.angleLaw, draft_.secondLaw};
  const char* const names[] = {"Profile", "Edge", "Curve on the support", "Law of the angle", "Law of its parameter"};
  for (int i = 0; i < 5; ++i) {
    // Laws, edge and curve on the support are optional, and missing ones are left out of the dump.
    if (!geometry[i]) continue;
    out << names[i] << " : ";
    VekOzmName(geometry[i], out, 3);
    out << "\n";
  }
  out << "Pulling direction : " << draft_.pulling[0] << " " << draft_.pulling[1] << " " << draft_.pulling[2]
      << "\nAngle = " << draft_.angle << "\nLength 1 = " << draft_.height1 << "\nLength 2 = " << draft_.height2
      << "\nLimits = " << draft_.limits.GetLowParam() << " " << draft_.limits.GetHighParam() << "\n";
  if (necessary_)
    out << "Necessary limits = " << necessary_->GetLowParam() << " " << necessary_->GetHighParam() << "\n";
  out << "Only draftable = " << onlyDraftable_ << "\n";
}

// Needs at least the two common lengths. GetResult always supplies them; for a record the caller
// has to check.
void VekDraftCrvCx2::Tell(VekOzmOutput& out, const Result& result) {
  const std::vector<double>& lengths = result.lengths;
  out << "Status = " << result.status << "\nCanonicity = " << result.canonicity << "\nMax Length 1 = " << lengths[0]
      << "\nMax Length 2 = " << lengths[1] << "\n";
  // Adding to `i` instead of subtracting from the size avoids unsigned wrap-around on short lists.
  // An incomplete group at the end is passed over: of eight numbers only the first six are shown.
  for (size_t i = 2; i + 4 <= lengths.size(); i += 4)
    out << "Valid area from " << lengths[i] << " to " << lengths[i + 1] << ", lengths " << lengths[i + 2] << " and "
        << lengths[i + 3] << "\n";
}

void VekDraftCrvCx2::DumpOutput(VekOzmOutput& out) { Tell(out, GetResult()); }

void VekDraftCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Result recorded = ReadResult(stream);
  // A record too short for the common lengths prints nothing.
  if (recorded.lengths.size() >= 2) Tell(out, recorded);
}

// Record, replay, checks and dumps of the search for shared stretches.

#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekWriteBanner.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasOptions = 2, kHasConfiguration = 3, kHasContacts = 4, kNewest = 4 };
constexpr short kMark = 2;  // begins each record, whatever its version; 1 in the oldest ones

// Serves both DumpOutput methods, one passing what the operator holds now and the other what a
// record holds. A null or a wrong type ends the line with a text of its own, so bad data does not
// stop the dump.
void DumpConfusion(VekOzmOutput& out, int index, const VekCurve* curve, const VekPoint* start, const VekPoint* end) {
  out << "Confusion #" << index;
  if (!curve || !start || !end) {
    out << " is invalid (NULL data)\n";
    return;
  }
  // These type tests must come before the static_casts below, which check nothing themselves.
  if (!curve->IsATypeOf(VekEdgeCurve::kType)) {
    out << " is invalid (no edge curve)\n";
    return;
  }
  if (!start->IsATypeOf(VekPointOnEdgeCurve::kType) || !end->IsATypeOf(VekPointOnEdgeCurve::kType)) {
    out << " is invalid (no start POEC)\n";
    return;
  }
  out << " : " << VekGeoOpDebug::StringForID(curve) << "\n";
  const auto* edgeCurve = static_cast<const VekEdgeCurve*>(curve);
  const VekCurve* member = nullptr;
  // The walk begins from null and stops early if GetNextCurve gives none. The same two ends are
  // measured on each member, so a stretch prints one range for crv-1 and one for crv-2.
  for (int i = 1; i <= 2 && (member = edgeCurve->GetNextCurve(member)); ++i) {
    VekCrvParam low, high;
    static_cast<const VekPointOnEdgeCurve*>(start)->GetParam(member, low);
    static_cast<const VekPointOnEdgeCurve*>(end)->GetParam(member, high);
    out << "  in limits (on crv-" << i << "): [" << low.GetParam() << " ; " << high.GetParam() << "]\n";
  }
}

}  // namespace

const VekString* VekTryConfusionCrvCrv::GetOperatorId() { return VekIdOf<"VekTryConfusionCrvCrv">(); }

// The edge curve of every stretch, with its two ends when asked; the cursor ends before the first.
void VekTryConfusionCrvCrv::FillPack(VekGeometryPack& pack, bool withEnds) {
  // Each stretch adds its curve and then, when asked, its start before its end: 3 stretches give 3
  // curves and 6 points. The loop moves the operator's own cursor, so a caller halfway through
  // NextConfusion loses its place.
  for (BeginningConfusion(); NextConfusion();) {
    VekPointOnEdgeCurve *start, *end;
    pack.AddCurve(withEnds ? GetEdgeCurve(start, end) : GetEdgeCurve());
    if (withEnds) pack.AddPoint(start), pack.AddPoint(end);
  }
  BeginningConfusion();
}

// --- Inputs

void VekTryConfusionCrvCrv::WriteInput(VekOzmStream& stream) {
  // The loader reads these items back in the same order. A change of layout needs a new entry in
  // Version and a test of it in the loader, or older records are misread.
  stream.WriteShort(kMark, "Version");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (const Stretch& stretch : stretches_) pack.AddCurve(stretch.curve, VekCrvLimits(stretch.start, stretch.end));
  pack.Stream(stream);
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(detectsInvalid_);
  stream.WriteBoolean(stableReference_);
  stream.WriteBoolean(contactsGiven_);
  // The flag is kept apart from the count: contacts given but empty write true and 0, and the
  // loader then still calls SetParamIncl, with n = 0.
  if (!contactsGiven_) return;
  stream.WriteLong(static_cast<int>(contacts_.size()));
  for (const Contact& contact : contacts_) {
    stream.WriteCrvParam(contact.on1, stretches_[0].curve);
    stream.WriteCrvParam(contact.on2, stretches_[1].curve);
  }
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTryConfusionCrvCrv(VekOzmStream& stream, short /*level*/,
                                                                       short versionOfStream) {
  // The mark is only compared with the two known values; versionOfStream decides which items
  // follow.
  const short mark = stream.Read<short>();
  if (VekReportIf(mark != 1 && mark != kMark)) return nullptr;
  VekSoftwareConfiguration* configuration = nullptr;
  if (versionOfStream >= kHasConfiguration) {
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  } else {
    // Records before version 3 hold no configuration, so a new one is made and handed to the
    // stream.
    configuration = VekCreateSoftwareConfiguration();
    stream.KeepConfiguration(configuration);
  }
  VekPackedInput input(stream, configuration);
  if (VekReportIf(input.pack.GetNumberOfCurves() != 2 || !input.factory)) return nullptr;
  VekCrvLimits limits1, limits2;
  // The pack gives its curves one after the other, so the first call must fill limits1.
  // Declarators in one declaration are evaluated from left to right.
  VekCurve *const curve1 = input.pack.GetCurve(limits1), *const curve2 = input.pack.GetCurve(limits2);
  const double tolerance = VekGeoQBRScaleManager::ReadDouble(input.scale.get(), stream, 1);
  std::unique_ptr<VekTryConfusionCrvCrv> op(
      VekCreateTryConfusionCrvCrv(input.factory, configuration, curve1, limits1, curve2, limits2, tolerance));
  if (!op) return nullptr;
  // Both stay 0 for version 1, which has no options. SetDetectInvalidMergedCurve takes no value,
  // so it is called only when the option is on.
  uchar detectsInvalid = 0, stableReference = 0;
  if (versionOfStream >= kHasOptions) {
    stream.ReadBoolean(detectsInvalid);
    stream.ReadBoolean(stableReference);
  }
  if (detectsInvalid) op->SetDetectInvalidMergedCurve();
  op->SetStableRefCurve(stableReference);
  uchar areContactsGiven = 0;
  if (versionOfStream >= kHasContacts) stream.ReadBoolean(areContactsGiven);
  if (areContactsGiven) {
    const int n = stream.ReadCount();
    std::vector<VekCrvParam> on1(static_cast<size_t>(n));
    // Each row has room for two places on the second curve, but a record has one per contact. So
    // only column 0 is filled and the counts passed along are all 1, such as {1, 1, 1} for n = 3.
    const std::unique_ptr<VekCrvParam[][2]> on2(new VekCrvParam[static_cast<size_t>(n)][2]);
    for (size_t i = 0; i < on1.size(); ++i) {
      VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve1, on1[i]);
      VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve2, on2[i][0]);
    }
    op->SetParamIncl(on1.data(), on2.get(), std::vector<int>(on1.size(), 1).data(), n);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekTryConfusionCrvCrv", &VekLoadVekTryConfusionCrvCrv, kNewest);

// --- Results

void VekTryConfusionCrvCrv::WriteOutput(VekOzmStream& stream) {
  // The count comes first because a pack follows only when it is above 0; both readers below rely
  // on that.
  stream.WriteLong(static_cast<int>(confusions_.size()));
  if (confusions_.empty()) return;
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  FillPack(pack, true);
  pack.Stream(stream);
}

uchar VekTryConfusionCrvCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  if (VekReportIf(!GetFactory())) return 0;
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (stream.Read<int>() != static_cast<int>(confusions_.size())) {
    out << " !! Numbers of confusion curves are different ! !!\n";
    return 0;
  }
  out << " @@ Same numbers of confusion curves.\n";
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // With no stretches there is no pack to read, so equal counts are the whole test. They are also
  // enough on a scaled replay for which IsClosedConfig answers true.
  if (confusions_.empty() || (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out))) return 1;
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, scale != nullptr);
  FillPack(present, true);
  const double resolution = GetFactory()->GetResolution();
  // Both limits follow the factory's resolution: at 0.001, Compare gets 0.005 and 0.001.
  return present.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

VekOzmOperator::VekCheckDiagnostic VekTryConfusionCrvCrv::CheckOutput(VekOzmOutput& out) {
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  if (!GetFactory()) return VekCheckError;
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  // The ends are left out, so only the edge curves are checked.
  FillPack(pack, false);
  return pack.CheckValidity(out, 0);
}

// --- Dumps

void VekTryConfusionCrvCrv::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  for (int i = 0; i < 2; ++i) {
    const Stretch& stretch = stretches_[i];
    if (VekReportIf(!stretch.curve)) continue;
    out << " Curve " << i + 1 << ": " << VekGeoOpDebug::StringForID(stretch.curve) << "\n\tLimits: ["
        << stretch.start.GetParam() << " ; " << stretch.end.GetParam() << "]\n";
  }
  out << "\nTolerance = " << tolerance_ << "\nDetectInvalidMergedCurve: " << int{detectsInvalid_}
      << "\nStableRefCurve          : " << int{stableReference_} << "\n";
}

void VekTryConfusionCrvCrv::DumpOutput(VekOzmOutput& out) {
  out << "\nOutput number of confusion curves : " << static_cast<int>(confusions_.size()) << "\n";
  int index = 0;
  for (BeginningConfusion(); NextConfusion(); ++index) {
    VekPointOnEdgeCurve *start, *end;
    const VekEdgeCurve* edgeCurve = GetEdgeCurve(start, end);
    DumpConfusion(out, index, edgeCurve, start, end);
  }
  BeginningConfusion();
}

void VekTryConfusionCrvCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  const int count = stream.Read<int>();
  out << "Reference number of confusion curves : " << count << "\n";
  if (count == 0) return;
  VekGeometryPack recorded(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeoQBRScaleManager::GetScaleManager(this) != nullptr);
  // Ends are used only if there are exactly two per stretch, such as 6 points for 3 stretches.
  // Otherwise null goes to DumpConfusion, which prints the stretch as invalid, as it does when the
  // curves run out.
  const bool hasEnds = recorded.GetNumberOfPoints() == 2 * count;
  for (int i = 0; i < count; ++i) {
    const VekCurve* curve = i < recorded.GetNumberOfCurves() ? recorded.GetCurve() : nullptr;
    const VekPoint *start = hasEnds ? recorded.GetPoint() : nullptr, *end = hasEnds ? recorded.GetPoint() : nullptr;
    DumpConfusion(out, i, curve, start, end);
  }
}

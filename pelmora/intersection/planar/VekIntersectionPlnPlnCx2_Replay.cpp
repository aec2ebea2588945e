// Record, replay and dumps of the intersection of two planes.

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekIntersectionPlnPlnCx2.h"
#include "VekLine.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSetOfSurParams.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasLimits = 2,
  kHasConfiguration = 3,
  kHasStarts = 4,
  kBeginsWithConfiguration = 5,
  kHasReaches = 6,
  kNewest = 6,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// The loader in this file registers under the same name, without the Cx2 of the timer; change both
// or neither.
const VekString* VekIntersectionPlnPlnCx2::GetOperatorId() { return VekIdOf<"VekIntersectionPlnPln">(); }
VekGeoOpTimer* VekIntersectionPlnPlnCx2::GetTimer() { return VekTimerOf<"VekIntersectionPlnPlnCx2">(); }

VekExtOzmReplay* VekIntersectionPlnPlnCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // The version announced here must be the one whose layout WriteInput produces.
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// The loader below reads these items back in the same order. A change of the layout needs a new
// version constant, a higher kNewest and a branch in the loader, or older records can no longer be
// read.
void VekIntersectionPlnPlnCx2::WriteInput(VekOzmStream& stream) {
  // The wide limits go into the pack and are written again after it; those from before the
  // widening follow at the end.
  const VekSurLimits* const limits = RequireWidePair()->limits;
  VekExtOzmReplay::StreamConfig(state_->configuration.Get(), stream);
  stream.WriteShort(0);
  VekGeometryPack pack(state_->configuration.Get(), nullptr);
  for (int i = 0; i < 2; ++i) pack.AddSurface(state_->surfaces[i], limits[i]);
  pack.Stream(stream);
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(limits[i], state_->surfaces[i]);
  stream.WriteLong(static_cast<int>(starts_.size()));
  for (const Start& start : starts_) {
    // One record of a start is its parameter on surface 0, the one on surface 1 and its sign as a
    // short.
    for (size_t i = 0; i < 2; ++i)
      stream.WriteSurParam(state_->surfaces[i]->CreateParam(start.place[2 * i], start.place[2 * i + 1]),
                           state_->surfaces[i]);
    stream.WriteShort(static_cast<short>(start.sign));
  }
  // Since version 6; older records only hold the limits as they were widened.
  for (const bool reaches : state_->reaches) stream.WriteBoolean(reaches);
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(state_->limits[i], state_->surfaces[i]);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionPlnPln(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* configuration = nullptr;
  // From version 5 on the configuration comes first, so that it is known when the packed geometry
  // is read.
  if (version >= kBeginsWithConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  stream.Read<short>();  // unused
  VekPackedInput input(stream, configuration);
  if (VekReportIf(input.pack.GetNumberOfSurfaces() != 2)) return nullptr;
  ScaleManager* const scale = input.scale.get();
  VekSurface* surfaces[2];
  for (VekSurface*& surface : surfaces) surface = input.pack.GetSurface();
  VekSurLimits limits[2];
  // In a record of version 1 nothing is read here; the limits keep their default state and are not
  // handed to the operator below.
  for (int i = 0; i < 2 && version >= kHasLimits; ++i)
    ScaleManager::ReadSurLimits(scale, stream, surfaces[i], limits[i]);
  // Versions 3 and 4 have the configuration only after the limits, so their geometry is read
  // without one. Versions 1 and 2 have none, and the pointer stays null.
  if (version >= kHasConfiguration && version < kBeginsWithConfiguration)
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  auto op = std::make_unique<VekIntersectionPlnPlnCx2>(input.factory, configuration, surfaces[0], surfaces[1]);
  if (version >= kHasLimits) op->HoldDomain(&limits[0], &limits[1]);
  int n = 0;
  // Before version 4 there is no count in the stream; n remains 0 and no starting points are set.
  if (version >= kHasStarts) stream.ReadLong(n);
  VekSetOfSurParams starts[2];
  std::vector<VekIntersectionSign> signs;
  for (int i = 0; i < n; ++i) {
    for (int k = 0; k < 2; ++k) {
      const VekSurParam param = ScaleManager::ReadSurParam(scale, stream, surfaces[k]);
      starts[k].Add(param);
    }
    signs.push_back(static_cast<VekIntersectionSign>(stream.Read<short>()));
  }
  // The tangents are not part of the record, hence the null pointer.
  if (n > 0) op->SetStartingPoints(starts[0], starts[1], signs.data(), nullptr, 1);
  // Older records end here, and their operator runs with the limits read above.
  if (version < kHasReaches) return input.HandOver(std::move(op));
  for (const int side : {0, 1})
    if (stream.Read<bool>()) op->ReachBoundaryOf(side);
  // These limits replace the wide ones held earlier. The operator then starts from what the caller
  // gave, together with the borders to reach, and does not widen limits that already were widened.
  for (int i = 0; i < 2; ++i) ScaleManager::ReadSurLimits(scale, stream, surfaces[i], limits[i]);
  op->HoldDomain(&limits[0], &limits[1]);
  return input.HandOver(std::move(op));
}
// Constructing this static object registers the loader, so it happens when the library is
// initialised and needs no call.
static const VekReplayLoader loader("VekIntersectionPlnPln", &VekLoadVekIntersectionPlnPln);

uchar VekIntersectionPlnPlnCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // Records of version 1 hold no limits, so their output cannot be compared and the result is 0.
  if (version < kHasLimits || !ValidateOutputCommon(stream, out, version, 1)) return 0;
  // For configurations below this level the type of the curves is not examined, and the common
  // checks alone decide.
  if (GetOzmLevel(state_->configuration.Get(), "VekIntersectionPlnPlnCx2::ValidateOutput") <
      VekOzmVersionLevel_IntersectionPlnPln_GetCurve)
    return 1;
  uchar isValid = 1;
  // NextCurve moves the current curve, which GetCurve and the message refer to. A null curve
  // counts as an error like one of another type, and the loop goes on so that every bad curve is
  // reported.
  for (BeginningCurve(); NextCurve();) {
    const VekCurve* curve = GetCurve();
    if (curve && curve->IsATypeOf(VekLine::kType)) continue;
    out << "ERROR: Curve-" << state_->curve << " is not a VekLine\n";
    isValid = 0;
  }
  // Rewinds, so that whoever iterates next begins at the first curve again.
  BeginningCurve();
  return isValid;
}

void VekIntersectionPlnPlnCx2::Dump(VekOzmOutput& out) {
  VekIntersectionSurSurGen::Dump(out);
  if (starts_.empty()) return;
  out << "\nwith " << static_cast<int>(starts_.size()) << " inits: \n";
  for (size_t i = 0; i < starts_.size(); ++i) {
    const Place& at = starts_[i].place;
    out << "Init-" << static_cast<int>(i) << "\n\tOn surf-0 at: " << at[0] << ", " << at[1]
        << "\n\tOn surf-1 at: " << at[2] << ", " << at[3] << "\n";
  }
}

void VekIntersectionPlnPlnCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  if (version >= kHasLimits) VekIntersectionSurSurGen::DumpOutput(stream, out, version);
}

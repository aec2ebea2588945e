/*
 * Writes a blend between two surfaces to a record and builds it again from there. WriteInputData
 * and VekLoadVekConnectSurSur are two halves of one format: the second has to read in the order in
 * which the first writes, while curves and points travel apart, in the pack that AddInputGeometry
 * fills. Items that older records lack are read behind a test of the version and have a default.
 * WriteOutput and ValidateOutput pair up in the same way for the results.
 */
#include "VekConnectComputer.h"
#include "VekConnectInput.h"
#include "VekConnectSurSurCx2.h"
#include "VekEdgeCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurface.h"
#include "VekTopologyCallBacks.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasGenericFlag = 2,
  kHasSmoothBoundaries = 3,
  kHasSidesOfEdge = 4,
  kHasDeformation = 5,
  kHasLimitingPoints = 6,
  kHasExtrapolation = 7,
  kHasInsertedCrossing = 8,
};

}  // namespace

// The order matters: the loader draws from its pack first the common edge, then what the
// boundaries use, then the limiting points. A null edge adds nothing; the boolean at the head of
// WriteInputData then keeps the loader from asking for one.
void VekConnectSurSurCx2::AddInputGeometry(VekGeometryPack& pack) const {
  if (commonEdge_) pack.AddCurve(commonEdge_);
  for (const auto& boundary : boundaries_) boundary->AddGeometry(pack);
  for (const LimitingPoint& limiting : limitingPoints_) pack.AddPoint(limiting.point);
}

void VekConnectSurSurCx2::WriteInputData(VekOzmStream& stream) const {
  stream.WriteBoolean(commonEdge_ != nullptr);
  if (commonEdge_) stream.WriteCrvParam(onCommonEdge_, commonEdge_);
  stream.WriteBoolean(relaxDomain_);
  stream.WriteBoolean(IsGeneric());
  stream.WriteLong(static_cast<int>(boundaries_.size()));
  for (const auto& boundary : boundaries_) boundary->Stream(stream);
  for (const short side : sides_) stream.WriteShort(side);
  stream.WriteBoolean(deformTracks_);
  // Just the presence of callbacks is recorded. The loader answers it with UseAutomaticCallBacks,
  // so a replay has callbacks of its own, not those of the first caller.
  stream.WriteBoolean(callBacks_ != nullptr);
  stream.WriteLong(static_cast<int>(limitingPoints_.size()));
  for (const LimitingPoint& limiting : limitingPoints_)
    stream.WriteLong(limiting.support), stream.WriteShort(limiting.side);
  // The spine limits are taken as CompleteInput fills them in. A flag precedes both ranges, so an
  // empty one is a single boolean without ends.
  VekBlendInput input{};
  CompleteInput(input);
  for (const VekCrvLimits& limits : {input.spineLimits, input.secondSpineLimits}) {
    stream.WriteBoolean(!limits.IsEmpty());
    if (!limits.IsEmpty()) stream.WriteDouble(limits.GetLowParam()), stream.WriteDouble(limits.GetHighParam());
  }
}

// ownCallBacks_ holds the object and callBacks_ merely points at it, so the two have to change
// together.
void VekConnectSurSurCx2::UseAutomaticCallBacks() {
  VekTopologyCallBacks* none = nullptr;
  ownCallBacks_.reset(CreateOrRemoveDebugAutomaticVekTopologyCallBacks(none, 1));
  callBacks_ = ownCallBacks_.get();
}

// Gives null unless the record holds exactly two supports that are both surfaces, and also when a
// boundary or a limiting point cannot be read. The driver stays in a unique_ptr to the end, so
// these later exits free it.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectSurSur(VekOzmStream& stream, short, short version) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 2 || !input.supports[0].surface || !input.supports[1].surface)
    return nullptr;
  // Records before version 2 lack this flag and count as generic. It is read before the driver
  // exists, because Create takes it.
  uchar isGeneric = 1;
  const bool hasEdge = stream.Read<bool>();
  VekCurve* const edge = hasEdge ? input.pack.GetCurve() : nullptr;
  VekCrvParam middle;
  if (hasEdge) VekGeoQBRScaleManager::ReadCrvParam(input.scale, stream, edge, middle);
  const bool relaxDomain = stream.Read<bool>();
  if (version >= kHasGenericFlag) stream.ReadBoolean(isGeneric);
  std::unique_ptr<VekConnectSurSurCx2> driver(VekConnectSurSurCx2::Create(
      input.factory, input.configuration, input.supports[0].surface, input.supports[0].orientation,
      input.supports[1].surface, input.supports[1].orientation, input.tool, isGeneric != 0));
  driver->TakeInput(input);
  driver->SetRelaxDomainForInits(relaxDomain != 0);
  for (int count = version >= kHasSmoothBoundaries ? stream.ReadCount() : 0; count > 0; --count) {
    VekConnectSmoothBoundaryData* const boundary =
        VekConnectSmoothBoundaryData::Unstream(stream, input.pack, input.scale);
    if (!boundary) return nullptr;
    driver->AddSmoothBoundary(boundary);
  }
  // SetCommonCurve takes edge, middle and sides together, but the sides stand behind the
  // boundaries in the record, so `middle` has to wait until here. Without an edge the sides are
  // still read, to keep the stream in step, and then dropped.
  short sides[2] = {0, 0};
  for (short& side : sides)
    if (version >= kHasSidesOfEdge) stream.ReadShort(side);
  if (edge) driver->SetCommonCurve(edge, &middle, sides);
  uchar deformsTracks = 0, hasCallBacks = 0;
  if (version >= kHasDeformation) stream.ReadBoolean(deformsTracks), stream.ReadBoolean(hasCallBacks);
  driver->SetG1TrackDeformation(deformsTracks != 0);
  if (hasCallBacks) driver->UseAutomaticCallBacks();
  for (int count = version >= kHasLimitingPoints ? stream.ReadCount() : 0; count > 0; --count) {
    int support;
    short side;
    stream.ReadLong(support), stream.ReadShort(side);
    auto* const point = dynamic_cast<VekPointOnEdgeCurve*>(input.pack.GetPoint());
    if (!point) return nullptr;
    driver->AddSmoothLimitingPoint(support, point, side);
  }
  // Spine 2 is the first range that WriteInputData writes and 3 the second; they are present from
  // versions 10 and 14 on. A record of version 12 can thus give limits for 2, but none for 3.
  for (const int spine : {2, 3}) {
    uchar hasLimits = 0;
    if (version >= (spine == 2 ? 10 : 14)) stream.ReadBoolean(hasLimits);
    if (!hasLimits) continue;
    double ends[2];
    for (double& end : ends) VekGeoQBRScaleManager::ReadDouble(input.scale, stream, 1, end);
    driver->SetSupportLimits(spine, VekCrvLimits(ends[0], ends[1], nullptr));
  }
  driver->ReadSupportIndices(stream, version);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectSurSur", &VekLoadVekConnectSurSur);

void VekConnectSurSurCx2::Dump(VekOzmOutput& out) {
  VekConnectCx2::Dump(out);
  if (relaxDomain_) out << "\n - Relaxed domain for inits is ON \n";
  if (deformTracks_) out << " - G1 track deformation is ON \n";
  if (!boundaries_.empty())
    out << "--- Smooth Limiting: " << static_cast<int>(boundaries_.size()) << " curve(s)  ---\n";
  for (const auto& boundary : boundaries_) {
    const VekCrvLimits limits = boundary->GetLimits();
    out << boundary->boundary->IsA() << "_" << boundary->boundary->GetPersistentTag() << "\nLimits   = [ "
        << limits.GetLowParam() << " , " << limits.GetHighParam() << " ] \nID   = " << boundary->support
        << "\nSide = " << boundary->orientation << "\n";
  }
  if (!limitingPoints_.empty())
    out << "--- Smooth Limiting: " << static_cast<int>(limitingPoints_.size()) << " POEC(s)  ---\n";
  for (const LimitingPoint& limiting : limitingPoints_)
    out << limiting.point->IsA() << "_" << limiting.point->GetPersistentTag() << "\nID   = " << limiting.support
        << "\nSide = " << limiting.side << "\n";
}

void VekConnectSurSurCx2::DumpOutput(VekOzmOutput& out) {
  VekConnectCx2::DumpOutput(out);
  for (const auto& piece : pieces_) piece->DumpPointingDeformation(out);
}

void VekConnectSurSurCx2::DumpOutputData(VekOzmStream& stream, VekOzmOutput& out, int version, int count) const {
  if (version < kHasExtrapolation) return;
  // The deformations are read just to move the stream on to the two flags. `count` has to be the
  // number of pieces in the record, or the flags are taken from the wrong place.
  for (int i = 0; i < count; ++i) VekConnectPieceCx2::ReadPointingDeformation(stream, nullptr);
  out << "\n";
  for (const int i : {0, 1}) {
    const bool isExtrapolated = stream.Read<bool>();
    out << "Support " << i << (isExtrapolated ? "" : " not") << " to be extrapolated during run\n";
  }
}

bool VekConnectSurSurCx2::IsCrossingPointInserted() const { return computer_ && computer_->IsCrossingPointInserted(); }

void VekConnectSurSurCx2::WriteOutput(VekOzmStream& stream) {
  // ValidateOutput reads by position, so a new item belongs at the end, under a new version.
  VekConnectCx2::WriteOutput(stream);
  for (const auto& piece : pieces_) piece->WritePointingDeformation(stream);
  for (const int i : {0, 1}) stream.WriteBoolean(IsExtrapolated(i));
  stream.WriteBoolean(IsCrossingPointInserted());
}

uchar VekConnectSurSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  if (!VekConnectCx2::ValidateOutput(stream, out, version)) return 0;
  if (version < kHasSidesOfEdge || (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out)))
    return 1;
  bool isSame = true;
  // The comparison has to stand before `&& isSame`. Turned round, it would be skipped after the
  // first difference, and the read with it, which would leave the stream in the wrong place for
  // the pieces and flags behind.
  for (const auto& piece : pieces_)
    isSame =
        piece->ComparePointingDeformation(VekConnectPieceCx2::ReadPointingDeformation(stream, scale), out) && isSame;
  if (version < kHasExtrapolation) return isSame;
  out << "************************************\nCheck for extrapolation of supports:\n";
  for (int i = 0; i < 2; ++i) {
    const bool was = stream.Read<bool>();
    if ((was != 0) == IsExtrapolated(i)) {
      out << "Support " << i << (was ? "" : " not") << " extrapolated as expected\n";
      continue;
    }
    out << "Error: Support " << i << (was ? " used to be extrapolated" : " was unexpectedly extrapolated") << "\n";
    isSame = false;
  }
  out << "*********************************\n";
  // The present answer is the default, so a record before version 8 has nothing to differ from and
  // passes this check.
  uchar wasInserted = IsCrossingPointInserted();
  if (version >= kHasInsertedCrossing) stream.ReadBoolean(wasInserted);
  if ((wasInserted != 0) != IsCrossingPointInserted()) {
    out << "Error: Change in behaviour regarding insertion of smooth boundary crossings\n";
    isSame = false;
  }
  return isSame;
}

#include "VekIntersectionMultiSurfaceHV.h"

#include "VekCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

const VekString* VekIntersectionMultiSurfaceHV::GetOperatorId() { return VekIdOf<"VekIntersectionMultiSurfaceHV">(); }
VekGeoOpTimer* VekIntersectionMultiSurfaceHV::GetTimer() { return VekTimerOf<"VekIntersectionMultiSurfaceHV">(); }

// Whether each curve begins where the last one has ended. Cells may be farther apart than that.
bool VekIntersectionMultiSurfaceHV::IsJoined() const {
  constexpr double kShortest = 2;  // in resolutions: no curve is made where the way cuts off less of a cell's corner
  for (size_t i = 1; i < result_.size(); ++i) {
    const VekMathPoint end = result_[i - 1]->EvalPoint(result_[i - 1]->GetLimits().GetHigh());
    if (result_[i]->EvalPoint(result_[i]->GetLimits().GetLow()).DistanceTo(end) >
        kShortest * GetFactory()->GetResolution())
      return false;
  }
  return true;
}

int VekIntersectionMultiSurfaceHV::RunOperator() {
  static const bool isDefault = VekSwitchInteger("IntersectionMultiSurfaceBrenmarkFashion") != 0;
  Reset();
  if (isBound_) return 1;
  if (VekReportIf(!GetFactory() || !grids_[0] || !grids_[1])) return 0;
  std::vector<int> between;
  if (isDefault && !keepsInit_ && allowsExtrapolation_[0]) ExtrapolateSupports(allowsExtrapolation_[1]);
  if (points_.empty() || !CollectPoints(true, between)) return 0;
  try {
    if (FindWay(between) && IsJoined() && Finish()) return 1;
    if (Interpolate(between) && IsJoined()) return Finish();
  } catch (VekError::ThrowSmartPtr& error) {
    // An error on the way means that there is no curve. Only an interruption is passed on, to the caller who wanted it.
    if (VekEndsTheRun(error.Get())) throw;
    Flush(error);
  }
  Reset();
  return 0;
}

// --- Record

static constexpr short kOptions = 19;  // the version since which records hold them

VekExtOzmReplay* VekIntersectionMultiSurfaceHV::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  VekExtOzmReplay* const replay = VekIntersectionMultiSurfaceCx1::IsRecordable(levelOfRuntime, versionOfStream);
  versionOfStream = kOptions;
  return replay;
}

void VekIntersectionMultiSurfaceHV::WriteSpecificInput(VekOzmStream& stream) {
  for (const bool option : {isBound_, allowsExtrapolation_[0], allowsExtrapolation_[1], keepsInit_})
    stream.WriteBoolean(option);
}

VekOzmOperator* VekIntersectionMultiSurfaceHV::Read(VekOzmStream& stream, int version) {
  double scale;
  auto* const op =
      static_cast<VekIntersectionMultiSurfaceHV*>(VekReadIntersectionMultiSurface(stream, version, 0, 1, scale));
  if (!op || version < kOptions) return op;
  for (bool* const option :
       {&op->isBound_, &op->allowsExtrapolation_[0], &op->allowsExtrapolation_[1], &op->keepsInit_}) {
    *option = stream.Read<bool>();
  }
  return op;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionMultiSurfaceHV(VekOzmStream& stream, short,
                                                                               short version) {
  return VekIntersectionMultiSurfaceHV::Read(stream, version);
}
static const VekReplayLoader loader("VekIntersectionMultiSurfaceHV", &VekLoadVekIntersectionMultiSurfaceHV);

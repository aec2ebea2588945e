#include "VekIntersectionMultiSurfaceHV.h"

#include <cstring>

#include "VekError.h"
#include "VekGeoOpTimer.h"
#include "VekOzmnull.h"
#include "VekString.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

const VekString* VekIntersectionMultiSurfaceHV::GetOperatorId() {
  static const VekString id("VekIntersectionMultiSurfaceHV");
  return &id;
}

VekGeoOpTimer* VekIntersectionMultiSurfaceHV::GetTimer() {
  static VekGeoOpTimer timer("VekIntersectionMultiSurfaceHV");
  return &timer;
}

int VekIntersectionMultiSurfaceHV::RunOperator() {
  static const bool isDefault = VekSwitchInteger("IntersectionMultiSurfaceBrenmarkFashion") != 0;
  Reset();
  if (isBound_) return 1;
  if (!GetFactory() || !grids_[0] || !grids_[1]) {
    VekOzmnull();
    return 0;
  }
  std::vector<int> between;
  if (isDefault && !keepsInit_ && allowsExtrapolation_[0]) ExtrapolateSupports(allowsExtrapolation_[1]);
  if (points_.empty() || !CollectPoints(true, between)) return 0;
  try {
    if (Walk(GetInit(), between, GetExit()) && Finish()) return 1;
    if (Interpolate(between)) return Finish();
  } catch (VekError::ThrowSmartPtr& error) {
    // What goes wrong on the way means that there is no curve. Who stops the run wants to know that it was stopped.
    if (VekIsNoMoreMemory(error.Get()) || std::strcmp(error->GetMsgId(), "Interrupted") == 0) throw;
    Flush(error);
  }
  Reset();
  return 0;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionMultiSurfaceHV(VekOzmStream& stream, short, short) {
  double scale;
  return VekReadIntersectionMultiSurface(stream, 0, 1, scale);
}
static const VekReplayLoader loader("VekIntersectionMultiSurfaceHV", &VekLoadVekIntersectionMultiSurfaceHV);

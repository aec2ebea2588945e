#include "VekIntersectionMultiSurfaceInterpol.h"

#include "VekGeoOpTimer.h"
#include "VekOzmnull.h"
#include "VekString.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekIntersectionMultiSurfaceInterpol::GetOperatorId() {
  static const VekString id("VekIntersectionMultiSurfaceInterpol");
  return &id;
}

VekGeoOpTimer* VekIntersectionMultiSurfaceInterpol::GetTimer() {
  static VekGeoOpTimer timer("VekIntersectionMultiSurfaceInterpol");
  return &timer;
}

int VekIntersectionMultiSurfaceInterpol::RunOperator() {
  Reset();
  if (!GetFactory() || !grids_[0] || !grids_[1]) {
    VekOzmnull();
    return 0;
  }
  std::vector<int> between;
  if (points_.empty() || !CollectPoints(false, between)) return 0;
  if (FindWay(between) && Finish()) return 1;
  if (Interpolate(between)) return Finish();
  Reset();
  return 0;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionMultiSurfaceInterpol(VekOzmStream& stream, short,
                                                                                     short version) {
  double scale;
  return VekReadIntersectionMultiSurface(stream, version, 1, 0, scale);
}
static const VekReplayLoader loader("VekIntersectionMultiSurfaceInterpol", &VekLoadVekIntersectionMultiSurfaceInterpol);

/*
 * Looks for one curve through the given points in two tries. FindWay goes first, and if it or
 * Finish fails, Interpolate takes over, whose result must pass Finish as well. If Interpolate
 * fails too, the curves are dropped and the answer is 0. The loader at the end rebuilds the
 * operator from a record.
 */
#include "VekIntersectionMultiSurfaceInterpol.h"

#include "VekIdOf.h"
#include "VekReportIf.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekIntersectionMultiSurfaceInterpol::GetOperatorId() {
  return VekIdOf<"VekIntersectionMultiSurfaceInterpol">();
}
VekGeoOpTimer* VekIntersectionMultiSurfaceInterpol::GetTimer() {
  return VekTimerOf<"VekIntersectionMultiSurfaceInterpol">();
}

int VekIntersectionMultiSurfaceInterpol::RunOperator() {
  Reset();
  if (VekReportIf(!GetFactory() || !grids_[0] || !grids_[1])) return 0;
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

#include "VekIntersectionMultiSurfaceSW.h"

#include <algorithm>

#include "VekGeoOpTimer.h"
#include "VekOzmnull.h"
#include "VekString.h"

const VekString* VekIntersectionMultiSurfaceSW::GetOperatorId() {
  static const VekString id("VekIntersectionMultiSurface");
  return &id;
}

VekGeoOpTimer* VekIntersectionMultiSurfaceSW::GetTimer() {
  static VekGeoOpTimer timer("VekIntersectionMultiSurface");
  return &timer;
}

uchar VekIntersectionMultiSurfaceSW::GetIndexQuadruple(short directions[4]) {
  if (isBlocked_) std::copy_n(blocked_, 4, directions);
  return isBlocked_;
}

int VekIntersectionMultiSurfaceSW::RunOperator() {
  Reset();
  if (!GetFactory() || !grids_[0] || !grids_[1]) {
    VekOzmnull();
    return 0;
  }
  std::vector<int> between;
  if (points_.empty() || !CollectPoints(true, between)) return 1;
  Walk(GetInit(), between);
  return 1;
}

#pragma once

#include "PelmoraExport.h"

class VekCrvLimits;
class VekEdgeCurve;
class VekMapX;
class VekSoftwareConfiguration;

class PELMORA_EXPORT VekEdgeCurveGapUtil {
 public:
  // Returns the largest distance between matching points of the reference curve and of any other member, over the edge
  // curve's limits or the given ones.
  static double ComputeMaxGap(const VekEdgeCurve* edgeCurve, const VekCrvLimits* limits = nullptr);
};

// Returns the largest distance between the points of a mapping's two curves, over limits on its reference curve, or 0
// when a curve is missing.
PELMORA_EXPORT double VekMeasureGap(const VekMapX& map, const VekCrvLimits& onRef);

// Returns 1 when edge curves with a gap above the resolution are supported: from configuration level 2 on.
PELMORA_EXPORT int VekFatEdgeFixed(const VekSoftwareConfiguration* configuration, int option);

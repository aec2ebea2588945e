#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekMathVector.h"

class VekCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;

// Those of the curve where one of the ends is missing, or not on it.
VekCrvLimits VekGetLimitsBetween(const VekCurve* curve, VekPointOnEdgeCurve* const ends[2]);

// How the projection of a curve on a surface is to meet a curve on it.
struct VekCouplingQuestion {
  VekCurve* curve;
  VekCrvLimits onCurve;
  VekPCurve* border;
  VekCrvLimits onBorder;
  std::optional<VekMathVector> direction;  // none: along the normal of the border's surface
  bool keepsLast = false;                  // without a solution the last approximation is returned, not the start
  bool searchesAll = false;                // when nothing is near the start, the only solution anywhere will do
};

struct VekCouplingPlace {
  VekCrvParam onCurve, onBorder;
  bool isFound = false;
};

// The place near a start where they meet.
VekCouplingPlace VekSolveCoupling(VekSoftwareConfiguration* configuration, const VekCouplingQuestion& question,
                                  const VekCrvParam& onCurve, const VekCrvParam& onBorder);

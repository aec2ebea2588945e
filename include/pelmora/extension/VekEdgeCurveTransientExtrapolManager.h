#pragma once

#include "PelmoraExport.h"

class VekCurve;

// Lets a caller lengthen edge curves although their members then lie farther apart than usual. The caller implements
// it, and must repair these edge curves later or discard them.
class PELMORA_EXPORT VekEdgeCurveTransientExtrapolManager {
 public:
  virtual ~VekEdgeCurveTransientExtrapolManager() = default;
  virtual double GetMaxGap() = 0;
  virtual void GetGapStatus(VekCurve* curve, int& status) = 0;  // 1: the large gap is allowed for this curve
  virtual void NotifyExtrapolated(VekCurve* curve) = 0;
};

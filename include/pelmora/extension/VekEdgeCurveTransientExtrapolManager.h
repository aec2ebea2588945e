#pragma once

#include "PelmoraExport.h"

class VekCurve;

// Lets edge curves be lengthened although their members then lie farther apart than usual. Given by a caller that will
// repair or forget them.
class PELMORA_EXPORT VekEdgeCurveTransientExtrapolManager {
 public:
  virtual ~VekEdgeCurveTransientExtrapolManager() = default;
  virtual double GetMaxGap() = 0;
  virtual void GetGapStatus(VekCurve* curve, int& status) = 0;  // 1: the large gap is allowed for this curve
  virtual void NotifyExtrapolated(VekCurve* curve) = 0;
};

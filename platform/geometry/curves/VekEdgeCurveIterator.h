#pragma once

#include <vector>

#include "VekPooled.h"

class VekCurve;
class VekEdgeCurve;
class VekSurface;

// Walks the curves of an edge curve in their order.
class PELMORA_EXPORT VekEdgeCurveIterator : public VekPooled {
 public:
  explicit VekEdgeCurveIterator(const VekEdgeCurve* edgeCurve);
  void SetLeafScan(int on);     // 1: descend into nested edge curves and leave these out; 0 by default
  void SetRepetitions(int on);  // 0: each curve once; 1 by default
  void SetType(unsigned type);  // only curves of that kind
  void SetMandatorySurface(const VekSurface* surface);  // only p-curves on that surface
  VekCurve* Next();                                     // null at the end and ever after
  void Reset();                                         // starts again

 private:
  void Collect(const VekEdgeCurve* edgeCurve);
  const VekEdgeCurve* edgeCurve_;
  const VekSurface* surface_ = nullptr;
  unsigned type_ = 0;
  int leafScan_ = 0, repetitions_ = 1;
  std::vector<VekCurve*> curves_;  // collected at the first Next
  int next_ = -1;                  // -1: not collected yet
};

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
  void SetLeafScan(int on) {
    leafScan_ = on, next_ = -1;
  }  // 1: descend into nested edge curves and leave these out; 0 by default
  void SetRepetitions(int on) { repetitions_ = on, next_ = -1; }  // 0: each curve once; 1 by default
  void SetType(unsigned type) { type_ = type, next_ = -1; }       // only curves of that kind
  void SetMandatorySurface(const VekSurface* surface) {
    surface_ = surface, next_ = -1;
  }                             // only p-curves on that surface
  VekCurve* Next();             // null at the end and ever after
  void Reset() { next_ = -1; }  // starts again

 private:
  void Collect(const VekEdgeCurve* edgeCurve);
  const VekEdgeCurve* edgeCurve_;
  const VekSurface* surface_ = nullptr;
  unsigned type_ = 0;
  int leafScan_ = 0, repetitions_ = 1;
  std::vector<VekCurve*> curves_;  // collected at the first Next
  int next_ = -1;                  // -1: not collected yet
};

#pragma once

#include "VekMathPoint.h"

// The exact mathematical form of a curve. Made on the heap for a caller who deletes it.
class PELMORA_EXPORT VekMathCurve : public VekPooled {
 public:
  static constexpr unsigned kLine = 0x3500003, kCircle = 0x3310004;

  virtual ~VekMathCurve();
  virtual VekMathCurve* Clone() const = 0;     // the caller's
  virtual int IsATypeOf(unsigned type) const;  // kLine, kCircle; 0 for any other kind
  virtual VekMathPoint EvalPoint(double t) const = 0;

 protected:
  VekMathCurve() = default;
  VekMathCurve(const VekMathCurve&) = default;
  VekMathCurve& operator=(const VekMathCurve&) = default;
};

#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

class VekCrvLimits;
class VekCrvParamReference;
class VekCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// A parameter on a curve: its global value, the arc on which it is evaluated, and the value counted from the start of
// that arc. A curve without knots, such as a line or a circle, has one arc, on which the local value is the global one:
// it is not counted from the start of the curve.
//
// Arcs count from 1 at the first arc of the initial definition; arcs that an extension adds before it are 0, -1 ..., so
// a parameter made before the extension stays valid after it. Parameters are lengths for every kind of curve.
// Comparisons are on global values.
class PELMORA_EXPORT VekCrvParam : public VekPooled {
 public:
  VekCrvParam() = default;  // value 0, arc 1, no reference
  VekCrvParam(double local, int arc, const VekCrvParamReference* reference) { SetParam(local, arc, reference); }

  double GetParam() const { return global_; }  // the global value
  double GetLocalParam() const { return local_; }
  int GetArc() const { return arc_; }
  const VekCrvParamReference* GetReference() const { return reference_; }

  // Global values are located on the curve's arcs: an inner knot belongs to the arc that starts there, a value outside
  // the definition to the nearest end arc. The first form keeps the reference.
  void SetParam(double global) { SetParam(global, reference_); }
  void SetParam(double global, const VekCrvParamReference* reference);
  // The value `local` on the given arc, even at or beyond the ends of that arc: derivatives at a knot are then
  // one-sided.
  void SetParam(double local, int arc, const VekCrvParamReference* reference);
  // The value at a ratio between two others: 0 gives the low one, 1 the high one, exactly.
  void SetParam(double ratio, const VekCrvLimits& limits);
  void SetParam(double ratio, const VekCrvParam& a, const VekCrvParam& b);

  bool operator<(const VekCrvParam& other) const { return global_ < other.global_; }
  bool operator>(const VekCrvParam& other) const { return global_ > other.global_; }
  bool operator<=(const VekCrvParam& other) const { return global_ <= other.global_; }
  bool operator>=(const VekCrvParam& other) const { return global_ >= other.global_; }
  bool operator==(const VekCrvParam& other) const { return global_ == other.global_; }
  bool operator!=(const VekCrvParam& other) const { return global_ != other.global_; }
  double operator-(const VekCrvParam& other) const { return global_ - other.global_; }
  VekCrvParam& operator+=(double shift);

 private:
  double global_ = 0, local_ = 0;
  int arc_ = 1;
  const VekCrvParamReference* reference_ = nullptr;
};

// Returns 1 when two parameters are the same place of the curve: when their values differ by at most the parametric
// epsilon, relative to their size, or when they are on the same or on neighbouring arcs and the points coincide. The
// two ends of a closed curve are different places. Without tolerance the curve's own is used.
PELMORA_EXPORT int IsEqualForCrvParam(const VekCrvParam& a, const VekCrvParam& b, const VekCurve* curve,
                                      const VekTolerance* tolerance = nullptr, VekSoftwareConfiguration* = nullptr);

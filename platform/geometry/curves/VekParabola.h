/*
 * Narrows VekConic to a parabola in space and leaves evaluation to that base. The constructor from
 * a plane delegates to the one with explicit directions, so the shape is set in one place.
 */
#pragma once

#include "VekConic.h"

// A parabola: P(t) = O + t^2/(2p) D1 + t D2.
class PELMORA_EXPORT VekParabola : public VekConic {
 public:
  static constexpr unsigned kType = 0x3340004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekConic::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekParabola"; }
  VekParabola(VekGeoFactory* holder, const VekMathPlane& plane, double focalParam, double start, double end)
      : VekParabola(holder, plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), focalParam, start,
                    end) {}
  // Two orthogonal unit directions, taken as they are.
  VekParabola(VekGeoFactory* holder, const VekMathPoint& center, const VekMathVector& first,
              const VekMathVector& second, double focalParam, double start, double end);

  // The p of the formula above: with p = 2, t = 4 lies 4 along D1 and 4 along D2.
  double GetFocalParam() const { return shape_.GetA(); }
};

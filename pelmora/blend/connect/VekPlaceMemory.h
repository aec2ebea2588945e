#pragma once

#include <limits>

#include "VekBlendConditions.h"

// The last place of a curve that a formula needed: a search for all other unknowns at one place of it needs no other.
// For formulas whose first unknown is that place; as they are, one thread at a time uses it.
template <int kUnknowns, class Curve = VekBlendSide>
class VekPlaceMemory {
 public:
  const VekPlace<double>& Get(const Curve& curve, const double& t) const { return Get(curve, t, t, value_); }
  const VekPlace<VekGradient<kUnknowns>>& Get(const Curve& curve, const VekGradient<kUnknowns>& t) const {
    return Get(curve, t, t.value, gradient_);
  }
  template <class Real>
  VekPlace<Real> Get(const Curve& curve, const Real& t) const {
    return VekPlaceOnCurve(curve, t);
  }

 private:
  template <class Real>
  struct Last {
    double t = std::numeric_limits<double>::quiet_NaN();
    VekPlace<Real> place;
  };
  template <class Real>
  static const VekPlace<Real>& Get(const Curve& curve, const Real& t, double value, Last<Real>& last) {
    if (last.t != value) last = {value, VekPlaceOnCurve(curve, t)};
    return last.place;
  }
  mutable Last<double> value_;
  mutable Last<VekGradient<kUnknowns>> gradient_;
};

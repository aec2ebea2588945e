#pragma once

// A radius that follows from the supports, as the unknown h of a formula: h is the radius r while that is small beside
// `size`, and `size` where it is infinite. So all radii fit into a bounded domain, and conditions that are linear in r
// stay lengths when they are multiplied by h / r.
struct VekUnknownRadius {
  double size;
  template <class Real>
  Real EvalPart(const Real& h) const {  // h / r
    return Real(1) - h / Real(size);
  }
  template <class Real>
  Real Eval(const Real& h) const {
    return h / EvalPart(h);
  }
  double Find(double r) const { return size / (1 + size / r); }
};

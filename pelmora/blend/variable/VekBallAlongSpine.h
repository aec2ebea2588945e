#pragma once

#include "VekBlendConditions.h"
#include "VekBlendSide.h"

class VekMathFunctionX;

// (u1, v1, u2, v2, t): a ball touches both surfaces, and its size is that of the place t of the spine. The place t
// either lies in the plane of the ball's contacts and centre, or its normal plane holds the ball's centre.
struct VekBallAlongSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* size;
  double part;           // of the size
  bool isChord;          // the size is the distance between the contacts, else the radius
  bool isInNormalPlane;  // the centre

  // The size: the radius, unless the size is a chord.
  template <class Real>
  Real EvalRadius(const Real* x) const {
    return VekEvalLaw(*size, spine, x[kSpine]) * Real(part);
  }
  template <class Real>
  Real GetRadius(const VekPlace<Real>& a, const VekPlace<Real>& b, const Real* x) const {
    return isChord ? VekRadiusOnChord(a, b, EvalRadius(x)) : EvalRadius(x);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    const Real radius = GetRadius(a, b, x);
    VekCoincide(VekCentreAbove(a, radius), VekCentreAbove(b, radius), f);
    const VekPlace<Real> place = VekPlaceOnCurve(spine, x[kSpine]);
    f[3] = isInNormalPlane ? VekLiesAcross(place, VekCentreAbove(a, radius)) : VekLiesInSection(a, b, place.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return VekCentreAbove(a, GetRadius(a, b, x));
  }
  double GetSize(const double* x) const { return VekEvalLaw(*size, spine, x[kSpine]); }
};

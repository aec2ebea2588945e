#pragma once

#include <algorithm>
#include <vector>

#include "VekBlendBound.h"
#include "VekBlendConditions.h"
#include "VekBlendSide.h"

class VekMathFunctionX;

// A stretch of an edge that bends away from the ball so sharply that the planes of sections come back, or miss it. The
// other way to find the place of a section holds there; beside it one way fades into the other.
struct VekSpineFold {
  double from, to;        // the spine's unknown
  double before, behind;  // how far the fading reaches
};

// (u1, v1, u2, v2, t): a ball touches both surfaces, and its size is that of the place t of the spine. The place t
// either lies in the plane of the ball's contacts and centre, or its normal plane holds the ball's centre.
struct VekBallAlongSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* size;
  double part;                      // of the size
  bool isChord;                     // the size is the distance between the contacts, else the radius
  bool isInNormalPlane;             // the centre
  std::vector<VekSpineFold> folds;  // when it isn't: where it is, though
  bool isRing = false;              // the spine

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
    f[3] = EvalPlace(a, b, radius, x[kSpine]);
  }
  // Whether the ball belongs to the place t.
  template <class Real>
  Real EvalPlace(const VekPlace<Real>& a, const VekPlace<Real>& b, const Real& radius, const Real& t) const {
    const VekPlace<Real> place = VekPlaceOnCurve(spine, t);
    if (isInNormalPlane) return VekLiesAcross(place, VekCentreAbove(a, radius));
    const Real inSection = VekLiesInSection(a, b, place.P);
    if (folds.empty()) return inSection;
    const double sense = -VekSign((a.N ^ b.N) * place.D);  // both fall along the spine
    const Real share = EvalShareOfSection(t);
    return inSection * share * Real(sense) + VekLiesAcross(place, VekCentreAbove(a, radius)) * (Real(1) - share);
  }
  // How much the section's plane counts at a place of the spine; the rest is up to the place's normal plane.
  template <class Real>
  Real EvalShareOfSection(const Real& t) const {
    Real share = 1;
    for (const VekSpineFold& fold : folds)
      share = share * (VekGetValue(t) < fold.from ? VekRise((Real(fold.from) - t) * Real(1 / fold.before))
                                                  : VekRise((t - Real(fold.to)) * Real(1 / fold.behind)));
    return share;
  }
  // The same over a cell, which may be longer than a fold.
  template <int N>
  VekBlendBound<N> EvalShareOfSection(const VekBlendBound<N>& t) const {
    constexpr double kShort = 0.5;  // of what fades
    const double low = t.cell->low[0], high = t.cell->high[0];
    for (const VekSpineFold& fold : folds)
      if (high > fold.from - fold.before && low < fold.to + fold.behind &&
          high - low > kShort * std::min(fold.before, fold.behind)) {
        VekBlendBound<N> any(0.5);
        any.rest = 0.5;
        return any;
      }
    return VekBoundByPlaces(t, [this](double at) { return EvalShareOfSection(at); });
  }
  // In a fold the place of a ball may run back along a closed spine, while the ball rolls on. From an open one it would
  // leave for another one.
  double EvalFreedom(const double* x) const { return isRing && !folds.empty() ? 1 - EvalShareOfSection(x[kSpine]) : 0; }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return VekCentreAbove(a, GetRadius(a, b, x));
  }
  double GetSize(const double* x) const {
    const double ofPlace = VekEvalLaw(*size, spine, x[kSpine]);
    return isChord ? std::min(ofPlace, VekRoomOnChord(sides, x)) : ofPlace;
  }
};

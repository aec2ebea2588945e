#pragma once

#include <algorithm>
#include <vector>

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
    if (folds.empty()) return;
    const double sense = -VekSign((a.N ^ b.N) * place.D);  // both fall along the spine
    const Real share = EvalShareOfSection(x[kSpine]);
    f[3] = f[3] * share * Real(sense) + VekLiesAcross(place, VekCentreAbove(a, radius)) * (Real(1) - share);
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
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return VekCentreAbove(a, GetRadius(a, b, x));
  }
  double GetSize(const double* x) const {
    const double ofPlace = VekEvalLaw(*size, spine, x[kSpine]);
    return isChord
               ? std::min(ofPlace, VekRoomOnChord(VekPlaceOnSurface(sides[0], x), VekPlaceOnSurface(sides[1], x + 2)))
               : ofPlace;
  }
};

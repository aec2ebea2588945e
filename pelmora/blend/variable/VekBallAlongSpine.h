#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBlendBound.h"
#include "VekBlendConditions.h"
#include "VekBlendSide.h"
#include "VekMathInterval.h"

class VekMathFunctionX;

// How much the plane of a section counts where its place on a spine is looked for, from 0 to 1. The rest is up to the
// normal plane of the place.
struct VekSectionShares {
  std::vector<double> values;  // at even distances along the spine; none: 1 everywhere
  double low = 0, step = 1;    // of the spine's unknown: where they begin, and their distance
  bool isClosed = false;       // the spine

  bool AreWhole() const { return values.empty(); }
  template <class Real>
  Real Eval(const Real& t) const {
    if (AreWhole()) return Real(1);
    const double k = GetRank(VekGetValue(t)), from = GetValue(k), way = GetValue(k + 1) - from;
    const Real x = (t - Real(low + k * step)) * Real(1 / step), rise = VekRise(x);
    if (VekGetValue(x) < 0 || VekGetValue(x) > 1) return Real(from) + rise * Real(way);
    const double slope = GetSlope(k), turn = GetSlope(k + 1) - slope;
    return Real(from) + x * Real(slope) + rise * Real(way - slope) -
           x * x * x * (Real(1) - x) * (Real(4) - x * Real(3)) * Real(turn);
  }
  // The least and the largest one between two places.
  VekMathInterval GetRange(double from, double to) const {
    if (AreWhole()) return {1, 1};
    const double first = GetRank(from), count = std::min(GetRank(to) + 2 - first, double(values.size()));
    double least = 1, most = 0;
    for (int i = 0; i < count; ++i)
      least = std::min(least, GetValue(first + i)), most = std::max(most, GetValue(first + i));
    return {least, most};
  }

 private:
  // An open spine goes on as it ends.
  double GetRank(double t) const {
    const double k = std::floor((t - low) / step);
    return isClosed ? k : k > 0 ? std::min(k, double(values.size()) - 2) : 0;
  }
  double GetValue(double k) const {
    const double last = double(values.size()) - 1;
    if (isClosed) k -= std::floor(k / last) * last;
    return values[k > 0 ? static_cast<size_t>(std::min(k, last)) : 0];
  }
  // For each step. Between two values the curve never leaves them: it is flat at the least and the largest ones. If it
  // were flat at the others, too, places would run to and fro on these stairs while the ball rolls on.
  double GetSlope(double k) const {
    const double before = GetValue(k) - GetValue(k - 1), behind = GetValue(k + 1) - GetValue(k);
    return before * behind > 0 ? 2 * before * behind / (before + behind) : 0;
  }
};

// (u1, v1, u2, v2, t): a ball touches both surfaces, and its size is that of the place t of the spine. The place t
// either lies in the plane of the ball's contacts and centre, or its normal plane holds the ball's centre.
struct VekBallAlongSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* size;
  double part;              // of the size
  bool isChord;             // the size is the distance between the contacts, else the radius
  bool isInNormalPlane;     // the centre
  VekSectionShares shares;  // when it isn't
  bool isOnlyRing = false;  // the spine: closed, and the supports meet nowhere else
  bool isNearest = false;   // the place to the centre, of all places: then it may run back, too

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
    if (shares.AreWhole()) return inSection;
    const double sense = -VekSign((a.N ^ b.N) * place.D);  // both fall along the spine
    const Real share = EvalShareOfSection(t);
    return inSection * share * Real(sense) + VekLiesAcross(place, VekCentreAbove(a, radius)) * (Real(1) - share);
  }
  template <class Real>
  Real EvalShareOfSection(const Real& t) const {
    return shares.Eval(t);
  }
  template <int N>
  VekBlendBound<N> EvalShareOfSection(const VekBlendBound<N>& t) const {
    const double low = t.cell->low[0], high = t.cell->high[0];
    if (high - low < shares.step)
      return VekFollowLine(t, VekBendLine(low, high, {}, [this](double at) { return shares.Eval(at); }));
    const VekMathInterval range = shares.GetRange(low, high);
    VekBlendBound<N> any(range.Middle());
    any.rest = 0.5 * range.Length();
    return any;
  }
  // Where normal planes count, the place of a ball may run back along the only edge of the supports, while the ball
  // rolls on. Else it would leave for another edge.
  double EvalFreedom(const double* x) const { return isNearest ? 1 : isOnlyRing ? 1 - shares.Eval(x[kSpine]) : 0; }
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

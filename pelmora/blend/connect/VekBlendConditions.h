#pragma once

#include <algorithm>
#include <type_traits>

#include "VekBlendNumber.h"
#include "VekBlendSide.h"
#include "VekMathFunctionX.h"

// The parts of which equations of blends are made: places on supports and spines, and conditions that tie them. All
// conditions are lengths, null where they are met. Real: double, VekGradient or VekBlendSeries.

// The sine of half a degree: a blend ends where its supports open no farther, as its sections see them.
constexpr double kVekLeastOpening = 0.008726535498374;
// Added to squares of sines that divide: where planes are parallel there is no section, and conditions have no poles.
constexpr double kVekLeastSquare = 1e-20;

// A place on a support: the point, the unit normal on the blend's side when the support has one, and the derivative by
// the parameter when it is a curve.
template <class Real>
struct VekPlace {
  VekTriple<Real> P, N, D;
};

template <class Real>
VekTriple<Real> VekMakeTriple(const VekMathVector& v) {
  return {{v[0], v[1], v[2]}};
}

// On a surface, at the unknowns u, v.
inline VekPlace<double> VekPlaceOnSurface(const VekBlendSide& side, const double* uv) {
  const VekBlendContact c = side.Eval(uv, false);
  return {VekMakeTriple<double>(c.P), VekMakeTriple<double>(c.N * side.GetSide()), {}};
}
template <int N>
VekPlace<VekGradient<N>> VekPlaceOnSurface(const VekBlendSide& side, const VekGradient<N>* uv) {
  const double at[2] = {uv[0].value, uv[1].value}, s = side.GetSide();
  const VekBlendContact c = side.Eval(at, true);
  VekPlace<VekGradient<N>> place;
  for (int i = 0; i < 3; ++i) {
    VekGradient<N>&p = place.P.x[i], &n = place.N.x[i];
    p.value = c.P[i], n.value = s * c.N[i];
    for (int k = 0; k < N; ++k) {
      p.d[k] = c.Pu[i] * uv[0].d[k] + c.Pv[i] * uv[1].d[k];
      n.d[k] = s * (c.Nu[i] * uv[0].d[k] + c.Nv[i] * uv[1].d[k]);
    }
  }
  return place;
}
inline VekPlace<VekBlendSeries> VekPlaceOnSurface(const VekBlendSide& side, const VekBlendSeries* uv) {
  const double at[2] = {uv[0].value, uv[1].value}, d1[2] = {uv[0].first, uv[1].first},
               d2[2] = {uv[0].second, uv[1].second}, s = side.GetSide();
  VekBlendMotion p, n;
  side.EvalAlong(at, d1, d2, p, n);
  VekPlace<VekBlendSeries> place;
  for (int i = 0; i < 3; ++i) {
    place.P.x[i] = {p.value[i], p.first[i], p.second[i]};
    place.N.x[i] = {s * n.value[i], s * n.first[i], s * n.second[i]};
  }
  return place;
}

// On a curve, at the unknown t.
inline VekPlace<double> VekPlaceOnCurve(const VekBlendSide& side, const double& t) {
  VekMathVector c[2], normal;
  side.EvalCurve(t, c, 1);
  if (side.HasNormal()) normal = side.EvalNormalToBlend(&t);
  return {VekMakeTriple<double>(c[0]), VekMakeTriple<double>(normal), VekMakeTriple<double>(c[1])};
}
template <class Real>
VekPlace<Real> VekPlaceOnCurve(const VekBlendSide& side, const Real& t) {
  constexpr int kOrder = std::is_same_v<Real, VekBlendSeries> ? 3 : 2;  // the last one only bends the derivative
  VekMathVector c[4];
  side.EvalCurve(t.value, c, kOrder);
  VekBlendMotion normal;
  if (side.HasNormal()) side.EvalFaceNormal(t.value, {c[0], c[1], c[2]}, kOrder - 1, normal);
  VekPlace<Real> place;
  for (int i = 0; i < 3; ++i) {
    place.P.x[i] = t.Apply(c[0][i], c[1][i], c[2][i]), place.D.x[i] = t.Apply(c[1][i], c[2][i], c[3][i]);
    const double s = side.GetSide();
    place.N.x[i] = t.Apply(s * normal.value[i], s * normal.first[i], s * normal.second[i]);
  }
  return place;
}

// The unknown itself, as a number.
template <class Real>
Real VekGetParam(const Real& t) {
  return t;
}
// A function of the parameter of a spine, at the unknown t there.
inline double VekEvalLaw(const VekMathFunctionX& law, const VekBlendSide& spine, const double& t) {
  return law.Eval(spine.GetOwnParam(t));
}
template <class Real>
Real VekEvalLaw(const VekMathFunctionX& law, const VekBlendSide& spine, const Real& t) {
  const double scale = spine.GetParamScale();
  double value, slope, bend;
  law.Eval(spine.GetOwnParam(t.value), VekEvalUpToSecond, &value, &slope, &bend);
  return t.Apply(value, slope / scale, bend / (scale * scale));
}

// --- Balls

// The centre of one that touches the surface.
template <class Real>
VekTriple<Real> VekCentreAbove(const VekPlace<Real>& surface, const Real& radius) {
  return surface.P + surface.N * radius;
}
// The radius of one whose contacts on two surfaces are a given distance apart.
template <class Real>
Real VekRadiusOnChord(const VekPlace<Real>& a, const VekPlace<Real>& b, const Real& chord) {
  const VekTriple<Real> turn = a.N - b.N;
  return chord / VekSqrt(turn * turn + Real(kVekLeastSquare));
}
// Some ball touches both surfaces: the segment between the contacts makes equal angles with the normals, in their
// plane. Needs no radius, which has no bounds where the surfaces are parallel.
template <class Real>
void VekHoldsBall(const VekPlace<Real>& a, const VekPlace<Real>& b, Real* f) {
  const VekTriple<Real> way = b.P - a.P;
  f[0] = way * (a.N + b.N) * Real(0.5);
  f[1] = way * (a.N ^ b.N);
}
// Where the normals are opposite, as below a ball or a ring on a face, each place meets the conditions above, but not
// these three.
template <class Real>
void VekHoldsNoOther(const VekPlace<Real>& a, const VekPlace<Real>& b, Real* g) {
  const VekTriple<Real> across = (b.P - a.P) ^ (a.N - b.N);
  std::copy_n(across.x, 3, g);
}
// How far the supports still are from being parallel there. Below 0 sections are straight, about, and no equation holds
// them any more.
inline double VekRoomOnChord(const VekBlendSide* sides, const double* x) {
  constexpr double kLeastOpening = 1e-3;
  const VekTriple<double> a = VekPlaceOnSurface(sides[0], x).N, b = VekPlaceOnSurface(sides[1], x + 2).N;
  return ((a - b).Norm() - kLeastOpening) * sides[0].GetModelScale();
}
// Nearly the whole of 1 where two unit normals are one, and nothing elsewhere. Sections need an angle between them:
// without, contacts that are one would meet their conditions.
template <class Real>
Real VekIsOneNormal(const VekTriple<Real>& a, const VekTriple<Real>& b) {
  const VekTriple<Real> turn = a - b;
  return Real(kVekLeastSquare) / (turn * turn + Real(kVekLeastSquare));
}
// It passes through a point.
template <class Real>
Real VekReaches(const VekTriple<Real>& centre, const Real& radius, const VekTriple<Real>& point) {
  const VekTriple<Real> arm = centre - point;
  return (arm * arm / radius - radius) * Real(0.5);
}
// It touches a curve: two conditions.
template <class Real>
void VekTouches(const VekTriple<Real>& centre, const Real& radius, const VekPlace<Real>& curve, Real* f) {
  f[0] = VekReaches(centre, radius, curve.P);
  f[1] = (centre - curve.P) * curve.D.Unit();
}
// Two places are one: three conditions.
template <class Real>
void VekCoincide(const VekTriple<Real>& a, const VekTriple<Real>& b, Real* f) {
  const VekTriple<Real> gap = a - b;
  f[0] = gap.x[0], f[1] = gap.x[1], f[2] = gap.x[2];
}

// --- Sections between two surfaces

// The plane of the section, which the normals span, holds a place.
template <class Real>
Real VekLiesInSection(const VekPlace<Real>& a, const VekPlace<Real>& b, const VekTriple<Real>& place) {
  const VekTriple<Real> along = a.N ^ b.N;
  return along * (place - (a.P + b.P) * Real(0.5)) / VekSqrt(along * along + Real(kVekLeastSquare));
}

// --- Sections in the normal planes of a spine

// The point lies in that plane.
template <class Real>
Real VekLiesAcross(const VekPlace<Real>& spine, const VekTriple<Real>& point) {
  return (point - spine.P) * spine.D.Unit();
}
// Above 0 where this place of the spine is nearer to the point than those beside it. The planes across a spine that
// bends round the point pass there a second time.
inline double VekStaysNear(const VekBlendSide& spine, double s, const VekMathVector& point) {
  VekMathVector c[3];
  spine.EvalCurve(s, c, 2);
  return (1 - (point - c[0]) * c[2] / c[1].SquareNorm()) * spine.GetModelScale();
}
// Above 0 where that plane cuts a surface with this unit normal, which it hardly does at half a degree.
inline double VekCuts(const VekBlendSide& spine, double s, const VekMathVector& normal) {
  VekMathVector c[2];
  spine.EvalCurve(s, c, 1);
  return ((normal ^ c[1]).Norm() / c[1].Norm() - kVekLeastOpening) * spine.GetModelScale();
}
// The unit normal of what that plane cuts out of the surface.
template <class Real>
VekTriple<Real> VekNormalAcross(const VekPlace<Real>& spine, const VekPlace<Real>& surface) {
  const VekTriple<Real> along = spine.D.Unit();
  return (surface.N - along * (surface.N * along)).Unit();
}
// The centre of a circle in that plane that touches the surface.
template <class Real>
VekTriple<Real> VekCentreAcross(const VekPlace<Real>& spine, const VekPlace<Real>& surface, const Real& radius) {
  return surface.P + VekNormalAcross(spine, surface) * radius;
}
// How far a point in that plane lies from the spine: positive on the left, as seen from the tip of the normal. Smooth
// where the spine passes through the point, too, for points of a surface that the spine lies on.
template <class Real>
Real VekMeasureAside(const VekPlace<Real>& spine, const VekTriple<Real>& normal, const VekTriple<Real>& point,
                     double least) {
  const VekTriple<Real> arm = point - spine.P, left = (normal ^ spine.D).Unit();
  const Real aside = arm * left;
  if (!(std::fabs(VekGetValue(aside)) > least)) return aside;  // what is missing is far smaller
  const Real rise = arm * (spine.D ^ left).Unit() / aside;
  return aside * VekSqrt(Real(1) + rise * rise);
}

// --- Drafts

// The straight way from a point to a curve is the steepest one of a plane that holds the curve's tangent and makes the
// angle with a direction: two conditions. The plane may lean to either side; the result says which, 1 or -1.
template <class Real>
double VekLeansBy(const VekPlace<Real>& curve, const VekTriple<Real>& point, const VekTriple<Real>& direction,
                  const Real& angle, Real* f) {
  const VekTriple<Real> way = curve.P - point, normal = (curve.D ^ way).Unit();
  const Real sine = normal * direction;
  const double side = VekSign(sine);
  f[0] = way.Norm() * (sine * Real(side) - VekSin(angle));
  f[1] = way * (normal ^ direction);
  return side;
}
// The way touches a surface where this is as steep: three conditions. The angle is positive where the normal leads
// along the direction.
template <class Real>
void VekLeansFrom(const VekPlace<Real>& surface, const VekTriple<Real>& point, const VekTriple<Real>& direction,
                  const Real& angle, Real* f) {
  const VekTriple<Real> way = surface.P - point;
  f[0] = way.Norm() * (surface.N * direction - VekSin(angle));
  f[1] = way * surface.N;
  f[2] = way * (surface.N ^ direction);
}
// Two lengths of one sign whose product is the square of a third one.
template <class Real>
Real VekShares(const Real& a, const Real& b, double mean) {
  return a + b - VekSqrt((a - b) * (a - b) + Real(4 * mean * mean));
}

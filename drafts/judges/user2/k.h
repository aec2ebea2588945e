// A caller's workshop: typed parts, what is expected of them, and how an answer is judged.
#pragma once
#include <VekCartesianPoint.h>
#include <VekCone.h>
#include <VekCrvLimits.h>
#include <VekCylinder.h>
#include <VekEdgeCurve.h>
#include <VekError.h>
#include <VekGeoFactory.h>
#include <VekGeoFactoryProtected.h>
#include <VekMathDirection.h>
#include <VekMathSetOfPoints.h>
#include <VekNurbsCurve.h>
#include <VekOffsetSurface.h>
#include <VekRevolutionSurface.h>
#include <VekTabulatedCylinder.h>
#include <VekKnotVector.h>
#include <VekMathAxis.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekNurbsSurface.h>
#include <VekPCurve.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <VekSphere.h>
#include <VekTorus.h>
#include <VekUnicodeString.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <vector>
using P = VekMathPoint;
using V3 = VekMathVector;
using std::string;
using std::vector;
// Makes surfaces from plain numbers, hands them to the geometry kernel, and compares the
// intersection it tells with what was wanted. Functions given as terms become spline coefficients
// through blossoms, and Sur holds either such a net or the frame and sizes of an exact surface.
// build() applies motion, rounding and scale in that order and returns a kernel surface. ask()
// runs the intersection and copies the result into an Answer of sampled points, which outlives the
// operator, and judge() turns that into words. runAll() runs numbered questions in child
// processes, so a crash or a hang costs one question.
constexpr double PI = 3.14159265358979323846;

struct Rng {  // same numbers everywhere
  uint64_t s;
  // The first four numbers are thrown away so that neighbouring seeds drift apart. A state of zero
  // would stay zero for good, hence the added constant for seed 0.
  explicit Rng(uint64_t seed) : s(seed * 0x9E3779B97F4A7C15ull + 0x1234567) { for (int i = 0; i < 4; ++i) next(); }
  uint64_t next() { s ^= s << 13; s ^= s >> 7; s ^= s << 17; return s * 0x2545F4914F6CDD1Dull; }
  // The upper 53 bits fill a double's mantissa, so the result lies in [0, 1) and 1 itself is not
  // reached.
  double u() { return (next() >> 11) * (1.0 / 9007199254740992.0); }
  double in(double a, double b) { return a + (b - a) * u(); }
  // Both ends can be drawn; b must not be below a.
  int n(int a, int b) { return a + static_cast<int>(next() % static_cast<uint64_t>(b - a + 1)); }
  template <class T> T of(std::initializer_list<T> l) { return *(l.begin() + n(0, static_cast<int>(l.size()) - 1)); }
  double nice(double a, double b) {  // two figures
    // p is the unit of the second figure: 1234 gives p = 100 and so 1200. The tiny addend keeps
    // the logarithm finite when x is 0.
    const double x = in(a, b), p = std::pow(10, std::floor(std::log10(std::fabs(x) + 1e-300)) - 1);
    return std::round(x / p) * p;
  }
};

// --- Splines by blossoms
struct Term { int side; double a; int k; double c; };  // c (t-a)^k; side 1: only t>a, -1: only t<a
struct Knots { int p; vector<double> flat; };
// The ends are repeated p + 1 times, so the spline starts and ends on its outer control points.
// Inner pairs are value and multiplicity, in any order: p = 2 over 0 to 4 with {1, 2} gives 0 0 0
// 1 1 4 4 4, which has 5 coefficients.
inline Knots knots(int p, double lo, double hi, vector<std::pair<double, int>> inner = {}) {
  Knots k{p, {}};
  std::sort(inner.begin(), inner.end());
  for (int i = 0; i <= p; ++i) k.flat.push_back(lo);
  for (auto& [v, m] : inner) for (int i = 0; i < m; ++i) k.flat.push_back(v);
  for (int i = 0; i <= p; ++i) k.flat.push_back(hi);
  return k;
}
inline int count(const Knots& k) { return static_cast<int>(k.flat.size()) - k.p - 1; }
// The blossom is the k-th elementary symmetric sum of the p values u[i] - a, divided by the
// binomial p over k; k must not exceed p. For p = 2, k = 1, a = 0 and u = 0, 10 it is 10 / 2 = 5.
inline double blossom(int p, const double* u, double a, int k) {  // of (t-a)^k
  vector<double> e(k + 1, 0);
  e[0] = 1;
  // j runs downwards so that e[j - 1] is still the sum without u[i]; upwards, a factor would be
  // used more than once.
  for (int i = 0; i < p; ++i) for (int j = k; j > 0; --j) e[j] += e[j - 1] * (u[i] - a);
  double c = 1;
  for (int i = 0; i < k; ++i) c = c * (p - i) / (i + 1);
  return e[k] / c;
}
// Coefficient i is the blossom at knots i + 1 to i + p. The result is exact when every term has
// degree p at most and each one-sided term breaks at a knot repeated often enough for its jump, at
// least p - k + 1 times.
inline vector<double> coefs(const Knots& k, const vector<Term>& f) {
  const int n = count(k);
  vector<double> out(n, 0);
  for (int i = 0; i < n; ++i) {
    int best = -1; double width = 0;
    // One-sided terms are switched by the middle of the widest span under coefficient i, which
    // keeps the test away from the breaks. Some span there must have width, or best stays -1.
    for (int j = i; j <= i + k.p; ++j) if (k.flat[j + 1] - k.flat[j] > width) width = k.flat[j + 1] - k.flat[j], best = j;
    const double mid = (k.flat[best] + k.flat[best + 1]) / 2;
    for (const Term& t : f) if (t.c != 0) if (t.side == 0 || (t.side > 0 && mid > t.a) || (t.side < 0 && mid < t.a))
      out[i] += t.c * blossom(k.p, &k.flat[i + 1], t.a, t.k);
  }
  return out;
}
inline double value(const vector<Term>& f, double x) {
  double s = 0;
  // At x == t.a a one-sided term counts on neither side.
  for (const Term& t : f) if (t.side == 0 || (t.side > 0 && x > t.a) || (t.side < 0 && x < t.a)) s += t.c * std::pow(x - t.a, t.k);
  return s;
}
struct Prod { vector<Term> f, g; };  // f(u) g(v)
using Coord = vector<Prod>;

struct Sur {
  enum Kind { Net, Plane, Ball, Pipe, Cone, Ring, Extruded, Revolved } kind = Net;
  double offset = 0;  // along the normal
  Knots ku, kv;
  vector<P> c;       // i * nv + j
  vector<double> w;  // the same, or empty
  // exact ones: frame, sizes
  P o; V3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  double r = 0, r2 = 0, slope = 0;
  double l[4] = {0, 0, 0, 0};  // plane: u0 v0 u1 v1; pipe: h0 h1 a0 a1; cone l0 l1 a0 a1; ring a0 a1 b0 b1; ball lon lat
};
// Each coordinate is a sum of products f(u) g(v), so its net is the sum of the products of their
// coefficients. The same knots serve all three coordinates.
inline Sur sheet(const Knots& ku, const Knots& kv, const Coord xyz[3]) {
  Sur s;
  s.ku = ku, s.kv = kv;
  const int nu = count(ku), nv = count(kv);
  s.c.assign(nu * nv, P());
  for (int d = 0; d < 3; ++d) for (const Prod& p : xyz[d]) {
    const vector<double> f = coefs(ku, p.f), g = coefs(kv, p.g);
    for (int i = 0; i < nu; ++i) for (int j = 0; j < nv; ++j) s.c[i * nv + j][d] += f[i] * g[j];
  }
  return s;
}
const vector<Term> kOne{{0, 0, 0, 1}}, kT{{0, 0, 1, 1}};
// With x = u and y = v the surface is a graph over its own parameters; both degrees must be at
// least 1 for that.
inline Sur heights(const Knots& ku, const Knots& kv, const Coord& z) {
  const Coord xyz[3] = {{{kT, kOne}}, {{kOne, kT}}, z};
  return sheet(ku, kv, xyz);
}
// A profile (r, z) of control values over kv, turned about z; from angle a0 by quarters.
inline Sur turned(const Knots& kv, const vector<double>& r, const vector<double>& z, const vector<double>& w, int quarters = 4, double a0 = 0) {
  Sur s;
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < quarters; ++i) inner.push_back({i, 2});
  s.ku = knots(2, 0, quarters, inner);
  s.kv = kv;
  const int nu = 2 * quarters + 1, nv = count(kv);
  for (int i = 0; i < nu; ++i) for (int j = 0; j < nv; ++j) {
    const double a = a0 + i * PI / 4, f = i % 2 ? std::sqrt(2.0) : 1;
    s.c.push_back(P(r[j] * f * std::cos(a), r[j] * f * std::sin(a), z[j]));
    s.w.push_back((i % 2 ? std::sqrt(0.5) : 1) * (w.empty() ? 1 : w[j]));
  }
  return s;
}
// The axes are taken as given: they are not made unit length, and s.z keeps its default.
inline Sur plane(P o, V3 x, V3 y, double u0, double v0, double u1, double v1) {
  Sur s; s.kind = Sur::Plane; s.o = o, s.x = x, s.y = y, s.l[0] = u0, s.l[1] = v0, s.l[2] = u1, s.l[3] = v1; return s;
}
inline Sur level(double z, double size) { return plane(P(0, 0, z), V3(1, 0, 0), V3(0, 1, 0), -size, -size, size, size); }
// Makes a right-handed unit frame: z wins, and x loses its part along z. x must not be parallel to
// z, or nothing is left to normalize.
inline void aim(Sur& s, V3 z, V3 x) { z.Normalize(); x = x - z * (x * z); x.Normalize(); s.z = z, s.x = x, s.y = z ^ x; }
inline Sur pipe(P o, V3 dir, V3 x, double r, double h0, double h1) {
  Sur s; s.kind = Sur::Pipe; s.o = o, s.r = r; aim(s, dir, x); s.l[0] = h0, s.l[1] = h1, s.l[2] = 0, s.l[3] = 2 * PI; return s;
}
inline Sur ball(P o, double r, V3 z = V3(0, 0, 1), V3 x = V3(1, 0, 0)) { Sur s; s.kind = Sur::Ball; s.o = o, s.r = r; aim(s, z, x); return s; }
inline Sur ring(P o, V3 z, V3 x, double R, double r) { Sur s; s.kind = Sur::Ring; s.o = o, s.r = R, s.r2 = r; aim(s, z, x); s.l[0] = 0, s.l[1] = 2 * PI, s.l[2] = 0, s.l[3] = 2 * PI; return s; }
// slope is the angle between the side and the plane across the axis, and l0 and l1 are lengths
// along the side. At length l the radius is r + l cos(slope): r = 10, slope PI / 3 and l = 4 give
// 12.
inline Sur cone(P o, V3 z, V3 x, double r, double slope, double l0, double l1) {
  Sur s; s.kind = Sur::Cone; s.o = o, s.r = r, s.slope = slope; aim(s, z, x); s.l[0] = l0, s.l[1] = l1, s.l[2] = 0, s.l[3] = 2 * PI; return s;
}

struct Motion {
  V3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, t{0, 0, 0};
  // For directions, which must not take the shift t; points go through operator().
  V3 turn(const V3& v) const { return x * v[0] + y * v[1] + z * v[2]; }
  P operator()(const P& p) const { return P() + (turn(V3(p[0], p[1], p[2])) + t); }
};
// Turns by c about x, then b about y, then a about z, and shifts last. The columns stay unit and
// perpendicular, so distances are kept.
inline Motion motion(double a, double b, double c, V3 t) {
  const double ca = cos(a), sa = sin(a), cb = cos(b), sb = sin(b), cc = cos(c), sc = sin(c);
  Motion m;
  m.x = V3(ca * cb, sa * cb, -sb);
  m.y = V3(ca * sb * sc - sa * cc, sa * sb * sc + ca * cc, cb * sc);
  m.z = V3(ca * sb * cc + sa * sc, sa * sb * cc - ca * sc, cb * cc);
  m.t = t;
  return m;
}
// Rounds to d decimals, 12.34567 with d = 3 becoming 12.346. More than 9 means leave as it is,
// which is why 99 is passed for exact.
inline double typed(double x, int d) { if (d > 9) return x; const double p = std::pow(10, d); return std::round(x * p) / p; }
inline P typed(const P& p, int d) { return P(typed(p[0], d), typed(p[1], d), typed(p[2], d)); }

inline bool gTypedFirst = false;  // typed, and moved afterwards
// Rounding before the motion carries the rounded shape along unchanged; rounding after it shifts
// every control point a little differently.
inline P placed(const Motion& m, const P& p, int d) { return gTypedFirst ? m(typed(p, d)) : typed(m(p), d); }
inline double gScale = 1;  // of the whole model
inline P scaled(const P& p) { return P(p[0] * gScale, p[1] * gScale, p[2] * gScale); }
inline void setKnots(VekKnotVector& out, const Knots& k) {
  vector<double> v; vector<int> m;
  // Equal neighbours are folded into one value and its multiplicity: 0 0 0 1 1 4 4 4 becomes 0, 1,
  // 4 with 3, 2, 3. The exact comparison holds because repeated knots are scaled by the same
  // factor.
  for (double t0 : k.flat) { const double t = t0 * gScale; if (!v.empty() && v.back() == t) ++m.back(); else v.push_back(t), m.push_back(1); }
  out.SetNonUniformKnotVector(k.p, static_cast<int>(v.size()), v.data(), m.data());
}
P placed(const Motion& m, const P& p, int d);
// The furthest any control point moved by rounding, before gScale. With positive weights the
// surface itself moves no further. Exact surfaces have no net and give 0.
inline double rounding(const Sur& s, const Motion& m, int d) {
  double worst = 0;
  if (!s.c.empty()) for (const P& c : s.c) worst = std::max(worst, m(c).DistanceTo(placed(m, c, d)));
  return worst;
}
// d rounds control points and dOrigin the origin of exact surfaces; directions and radii are not
// rounded. Lengths are multiplied by gScale, angles are not.
inline VekSurface* buildBase(VekGeoFactory* f, const Sur& s, const Motion& m, int d, int dOrigin = 99) {
  const P o = scaled(typed(m(s.o), dOrigin));
  const double r = s.r * gScale, r2 = s.r2 * gScale, g = gScale;
  const V3 x = m.turn(s.x), y = m.turn(s.y), z = m.turn(s.z);
  const VekMathAxis axis(o, x, y, z);
  switch (s.kind) {
    case Sur::Net: {
      VekKnotVector u(s.ku.p), v(s.kv.p);
      setKnots(u, s.ku), setKnots(v, s.kv);
      const int nu = count(s.ku), nv = count(s.kv);
      // This g hides the scale g declared above for the rest of the case.
      VekMathGridOfPoints g(nu, nv);
      vector<double> w(s.w.size());
      for (int i = 0; i < nu; ++i) for (int j = 0; j < nv; ++j) {
        g(i, j) = scaled(placed(m, s.c[i * nv + j], d));
        // The weights are handed over with u running fastest, the transpose of the order in Sur.
        if (!w.empty()) w[j * nu + i] = s.w[i * nv + j];
      }
      return f->CreateNurbsSurface(u, v, !w.empty(), g, w.empty() ? nullptr : w.data());
    }
    case Sur::Extruded: case Sur::Revolved: {  // the profile stands on kv
      VekKnotVector v(s.kv.p);
      setKnots(v, s.kv);
      VekMathSetOfPoints p(count(s.kv));
      for (int j = 0; j < count(s.kv); ++j) p[j] = scaled(placed(m, s.c[j], d));
      VekNurbsCurve* c = f->CreateNurbsCurve(v, !s.w.empty(), p, s.w.empty() ? nullptr : s.w.data());
      if (s.kind == Sur::Extruded) return f->CreateTabulatedCylinder(c, c->GetLimits(), VekMathDirection(z), s.l[0] * g, s.l[1] * g);
      // Here l[0] and l[1] are angles, so they stay unscaled, unlike the lengths of the extrusion.
      return f->CreateRevolutionSurface(c, c->GetLimits(), axis, s.l[0], s.l[1]);
    }
    case Sur::Plane: {
      VekPlane* p = f->CreatePlane(VekMathPlane(o, x, y));
      p->SetLimits(VekSurLimits(s.l[0] * g, s.l[1] * g, s.l[2] * g, s.l[3] * g, p->GetParamReference()));
      return p;
    }
    // 7 in l[0] is a mark and not a limit: it asks for the sphere bounded to a quarter turn in its
    // second range.
    case Sur::Ball: return s.l[0] == 7 ? f->CreateSphere(axis, r, 0, 2 * PI, 0, PI / 2) : f->CreateSphere(axis, r);
    case Sur::Pipe: return f->CreateCylinder(axis, r, s.l[0] * g, s.l[1] * g, s.l[2], s.l[3]);
    case Sur::Cone: return f->CreateCone(axis, r, s.slope, s.l[2], s.l[3], s.l[0] * g, s.l[1] * g);
    case Sur::Ring: return f->CreateTorus(axis, r, s.l[0], s.l[1], r2, s.l[2], s.l[3]);
  }
  return nullptr;
}
// The offset surface is built on the base and keeps its limits; without an offset the base itself
// is returned.
inline VekSurface* build(VekGeoFactory* f, const Sur& s, const Motion& m, int d, int dOrigin = 99) {
  VekSurface* b = buildBase(f, s, m, d, dOrigin);
  if (!s.offset || !b) return b;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(f)->CreateOffsetSurface(s.offset * gScale, b, b->GetLimits());
}

// The same as NURBS, as a file from elsewhere has it.
inline Sur imported(const Sur& s) {
  Sur n = s; n.kind = Sur::Net; n.offset = 0;
  const Knots q = knots(2, 0, 4, {{1, 2}, {2, 2}, {3, 2}});
  auto at = [&](double x, double y, double z) { return s.o + s.x * x + s.y * y + s.z * z; };
  const double h = std::sqrt(0.5);
  if (s.kind == Sur::Plane) {
    n.ku = knots(1, s.l[0], s.l[2]), n.kv = knots(1, s.l[1], s.l[3]);
    n.c = {at(s.l[0], s.l[1], 0), at(s.l[0], s.l[3], 0), at(s.l[2], s.l[1], 0), at(s.l[2], s.l[3], 0)};
    return n;
  }
  vector<double> r, z, w;
  if (s.kind == Sur::Pipe) n.kv = knots(1, s.l[0], s.l[1]), r = {s.r, s.r}, z = {s.l[0], s.l[1]}, w = {1, 1};
  if (s.kind == Sur::Cone) n.kv = knots(1, s.l[0], s.l[1]), r = {s.r + s.l[0] * cos(s.slope), s.r + s.l[1] * cos(s.slope)}, z = {s.l[0] * sin(s.slope), s.l[1] * sin(s.slope)}, w = {1, 1};
  // Two quarter arcs from pole to pole; a radius of 0 makes the whole row of control points fall
  // on one place.
  if (s.kind == Sur::Ball) n.kv = knots(2, 0, 2, {{1, 2}}), r = {0, s.r, s.r, s.r, 0}, z = {-s.r, -s.r, 0, s.r, s.r}, w = {1, h, 1, h, 1};
  if (s.kind == Sur::Ring) { n.kv = q; for (int i = 0; i < 9; ++i) { const double f = i % 2 ? std::sqrt(2.0) : 1; r.push_back(s.r + s.r2 * f * cos(i * PI / 4)), z.push_back(s.r2 * f * sin(i * PI / 4)), w.push_back(i % 2 ? h : 1); } }
  if (r.empty()) return s;
  n.ku = q; n.c.clear(), n.w.clear();
  for (int i = 0; i < 9; ++i) for (size_t j = 0; j < r.size(); ++j) {
    const double a = i * PI / 4, f = i % 2 ? std::sqrt(2.0) : 1;
    // Weights of circle and profile multiply: two corners meet with 0.5.
    n.c.push_back(at(r[j] * f * cos(a), r[j] * f * sin(a), z[j])), n.w.push_back((i % 2 ? h : 1) * w[j]);
  }
  return n;
}

// --- What is wanted
struct Line { vector<P> p; double w; bool closed = false; bool exactEnds = true; };
struct Spot { P p; double w; };
// A negative count of regions means one or more, however many.
struct Want {
  vector<Line> lines, may;  // must be told; may be
  vector<Spot> spots, maySpots;
  int regions = 0;          // then the lines are its borders
  double size = 1;
  int pieces = 0;           // most told curves allowed; 0: one for each line, four for closed ones
};
inline Line line(const P& a, const P& b, double w, bool exact = true) {
  Line l{{}, w, false, exact};
  for (int i = 0; i <= 100; ++i) l.p.push_back(a + (b - a) * (i / 100.0));
  return l;
}
// x and y must be unit and perpendicular. A full turn repeats its first point at the end, so the
// path closes without special care.
inline Line circle(const P& o, V3 x, V3 y, double r, double w, double a0 = 0, double a1 = 2 * PI) {
  Line l{{}, w, a1 - a0 > 6.28, true};
  for (int i = 0; i <= 200; ++i) { const double a = a0 + (a1 - a0) * i / 200; l.p.push_back(o + x * (r * cos(a)) + y * (r * sin(a))); }
  return l;
}
// Solves k x^2 = 0.0022 for x and adds 5%: k = 0.22 gives 0.105. Flatter contact gives a wider
// band, and k must be above 0.
inline double band(double k) { return std::sqrt(0.0022 / k) * 1.05; }  // half the width of |h| <= r, typing included

struct Scene { string name; Sur a, b; Want want; bool ok = true; };

// --- Answers
inline int gSamples = 240;
struct Told { vector<P> p; double length = 0, gap = 0; int from = 0, to = 0; bool border = false; int sign = 0, crossing = 0; };
struct Answer { vector<Told> curves; vector<P> points; int regions = 0; double seconds = 0; string error; };
// The last sample takes hi itself, so rounding cannot step outside the limits. The length is a sum
// of chords, and the default n is read afresh at each call.
inline void sample(const VekCurve* c, Told& t, int n = gSamples) {
  double lo, hi;
  c->GetLimits().GetExtremities(lo, hi);
  for (int i = 0; i <= n; ++i) t.p.push_back(c->EvalPoint(c->CreateParam(i == n ? hi : lo + (hi - lo) * i / n)));
  for (size_t i = 1; i < t.p.size(); ++i) t.length += t.p[i].DistanceTo(t.p[i - 1]);
}
// Evaluates the edge curve at 41 parameters and again through its second underlying curve, keeping
// the largest distance. Parameters that cannot be carried over are skipped, and without a second
// curve the gap is 0.
inline double gapOf(const VekEdgeCurve* e) {
  double worst = 0, lo, hi;
  e->GetLimits().GetExtremities(lo, hi);
  VekCurve* a = e->GetNextCurve(nullptr);
  VekCurve* b = a ? e->GetNextCurve(a) : nullptr;
  if (!b) return 0;
  for (int i = 0; i <= 40; ++i) {
    VekCrvParam q, in = e->CreateParam(lo + (hi - lo) * i / 40);
    if (e->GetEquivalentParam(in, e, b, q)) continue;
    worst = std::max(worst, e->EvalPoint(in).DistanceTo(b->EvalPoint(q)));
  }
  return worst;
}
// Drains points, curves and surfaces in turn, copying coordinates as it goes. first must be one of
// the two operands, as the signs are told relative to it. Region borders join the curves, marked
// as such and with gap left at 0.
inline Answer read(VekIntersectionSurSur* op, VekSurface* first) {
  Answer a;
  while (op->NextPoint()) { VekCartesianPoint* p = op->GetCartesianPoint(); P q; p->GetCoord(q); a.points.push_back(q); }
  while (op->NextCurve()) {
    Told t;
    VekEdgeCurve* e = op->GetEdgeCurve();
    if (!e) { a.error += "MISSING edge curve: null "; continue; }
    sample(e, t);
    t.gap = gapOf(e);
    op->GetStartingPointsIndex(t.from, t.to);
    t.sign = op->GetSignatureOn(first), t.crossing = op->GetCrossingOn(first);
    a.curves.push_back(t);
  }
  while (op->NextSurface()) {
    ++a.regions;
    short* sides; short n1, n2;
    VekListPtrVekEdgeCurve l = op->GetSurfaceBoundaries(&sides, &n1, &n2);
    for (int i = 1; i <= l.Size(); ++i) { Told t; sample(l[i], t); t.border = true; a.curves.push_back(t); }
  }
  return a;
}
inline Answer ask(VekGeoFactory* f, VekSoftwareConfiguration* rules, VekSurface* a, VekSurface* b) {
  Answer out;
  const auto t0 = std::chrono::steady_clock::now();
  try {
    std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(f, rules, a, b, VekSkillRunNow));
    // Time is taken before reading, so sampling does not count. It is stored after read(), which
    // replaces the whole answer.
    const double s = std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count();
    out = read(op.get(), a);
    out.seconds = s;
  } catch (const VekError::ThrowSmartPtr& e) { out.error = string("error: ") + e->GetMessageText().ConvertToChar(); }
  return out;
}
inline double toSegment(const P& p, const P& a, const P& b) {
  const V3 d = b - a;
  const double n = d.SquareNorm();
  // Clamping keeps the foot within the segment; a segment of no length falls back to its start.
  const double t = n > 0 ? std::clamp(((p - a) * d) / n, 0.0, 1.0) : 0;
  return p.DistanceTo(a + d * t);
}
// A single point is a path too; an empty one is infinitely far, here 1e300.
inline double toPath(const P& p, const vector<P>& l) {
  double best = l.size() == 1 ? p.DistanceTo(l[0]) : 1e300;
  for (size_t i = 1; i < l.size(); ++i) best = std::min(best, toSegment(p, l[i - 1], l[i]));
  return best;
}
// "" when right; else words, the gravest first.
inline string judge(const Answer& a, const Want& w) {
  if (!a.error.empty()) return a.error;
  string s;
  char b[200];
  const double fine = 2e-4 * w.size + 0.003;
  double wantLength = 0, toldLength = 0;
  int allowed = 0;
  double shortBy = 0;
  for (const Line& l : w.lines) {
    int missed = 0;
    for (const P& p : l.p) {
      double d = 1e300;
      for (const Told& t : a.curves) d = std::min(d, toPath(p, t.p));
      if (d > l.w + fine) ++missed;
    }
    // Up to 2% of a line's points may be missed: 2 of 101 pass, 3 do not.
    if (missed * 50 > static_cast<int>(l.p.size())) { snprintf(b, 200, "MISSING %.0f%% ", 100.0 * missed / l.p.size()); s += b; }
    allowed += l.closed ? 5 : 1;
    for (size_t i = 1; i < l.p.size(); ++i) wantLength += l.p[i].DistanceTo(l.p[i - 1]);
    if (!l.closed && l.exactEnds && missed * 50 <= static_cast<int>(l.p.size())) for (int e = 0; e < 2; ++e) {
      const P& end = e ? l.p.back() : l.p.front();
      V3 out = e ? l.p.back() - l.p[l.p.size() - 2] : l.p[0] - l.p[1];
      out.Normalize();
      double reach = -1e300;
      for (const Told& t : a.curves) for (const P* q : {&t.p.front(), &t.p.back()})
        if (q->DistanceTo(end) < 4 * l.w + 0.02 * w.size) reach = std::max(reach, (*q - end) * out);
      if (std::fabs(reach) > std::fabs(shortBy)) shortBy = reach;
    }
  }
  for (const Line& l : w.may) for (size_t i = 1; i < l.p.size(); ++i) wantLength += l.p[i].DistanceTo(l.p[i - 1]);
  double extra = 0;
  int lineForSpot = 0;
  for (const Told& t : a.curves) {
    int off = 0;
    toldLength += t.length;
    for (const P& p : t.p) {
      double d = 1e300;
      for (const Line& l : w.lines) d = std::min(d, toPath(p, l.p) - l.w);
      for (const Line& l : w.may) d = std::min(d, toPath(p, l.p) - l.w);
      for (const Spot& q : w.spots) d = std::min(d, p.DistanceTo(q.p) - q.w);
      for (const Spot& q : w.maySpots) d = std::min(d, p.DistanceTo(q.p) - q.w);
      if (d > fine) ++off;
    }
    // Charges a curve for the share of its samples that lie on nothing wanted or allowed, so half
    // of them off costs half its length.
    extra += t.length * off / t.p.size();
    if (t.gap > 0.0025) { snprintf(b, 200, "gap %.4f ", t.gap); s += b; }
  }
  if (extra > 0.01 * w.size) { snprintf(b, 200, "EXTRA line %.3g ", extra); s += b; }
  for (const Spot& q : w.spots) {
    bool seen = false, asLine = false;
    for (const P& p : a.points) if (p.DistanceTo(q.p) <= q.w + fine) seen = true;
    for (const Told& t : a.curves) if (toPath(q.p, t.p) <= q.w + fine) asLine = true;
    if (!seen) { if (asLine) ++lineForSpot; else s += "MISSING place "; }
  }
  if (lineForSpot) s += "place-as-line ";
  int strange = 0, besides = 0;
  vector<P> seen;
  for (const P& p : a.points) {
    double d = 1e300, onLine = 1e300;
    for (const Spot& q : w.spots) d = std::min(d, p.DistanceTo(q.p) - q.w);
    for (const Spot& q : w.maySpots) d = std::min(d, p.DistanceTo(q.p) - q.w);
    for (const Line& l : w.lines) onLine = std::min(onLine, toPath(p, l.p) - l.w);
    for (const Line& l : w.may) onLine = std::min(onLine, toPath(p, l.p) - l.w);
    if (d > fine) { if (onLine <= fine) ++besides; else ++strange; }
    else for (const P& q : seen) { bool same = false; for (const vector<Spot>* l : {&w.spots, &w.maySpots}) for (const Spot& o : *l) same |= p.DistanceTo(o.p) <= o.w + fine && q.DistanceTo(o.p) <= o.w + fine; if (same) { s += "place-twice "; break; } }
    seen.push_back(p);
  }
  if (strange) s += "EXTRA place ";
  if (besides) { snprintf(b, 200, "%d place(s) on line ", besides); s += b; }
  if (w.regions != a.regions && !(w.regions < 0 && a.regions > 0)) { snprintf(b, 200, "%s regions %d ", w.regions ? "MISSING" : "EXTRA", a.regions); s += b; }
  // Total length can show doubling only when nothing is missing or extra, since either would upset
  // the comparison.
  if (!w.lines.empty() && s.find("MISSING") == string::npos && s.find("EXTRA") == string::npos && toldLength > 1.08 * wantLength + 4 * fine) {
    snprintf(b, 200, "TWICE %.2f ", toldLength / wantLength); s += b;
  }
  const int most = w.pieces ? w.pieces : allowed;
  if (static_cast<int>(a.curves.size()) > most + static_cast<int>(w.may.size()) && !w.lines.empty()) { snprintf(b, 200, "pieces %zu>%d ", a.curves.size(), most); s += b; }
  if (std::fabs(shortBy) > 0.01 && std::fabs(shortBy) < 1e200) { snprintf(b, 200, "end off %.3g ", shortBy); s += b; }
  if (a.seconds > 2) { snprintf(b, 200, "slow %.1fs ", a.seconds); s += b; }
  return s;
}
inline void print(const Answer& a) {
  if (!a.error.empty()) printf("  %s\n", a.error.c_str());
  for (const P& p : a.points) printf("  place (%.5f, %.5f, %.5f)\n", p[0], p[1], p[2]);
  for (const Told& t : a.curves) {
    const P &p = t.p.front(), &q = t.p.back(), &m = t.p[t.p.size() / 2];
    printf("  %s of %.5f from %d (%.5f, %.5f, %.5f) by (%.5f, %.5f, %.5f) to %d (%.5f, %.5f, %.5f) gap %.5f sign %d crossing %d\n", t.border ? "border" : "curve", t.length,
           t.from, p[0], p[1], p[2], m[0], m[1], m[2], t.to, q[0], q[1], q[2], t.gap, t.sign, t.crossing);
  }
  printf("  %d regions, %.3f s\n", a.regions, a.seconds);
}

// Runs questions 0 ... n-1, each in safety: fn(i) returns a line to print.
inline void runAll(int from, int to, int step, const std::function<string(int)>& fn, int seconds = 15) {
  int next = from;
  while (next < to) {
    int fd[2];
    if (::pipe(fd)) return;
    // Text still buffered would be copied into the child by fork.
    fflush(stdout);
    const pid_t pid = fork();
    if (!pid) {
      close(fd[0]);
      FILE* out = fdopen(fd[1], "w");
      for (int i = next; i < to; i += step) {
        fprintf(out, "@%d\n", i), fflush(out);
        struct itimerval t = {{0, 0}, {seconds, 0}};
        // Each question rearms the timer; when it runs out, SIGALRM kills the child by default.
        setitimer(ITIMER_REAL, &t, nullptr);
        const string s = fn(i);
        if (!s.empty()) fprintf(out, "%s\n", s.c_str()), fflush(out);
      }
      fprintf(out, "@end\n"), fflush(out);
      // Leaves without running exit handlers or flushing the buffers shared with the parent at the
      // fork.
      _exit(0);
    }
    // Were this end left open, getline would wait for ever after the child is gone.
    close(fd[1]);
    FILE* in = fdopen(fd[0], "r");
    char* text = nullptr; size_t size = 0;
    int at = next; bool ended = false;
    while (getline(&text, &size, in) > 0) {
      if (text[0] == '@') { if (!strncmp(text, "@end", 4)) ended = true; else at = atoi(text + 1); }
      else fputs(text, stdout);
    }
    fclose(in), free(text);
    int status;
    waitpid(pid, &status, 0);
    // Without the end mark the child died early, and its status tells a time-out from a crash.
    if (ended) return;
    printf("%d ? %s\n", at, WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM ? "HANGS" : "CRASH");
    fflush(stdout);
    next = at + step;
  }
}

// Parts of machines: built exactly or as imported, met with each other, and judged by contacts known in closed form.
#pragma once
#include <VekCartesianPoint.h>
#include <VekCircle.h>
#include <VekCone.h>
#include <VekCylinder.h>
#include <VekEdgeCurve.h>
#include <VekError.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathDirection.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekMathSetOfPoints.h>
#include <VekMathTransformation.h>
#include <VekNurbsCurve.h>
#include <VekNurbsSurface.h>
#include <VekPCurve.h>
#include <VekPlane.h>
#include <VekRevolutionSurface.h>
#include <VekSoftwareConfiguration.h>
#include <VekSphere.h>
#include <VekTabulatedCylinder.h>
#include <VekTorus.h>
#include <VekUnicodeString.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <vector>

using P = VekMathPoint;
using V = VekMathVector;
using std::vector;
constexpr double pi = 3.14159265358979323846;

// The variable is read once, at the first call; later changes to the environment have no effect.
inline double Unit() { static const double u = getenv("UNIT") ? atof(getenv("UNIT")) : 1; return u; }  // 0.001: models in metres
// The axes are taken to be perpendicular and of length 1. Nothing checks this, and a frame that
// breaks it would distort every part placed by it.
struct Frame {  // a right-handed frame in the part's own coordinates, or the place of the whole model
  P o;
  V x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  P at(double a, double b, double c) const { return o + x * a + y * b + z * c; }
  P at(const P& p) const { return at(p[0], p[1], p[2]); }
  // Directions are only turned; unlike points they must not pick up the origin.
  V dir(const V& v) const { return x * v[0] + y * v[1] + z * v[2]; }
  Frame in(const Frame& f) const { return {f.at(o), f.dir(x), f.dir(y), f.dir(z)}; }  // this one, given in f
};
// The vector must not be zero, as its length is the divisor.
inline V unit(V v) { return v / v.Norm(); }
// Frame by origin, z and x (x made perpendicular)
inline Frame FZ(P o, V z, V x = V(0, 0, 0)) {
  z = unit(z);
  // Without an x, one is chosen that cannot be parallel to z: the X axis when z is close to ±Z,
  // else Z ^ z. For z = (1, 0, 0) this gives x = (0, 1, 0), and y becomes (0, 0, 1).
  if (x.Norm() < 1e-9) x = std::fabs(z[2]) > 0.9 ? V(1, 0, 0) : V(0, 0, 1) ^ z;
  // Removes the part of x along z. An x given parallel to z would leave nothing to normalise.
  x = unit(x - z * (x * z));
  return {o, x, z ^ x, z};
}

// A profile as a rational quadratic in (a, b): lines and arcs, one after the other.
struct Profile {
  // End points are stored for arcs too, so pieces can be joined without looking at their type. The
  // centre, radius and angles have meaning for arcs only.
  struct Piece { bool arc; double a0, b0, a1, b1, ca, cb, r, t0, t1; };
  vector<Piece> pieces;
  Profile& line(double a0, double b0, double a1, double b1) { pieces.push_back({false, a0, b0, a1, b1, 0, 0, 0, 0, 0}); return *this; }
  // Needs an earlier piece to start from. Its end is copied into a and b first, because line()
  // appends to the vector and may move the piece that p refers to.
  Profile& to(double a1, double b1) { const Piece& p = pieces.back(); double a, b; end(p, a, b); return line(a, b, a1, b1); }
  // The arc does not join itself to the piece before it. The caller must start it where that one
  // ended, since nurbs() writes a start pole for the first piece only. t1 < t0 runs it backwards.
  Profile& arc(double ca, double cb, double r, double t0, double t1) {
    pieces.push_back({true, ca + r * cos(t0), cb + r * sin(t0), ca + r * cos(t1), cb + r * sin(t1), ca, cb, r, t0, t1}); return *this; }
  static void end(const Piece& p, double& a, double& b) { a = p.a1, b = p.b1; }
  // poles (a, b, w), knots at lengths; degree 2 with double knots (1 if all lines: then single knots)
  int degree() const { for (auto& p : pieces) if (p.arc) return 2; return 1; }
  // Poles come out as plain positions with their weight beside them, not multiplied in. A line
  // followed by a quarter arc gives degree 2, 5 poles and 3 knots.
  void nurbs(vector<std::array<double, 3>>& poles, vector<double>& knots) const {
    poles.clear(); knots = {0};
    const int d = degree();
    for (auto& p : pieces) {
      // An arc is split into spans of at most 90°, so 100° gives two. The 1e-9 keeps rounding from
      // turning a full circle's four spans into five.
      const int n = p.arc ? std::max(1, (int)std::ceil(std::fabs(p.t1 - p.t0) / (pi / 2) - 1e-9)) : 1;
      for (int k = 0; k < n; ++k) {
        double a0, b0, a1, b1, am, bm, w = 1, len;
        if (p.arc) {
          const double s = p.t0 + (p.t1 - p.t0) * k / n, e = p.t0 + (p.t1 - p.t0) * (k + 1) / n, m = (s + e) / 2, h = (e - s) / 2;
          // The middle pole lies where the end tangents meet, at r / cos(h), with weight cos(h);
          // this makes the span an exact circle. For 90°, h is 45°, the weight 0.707 and the
          // distance 1.414·r.
          w = cos(h); a0 = p.ca + p.r * cos(s); b0 = p.cb + p.r * sin(s); a1 = p.ca + p.r * cos(e); b1 = p.cb + p.r * sin(e);
          am = p.ca + p.r / w * cos(m); bm = p.cb + p.r / w * sin(m); len = p.r * std::fabs(e - s);
        } else { a0 = p.a0; b0 = p.b0; a1 = p.a1; b1 = p.b1; am = (a0 + a1) / 2; bm = (b0 + b1) / 2; len = std::hypot(a1 - a0, b1 - b0); }
        // Only the first span writes its start; later ones share the last pole written.
        if (poles.empty()) poles.push_back({a0, b0, 1});
        // If an arc is present, lines are raised to degree 2 as well, with their midpoint at
        // weight 1, so that they stay straight and evenly run through.
        if (d == 2) poles.push_back({am, bm, w});
        poles.push_back({a1, b1, 1});
        // Knots advance by true length, so long and short pieces get parameter ranges in
        // proportion.
        knots.push_back(knots.back() + len);
      }
    }
  }
};
#include <array>

enum Kind { kPlane, kCyl, kCone, kSphere, kTorus, kRevolve, kExtrude };
// The same shape is held twice: n has the numbers for the exact surface, p the profile for the
// swept and NURBS forms. Whoever builds or changes a Part must keep the two in agreement.
struct Part {
  Kind kind; Frame f; Profile p;   // revolve: (radius, height) about f.z; extrude: (x, y) along f.z
  double a0, a1;                    // angles, or heights
  // Its meaning depends on the kind: the corner coordinates of a plane, radius and heights of a
  // cylinder, radius and height pairs of a cone, radius and latitudes of a sphere, both radii and
  // the tube angles of a torus. Revolve and Extrude leave it at zero, as they are built from their
  // profile.
  double n[6] = {0};
};
// Ready-made parts. Angles in radians.
inline Part Plane(Frame f, double x0, double y0, double x1, double y1) { Part p{kPlane, f, {}, 0, 0}; p.n[0]=x0;p.n[1]=y0;p.n[2]=x1;p.n[3]=y1; return p; }
inline Part Cyl(Frame f, double r, double h0, double h1, double a0 = 0, double a1 = 2 * pi) { Part p{kCyl, f, {}, a0, a1}; p.p.line(r, h0, r, h1); p.n[0]=r;p.n[1]=h0;p.n[2]=h1; return p; }
inline Part Cone(Frame f, double r0, double h0, double r1, double h1, double a0 = 0, double a1 = 2 * pi) { Part p{kCone, f, {}, a0, a1}; p.p.line(r0, h0, r1, h1); p.n[0]=r0;p.n[1]=h0;p.n[2]=r1;p.n[3]=h1; return p; }
// l0 and l1 are latitudes measured from the equator, so the default covers the sphere from pole to
// pole.
inline Part Ball(Frame f, double r, double a0 = 0, double a1 = 2 * pi, double l0 = -pi / 2, double l1 = pi / 2) { Part p{kSphere, f, {}, a0, a1}; p.p.arc(0, 0, r, l0, l1); p.n[0]=r;p.n[1]=l0;p.n[2]=l1; return p; }
inline Part Ring(Frame f, double R, double r, double a0 = 0, double a1 = 2 * pi, double b0 = 0, double b1 = 2 * pi) { Part p{kTorus, f, {}, a0, a1}; p.p.arc(R, 0, r, b0, b1); p.n[0]=R;p.n[1]=r;p.n[2]=b0;p.n[3]=b1; return p; }
inline Part Revolve(Frame f, Profile q, double a0 = 0, double a1 = 2 * pi) { return {kRevolve, f, q, a0, a1}; }
inline Part Extrude(Frame f, Profile q, double h0, double h1) { return {kExtrude, f, q, h0, h1}; }

// How a part is given: exact kinds; swept (a revolution surface, a tabulated cylinder); NURBS with all digits; typed.
struct Rep { enum { Exact, Swept, Nurbs, Typed, ExactTyped, Placed } how = Exact; int digits = 0;
  std::string name() const { return how == Exact ? "exact" : how == Swept ? "swept" : how == Nurbs ? "nurbs" : how == Typed ? "typed" + std::to_string(digits) : "origin" + std::to_string(digits); } };
// Rounds to d decimals, so 1.23456 with d = 3 becomes 1.235.
inline double rnd(double x, int d) { const double s = std::pow(10., d); return std::round(x * s) / s; }
inline P rnd(const P& p, int d) { return {rnd(p[0], d), rnd(p[1], d), rnd(p[2], d)}; }

// Works on a copy and scales lengths only; the angles of arcs and of revolutions must stay as they
// are.
inline Part Scaled(Part p) { const double k = Unit(); if (k == 1) return p; p.f.o = P(p.f.o[0] * k, p.f.o[1] * k, p.f.o[2] * k); for (auto& q : p.p.pieces) q.a0 *= k, q.b0 *= k, q.a1 *= k, q.b1 *= k, q.ca *= k, q.cb *= k, q.r *= k;
  // n counts the leading entries that are lengths. A sphere has one, because its latitudes follow,
  // and a torus two, before its tube angles. For an extrusion a0 and a1 are heights and so are
  // scaled, too.
  const int n = p.kind == kPlane || p.kind == kCone ? 4 : p.kind == kCyl ? 3 : p.kind == kSphere ? 1 : p.kind == kTorus ? 2 : 0; for (int i = 0; i < n; ++i) p.n[i] *= k; if (p.kind == kExtrude) p.a0 *= k, p.a1 *= k; return p; }
// Holds the geometry factory and the configuration through raw pointers that its destructor
// releases. Pass it by reference: a copy would release both a second time.
struct Model {
  // Set only while a Placed part is being built; otherwise null, which tells MakeNurbs that its
  // poles are already in world coordinates.
  const Frame* place = nullptr;
  VekGeoFactory* m = VekCreateOzmContainer(.001 * Unit());
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  ~Model() { VekSoftwareConfigurationRelease(rules, nullptr); VekCloseOzmContainer(m); }

  VekKnotVector Knots(int degree, const vector<double>& k) {
    // Inner knots get the multiplicity of the degree and the ends one more, which matches the
    // poles of nurbs(): degree 2 with 3 knots gives 3 + 2 + 3 - 3 = 5 poles.
    vector<int> mult(k.size(), degree); mult.front() = mult.back() = degree + 1;
    VekKnotVector v(degree); v.SetNonUniformKnotVector(degree, (int)k.size(), k.data(), mult.data()); return v;
  }
  VekCurve* MakeProfile(const Part& q, const Frame& f) {  // an exact curve: a line or a circle, else a NURBS
    // An extruded profile lies in the x-y plane of the frame, a revolved one in the x-z plane with
    // the radius along x.
    const auto at = [&](double a, double b) { return q.kind == kExtrude ? f.at(a, b, 0) : f.at(a, 0, b); };
    const auto& pc = q.p.pieces;
    if (pc.size() == 1 && !pc[0].arc) return m->CreateLine(at(pc[0].a0, pc[0].b0), at(pc[0].a1, pc[0].b1));
    if (pc.size() == 1) {
      const bool up = pc[0].t1 > pc[0].t0;
      const V x = f.x, y = q.kind == kExtrude ? f.y : f.z;
      // A falling arc is made on a plane with y reversed and its angles negated. The points stay
      // the same but the range rises: 90° to 0° becomes -90° to 0°.
      return m->CreateCircle(pc[0].r, VekMathPlane(at(pc[0].ca, pc[0].cb), x, up ? y : -y), up ? pc[0].t0 : -pc[0].t0, up ? pc[0].t1 : -pc[0].t1);
    }
    vector<std::array<double, 3>> poles; vector<double> k; q.p.nurbs(poles, k);
    VekMathSetOfPoints s((int)poles.size()); vector<double> w;
    for (size_t i = 0; i < poles.size(); ++i) { s[(int)i] = at(poles[i][0], poles[i][1]); w.push_back(poles[i][2]); }
    return m->CreateNurbsCurve(Knots(q.p.degree(), k), q.p.degree() == 2, s, w.data());
  }
  VekSurface* Make(const Part& part, const Frame& w0, Rep rep) {
    // SPIN turns a closed surface about its own axis without changing its shape. The factor kind +
    // 1 separates the seams of different kinds: SPIN = 10 turns a cylinder by 20° and a cone by
    // 30°. Parts that are not full turns are left alone, since their borders would move.
    Part q = Scaled(part); if (const char* sp = getenv("SPIN")) if (q.kind != kPlane && q.kind != kExtrude && std::fabs(q.a1 - q.a0 - 2 * pi) < 1e-9) { const double t = atof(sp) * (q.kind + 1) * pi / 180; const V x = q.f.x, y = q.f.y; q.f.x = x * cos(t) + y * sin(t), q.f.y = y * cos(t) - x * sin(t); }  // its seam lies elsewhere
    // Rounding must stay equally coarse relative to the part: with UNIT = 0.001 the logarithm is
    // -3, so 3 digits become 6.
    Frame world = w0; if (Unit() != 1) world.o = P(w0.o[0] * Unit(), w0.o[1] * Unit(), w0.o[2] * Unit()), rep.digits -= (int)std::lround(std::log10(Unit()));
    Frame f = q.f.in(world);
    // Only the origin is rounded here; the axes and radii keep all their digits, and the part is
    // then built as exact.
    if (rep.how == Rep::ExactTyped) f.o = rnd(f.o, rep.digits), rep.how = Rep::Exact;
    // Takes q.f instead of f, so that poles are rounded in the part's own coordinates and only
    // then carried into the world. place points at a local variable and must be cleared before
    // leaving.
    if (rep.how == Rep::Placed) { place = &world; VekSurface* r = MakeNurbs(q, q.f, rep); place = nullptr; return r; }  // typed as a part, then put into the assembly
    if (rep.how == Rep::Nurbs || rep.how == Rep::Typed) return MakeNurbs(q, f, rep);
    const VekMathAxis axis(f.o, f.x, f.y, f.z);
    // A plane has no separate swept form, so Exact and Swept both end here.
    if (q.kind == kPlane) {
      VekPlane* s = m->CreatePlane(VekMathPlane(f.o, f.x, f.y));
      s->SetLimits(VekSurLimits(q.n[0], q.n[1], q.n[2], q.n[3], s->GetParamReference()));
      return s;
    }
    if (rep.how == Rep::Exact) {
      if (q.kind == kCyl) return m->CreateCylinder(axis, q.n[0], q.n[1], q.n[2], q.a0, q.a1);
      if (q.kind == kSphere) return m->CreateSphere(axis, q.n[0], q.a0, q.a1, q.n[1], q.n[2]);
      if (q.kind == kTorus) return m->CreateTorus(axis, q.n[0], q.a0, q.a1, q.n[1], q.n[2], q.n[3]);
      if (q.kind == kCone) {  // widens along its axis
        double r0 = q.n[0], h0 = q.n[1], r1 = q.n[2], h1 = q.n[3];
        Frame g = f; double a0 = q.a0, a1 = q.a1;
        // If the radius shrinks with height, z is reversed. Reversing y along with it keeps the
        // frame right-handed, and heights and angles change sign to describe the same surface.
        if ((r1 - r0) * (h1 - h0) < 0) { g.z = -f.z; g.y = -f.y; h0 = -h0; h1 = -h1; a0 = -q.a1; a1 = -q.a0; }
        // Afterwards the narrow end comes first. Radii 10 at height 0 and 8 at height 20 become 8
        // at -20 and 10 at 0 along the reversed axis.
        if (r1 < r0) std::swap(r0, r1), std::swap(h0, h1);
        // slope is measured from the plane across the axis, so steep walls come near 90°: a change
        // of 2 in radius over 20 in height gives 84.3° and a length of 20.1.
        const double len = std::hypot(r1 - r0, h1 - h0), slope = std::atan2(std::fabs(h1 - h0), r1 - r0);
        return m->CreateCone(VekMathAxis(g.at(0, 0, h0), g.x, g.y, g.z), r0, slope, a0, a1, 0, len);
      }
    }
    // Swept parts come here, as do exact Revolve and Extrude parts, which have no elementary
    // surface of their own.
    VekCurve* c = MakeProfile(q, f);
    if (q.kind == kExtrude) return m->CreateTabulatedCylinder(c, c->GetLimits(), VekMathDirection(f.z[0], f.z[1], f.z[2]), q.a0, q.a1);
    return m->CreateRevolutionSurface(c, c->GetLimits(), axis, q.a0, q.a1);
  }
  VekSurface* MakeNurbs(const Part& q, const Frame& f, Rep rep) {
    // Every pole passes through put, which is the only place where MakeNurbs rounds. Weights and
    // knots keep all digits. In the INCH case one decimal more is kept, because an inch is the
    // larger unit.
    const auto put = [&](const P& p) { if (place && getenv("INCH")) { const P q = rnd(P(p[0] / 25.4, p[1] / 25.4, p[2] / 25.4), rep.digits + 1); return place->at(q[0] * 25.4, q[1] * 25.4, q[2] * 25.4); }  // a file in inches
      return place ? place->at(rnd(p, rep.digits)) : rep.how == Rep::Typed ? rnd(p, rep.digits) : p; };
    if (q.kind == kPlane) {
      // The knots below are the side lengths, so the upper limits must be greater than the lower
      // ones.
      const double u[] = {q.n[0], q.n[2]}, v[] = {q.n[1], q.n[3]};
      VekMathGridOfPoints g(2, 2);
      for (int i = 0; i < 2; ++i) for (int j = 0; j < 2; ++j) g(i, j) = put(f.at(u[i], v[j], 0));
      return m->CreateNurbsSurface(Knots(1, {0, u[1] - u[0]}), Knots(1, {0, v[1] - v[0]}), 0, g, nullptr);
    }
    vector<std::array<double, 3>> poles; vector<double> k; q.p.nurbs(poles, k);
    const int np = (int)poles.size(), d = q.p.degree();
    if (q.kind == kExtrude) {
      VekMathGridOfPoints g(np, 2); vector<double> w(2 * np);
      // In the weight array the first grid index runs fastest, hence j * np + i; the surface of
      // revolution below uses the same layout.
      for (int i = 0; i < np; ++i) for (int j = 0; j < 2; ++j) g(i, j) = put(f.at(poles[i][0], poles[i][1], j ? q.a1 : q.a0)), w[j * np + i] = poles[i][2];
      return m->CreateNurbsSurface(Knots(d, k), Knots(1, {0, q.a1 - q.a0}), d == 2, g, w.data());
    }
    // Spans of at most 90°, each adding two columns of poles: a full turn has 4 spans and 9
    // columns.
    const int n = std::max(1, (int)std::ceil((q.a1 - q.a0) / (pi / 2) - 1e-9)), nu = 2 * n + 1;
    VekMathGridOfPoints g(nu, np); vector<double> w(nu * np), ku;
    const double h = (q.a1 - q.a0) / n / 2;
    for (int i = 0; i <= n; ++i) ku.push_back(i);
    const bool closed = std::fabs(q.a1 - q.a0 - 2 * pi) < 1e-12;
    for (int i = 0; i < nu; ++i) {
      // On a closed surface the last column reuses the angle of the first, so both have identical
      // poles and the seam meets exactly; sin(2·pi) is not quite 0 in floating point. Odd columns
      // are the tangent poles, pushed out by 1 / cos(h).
      const double t = q.a0 + (closed && i == nu - 1 ? 0 : i) * h, s = i % 2 ? 1 / cos(h) : 1;
      for (int j = 0; j < np; ++j) {
        // Snaps poles on the axis to radius 0, so the whole row falls together in one point. The
        // top of a ball of radius 10 otherwise has a radius of about 6e-16 from cos(pi / 2).
        const double r = std::fabs(poles[j][0]) < 1e-12 * (1 + std::fabs(poles[j][1])) ? 0 : poles[j][0] * s;
        // The weight is the product of the profile's weight and that of the turn, which makes both
        // directions exact.
        g(i, j) = put(f.at(r * cos(t), r * sin(t), poles[j][1])), w[j * nu + i] = poles[j][2] * (i % 2 ? cos(h) : 1);
      }
    }
    return m->CreateNurbsSurface(Knots(2, ku), Knots(d, k), 1, g, w.data());
  }
};

using Poly = vector<P>;
inline double Length(const Poly& p) { double s = 0; for (size_t i = 1; i < p.size(); ++i) s += p[i].DistanceTo(p[i - 1]); return s; }
inline Poly Seg(P a, P b, int n = 40) { Poly r; for (int i = 0; i <= n; ++i) r.push_back(a + (b - a) * (double(i) / n)); return r; }
// Gives n + 1 points; a full circle repeats its first point at the end, so the polygon is closed.
inline Poly Arc(Frame f, double r, double a0 = 0, double a1 = 2 * pi, int n = 96) { Poly p; for (int i = 0; i <= n; ++i) { const double t = a0 + (a1 - a0) * i / n; p.push_back(f.at(r * cos(t), r * sin(t), 0)); } return p; }
// Measures to the segments, not just their corners. An empty polygon gives a huge distance, which
// reads as nothing near.
inline double Dist(const P& p, const Poly& q) {
  double best = 1e300;
  if (q.size() == 1) return p.DistanceTo(q[0]);
  for (size_t i = 1; i < q.size(); ++i) {
    const V d = q[i] - q[i - 1], e = p - q[i - 1]; const double n = d.SquareNorm();
    // Clamping keeps the foot within the segment; a segment of length zero is treated as its start
    // point instead of dividing by zero.
    const double t = n > 0 ? std::clamp(e * d / n, 0., 1.) : 0;
    best = std::min(best, (e - d * t).SquareNorm());
  }
  return std::sqrt(best);
}
inline double Dist(const P& p, const vector<Poly>& q) { double b = 1e300; for (auto& x : q) b = std::min(b, Dist(p, x)); return b; }

// All coordinates are in the scene's own frame; Judge moves them into the world before comparing.
struct Want {
  vector<Poly> touch, cross; vector<P> points;  // contacts, crossings, single contacts
  int regions = 0;                              // of coincidence; then `cross` may hold their borders
  double bend = 1;                              // radius by which the surfaces part at the contact
};
struct Found {
  vector<Poly> curves; vector<int> sign, crossing; vector<P> points; int regions = 0; double seconds = 0; std::string error;
  vector<double> offFirst;
};

// The n + 1 samples are even in parameter, not in length, so segments may differ in size. The sums
// over them therefore weigh each by its length.
inline Poly Sample(const VekCurve* c, int n = 64) {
  Poly p; const VekCrvLimits l = c->GetLimits();
  for (int i = 0; i <= n; ++i) p.push_back(c->EvalPoint(c->CreateParam(l.GetLowParam() + (l.GetHighParam() - l.GetLowParam()) * i / n)));
  return p;
}
inline std::string ErrorText(VekError::ThrowSmartPtr& e) { return e->GetMessageText().ConvertToChar(); }

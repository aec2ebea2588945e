// Parts along free curves: hoses, coils, springs, gear flanks, cams by formula, elliptic heads: curved SEEDS [FILTER [v]]
#include "scenes.h"
#include "gap.h"
#include <pelmora/extension/VekOffsetOperator.h>
#include <pelmora/factories/ExtensionFactories.h>
#include <VekEllipse.h>
#include <VekMathFunctionXY.h>
#include <VekMathInterval.h>
#include <VekMathSetOfPointsND.h>
#include <VekSplineCurve.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/factories/ApproximationFactories.h>
// Tests contacts between a free surface and a standard one, where the place of contact is known by
// formula. Each entry of pairs draws sizes from the generator, writes the contact into a Want in
// local coordinates, and builds both surfaces in the world frame, the free one through Job or
// directly from an ellipse. main picks the world, order and precision, makes the pair inside
// Apart, optionally gives both parts a skin, intersects them and has the result judged.
struct Along { std::function<P(double, double)> f; };
// The approximation takes one scalar function per coordinate, so three of these share the same f
// and differ only in c, which is 0, 1 or 2.
class Fn : public VekMathFunctionXY { public: std::function<P(double, double)> f; int c; Fn(std::function<P(double, double)> g, int k) : f(g), c(k) {}
  double Eval(const double& x, const double& y) const override { return f(x, y)[c]; } VekMathFunctionXY* Duplicate() const override { return new Fn(*this); } const char* IsA() const override { return "Fn"; } };
// tol is the precision of the approximation; digits is the rounding of the points that define the
// surface, with 0 for none.
struct Job { Model& m; Frame w; double tol; int digits; // how the free part is given
  // Rebuilds a spline surface from rounded control points but keeps its knots and weights, so the
  // shape shifts slightly, as if typed from a listing. A null surface passes through as null.
  VekSurface* Typed(VekNurbsSurface* s, int d) { if (!s) return nullptr; const int nu = s->GetNumberOfCPsU(), nv = s->GetNumberOfCPsV(); VekMathGridOfPoints g(nu, nv); vector<double> w(nu * nv, 1.);
    // The getters count from 1 and the grid from 0. Weights are stored with u running fastest:
    // with nu = 4, i = 1 and j = 2 land at 2 * 4 + 1 = 9.
    for (int i = 0; i < nu; ++i) for (int j = 0; j < nv; ++j) { P p; s->GetOneControlPoint(i + 1, j + 1, p); g(i, j) = d ? rnd(p, d) : p; if (s->IsRational()) w[j * nu + i] = s->GetOneWeight(i + 1, j + 1); }
    return m.m->CreateNurbsSurface(*s->GetKnotVectorU(), *s->GetKnotVectorV(), s->IsRational(), g, w.data()); }
  // The frame is copied into a local variable so that the inner function holds its own copy and
  // does not depend on this Job.
  VekSurface* Formula(std::function<P(double, double)> f, double x0, double x1, double y0, double y1) { const Frame ww = w; auto g = [f, ww](double x, double y) { return ww.at(f(x, y)); }; const Fn a(g, 0), b(g, 1), c(g, 2);
    // Created unrun because the patch setting has to come before Run.
    const std::unique_ptr<VekFrFApproxSurface> o(VekCreateFrFApproxSurface(m.m, m.rules, &a, &b, &c, VekMathInterval(x0, x1), VekMathInterval(y0, y1), tol, VekSkillUnrun)); o->SetMaxNbPatches(0, 0); o->Run(); VekNurbsSurface* r = o->GetResult(); return digits ? Typed(r, digits) : r; }
  // an extruded curve by formula, exact at its nodes
  VekSurface* Flank(std::function<P(double)> f, double t0, double t1, int n, double L) { VekMathSetOfPointsND pts(3); for (int i = 0; i <= n; ++i) { const P p = w.at(f(t0 + (t1 - t0) * i / n)); const double q[] = {digits ? rnd(p[0], digits) : p[0], digits ? rnd(p[1], digits) : p[1], digits ? rnd(p[2], digits) : p[2]}; pts.AddPoint(q); }
    // The nodes were moved into the world and rounded there before the spline goes through them,
    // so the extrusion direction must be the world's z axis as well.
    VekCurve* c = m.m->CreateSpline(pts); return m.m->CreateTabulatedCylinder(c, c->GetLimits(), VekMathDirection(w.z[0], w.z[1], w.z[2]), 0, L); }
};
// The surfaces are in world coordinates but w is local; Judge gets the frame along with it.
struct Pair { VekSurface *a, *b; Want w; };
using MakePair = Pair (*)(Rng&, Job&, Rep);
// A circle of radius r is set square to the centre line, whose direction comes from a central
// difference. For a line along x and up along z, the sideways vector is -y and the other one is z,
// so y = pi / 2 is the top. The line must never run parallel to up, or the cross product vanishes.
static std::function<P(double, double)> Tube(std::function<P(double)> c, double r, V up) { return [=](double x, double y) { const double e = 1e-4; const V t = unit(c(x + e) - c(x - e)), s = unit(t ^ up), u = s ^ t; return c(x) + s * (r * cos(y)) + u * (r * sin(y)); }; }
static const std::map<std::string, MakePair> pairs = {
 {"hose-on-plate", [](Rng& g, Job& j, Rep r) { double q = g.of({4., 5., 6., 10., 12.}), A = q * g.of({2., 3., 4.}), L = q * 12; auto c = [=](double x) { return P(x, A * sin(x / L * 2 * pi), q); }; Want w; w.bend = q; Poly p; for (int i = 0; i <= 200; ++i) { P k = c(L * i / 200); k[2] = 0; p.push_back(k); } w.touch = {p};
   // The centre line runs at height q, so the tube of radius q rests on the plate exactly below
   // it.
   return Pair{j.Formula(Tube(c, q, V(0, 0, 1)), 0, L, 0, 2 * pi), j.m.Make(Plane({}, -2 * L, -L, 2 * L, L), j.w, r), w}; }},
 {"coil-on-drum", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 20., 25., 40., 60.}), q = R / g.of({5., 8., 10.}), h = 3 * q, n = g.of({.6, 1.4}); auto c = [=](double t) { return P((R + q) * cos(t), (R + q) * sin(t), h * t / 2 / pi); }; Want w; w.bend = q * R / (R + q); Poly p; for (int i = 0; i <= 300; ++i) { double t = n * 2 * pi * i / 300; p.push_back(P(R * cos(t), R * sin(t), h * t / 2 / pi)); } w.touch = {p};
   // Two convex parts combine to a smaller bend: R = 20 and q = 4 give 80 / 24 = 3.33.
   return Pair{j.Formula(Tube(c, q, V(0, 0, 1)), 0, n * 2 * pi, 0, 2 * pi), j.m.Make(Cyl({}, R, -2 * q, h * n + 3 * q), j.w, r), w}; }},
 {"spring-in-bore", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 20., 25., 40., 60.}), q = R / g.of({5., 8., 10.}), h = 3 * q, n = g.of({.6, 1.4}); auto c = [=](double t) { return P((R - q) * cos(t), (R - q) * sin(t), h * t / 2 / pi); }; Want w; w.bend = q * R / (R - q); Poly p; for (int i = 0; i <= 300; ++i) { double t = n * 2 * pi * i / 300; p.push_back(P(R * cos(t), R * sin(t), h * t / 2 / pi)); } w.touch = {p};
   // Inside the bore the curvatures are subtracted, so the same R = 20 and q = 4 give 80 / 16 = 5,
   // a closer fit than on the drum.
   return Pair{j.Formula(Tube(c, q, V(0, 0, 1)), 0, n * 2 * pi, 0, 2 * pi), j.m.Make(Cyl({}, R, -2 * q, h * n + 3 * q), j.w, r), w}; }},
 {"spiral-on-hotplate", [](Rng& g, Job& j, Rep r) { double q = g.of({3., 4., 5.}), k = 4 * q; auto c = [=](double t) { double a = k * (t / 2 / pi + 1); return P(a * cos(t), a * sin(t), q); }; Want w; w.bend = q; Poly p; double T = 2 * pi * 1.3; for (int i = 0; i <= 400; ++i) { P z = c(T * i / 400); z[2] = 0; p.push_back(z); } w.touch = {p};
   // The spiral grows by k = 4 * q per turn, which leaves 2 * q free between neighbouring turns.
   // With q = 3 its radius goes from 12 to 27.6, well inside the plate.
   return Pair{j.Formula(Tube(c, q, V(0, 0, 1)), 0, T, 0, 2 * pi), j.m.Make(Plane({}, -9 * k, -9 * k, 9 * k, 9 * k), j.w, r), w}; }},
 {"gear-on-rack", [](Rng& g, Job& j, Rep r) { double z = g.of({20., 24., 30., 40.}), mod = g.of({2., 3., 5.}), rb = z * mod / 2 * cos(pi / 9), L = 5 * mod, t0 = tan(pi / 9) * .5, t1 = tan(pi / 9) * 1.5; auto f = [=](double t) { return P(rb * (cos(t) + t * sin(t)), rb * (sin(t) - t * cos(t)), 0); }; const double t = (t0 + t1) / 2; P c = f(t); V n(sin(t), -cos(t), 0); Want w; w.bend = rb * t; w.touch = {Seg(c, c + V(0, 0, L))};
   // The flank is an involute of the circle rb, with radius of curvature rb * t. The middle t is
   // tan(20 degrees), which lies on the pitch circle: z = 20 and mod = 2 give rb = 18.79, pitch
   // radius 20 and bend 6.84.
   return Pair{j.Flank(f, t0, t1, 20, L), j.m.Make(Plane(FZ(c, n, V(0, 0, 1)), -L, -2 * mod, 2 * L, 2 * mod), j.w, r), w}; }},
 {"roller-on-tooth", [](Rng& g, Job& j, Rep r) { double z = g.of({20., 24., 30., 40.}), mod = g.of({2., 3., 5.}), rb = z * mod / 2 * cos(pi / 9), L = 5 * mod, t0 = tan(pi / 9) * .5, t1 = tan(pi / 9) * 1.5, q = 1.728 * mod / 2; auto f = [=](double t) { return P(rb * (cos(t) + t * sin(t)), rb * (sin(t) - t * cos(t)), 0); }; const double t = (t0 + t1) / 2; P c = f(t); V n(sin(t), -cos(t), 0); if (n * (P() - c) > 0) {} Want w; w.touch = {Seg(c, c + V(0, 0, L))};
   // the involute bends towards the base circle: its centre lies at f - n * rb t or + ; the roller lies on the other side
   V d = (f(t + .01) - c) + (f(t - .01) - c); V out = d * n > 0 ? -n : n; w.bend = rb * t * q / (rb * t + q); return Pair{j.Flank(f, t0, t1, 20, L), j.m.Make(Cyl({c + out * q}, q, -L, 2 * L), j.w, r), w}; }},
 {"harmonic-cam", [](Rng& g, Job& j, Rep r) { double R = g.of({20., 25., 30., 40., 50.}), s = R / 8, L = R / 2, th = g.of({.5, .9, 1.3}); // flat follower: height h(t) = R + s (1 - cos 2t) / 2
   // Here d is the derivative of h, which makes (cos t, sin t) the normal at f(t), so a plane with
   // that normal touches there. The true radius of curvature is R + s / 2 + 1.5 * s * cos(2t),
   // between 35 and 50 for R = 40; the bend is simply taken as R.
   auto f = [=](double t) { double h = R + s * (1 - cos(2 * t)) / 2, d = s * sin(2 * t); return P(h * cos(t) - d * sin(t), h * sin(t) + d * cos(t), 0); }; double t0 = th - .5, t1 = th + .5; P c = f(th); V n(cos(th), sin(th), 0); Want w; w.bend = R; w.touch = {Seg(c, c + V(0, 0, L))};
   return Pair{j.Flank(f, t0, t1, 24, L), j.m.Make(Plane(FZ(c, n, V(0, 0, 1)), -L, -R, 2 * L, R), j.w, r), w}; }},
 {"harmonic-cam-roller", [](Rng& g, Job& j, Rep r) { double R = g.of({20., 25., 30., 40., 50.}), s = R / 8, L = R / 2, th = g.of({.5, .9, 1.3}), q = R / 3;
   auto f = [=](double t) { double h = R + s * (1 - cos(2 * t)) / 2, d = s * sin(2 * t); return P(h * cos(t) - d * sin(t), h * sin(t) + d * cos(t), 0); }; double t0 = th - .5, t1 = th + .5; P c = f(th); V n(cos(th), sin(th), 0); Want w; w.bend = R * q / (R + q); w.touch = {Seg(c, c + V(0, 0, L))};
   // The roller's centre lies q outwards along the cam's normal, so it touches at c. With R = 30
   // and q = 10 the bend is 300 / 40 = 7.5.
   return Pair{j.Flank(f, t0, t1, 24, L), j.m.Make(Cyl({c + n * q}, q, -L, 2 * L), j.w, r), w}; }},
 {"elliptic-head-on-vessel", [](Rng& g, Job& j, Rep r) { double R = Size(g), b = R / 2; const Frame& f = j.w; VekCurve* e = j.m.m->CreateEllipse(R, b, VekMathPlane(f.o, f.x, f.z), 0, pi / 2); Want w; w.bend = R; w.touch = {Arc({}, R)};
   // The exact surface of revolution is kept unless rounding is asked for or tol is coarser than
   // 2e-5; then an approximation takes its place.
   VekSurface* s = j.m.m->CreateRevolutionSurface(e, e->GetLimits(), VekMathAxis(f.o, f.x, f.y, f.z), 0, 2 * pi); if (j.digits || j.tol > 2e-5) { const std::unique_ptr<VekFrFApproxSurface> o(VekCreateFrFApproxSurface(j.m.m, j.m.rules, s, s->GetLimits(), j.tol, VekSkillRunNow)); s = j.digits ? j.Typed(o->GetResult(), j.digits) : o->GetResult(); }
   // The contact circle is at height 0, so an upper end of 0 puts the cylinder's border right on
   // the contact, while R lets it run past.
   return Pair{s, j.m.Make(Cyl({}, R, g.in(2) ? -2 * R : -R, g.in(2) ? 0 : R), j.w, r), w}; }},
 {"elliptic-shaft-on-plate", [](Rng& g, Job& j, Rep r) { double A = Size(g), b = A / 2, L = 2 * A; const Frame& f = j.w; bool flat = g.in(2); VekCurve* e = j.m.m->CreateEllipse(A, b, VekMathPlane(f.o, f.x, f.y), 0, 2 * pi); Want w; w.bend = flat ? A * A / b : b * b / A; P c = flat ? P(0, b, 0) : P(A, 0, 0); w.touch = {Seg(c, c + V(0, 0, L))};
   VekSurface* s = j.m.m->CreateTabulatedCylinder(e, e->GetLimits(), VekMathDirection(f.z[0], f.z[1], f.z[2]), 0, L); if (j.digits || j.tol > 2e-5) { const std::unique_ptr<VekFrFApproxSurface> o(VekCreateFrFApproxSurface(j.m.m, j.m.rules, s, s->GetLimits(), j.tol, VekSkillRunNow)); s = j.digits ? j.Typed(o->GetResult(), j.digits) : o->GetResult(); }
   // The plate's normal points from the shaft's axis to the contact. For A = 20 and b = 10 the
   // bend is 400 / 10 = 40 on the flat side and 100 / 20 = 5 at the sharp end.
   return Pair{s, j.m.Make(Plane(FZ(c, c - P(), V(0, 0, 1)), -L, -A, 2 * L, A), j.w, r), w}; }},
 {"ball-on-hose", [](Rng& g, Job& j, Rep r) { double q = g.of({4., 5., 6., 10., 12.}), A = q * 3, L = q * 12, B = 2 * q; auto c = [=](double x) { return P(x, A * sin(x / L * 2 * pi), q); }; Want w; w.bend = 2 * q; P k = c(L * .3); w.points = {k + V(0, 0, q)};
   // The ball's centre is q + B above the centre line, so ball and hose share just the hose's top
   // point there.
   return Pair{j.Formula(Tube(c, q, V(0, 0, 1)), 0, L, 0, 2 * pi), j.m.Make(Ball({k + V(0, 0, q + B)}, B), j.w, r), w}; }},
 {"turned-handle-on-plate", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 12.5, 15., 20.}), L = 6 * R, s = R / 5; // radius R + s cos(2 pi z / L): a belly at z = 0, touches a plate there
   // Near z = 0 the radius falls like a parabola, which gives the lengthwise bend L * L / (4 * pi
   // * pi * s): R = 10 means L = 60, s = 2 and a bend of about 45.6.
   auto f = [=](double z, double t) { double a = R + s * cos(2 * pi * z / L); return P(a * cos(t), a * sin(t), z); }; Want w; w.bend = L * L / (4 * pi * pi * s); w.points = {P(R + s, 0, 0)};
   return Pair{j.Formula(f, -L / 3, L / 3, 0, 2 * pi), j.m.Make(Plane(FZ(P(R + s, 0, 0), V(1, 0, 0), V(0, 0, 1)), -L, -L, L, L), j.w, r), w}; }},
 {"turned-handle-in-ring", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 12.5, 15., 20.}), L = 6 * R, s = R / 5, q = R / 4; auto f = [=](double z, double t) { double a = R + s * cos(2 * pi * z / L); return P(a * cos(t), a * sin(t), z); }; Want w; w.bend = q; w.touch = {Arc({}, R + s)};
   // The ring's inner radius is (R + s + q) - q = R + s, the widest radius of the handle. For R =
   // 10 that is 14.5 - 2.5 = 12.
   return Pair{j.Formula(f, -L / 3, L / 3, 0, 2 * pi), j.m.Make(Ring({}, R + s + q, q), j.w, r), w}; }},
 {"turned-handle-in-pipe", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 12.5, 15., 20.}), L = 6 * R, s = R / 5; auto f = [=](double z, double t) { double a = R + s * cos(2 * pi * z / L); return P(a * cos(t), a * sin(t), z); }; Want w; w.bend = L * L / (4 * pi * pi * s); w.touch = {Arc({}, R + s)};
   // The pipe has the belly's widest radius, so the contact is a whole circle, not the single
   // point a plate gives.
   return Pair{j.Formula(f, -L / 3, L / 3, 0, 2 * pi), j.m.Make(Cyl({}, R + s, -L, L), j.w, r), w}; }},
 {"screw-thread-in-ball", [](Rng& g, Job& j, Rep r) { double R = g.of({10., 16., 20.}), q = R / 5, h = 4 * q, G = q * 1.08; // round groove of radius G about a helix, a ball of radius q rests at its bottom
   // Ball and groove differ by only 8 % in radius, so the fit is close: q = 2 and G = 2.16 give a
   // bend of 4.32 / .16 = 27.
   auto c = [=](double t) { return P((R + q) * cos(t), (R + q) * sin(t), h * t / 2 / pi); }; Want w; w.bend = q * G / (G - q); double t = 1.1; P k = c(t); V rad(cos(t), sin(t), 0); w.points = {k - rad * G}; // groove surface: inner part of the tube of radius G about c
   // The tube's sideways vector points away from the axis here, so angles around pi cover the
   // inner wall, with the groove's bottom in the middle. The ball's centre is G - q from the
   // helix, which puts its far side at G, on that bottom.
   return Pair{j.Formula(Tube(c, G, V(0, 0, 1)), 0, 2.2, pi * 2 / 3, pi * 4 / 3), j.m.Make(Ball({k - rad * (G - q)}, q), j.w, r), w}; }},
};
static VekSurface* Skin(Model& m, VekSurface* t, double d) { const VekSurLimits l = t->GetLimits(); const std::unique_ptr<VekOffsetOperator> o(VekCreateOffsetOperator(m.m, m.rules, t, d, &l)); o->Run(); VekSurface* r = nullptr; o->GetResult(r); return r; }
// Both parts get a skin of the same thickness: the contact moves along its normal.
static std::string Skins(Model& m, Pair& p, const Frame& f, double d) { Want w = p.w; int side = 0; for (auto* l : {&w.touch}) for (auto& t : *l) for (auto& c : t) { V n[2]; int k = 0; for (VekSurface* s : {p.a, p.b}) { const std::unique_ptr<VekDistanceMinPtSur> o(VekCreateDistanceMin(m.m, m.rules, f.at(c), s, 1, VekSkillRunNow)); s->EvalNormal(o->GetSurParam(), n[k++]); } if (!side) side = n[0] * n[1] > 0 ? 1 : -1; const V local(n[0] * f.x, n[0] * f.y, n[0] * f.z); c = c + local * d; }
  // side is still 0 when the pair has no wanted curve, and such pairs end here with their own
  // verdict. Otherwise side flips the thickness for b when the normals oppose, so both skins grow
  // the same way in space.
  if (!side) return "ok POINT"; p.a = Skin(m, p.a, d); p.b = Skin(m, p.b, side * d); p.w = w; return p.a && p.b ? "" : "NOOFFSET"; }
int main(int argc, char** argv) {
  const int seeds = argc > 1 ? atoi(argv[1]) : 1; const char* filter = argc > 2 ? argv[2] : ""; const bool verbose = argc > 3;
  struct rlimit l{6000000000ull, 6000000000ull}; setrlimit(RLIMIT_AS, &l);
  struct H { const char* n; double tol; int digits; Rep r; double typed; }; using R = Rep;
  // Each row gives the approximation's tolerance, the rounding of the free surface, the form of
  // its partner and the typing error that Judge allows for. For t3, points rounded to 3 digits are
  // off by up to half a unit, hence 5e-4.
  const H hows[] = {{"e5", 1e-5, 0, {R::Exact}, 1e-5}, {"e6", 1e-6, 0, {R::Exact}, 1e-6}, {"e4", 1e-4, 0, {R::Exact}, 1e-4}, {"e5n", 1e-5, 0, {R::Nurbs}, 1e-5}, {"t3", 1e-5, 3, {R::Exact}, 5e-4}, {"t4", 1e-5, 4, {R::Exact}, 1e-4}, {"t5", 1e-5, 5, {R::Exact}, 2e-5}, {"t3t3", 1e-5, 3, {R::Typed, 3}, 1e-3}, {"t4t4", 1e-5, 4, {R::Typed, 4}, 1e-4}, {"e5t3", 1e-5, 0, {R::Typed, 3}, 5e-4}};
  for (auto& [name, make] : pairs) for (int seed = 0; seed < seeds; ++seed) for (size_t h = 0; h < sizeof hows / sizeof *hows; ++h) {
    // The ten ways run through the five worlds in both orders for each seed. For example, seed + h
    // = 7 gives world 2 and, as 7 / 5 = 1, the swapped order.
    const int w = (seed + h) % 5, x = (seed + h) / 5 % 2; const std::string id = name + ":" + std::to_string(seed) + ":" + hows[h].n + ":w" + std::to_string(w) + (x ? ":swap" : ""); if (*filter && id.find(filter) == std::string::npos) continue;
    // SKIN holds the thickness, positive for odd seeds and negative for even ones. A non-empty
    // text from Skins is itself the verdict and ends the case before the intersection.
    Apart(id, [&] { Rng g(seed * 977 + 5); Model m; Job j{m, Worlds()[w], hows[h].tol, hows[h].digits}; const Pair p = make(g, j, hows[h].r); if (!p.a || !p.b) return std::string("NULL"); if (getenv("SKIN")) { const std::string e = Skins(m, const_cast<Pair&>(p), Worlds()[w], atof(getenv("SKIN")) * (seed % 2 ? 1 : -1)); if (!e.empty()) return e; } const Found r = x ? Meet(m, p.b, p.a) : Meet(m, p.a, p.b);
      if (verbose) Clearance(m, p.a, p.b, p.w, Worlds()[w]); if (verbose) for (size_t i = 0; i < r.curves.size() && i < 12; ++i) printf("  curve of %.4f, sign %d, crossing %d, from (%.4f %.4f %.4f)\n", Length(r.curves[i]), r.sign[i], r.crossing[i], r.curves[i][0][0], r.curves[i][0][1], r.curves[i][0][2]), fflush(stdout);
      return Judge(r, p.w, Worlds()[w], hows[h].typed); });
  }
}

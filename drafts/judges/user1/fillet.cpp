// Fillets and welds between parts, and how they meet their own supports afterwards: fillet SEEDS [FILTER [v]]
#include "scenes.h"
#include <cstdarg>
#include <VekIPGMConnectTool.h>
#include <VekOzmItfProtectedServices.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/mass/VekMassProperties1D.h>
// Formats as printf does and returns a string; text beyond 399 characters is cut off by the buffer
// size given to vsnprintf.
static std::string F(const char* f, ...) { char b[400]; va_list a; va_start(a, f); vsnprintf(b, 400, f, a); va_end(a); return b; }
// sa and sb are points on a and b, and qa and qb lie off them on the side where the fillet is to
// be laid. Only the sign of the step from s to q along the surface normal counts, not its length.
// All four are in the coordinates of the scene, before the world frame is applied.
struct Weld { Part a, b; P sa, qa, sb, qb; double r, length /* of the contacts on b, 0: unknown */; int pieces; };
using MakeWeld = Weld (*)(Rng&);
// Each maker draws its sizes from the generator and derives the rest from them. The length on b is
// filled in where a closed form is at hand. For the ball on a plate, a rolling ball of radius r
// touches the plate at distance sqrt((R+r)² - (R-r)²) = 2·sqrt(R·r) from the axis, so r = R/4
// gives a circle of radius R. For the ring on a plate the two circles lie equally far inside and
// outside R, so their lengths add up to 4·pi·R.
static const std::map<std::string, MakeWeld> welds = {
 {"plate-wall", [](Rng& g) { double r = Size(g) / 4, L = 10 * r; return Weld{Plane({}, 0, 0, 8 * r, L), Plane(FZ(P(), V(1, 0, 0), V(0, 1, 0)), 0, 0, L, 6 * r), P(r, r, 0), P(r, r, 1), P(0, r, r), P(1, r, r), r, L, 1}; }},
 {"plate-boss", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 8.}); return Weld{Plane({}, -3 * R, -3 * R, 3 * R, 3 * R), Cyl({}, R, -R, 3 * R), P(2 * R, 0, 0), P(2 * R, 0, 1), P(R, 0, R), P(R + 1, 0, R), r, 2 * pi * R, 0}; }},
 {"plate-leaning-boss", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 8.}), t = g.of({.3, .45, .6}); return Weld{Plane({}, -5 * R, -5 * R, 5 * R, 5 * R), Cyl(FZ(P(), V(sin(t), 0, cos(t)), V(0, 1, 0)), R, -2 * R, 4 * R), P(4 * R, 0, 0), P(4 * R, 0, 1), P(R * sin(t), R, R * cos(t)), P(R * sin(t), R + 1, R * cos(t)), r, 0, 0}; }},
 {"pipe-branch", [](Rng& g) { double R = Size(g), b = R * g.of({.4, .5, .6, .75}), r = b / 5; return Weld{Cyl(X(P()), R, -4 * R, 4 * R), Cyl({}, b, 0, 4 * R), P(2 * R, 0, R), P(2 * R, 0, R + 1), P(b, 0, 2 * R), P(b + 1, 0, 2 * R), r, 0, 0}; }},
 {"plate-taper-boss", [](Rng& g) { double R = Size(g), r = R / 6; return Weld{Plane({}, -3 * R, -3 * R, 3 * R, 3 * R), Cone({}, R, 0, R * .8, 2 * R), P(2 * R, 0, 0), P(2 * R, 0, 1), P(.9 * R, 0, R), P(.9 * R + 1, 0, R + .1), r, 0, 0}; }},
 {"plate-dome", [](Rng& g) { double R = Size(g), r = R / 6; return Weld{Plane({}, -3 * R, -3 * R, 3 * R, 3 * R), Ball({}, R, 0, 2 * pi, -.3, pi / 2), P(2 * R, 0, 0), P(2 * R, 0, 1), P(0, 0, R), P(0, 0, R + 1), r, 0, 0}; }},
 {"weld-pipe-on-plate", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 10.}), L = 3 * R; return Weld{Plane({}, -4 * R, 0, 4 * R, L), Cyl(Y(P(0, 0, R)), R, 0, L), P(R, L / 2, 0), P(R, L / 2, 1), P(0, L / 2, 2 * R), P(0, L / 2, 2 * R + 1), r, 2 * L, 2}; }},
 {"weld-pipes-side-by-side", [](Rng& g) { double R = Size(g), q = R * g.of({.5, .75, 1.}), r = q / 5, L = 3 * R; return Weld{Cyl({P(R + q, 0, 0)}, q, 0, L), Cyl({}, R, 0, L), P(R + q, q, L / 2), P(R + q, q + 1, L / 2), P(0, R, L / 2), P(0, R + 1, L / 2), r, 2 * L, 2}; }},
 {"weld-shaft-in-bore", [](Rng& g) { double R = Size(g), q = R * g.of({.5, .6, .75}), r = (R - q) / 3, L = 2 * R; return Weld{Cyl({P(R - q, 0, 0)}, q, 0, L), Cyl({}, R, 0, L), P(R - q, q, L / 2), P(R - q, q + .1, L / 2), P(-R, 0, L / 2), P(-R + .1, 0, L / 2), r, 2 * L, 2}; }},
 {"weld-ball-on-plate", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 10.}); return Weld{Ball({P(0, 0, R)}, R), Plane({}, -4 * R, -4 * R, 4 * R, 4 * R), P(0, 0, 2 * R), P(0, 0, 2 * R + 1), P(R, 0, 0), P(R, 0, 1), r, 2 * pi * 2 * sqrt(R * r), 0}; }},
 {"weld-ring-on-plate", [](Rng& g) { double R = Size(g), q = R / 4, r = q / 5; return Weld{Ring({P(0, 0, q)}, R, q), Plane({}, -4 * R, -4 * R, 4 * R, 4 * R), P(R, 0, 2 * q), P(R, 0, 2 * q + 1), P(R, 0, 0), P(R, 0, 1), r, 4 * pi * R, 0}; }},
 {"weld-ring-on-shaft", [](Rng& g) { double R = Size(g), q = R / 4, r = q / 5; return Weld{Ring({P()}, R + q, q), Cyl({}, R, -2 * R, 3 * R), P(R + 2 * q, 0, 0), P(R + 2 * q + 1, 0, 0), P(R, 0, R), P(R + 1, 0, R), r, 4 * pi * R, 0}; }},
 {"weld-taper-roller-on-plate", [](Rng& g) { double R = Size(g), r = R / 2, L = 2 * R, t = atan2(R - r, L), n = hypot(R - r, L); Frame f = FZ(P(-r * sin(t), 0, r * cos(t)), V(cos(t), 0, sin(t)), V(0, 1, 0)); return Weld{Cone(f, r, 0, R, L), Plane({}, -R, -4 * R, n + R, 4 * R), f.at(0, 0.75 * R, L / 2), f.at(0, 0.75 * R + 1, L / 2), P(R, R, 0), P(R, R, 1), r / 5, 0, 2}; }},
};
// Turns a pair of points into the orientation that CreateConnect takes: p is inverted to surface
// parameters, and the sign of (q - p) along the normal there is the side. A step lying exactly in
// the tangent plane counts as -1.
static int Side(VekSurface* s, const P& p, const P& q, bool& ok) { VekSurParam u; V n; if (!s->InvertPoint(p, s->GetLimits(), u)) { // typed: the nearest place
    // The 1 returned here is only a filler. ok is cleared and never set again, so one flag can
    // serve several calls and must be read before the sides are used.
    ok = false; return 1; } s->EvalNormal(u, n); return (q - p) * n > 0 ? 1 : -1; }
int main(int argc, char** argv) {
  const int seeds = argc > 1 ? atoi(argv[1]) : 1; const char* filter = argc > 2 ? argv[2] : ""; const bool verbose = argc > 3;
  // Caps the address space at 6·10⁹ bytes. It is set before the loop because the forked cases
  // inherit it, so a runaway allocation fails inside its own case.
  struct rlimit l{6000000000ull, 6000000000ull}; setrlimit(RLIMIT_AS, &l);
  for (auto& [name, make] : welds) for (int seed = 0; seed < seeds; ++seed) for (size_t h = 0; h < Hows().size(); ++h) {
    // The world and the swap follow from the counters, so an id alone names a case that can be
    // repeated. Seed 1 with h = 6 gives w = 7 % 5 = 2 and x = 1, hence
    // "plate-boss:1:origin3:w2:swap". The 5 must not exceed the number of frames in Worlds().
    const How& how = Hows()[h]; const int w = (seed + h) % 5, x = seed % 2; const std::string id = name + ":" + std::to_string(seed) + ":" + how.name + ":w" + std::to_string(w) + (x ? ":swap" : "");
    // The filter is a plain substring of the whole id, so it can pick a weld, a seed, a
    // representation, a world or the swapped cases.
    if (*filter && id.find(filter) == std::string::npos) continue;
    Apart(id, [&] {
      // The generator depends on the seed alone, so every representation of one seed gets the same
      // sizes and the results can be compared. In a swap the side points must move along with
      // their parts; how.a then applies to what was b.
      Rng g(seed * 977 + 5); Weld s = make(g); if (x) std::swap(s.a, s.b), std::swap(s.sa, s.sb), std::swap(s.qa, s.qb); Model m; const Frame& f = Worlds()[w];
      VekSurface *sup[2] = {m.Make(s.a, f, how.a), m.Make(s.b, f, how.b)}; bool ok = true; const int s0 = Side(sup[0], f.at(s.sa), f.at(s.qa), ok), s1 = Side(sup[1], f.at(s.sb), f.at(s.qb), ok); if (!ok) return std::string("ok SKIP");
      const auto len = [](const VekCurve* c) { return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(c))->GetLength(); };
      VekConstantFilletTool tool(m.rules, s.r); auto* itf = (VekIPGMConnectTool*)VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep);
      // With COMMON set, the first intersection curve that yields an edge is found here and handed
      // to the connect operator, which is therefore created unrun: the curve has to be set before
      // Run. The clock starts before this, so that search is part of the time told.
      const auto t0 = std::chrono::steady_clock::now(); const bool common = getenv("COMMON"); VekEdgeCurve* edge = nullptr; if (common) { const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(m.m, m.rules, sup[0], sup[1], VekSkillRunNow)); while (!edge && op->NextCurve()) edge = op->GetEdgeCurve(); if (!edge) return std::string("ok NOEDGE"); }
      const std::unique_ptr<VekConnect> c(CreateConnect(m.m, m.rules, sup[0], s0, sup[1], s1, itf, common ? VekSkillUnrun : VekSkillRunNow, 1)); if (common) c->SetCommonCurve(edge, nullptr, nullptr), c->Run(); itf->Release();
      // sum collects the guide lengths for each support over all pieces, and most is the longest
      // single intersection.
      double sum[2] = {0, 0}, most = 0; int n = 0; std::string bad;
      for (c->Beginning(); c->Next(); ++n) {
        auto* p = c->GetPiece(); VekCrvParam a, b; int o, st = 0; p->GetSupportCurveLimits(a, b, o, 0); VekSurface* fil = nullptr; VekGeometry* borders[4]; p->CreateSurface(fil, st, a, b, 0, 3, borders);
        if (!fil) { bad += "NOSURFACE "; continue; }
        // The length goes into sum before the intersection is tried, so a failing Meet does not
        // spoil the check of the total length below.
        for (int k = 0; k < 2; ++k) { VekCurve* gd = p->GetGuide(k); const double L = len(gd); sum[k] += L; const Poly q = Sample(gd, 200);
          // The order of the arguments alternates with piece and support, so both orders get
          // exercised: piece 0 asks (support, fillet) on support 0 and (fillet, support) on
          // support 1.
          const Found r = (n + k) % 2 ? Meet(m, fil, sup[k]) : Meet(m, sup[k], fil); most = std::max(most, r.seconds); if (!r.error.empty()) { bad += "ERROR " + r.error; continue; }
          // The second difference of three neighbouring samples measures how far a chord leaves
          // its curve. A step of 1 on radius 10 gives about 0.1, so sag becomes 0.025, twice the
          // true height of the arc over its chord.
          double near = 0, off = 0; double sag = 0; for (auto& c : r.curves) for (size_t i = 2; i < c.size(); ++i) sag = std::max(sag, ((c[i] - c[i - 1]) - (c[i - 1] - c[i - 2])).Norm() / 4);
          // Surfaces that touch part only by x²/(2r), so an error e can move the contact by
          // sqrt(2·r·e). With r = 2 and typed = 1e-3 that is 0.063, and three times it gives 0.19
          // on top of 0.02 and sag. Each told segment is judged by its midpoint: its length counts
          // as near or off the guide.
          const double tol = .02 + sag + 3 * sqrt(2 * s.r * std::max(1e-4, how.typed)); int crossing = 0; for (size_t ci = 0; ci < r.curves.size(); ++ci) { auto& c = r.curves[ci]; for (size_t i = 1; i < c.size(); ++i) { const double d = c[i].DistanceTo(c[i - 1]); if (Dist(c[i] - (c[i] - c[i - 1]) * .5, q) < tol) near += d; else off += d; } crossing += r.crossing[ci] == 1; }
          // The flush is needed because the child process leaves through _exit, which drops
          // buffered output. These lines thus appear above the result line of their case.
          if (verbose) { printf("  piece %d (%s) support %d: guide %.3f, told near %.3f off %.3f in %zu, crossing %d, points %zu, regions %d, %.2f s\n", n, fil->GetBasicSurface()->IsA(), k, L, near, off, r.curves.size(), crossing, r.points.size(), r.regions, r.seconds); fflush(stdout); }
          // Only the first fault per support is told. With L = 100 and tol = 0.1, less than 97.8
          // near the guide is PART, less than 2 is LOST, more than 102.2 is TWICE, and more than
          // 0.3 away from it is EXTRA.
          if (near < .98 * L - 2 * tol) bad += F("%s%d %.3f of %.3f; ", near < .02 * L ? "LOST" : "PART", k, near, L); else if (near > 1.02 * L + 2 * tol) bad += F("TWICE%d %.3f of %.3f; ", k, near, L); else if (off > tol * 3) bad += F("EXTRA%d %.3f; ", k, off); else if (crossing) bad += F("CROSSING%d; ", k); else if (r.points.size()) bad += F("POINTS%d %zu;", k, r.points.size()); } }
      // The wanted length belongs to the original b, which sits at index 0 after a swap. The total
      // may be off by 1 % plus 0.1, and an unknown length (0) is not checked. With no piece at all
      // the verdict is NOFILLET whatever else was noted.
      const double want = s.length; if (want > 0 && std::fabs(sum[x ? 0 : 1] - want) > .01 * want + .1) bad = F("FILLET %.3f for %.3f in %d; ", sum[x ? 0 : 1], want, n) + bad; if (!n) bad = "NOFILLET";
      // sec covers the whole case, whereas SLOW looks only at the slowest single intersection.
      const double sec = std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count(); if (most > 2) bad = "SLOW " + bad;
      return (bad.empty() ? "ok" : bad) + F(" sums %.3f %.3f in %d t %.2f", sum[0], sum[1], n, sec); });
  }
}

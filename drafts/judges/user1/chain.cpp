// What a CAD system does next with a contact: chain SEEDS [FILTER [v]]
#include "scenes.h"
#include <cstdarg>
#include <VekIPGMConnectTool.h>
#include <VekLaw.h>
#include <VekOzmItfProtectedServices.h>
#include <VekPointOnCurve.h>
#include <VekTransfoManager.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekParallelConnectTool.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/extension/VekOffsetOperator.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/ExtensionFactories.h>
#include <pelmora/factories/ProjectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>
#include <pelmora/intersection/VekIntersectionCrvSur.h>
#include <pelmora/mass/VekMassProperties1D.h>
#include <pelmora/projection/VekProjectionCrvSur.h>

// Puts contact scenes through the operations that follow an intersection and prints a line per
// step. For each scene, seed and way of giving the surfaces, main forks a child whose Chain builds
// the two surfaces in Start and keeps the intersection operator, its edges and their summed
// length. The later steps read that state, so Start has to succeed before them. A step hands back
// an empty string when right and a short message otherwise. The child sends each step's name
// through a pipe before running it, so the parent can name the step that was running when a signal
// ended the child.
static std::string F(const char* f, ...) { char b[300]; va_list a; va_start(a, f); vsnprintf(b, 300, f, a); va_end(a); return b; }
// The inversion within the limits comes first; the one without them is the fallback, so a point
// lying slightly past the border still gets parameters.
static int Inv(VekSurface* s, const P& p, VekSurParam& q) { return s->InvertPoint(p, s->GetLimits(), q) || s->InvertPoint(p, q); }
struct Chain {
  // Start fills a, b and lat. The steps share both surfaces, so one that narrows their limits must
  // put them back before it returns.
  Model m; Scene s; Frame f; How how; VekSurface *a, *b; double lat, sum = 0;  // lateral tolerance
  // The edges are raw pointers taken from op, which stays alive because Sign walks its curves
  // again and Moved reads its number of points.
  vector<VekEdgeCurve*> edges; std::unique_ptr<VekIntersectionSurSur> op;
  double Len(const VekCurve* c) { return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(c))->GetLength(); }
  // The fraction t runs along the parameter, not the arc length: limits 0 to 10 with t = .37
  // evaluate at 3.7.
  static P Mid(const VekCurve* c, double t = .5) { const VekCrvLimits l = c->GetLimits(); return c->EvalPoint(c->CreateParam(l.GetLowParam() * (1 - t) + l.GetHighParam() * t)); }
  // Uses the same parameter as Mid, so equal t gives a point and the direction at that point;
  // Across depends on this.
  static V Tan(const VekCurve* c, double t = .5) { const VekCrvLimits l = c->GetLimits(); return unit(c->EvalFirstDeriv(c->CreateParam(l.GetLowParam() * (1 - t) + l.GetHighParam() * t))); }
  // True means the plain intersection was judged ok. On false, op is still null and edges is
  // empty, and why holds the verdict.
  bool Start(std::string& why) {
    // Near a contact the gap grows like x * x / (2 * bend), so a small height error shifts the
    // curve sideways by its square root. With typed 1e-5 and bend 10 the height is 1e-4, the root
    // of .002 is .0447, and lat becomes .02 + .0894 = .109.
    a = m.Make(s.a, f, how.a), b = m.Make(s.b, f, how.b); lat = 0.02 + 2 * std::sqrt(2 * std::max(1.5 * how.typed, 1e-4) * s.w.bend);
    const Found r = Meet(m, a, b); why = Judge(r, s.w, f, how.typed); if (why.compare(0, 2, "ok")) return false;
    // The intersection runs a second time because Meet gives back only sampled results, while the
    // steps need real edge curves and the operator.
    op.reset(VekCreateIntersection(m.m, m.rules, a, b, VekSkillRunNow)); while (op->NextCurve()) edges.push_back(op->GetEdgeCurve()), sum += Len(edges.back());
    return true;
  }
  double Wanted() { double l = 0; for (auto& t : s.w.touch) l += Length(t); return l; }
  // Turns a verdict that begins with ok into the empty string that means right for a step.
  std::string Same(const Found& r, const Want& w) { std::string j = Judge(r, w, f, how.typed); return j.compare(0, 2, "ok") ? j : ""; }

  // --- steps: an empty string is right
  std::string Measure() { for (auto e : edges) if (e->GetMaxGap() > 0.0021) return F("GAP %.4f", e->GetMaxGap());
    // The fixed part of the tolerance allows for ends displaced by lat. For a wanted length of 100
    // and lat .11 it is .2 + .44 = .64.
    return std::fabs(sum - Wanted()) > .002 * Wanted() + 4 * lat ? F("LENGTH %.4f for %.4f", sum, Wanted()) : ""; }
  // Start has run the operator's curve iterator to its end, so it must be rewound here or the loop
  // would check nothing.
  std::string Sign() { op->BeginningCurve(); while (op->NextCurve()) { VekEdgeCurve* e = op->GetEdgeCurve(); const int k = op->GetSignatureOn(a), x = op->GetCrossingOn(a); VekSurParam p, q;
      if (!Inv(a, Mid(e, .4), p) || !Inv(b, Mid(e, .4), q)) return "OFFSURFACE"; V n, o; a->EvalNormal(p, n); b->EvalNormal(q, o);
      // A positive product of the two normals means they point the same way, and the signature has
      // to agree. The crossing is tested after it: surfaces that merely touch must not be reported
      // as passing through each other.
      const int want = n * o > 0 ? VekIntersectionSignSameDirection : VekIntersectionSignOppositeDirection; if (k != want) return F("SIGN %d for %d, crossing %d", k, want, x); if (x == VekIntersectionCrossingTrue) return "CROSSING"; } return ""; }
  // A contact edge lies on both surfaces, so intersecting it with either should give overlaps
  // along its whole length, not separate points.
  std::string On(VekSurface* t) { for (auto e : edges) { const std::unique_ptr<VekIntersectionCrvSur> i(VekCreateIntersection(m.m, m.rules, (const VekCurve*)e, t, VekSkillRunNow)); double l = 0; int n = 0;
      // Each overlap is measured on the edge itself, as a polyline of 51 points between the
      // overlap's two parameters.
      while (i->NextCurve()) { const VekCrvLimits c = i->GetCurveBoundaries(); Poly p; for (int k = 0; k <= 50; ++k) p.push_back(e->EvalPoint(e->CreateParam(c.GetLowParam() + (c.GetHighParam() - c.GetLowParam()) * k / 50))); l += Length(p); ++n; }
      // Fails only if both the single and the double length are missed. An edge of length 100
      // passes within .32 of 100 or within .64 of 200.
      if (std::fabs(l - Len(e)) > .003 * Len(e) + .02 && std::fabs(l - 2 * Len(e)) > .006 * Len(e) + .04 /* a seam tells both sides */) return F("OFF %.3f of %.3f in %d, points %d", l, Len(e), n, i->GetNumberOfPoints()); } return ""; }
  std::string Across() { VekEdgeCurve* e = edges[0]; const double t = .37; const P c = Mid(e, t); const V d = Tan(e, t); const Frame g = FZ(c, d); const double R = Len(e) * .2 + 1;  // a section across the contact
    VekPlane* q = m.m->CreatePlane(VekMathPlane(g.o, g.x, g.y)); q->SetLimits(VekSurLimits(-R, -R, R, R, q->GetParamReference()));
    // The edge may meet the plane again farther away, for example when it is closed, so only hits
    // within .01 of c count, and there must be exactly one.
    const std::unique_ptr<VekIntersectionCrvSur> i(VekCreateIntersection(m.m, m.rules, (const VekCurve*)e, q, VekSkillRunNow)); int n = 0; while (i->NextPoint()) n += e->EvalPoint(i->GetCurveParam()).DistanceTo(c) < .01;
    if (n != 1) return F("CUT %d points", n);
    // both sections, and where they touch
    vector<VekCurve*> k[2]; for (int x = 0; x < 2; ++x) { const std::unique_ptr<VekIntersectionSurSur> o(VekCreateIntersection(m.m, m.rules, x ? b : a, q, VekSkillRunNow)); while (o->NextCurve()) k[x].push_back(o->GetEdgeCurve()); }
    if (k[0].empty() || k[1].empty()) return F("NOSECTION %zu %zu", k[0].size(), k[1].size());
    // The huge start value makes sections that never meet fail the distance test below, with 0
    // places in the message.
    double best = 1e300, len = 0; int np = 0; for (auto u : k[0]) for (auto v : k[1]) { const std::unique_ptr<VekIntersectionCrvCrv> o(VekCreateIntersection(m.m, m.rules, (const VekCurve*)u, (const VekCurve*)v, VekSkillRunNow));
      // Touching sections may be reported as a short overlap instead of a point. Such an overlap
      // counts by its low end, with 2 * lat taken off the distance and the result held at zero or
      // above.
      while (o->NextPoint()) best = std::min(best, u->EvalPoint(o->GetCurveParam(u)).DistanceTo(c)), ++np; while (o->NextCurve()) { ++np; const VekCrvLimits l = o->GetCurveLimits(u); best = std::min(best, std::max(0., u->EvalPoint(l.GetLow()).DistanceTo(c) - 2 * lat)); } }
    if (best > lat + .01) return F("SECTIONS apart: %d places, nearest %g", np, best); return ""; }
  // The surface is parted along the contact: each half must tell it.
  std::string Split(VekSurface* t, VekSurface* other, bool swap) {
    // Three points of the first edge, at .2, .5 and .8, show whether the contact follows a
    // parameter line of t.
    VekSurParam p[3]; const Poly l = s.w.touch[0]; for (int k = 0; k < 3; ++k) if (!Inv(t, Mid(edges[0], .2 + .3 * k), p[k])) return "OFFSURFACE";
    double u[3], v[3]; for (int k = 0; k < 3; ++k) p[k].GetParams(u[k], v[k]); const VekSurLimits all = t->GetLimits(); double u0, v0, u1, v1; all.GetExtremities(u0, v0, u1, v1);
    // The allowed drift in parameter grows with the typing error and the bend: typed 1e-5 and bend
    // 10 give 1e-3 * (1 + 50 * .01) = .0015.
    const double e = 1e-3 * (1 + 50 * std::sqrt(how.typed * s.w.bend)) ; const bool alongV = std::fabs(u[0] - u[1]) < e && std::fabs(u[1] - u[2]) < e, alongU = std::fabs(v[0] - v[1]) < e && std::fabs(v[1] - v[2]) < e;
    // Limits can part a surface only along a parameter line, so a contact that follows neither
    // direction, or seems to follow both, passes without a test. So does a cut within 1 % of the
    // border: with limits 0 to 100, a cut at .5 is skipped.
    if (alongV == alongU) return ""; const double at = alongV ? (u[0] + u[2]) / 2 : (v[0] + v[2]) / 2; const double lo = alongV ? u0 : v0, hi = alongV ? u1 : v1; if (at - lo < 1e-2 * (hi - lo) || hi - at < 1e-2 * (hi - lo)) return "";
    std::string bad; const double want = Len(edges[0]);
    // Side 0 keeps the part below the cut and side 1 the part above. With u from 0 to 10 and a cut
    // at 4, these are 0 to 4 and 4 to 10, so the contact is the border of both.
    for (int side = 0; side < 2; ++side) { t->SetLimits(alongV ? VekSurLimits(side ? at : u0, v0, side ? u1 : at, v1, t->GetParamReference()) : VekSurLimits(u0, side ? at : v0, u1, side ? v1 : at, t->GetParamReference()));
      // swap keeps a as the first operand whichever surface is parted. The full limits return
      // before the error is looked at, so an early return leaves the surface whole.
      const Found r = swap ? Meet(m, other, t) : Meet(m, t, other); t->SetLimits(all); if (!r.error.empty()) return "ERROR " + r.error;
      // A segment counts if its midpoint is near the first edge, which leaves out contacts
      // elsewhere. The want / 500 allows for the distance between sample chords and the true
      // curve.
      double near = 0; const Poly q = Sample(edges[0]); for (auto& c : r.curves) for (size_t i = 1; i < c.size(); ++i) if (Dist((c[i] - (c[i] - c[i - 1]) * .5), q) < lat + .02 + want / 500) near += c[i].DistanceTo(c[i - 1]);
      if (std::fabs(near - want) > .01 * want + 4 * lat) bad += F("HALF%d %.3f of %.3f points %zu; ", side, near, want, r.points.size()); }
    return bad; }
  // Only the middle part of one surface: half of a straight contact is left
  std::string Trim() { VekSurParam p, q; if (!Inv(a, Mid(edges[0], .25), p) || !Inv(a, Mid(edges[0], .75), q)) return "OFFSURFACE"; double u, v, x, y; p.GetParams(u, v); q.GetParams(x, y); const VekSurLimits all = a->GetLimits(); double u0, v0, u1, v1; all.GetExtremities(u0, v0, u1, v1);
    // One parameter must change more than three times as much as the other, or the test is
    // skipped. Moves of .1 in u and 10 in v narrow v to the band between the two points; moves of
    // 4 and 2 are skipped.
    const bool alongV = std::fabs(y - v) > 3 * std::fabs(x - u); if (!alongV && std::fabs(x - u) < 3 * std::fabs(y - v)) return ""; if (alongV) a->SetLimits(VekSurLimits(u0, std::min(v, y), u1, std::max(v, y), a->GetParamReference())); else a->SetLimits(VekSurLimits(std::min(u, x), v0, std::max(u, x), v1, a->GetParamReference()));
    // The operands go in as b, a, the reverse of Start. Samples 16 to 48 of 64 steps are the
    // stretch from .25 to .75, matching the points that set the limits.
    const Found r = Meet(m, b, a); a->SetLimits(all); if (!r.error.empty()) return "ERROR " + r.error; double near = 0; const Poly e = Sample(edges[0]); Poly part; for (size_t i = 16; i <= 48; ++i) part.push_back(e[i]);
    for (auto& c : r.curves) for (size_t i = 1; i < c.size(); ++i) if (Dist((c[i] - (c[i] - c[i - 1]) * .5), e) < lat + .02 + Length(e) / 500) near += c[i].DistanceTo(c[i - 1]);
    // With several wanted contacts, or an edge that closes on itself, only a shortfall below 98 %
    // is an error. A single open contact must match in both directions.
    const double want = Length(part); if (s.w.touch.size() > 1 || e[0].DistanceTo(e.back()) < .01) return near < want * .98 ? F("LESS %.3f of %.3f", near, want) : ""; return std::fabs(near - want) > .01 * want + 2 * lat ? F("TRIMMED %.3f of %.3f points %zu", near, want, r.points.size()) : ""; }
  // The limits are passed by address, so l has to live until Run is over. The result starts as
  // null, and Skins tests for that.
  VekSurface* Offset(VekSurface* t, double d) { const VekSurLimits l = t->GetLimits(); const std::unique_ptr<VekOffsetOperator> o(VekCreateOffsetOperator(m.m, m.rules, t, d, &l)); o->Run(); VekSurface* r = nullptr; o->GetResult(r); return r; }
  // Both get the same skin: they still touch, the skin's thickness away
  std::string Skins(double d) { const P c = Mid(edges[0], .4); VekSurParam p, q; if (!Inv(a, c, p) || !Inv(b, c, q)) return "OFFSURFACE"; V n, o; a->EvalNormal(p, n); b->EvalNormal(q, o);
    // Where the normals oppose each other, b gets -d, so that both surfaces move the same way in
    // space and stay in touch.
    VekSurface *x = Offset(a, d), *y = Offset(b, n * o > 0 ? d : -d); if (!x || !y) return "NOOFFSET"; const Found r = Meet(m, x, y); if (!r.error.empty()) return "ERROR " + r.error; double l = 0, want = 0, off = 0; vector<Poly> w;
    // The wanted curve is each edge at 65 points, moved by d along the normal of a at that point.
    for (auto e : edges) { Poly k; for (int i = 0; i <= 64; ++i) { const P z = Mid(e, i / 64.); VekSurParam g; V nn; if (!Inv(a, z, g)) return "OFFSURFACE"; a->EvalNormal(g, nn); k.push_back(z + nn * d); } want += Length(k); w.push_back(k); }
    // A second difference divided by 4 is about twice the height of the arc over its chord. Steps
    // of 1 on a radius of 10 give .1 / 4 = .025 against a true .0125.
    double sag = 0; for (auto& k : w) for (size_t i = 2; i < k.size(); ++i) sag = std::max(sag, ((k[i] - k[i - 1]) - (k[i - 1] - k[i - 2])).Norm() / 4);
    for (auto& k : r.curves) for (size_t i = 1; i < k.size(); ++i) { const double s1 = k[i].DistanceTo(k[i - 1]); if (Dist(k[i] - (k[i] - k[i - 1]) * .5, w) < 2 * lat + sag + .01) l += s1; else off += s1; }
    // Touching regions and more than .1 of curve away from the wanted place fail too, even if the
    // length fits.
    return r.regions || off > .1 || std::fabs(l - want) > .01 * want + 6 * lat ? F("SKIN %.3f of %.3f, elsewhere %.3f, in %zu, points %zu regions %d", l, want, off, r.curves.size(), r.points.size(), r.regions) : ""; }
  std::string Moved() { const Frame g = FZ(P(50, 20, -30), V(2, -1, 2), V(1, 1, 0)); VekTransfoManager t(VekMathTransformation(VekMathAxis(), VekMathAxis(g.o, g.x, g.y, g.z)), m.m, VekTransfoManager::kCopy, m.rules); t.Add(a); t.Add(b); for (auto e : edges) t.Add(e); t.Run();
    VekSurface *x = (VekSurface*)t.ReadImage(a), *y = (VekSurface*)t.ReadImage(b); if (!x || !y) return "NOCOPY"; const Found r = Meet(m, x, y); if (!r.error.empty()) return "ERROR " + r.error; double l = 0; for (auto& c : r.curves) l += Length(c); 
    // Both lengths come from sampled polylines, so their chord errors largely cancel. The number
    // of curves may differ, since it appears only in the message, but the number of points must be
    // equal.
    double l0 = 0; for (auto e : edges) l0 += Length(Sample(e)); if (std::fabs(l - l0) > .005 * l0 + .02 || r.points.size() != (size_t)op->GetNumberOfPoints()) return F("MOVED %.3f for %.3f in %zu for %zu", l, l0, r.curves.size(), edges.size());
    // The edges were moved along with the surfaces, so their images show where the new contact
    // belongs; one inner sample of each curve is compared with them.
    vector<Poly> im; for (auto e : edges) { auto c = (VekCurve*)t.ReadImage(e); if (!c) return "NOEDGE"; im.push_back(Sample(c)); } for (auto& c : r.curves) if (Dist(c[20], im) > lat + Length(c) / 500) return F("ELSEWHERE %g", Dist(c[20], im)); return ""; }
  // The operator is created unrun because the choice of the closest projection has to be made
  // before Run.
  std::string Project(VekSurface* t) { double l = 0; int n = 0; for (auto e : edges) { const std::unique_ptr<VekProjectionCrvSur> o(VekCreateProjection(m.m, m.rules, e, nullptr, t, nullptr, nullptr, VekSkillUnrun)); o->SetClosestProjection(); o->Run(); while (o->NextCurve()) { VekPCurve* c = o->GetPCurve(); l += Len(c); ++n; } }
    return std::fabs(l - sum) > .003 * sum + .02 ? F("PROJECTED %.3f of %.3f in %d", l, sum, n) : ""; }
  std::string Parallel(VekSurface* t, double d) { // on the second surface: the sum of both parallels of a circle or a line on a plane or pipe is twice as long
    // The connect operator uses the tool through itf, so the tool is declared before it and is
    // destroyed after it.
    double l = 0; int n = 0; for (auto e : edges) { VekParallelConnectTool tool(m.rules, 0, m.m->CreateConstantLaw(0, 1, d), nullptr, 1, 0); auto* itf = (VekIPGMConnectTool*)VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep);
      // The query took a reference, given back here once the operator has run on creation.
      const std::unique_ptr<VekConnect> c(CreateConnect(m.m, m.rules, (const VekCurve*)e, 1, t, 1, itf, VekSkillRunNow)); itf->Release(); for (c->Beginning(); c->Next();) l += Len(c->GetPiece()->GetGuide(1)), ++n; }
    return std::fabs(l - 2 * sum) > .01 * sum + .1 ? F("PARALLELS %.3f for %.3f in %d", l, 2 * sum, n) : ""; }
  // Replaces a by an approximation within tol, which must meet b in the same wanted contact as a
  // did.
  std::string Exported(double tol) { const std::unique_ptr<VekFrFApproxSurface> o(VekCreateFrFApproxSurface(m.m, m.rules, a, a->GetLimits(), tol, VekSkillRunNow)); VekSurface* x = o->GetResult(); if (!x) return "NOEXPORT"; 
    const Found r = Meet(m, x, b); return Same(r, s.w); }
};
int main(int argc, char** argv) {
  const int seeds = argc > 1 ? atoi(argv[1]) : 1; const char* filter = argc > 2 ? argv[2] : "";
  // Children inherit this limit on address space, so a runaway allocation fails inside the child.
  struct rlimit l{6000000000ull, 6000000000ull}; setrlimit(RLIMIT_AS, &l);
  for (auto& [name, make] : scenes) for (int seed = 0; seed < seeds; ++seed) for (size_t h = 0; h < Hows().size(); ++h) {
    // The world changes with seed and way: seed 1 and h = 4 give (3 + 4) % 5 = 2, so the id ends
    // in :w2.
    const How& how = Hows()[h]; const int w = (seed * 3 + h) % 5; const std::string id = name + ":" + std::to_string(seed) + ":" + how.name + ":w" + std::to_string(w);
    if (*filter && id.find(filter) == std::string::npos) continue;
    // The seed alone feeds the generator, so each way of giving a scene gets the same sizes.
    // Scenes without a wanted curve are left out because the steps need a contact edge.
    Rng g0(seed * 977 + 5); const Scene s0 = make(g0); if (s0.w.touch.empty()) continue;
    // The child writes straight to descriptor 1, so the parent's buffered lines must go out first
    // to keep the order.
    fflush(stdout); int fd[2]; if (pipe(fd)) return 1; const pid_t pid = fork();
    if (!pid) { alarm(30); Chain c; c.s = s0; c.f = Worlds()[w]; c.how = how; std::string why; const auto put = [&](const char* step, const std::string& r) { const std::string t = id + ":" + step + " " + (r.empty() ? "ok" : r) + "\n"; if (write(1, t.data(), t.size()) < 0) _exit(1); };
      // ONLY picks steps by part of their name, but base runs regardless because the others need
      // its result. The name is sent with its closing null, which the parent uses to separate
      // names. A step of over 3 seconds is marked SLOW even if its result is right.
      const char* only = getenv("ONLY"); const auto step = [&](const char* n, auto&& f) { if (only && strcmp(n, "base") && !strstr(n, only)) return; if (write(fd[1], n, strlen(n) + 1) < 0) _exit(1); std::string r; const auto t0 = std::chrono::steady_clock::now(); try { r = f(); } catch (VekError::ThrowSmartPtr& e) { r = "ERROR " + ErrorText(e); } if (std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count() > 3) r = "SLOW " + r; put(n, r); };
      bool go = false; step("base", [&] { go = c.Start(why); return go ? std::string() : why; }); if (!go) _exit(0);
      step("measure", [&] { return c.Measure(); }); step("sign", [&] { return c.Sign(); }); step("on-a", [&] { return c.On(c.a); }); step("on-b", [&] { return c.On(c.b); }); step("across", [&] { return c.Across(); });
      step("split-a", [&] { return c.Split(c.a, c.b, false); }); step("split-b", [&] { return c.Split(c.b, c.a, true); }); step("trim", [&] { return c.Trim(); });
      // The skin stays thin against both the contact and its bend: a length of 100 and a bend of
      // 10 give min(2.5, 2) = 2, then capped at 1.
      const double sz = std::min(c.Wanted() / 40, s0.w.bend / 5); step("skin-out", [&] { return c.Skins(rnd(std::min(1., sz), 2)); }); step("skin-in", [&] { return c.Skins(-rnd(std::min(1., sz), 2)); }); step("moved", [&] { return c.Moved(); });
      // find gives 0 only when the name starts with edge, so this condition leaves out exactly
      // those names.
      step("project-a", [&] { return c.Project(c.a); }); step("project-b", [&] { return c.Project(c.b); }); if (s0.b.kind == kPlane && name.find("edge") && name != "fillet-on-plate") step("parallel", [&] { return c.Parallel(c.b, rnd(std::min(2., sz), 2)); });
      if (h < 3) { step("export-3", [&] { return c.Exported(1e-3); }); step("export-5", [&] { return c.Exported(1e-5); }); }
      _exit(0); }
    // The parent must close its own write end, or read would never see the end of the data.
    // Reading before waitpid keeps a full pipe from blocking the child.
    close(fd[1]); std::string q; char bf[4096]; ssize_t n; while ((n = read(fd[0], bf, sizeof bf)) > 0) q.append(bf, n); close(fd[0]); int st = 0; waitpid(pid, &st, 0);
    // Dropping the last null lets rfind find the one before the final name: base, null, sign, null
    // gives sign. With a single name rfind finds nothing, and npos + 1 wraps to 0, the start of
    // the text.
    if (WIFSIGNALED(st)) { q.pop_back(); printf("%s:%s %s\n", id.c_str(), q.substr(q.rfind('\0') + 1).c_str(), WTERMSIG(st) == SIGALRM ? "HANG" : "CRASH"); }
  }
}

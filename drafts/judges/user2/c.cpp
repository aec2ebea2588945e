// Chains: what a caller does next with a contact line. c FROM TO | c N
#include "scenes.h"
#include <VekCrvParam.h>
#include <VekMathBox.h>
#include <VekPointOnSurface.h>
#include <pelmora/distance/VekDistanceSurSur.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/factories/ProjectionFactories.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>
#include <pelmora/intersection/VekIntersectionCrvSur.h>
#include <pelmora/intersection/VekIntersectionTriSur.h>
#include <pelmora/mass/VekMassProperties1D.h>
#include <pelmora/projection/VekProjectionCrvSur.h>
// Takes one numbered scene, finds the contact of its two surfaces, and hands that contact to the
// operations a caller would try next: measuring, cutting, projecting, searching a part, running
// again. Each try is a step whose lambda returns an empty string when the result is right and a
// short complaint otherwise; the complaints collect behind a heading that names the case. An empty
// return from one() means the case was skipped. The steps share the surfaces, the expected line
// moved into place, and a point on it where a small plane cuts across.
constexpr int kVariants = 4;
// A case number holds scene and variant: q = 7 is base 1, variant 3, so exact-turned.
static const char* kNames[kVariants] = {"typed", "typed-turned", "exact", "exact-turned"};
// Shared scratch for every message. Whoever fills it must copy it into a string before the next
// snprintf, as the heading and the failing steps do.
static char b[600];
static bool show;
static double lengthOf(const VekCurve* c) { return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(c))->GetLength(); }
// Turns a library error into the step's complaint, so one failing operation does not stop those
// after it. Taking more than 2 seconds is a complaint too, even when the result is right.
template <class F> static void step(string& out, const char* name, F f) {
  string s;
  const auto t0 = std::chrono::steady_clock::now();
  try { s = f(); } catch (const VekError::ThrowSmartPtr& e) { s = string("error ") + e->GetMessageText().ConvertToChar(); }
  const double t = std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count();
  if (show) printf("  %s: %s (%.3f s)\n", name, s.empty() ? "right" : s.c_str(), t);
  if (t > 2) s += "slow";
  if (!s.empty()) out += string(name) + "{" + s + "} ";
}
static string one(int q) {
  const int base = q / kVariants, v = q % kVariants;
  // Seeded from the base alone, so the four variants of a scene draw the same size and digits. An
  // extra draw put in between would change what the later ones get.
  Rng r(base + 1);
  const double L = r.of({1.0, 5.0, 20.0, 100.0, 350.0, 1200.0, 5000.0, 20000.0, 100000.0});
  const int d = r.of({2, 3, 3, 3, 4, 4, 5, 6});
  Scene s = kScenes[base % kScenes.size()](r, L);
  // The steps below need one definite contact line to measure against, so scenes with several
  // lines, with a region, or smaller than 20 are skipped.
  if (s.want.lines.size() != 1 || s.want.regions || L < 20) return "";
  Motion m;
  if (v % 2) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = v < 2 ? d : 99;
  // Typed coordinates may be too coarse for the surfaces still to touch: a case that rounding
  // shifts by more than 0.0009 is left out.
  if (v < 2 && rounding(s.a, m, digits) > 0.0009) return "";
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface *A = build(f, s.a, m, digits), *B = build(f, s.b, m, digits);
  Line& l = s.want.lines[0];
  // The expected paths follow the same motion as the surfaces. This changes them in place, so it
  // must come before judge() and before mid and t are taken through l.
  for (auto* ls : {&s.want.lines, &s.want.may}) for (Line& k : *ls) for (P& p : k.p) p = m(p);
  string out;
  Answer first = ask(f, rules, A, B);
  const string j = judge(first, s.want);
  snprintf(b, 600, "%d %s L%g %s%d off%.1e 0s | ", q, s.name.c_str(), L, kNames[v], v < 2 ? d : 0, 0.0);
  const string head = b;
  if (show) printf("%s%s\n", head.c_str(), j.c_str()), print(first);
  // A point about two fifths along, away from both ends: 101 points give index 41. The tangent
  // below also reads the points before and after, so a path needs at least four points.
  const size_t at = l.p.size() * 2 / 5 + 1;
  const P mid = l.p[at];
  V3 t = l.p[at + 1] - l.p[at - 1]; t.Normalize();
  // Length of the expected path as a sum of chords.
  double want = 0;
  for (size_t i = 1; i < l.p.size(); ++i) want += l.p[i].DistanceTo(l.p[i - 1]);
  // How far from mid an answer may lie: the line's own band plus a share of the size. A band of
  // 0.05 at L = 100 allows 0.05 + 0.03 + 0.003 = 0.083.
  const double near = l.w + 3e-4 * L + 0.003;
  VekPlane* cut = f->CreatePlane(VekMathPlane(mid, t));
  // The cutting plane is kept small, 4% of L to each side, so that a curved line does not meet it
  // a second time further on.
  const double h = L * 0.04;
  cut->SetLimits(VekSurLimits(-h, -h, h, h, cut->GetParamReference()));
  // Only a line found once, whole and without extras can be measured further. A MISSING one skips
  // this block but still goes through the last three steps, which do not use the first answer; any
  // other failure ends the case.
  if (j.find("MISSING") == string::npos && j.find("TWICE") == string::npos && j.find("EXTRA") == string::npos && first.error.empty()) {
    // Lives through the whole block because the edges come from it. It is run again only in
    // "used-again", after the last step that uses them.
    std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(f, rules, A, B, VekSkillRunNow));
    vector<VekEdgeCurve*> edges;
    while (op->NextCurve()) edges.push_back(op->GetEdgeCurve());
    // Lengths are compared only where the expected line has definite ends and no optional lines
    // exist; elsewhere the step just shows that measuring works. For 100 the tolerance is 0.02 +
    // 0.1 = 0.12.
    step(out, "length", [&] { double x = 0; for (auto* e : edges) x += lengthOf(e); if (s.want.may.empty() && l.exactEnds && std::fabs(x - want) > 0.02 + 1e-3 * want) { snprintf(b, 600, "%.5g for %.5g", x, want); return string(b); } return string(); });
    step(out, "cut-the-line", [&] {
      int n = 0; double off = 0;
      // Points are added up over all edges, so a line delivered in pieces must still give exactly
      // one crossing in total.
      for (auto* e : edges) { std::unique_ptr<VekIntersectionCrvSur> o(VekCreateIntersection(f, rules, static_cast<VekCurve*>(e), cut, VekSkillRunNow)); n += o->GetNumberOfPoints(); while (o->NextPoint()) off = std::max(off, e->EvalPoint(o->GetCurveParam()).DistanceTo(mid)); }
      if (n != 1) { snprintf(b, 600, "%d points", n); return string(b); }
      if (off > near) { snprintf(b, 600, "%.4g away", off); return string(b); }
      return string(); });
    for (VekSurface* S : {A, B}) {
      step(out, S == A ? "line-lies-on-first" : "line-lies-on-second", [&] {
        double all = 0, on = 0;
        for (auto* e : edges) {
          all += lengthOf(e);
          std::unique_ptr<VekIntersectionCrvSur> o(VekCreateIntersection(f, rules, static_cast<VekCurve*>(e), S, VekSkillRunNow));
          // The part of an edge that lies on the surface is estimated from its share of the
          // parameter range: length 50 over 0 to 10 with a stretch from 0 to 9 counts as 45. At
          // least 99% in total must lie on it.
          while (o->NextCurve()) { double lo, hi; o->GetCurveBoundaries().GetExtremities(lo, hi); double x, y; e->GetLimits().GetExtremities(x, y); on += lengthOf(e) * (hi - lo) / (y - x); }
        }
        if (on < 0.99 * all) { snprintf(b, 600, "only %.0f%%", 100 * on / all); return string(b); }
        return string(); });
      step(out, S == A ? "project-on-first" : "project-on-second", [&] {
        double all = 0, on = 0, far = 0;
        for (auto* e : edges) {
          all += lengthOf(e);
          std::unique_ptr<VekProjectionCrvSur> o(VekCreateProjection(f, rules, e, nullptr, S, nullptr, nullptr, VekSkillRunNow));
          o->SetClosestProjection(); o->Run();
          // Pieces further than 0.01 from the surface do not count, so lost and distant pieces
          // both make the sum too short, and doubled ones make it too long.
          while (o->NextCurve()) { if (o->GetDistance() < 0.01) on += lengthOf(o->GetPCurve()), far = std::max(far, o->GetDistance()); }
        }
        if (std::fabs(on - all) > 0.01 * all) { snprintf(b, 600, "%.4g of %.4g", on, all); return string(b); }
        return string(); });
    }
    step(out, "in-a-box", [&] {
      // Created without running, because the box has to be set before the search.
      std::unique_ptr<VekIntersectionSurSur> o(VekCreateIntersection(f, rules, A, B, VekSkillUnrun));
      VekMathBox box; box.AddInside(mid + V3(h, h, h)); box.AddInside(mid - V3(h, h, h));
      o->SearchInBox(box); o->Run();
      Answer a = read(o.get(), A); if (show) print(a);
      // The box holds only a part of the line, so it is enough that some curve passes near mid and
      // that there are no more curves than in the full answer.
      double d = 1e300; for (auto& c : a.curves) d = std::min(d, toPath(mid, c.p));
      if (d > near) return string("missing");
      if (a.curves.size() > first.curves.size()) return string("more curves"); return string(); });
    step(out, "used-again", [&] {  // one operator, second run
      op->Run(); Answer a = read(op.get(), A);
      if (a.curves.size() != first.curves.size() || a.points.size() != first.points.size()) return string("differs"); return string(); });
    if (s.a.kind == Sur::Net && !l.closed) step(out, "in-two-halves", [&] {
      VekSurLimits whole; A->GetLimits(whole);
      double u0, v0, u1, v1; whole.GetExtremities(u0, v0, u1, v1);
      // The cut is off the middle, at 37% of the first parameter: a range of 0 to 10 splits at
      // 3.7. The two halves share that border, and their lengths must add up to the undivided
      // line.
      const double um = u0 + 0.37 * (u1 - u0);
      double sum = 0; vector<P> ends; int n = 0, np = 0;
      for (int k = 0; k < 2; ++k) {
        VekSurLimits half(k ? um : u0, v0, k ? u1 : um, v1, A->GetParamReference());
        std::unique_ptr<VekIntersectionSurSur> o(VekCreateIntersection(f, rules, A, B, VekSkillUnrun));
        o->SetLimits(&half, nullptr); o->Run();
        Answer a = read(o.get(), A); if (show) print(a);
        for (auto& c : a.curves) sum += c.length, ends.push_back(c.p.front()), ends.push_back(c.p.back()), ++n;
        np += a.points.size();
      }
      double whole1 = 0; for (auto& c : first.curves) whole1 += c.length;
      if (std::fabs(sum - whole1) > 0.02 + 2e-3 * whole1) { snprintf(b, 600, "%.5g for %.5g (%d curves, %d places)", sum, whole1, n, np); return string(b); }
      return string(); });
  } else if (j.find("MISSING") == string::npos) return "";
  // The plane crosses the contact line at mid, so the three surfaces should share exactly that
  // point.
  step(out, "three-surfaces", [&] {
    std::unique_ptr<VekIntersectionTriSur> o(VekCreateIntersectionTriSur(f, rules, A, B, cut, VekSkillRunNow));
    int n = 0; double off = 0;
    while (o->NextPoint()) { P p; o->GetCartesianPoint()->GetCoord(p); off = std::max(off, p.DistanceTo(mid)); ++n; }
    if (!n) return string("none");
    if (n != 1 || off > near) { snprintf(b, 600, "%d points, %.4g away", n, off); return string(b); }
    return string(); });
  // Cuts each surface with the small plane and intersects the two sections, which should touch
  // where the surfaces do. Touching curves may be reported as a stretch or as a few neighbouring
  // points, so an overlap passes and so do up to four points.
  step(out, "sections-touch", [&] {
    std::unique_ptr<VekIntersectionSurSur> x(VekCreateIntersection(f, rules, A, cut, VekSkillRunNow)), y(VekCreateIntersection(f, rules, B, cut, VekSkillRunNow));
    vector<VekEdgeCurve*> p, q;
    while (x->NextCurve()) p.push_back(x->GetEdgeCurve());
    while (y->NextCurve()) q.push_back(y->GetEdgeCurve());
    if (p.empty() || q.empty()) return string("no section");
    int n = 0, c = 0; double off = 1e300;
    for (auto* e : p) for (auto* g : q) {
      std::unique_ptr<VekIntersectionCrvCrv> o(VekCreateIntersection(f, rules, static_cast<VekCurve*>(e), static_cast<VekCurve*>(g), VekSkillRunNow));
      n += o->GetNumberOfPoints(), c += o->GetNumberOfCurves();
      while (o->NextPoint()) { P z; o->GetCartesianPoint()->GetCoord(z); off = std::min(off, z.DistanceTo(mid)); }
    }
    if (!n && !c) return string("apart");
    if (n > 4) { snprintf(b, 600, "%d points", n); return string(b); }
    return string(); });
  step(out, "distance", [&] {
    std::unique_ptr<VekDistanceSurSur> o(VekCreateDistance(f, rules, A, B, VekAbsoluteMinDist, VekSkillRunNow));
    if (!o->NextPoint()) return string("none");
    // Surfaces in contact have distance zero; 0.0011 leaves room for the rounding accepted above.
    if (o->GetDistance() > 0.0011) { snprintf(b, 600, "%.4g", o->GetDistance()); return string(b); }
    return string(); });
  // By now the operators have gone with their scopes, so nothing here still holds on to the
  // configuration or the geometry.
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return head + out;
}
// One argument shows a single case in detail; two give a range for runAll. The address space is
// capped at about 6 GB first, so that a case that runs wild fails to allocate instead of using up
// the machine.
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { show = true; one(atoi(v[1])); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, one);
}

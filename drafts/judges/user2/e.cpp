// Neighbours: do the contacts of two faces that share an edge meet there? And is the line the same with operands exchanged, or the model moved? e FROM TO | e N
#include "scenes2.h"
// Checks that a contact line does not depend on how the question is put. Once the first answer is
// judged right, it is compared with the answer for exchanged operands, and then with the answers
// on two parts of the first surface that share an edge, split once in each parameter direction.
// The parts must add up to the whole line and their ends must meet on the shared edge. The verdict
// on the first answer only decides whether these comparisons run; the returned text holds their
// complaints alone.
constexpr int kVariants = 3;
static const char* kNames[kVariants] = {"typed", "typed-turned", "exact"};
static string one(int q, bool show) {
  // Both scene tables joined, filled on the first call and kept for the later ones.
  static vector<Make> all; if (all.empty()) { for (Make m : kScenes) all.push_back(m); for (Make m : kScenes2) all.push_back(m); }
  const int base = q / kVariants, v = q % kVariants;
  Rng r(base + 99);
  const double L = r.of({5.0, 20.0, 100.0, 350.0, 1200.0, 5000.0, 20000.0, 100000.0});
  const int d = r.of({3, 3, 4, 5});
  Scene s = all[base % all.size()](r, L);
  // Without an expected line there is nothing to split, and regions have no line ends to match.
  if (s.want.lines.empty() || s.want.regions) return "";
  Motion m;
  if (v == 1) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = v < 2 ? d : 99;
  if (v < 2 && rounding(s.a, m, digits) > 0.0009) return "";
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface *a = build(f, s.a, m, digits), *c = build(f, s.b, m, digits);
  // A copy of the expectation, moved along with the surfaces so that judge() compares in the same
  // position.
  Want w = s.want;
  for (auto* ls : {&w.lines, &w.may}) for (Line& l : *ls) for (P& p : l.p) p = m(p);
  gSamples = 600;
  const Answer x = ask(f, rules, a, c), y = ask(f, rules, c, a);
  const string j0 = judge(x, w);
  string j; char b[300];
  snprintf(b, 300, "%d %s L%g %s%d off%d %.3fs | ", q, s.name.c_str(), L, kNames[v], v < 2 ? d : 0, 0, x.seconds);
  const string head = b;
  if (show) printf("%s%s\n", head.c_str(), j0.c_str()), print(x);
  if (j0.find("MISSING") == string::npos && j0.find("EXTRA") == string::npos && j0.find("TWICE") == string::npos && x.error.empty()) {
    double worst = 0;
    // Takes every twentieth point of the first answer, finds the nearest path in the exchanged
    // one, and keeps the largest of these distances. At L = 100 it may reach 0.004.
    for (const Told& t : x.curves) for (size_t i = 0; i < t.p.size(); i += 20) { double e = 1e300; for (const Told& u : y.curves) e = std::min(e, toPath(t.p[i], u.p)); worst = std::max(worst, e); }
    if (x.curves.size() != y.curves.size()) { snprintf(b, 300, "MISSING exchanged: %zu curves for %zu ", y.curves.size(), x.curves.size()); j += b; }
    else if (worst > 0.003 + 1e-5 * L) { snprintf(b, 300, "EXTRA exchanged: %.3g aside ", worst); j += b; if (show) print(y); }
    double u0, v0, u1, v1; a->GetLimits().GetExtremities(u0, v0, u1, v1);
    for (int dir = 0; dir < 2; ++dir) {  // faces on both sides of an edge
      // Splits at 37% of the range, u in the first pass and v in the second, so the border rarely
      // falls on a symmetry of the scene.
      const double at = 0.37, um = u0 + at * (u1 - u0), vm = v0 + at * (v1 - v0);
      vector<P> ends[2]; int n[2] = {0, 0}; double len = 0;
      for (int k = 0; k < 2; ++k) {
        const VekSurLimits part = dir ? VekSurLimits(u0, k ? vm : v0, u1, k ? v1 : vm, a->GetParamReference()) : VekSurLimits(k ? um : u0, v0, k ? u1 : um, v1, a->GetParamReference());
        std::unique_ptr<VekIntersectionSurSur> o(VekCreateIntersection(f, rules, a, c, VekSkillUnrun));
        // SetLimits gets the address of a copy because part is const; the limits must be in place
        // before Run.
        VekSurLimits copy = part; o->SetLimits(&copy, nullptr); o->Run();
        const Answer h = read(o.get(), a);
        if (show) { printf(" part %d %d\n", dir, k); print(h); }
        n[k] = h.curves.size();
        for (const Told& t : h.curves) {
          len += t.length;
          for (const P& e : {t.p.front(), t.p.back()}) {
            VekSurParam g; a->InvertPoint(e, g);
            // on the common edge?
            VekCurve* edge = a->CreateIsoParametricCurve(dir ? 2 : 1, a->CreateParam(um, vm), f);
            // Only ends that lie on the border between the parts are kept, sorted by part; the
            // line's natural ends elsewhere need no partner.
            VekCrvParam where; if (edge && edge->InvertPoint(e, where)) ends[k].push_back(e);
          }
        }
      }
      double whole = 0; for (const Told& t : x.curves) whole += t.length;
      // A line that runs along the border may be found by both parts, so about twice the length
      // passes as well: for 100, either within 1.05 of it or between 190 and 210. Only then are
      // the ends compared: equal in number, and each of the first part within 0.003 of one of the
      // second.
      if (std::fabs(len - whole) > 0.05 + 0.01 * whole && !(len > 1.9 * whole && len < 2.1 * whole)) { snprintf(b, 300, "MISSING parts %.4g of %.4g ", len, whole); j += b; }
      else if (ends[0].size() != ends[1].size()) { snprintf(b, 300, "EXTRA ends %zu and %zu on the common edge ", ends[0].size(), ends[1].size()); j += b; }
      else for (const P& p : ends[0]) { double e = 1e300; for (const P& o : ends[1]) e = std::min(e, p.DistanceTo(o)); if (e > 0.003) { snprintf(b, 300, "EXTRA ends %.3g apart ", e); j += b; } }
    }
  }
  if (show) puts(j.c_str());
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return head + j;
}
// Caps the address space, then shows one case or hands a range to runAll, with a lambda that fixes
// show to false.
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

// u FROM TO: asks questions; u N: shows one. Question = (scene, variant).
#include "scenes4.h"
constexpr int kVariants = 6;
static const char* kNames[kVariants] = {"typed", "typed-swapped", "typed-turned", "exact", "exact-turned", "typed-turned-swapped"};
// Question q is a base and one of six variants: q = 17 gives base 2 and variant 5, typed, turned
// and swapped. The scene is built from the base's seed, both surfaces are made with the variant's
// motion and digits, and the answer is judged against the scene's wants, moved in the same way.
static string one(int q, bool show) {
  const int base = q / kVariants, v = q % kVariants;
  const int kind = base % static_cast<int>(kScenes4.size());
  Rng r(base + 1);
  const double L = r.of({1.0, 5.0, 20.0, 100.0, 350.0, 1200.0, 5000.0, 20000.0, 100000.0});
  // Drawn for the exact variants too, so that the scene after it gets the same random values in
  // all six.
  const int d = r.of({2, 3, 3, 3, 4, 4, 5, 6});
  Scene s = kScenes4[kind](r, L);
  const bool isTurned = v == 2 || v >= 4, isTyped = v < 3 || v == 5, isSwapped = v == 1 || v == 5;
  Motion m;
  if (isTurned) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = isTyped ? d : 99;
  char b[300];
  const double off = rounding(s.a, m, digits);
  // Shortened digits that shift the sheet this far would make the wants, derived from the exact
  // form, no longer fit, so the question is passed over.
  if (isTyped && off > 0.0009) return "";
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface *a = build(f, s.a, m, digits), *c = build(f, s.b, m, digits);
  if (!a || !c) { snprintf(b, 300, "%d %s NULL", q, s.name.c_str()); return b; }
  Want w = s.want;
  // The wants are given in the scene's own coordinates and must follow the motion that build
  // applies to the surfaces.
  for (auto* ls : {&w.lines, &w.may}) for (Line& l : *ls) for (P& p : l.p) p = m(p);
  for (auto* ls : {&w.spots, &w.maySpots}) for (Spot& p : *ls) p.p = m(p.p);
  // Printed and flushed before the question is asked, so the input can be seen even if the call
  // crashes or hangs.
  if (show) { const Sur& n = s.b; printf("%s kind %d o (%g %g %g) r %.10g r2 %g slope %g l %g %g %g %g z(%g %g %g) x(%g %g %g)\n", s.name.c_str(), n.kind, n.o[0], n.o[1], n.o[2], n.r, n.r2, n.slope, n.l[0], n.l[1], n.l[2], n.l[3], n.z[0], n.z[1], n.z[2], n.x[0], n.x[1], n.x[2]); for (double t : s.a.ku.flat) printf("%g ", t); puts(""); for (double t : s.a.kv.flat) printf("%g ", t); puts(""); for (const P& p : s.a.c) printf("(%g %g %g) ", p[0], p[1], p[2]); puts(""); fflush(stdout); }
  const Answer x = isSwapped ? ask(f, rules, c, a) : ask(f, rules, a, c);
  const string j = judge(x, w);
  snprintf(b, 300, "%d %s L%g %s%d off%.1e %.3fs | ", q, s.name.c_str(), L, kNames[v], isTyped ? d : 0, off, x.seconds);
  if (show) {
    printf("%s%s\n", b, j.c_str()), print(x);
    for (const Line& l : w.lines) printf("  wanted: line (%.4f %.4f %.4f) by (%.4f %.4f %.4f) to (%.4f %.4f %.4f) w %.4g%s\n", l.p[0][0], l.p[0][1], l.p[0][2], l.p[l.p.size()/2][0], l.p[l.p.size()/2][1], l.p[l.p.size()/2][2], l.p.back()[0], l.p.back()[1], l.p.back()[2], l.w, l.closed ? " closed" : "");
    for (const Spot& l : w.spots) printf("  wanted: place (%.4f %.4f %.4f) w %.4g\n", l.p[0], l.p[1], l.p[2], l.w);
    if (w.regions) printf("  wanted: region\n");
    const Sur& n = s.a;
    printf("  degrees %d x %d, points %d x %d\n", n.ku.p, n.kv.p, count(n.ku), count(n.kv));
    // With NET set in the environment, the control points are printed as they were typed, after
    // the motion, with a semicolon closing each row.
    if (getenv("NET")) { for (double t : n.ku.flat) printf("%g ", t); puts(""); for (double t : n.kv.flat) printf("%g ", t); puts(""); for (size_t i = 0; i < n.c.size(); ++i) { const P p = typed(m(n.c[i]), digits); printf("  (%.10g, %.10g, %.10g)%s\n", p[0], p[1], p[2], (i + 1) % count(n.kv) ? "" : " ;"); } }
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  // With a single argument the text that one returns is dropped, as one has already printed it.
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), n > 3 ? atoi(v[3]) : 1, [](int q) { return one(q, false); }, 3);
}

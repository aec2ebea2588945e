// A wall, strip or pipe is built on a contact line, and cut again. w FROM TO | w N
#include "scenes3.h"
constexpr int kVariants = 3;
static const char* kNames[kVariants] = {"typed", "typed-turned", "exact"};
// Finds the contact lines of a scene, raises a wall through each, and cuts that wall with both
// surfaces. Each cut should give the contact line again, so the first answer serves as the measure
// for the later ones.
static string one(int q, bool show) {
  static vector<Make> all; if (all.empty()) { for (Make m : kScenes) all.push_back(m); for (Make m : kScenes2) all.push_back(m); for (Make m : kScenes3) all.push_back(m); }
  const int base = q / kVariants, v = q % kVariants;
  Rng r(base + 1999);
  const double L = r.of({20.0, 100.0, 350.0, 1200.0, 5000.0, 20000.0, 100000.0});
  const int d = r.of({3, 3, 4, 5});
  Scene s = all[base % all.size()](r, L);
  // The check needs a line to build on, and scenes that want a region are left out.
  if (s.want.lines.empty() || s.want.regions) return "";
  Motion m;
  if (v == 1) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = v < 2 ? d : 99;
  if (v < 2 && rounding(s.a, m, digits) > 0.0009) return "";
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface *a = build(f, s.a, m, digits), *c = build(f, s.b, m, digits);
  Want w = s.want;
  for (auto* ls : {&w.lines, &w.may}) for (Line& l : *ls) for (P& p : l.p) p = m(p);
  string j; char b[300]; double sec = 0;
  Answer x;
  vector<VekEdgeCurve*> edges;
  try {
    std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(f, rules, a, c, VekSkillRunNow));
    while (op->NextCurve()) edges.push_back(op->GetEdgeCurve());
    // Collecting the edges has moved the operator to its end, so it is rewound before read goes
    // through the results again.
    op->BeginningCurve(); op->BeginningPoint();
    x = read(op.get(), a);
  } catch (const VekError::ThrowSmartPtr& e) { x.error = "error"; }
  const string j0 = judge(x, w);
  if (show) printf("%s\n", j0.c_str()), print(x);
  // Walls are tried only if the first answer holds no complaint; on a wrong line their results
  // would say nothing new.
  if (j0.find("MISSING") == string::npos && j0.find("EXTRA") == string::npos && j0.find("TWICE") == string::npos && x.error.empty()) {
    const V3 up = m.turn(V3(0, 0, 1));
    const double h = L * 0.05;
    size_t i = 0;
    for (VekEdgeCurve* e : edges) {
      // The index pairs each edge with its told curve, so it must advance before any continue, or
      // a skipped line would shift all later pairs.
      const Told& told = x.curves[i++];
      if (told.length < 0.02 * L) continue;
      // straight up from the line; a line that itself leads up gets none
      V3 t = told.p[60] - told.p[40]; t.Normalize();
      // Above 0.9 the line's middle runs within about 26 degrees of upright, where a wall swept
      // upward would be a thin sliver.
      if (std::fabs(t * up) > 0.9) continue;
      // An error on one wall is noted, and the loop goes on with the next edge.
      try {
        // The wall reaches h below and above the line, so the contact runs along its middle and
        // not on its border.
        VekSurface* wall = f->CreateTabulatedCylinder(e, e->GetLimits(), VekMathDirection(up), -h, h);
        if (!wall) { j += "MISSING wall "; continue; }
        for (VekSurface* with : {c, a}) {
          const Answer y = ask(f, rules, wall, with);
          sec = std::max(sec, y.seconds);
          if (show) printf(" wall with %s\n", with == a ? "first" : "second"), print(y);
          double lost = 0, extra = 0; int n = 0;
          // Every eighth sample must have a cut nearby, within 1.52 for L = 5000. The line counts
          // as missing when more than one sample in twenty has none.
          for (size_t k = 0; k < told.p.size(); k += 8, ++n) { double g = 1e300; for (const Told& o : y.curves) g = std::min(g, toPath(told.p[k], o.p)); if (g > 0.02 + 3e-4 * L) ++lost; }
          double len = 0; for (const Told& o : y.curves) { len += o.length; int away = 0; for (const P& p : o.p) if (toPath(p, told.p) > 0.02 + 3e-4 * L) ++away; extra += o.length * away / o.p.size(); }
          const bool flat = s.b.kind == Sur::Plane;
          if (!y.error.empty()) j += y.error;
          if (lost * 20 > n) { snprintf(b, 300, "MISSING %.0f%% of the wall's foot on the %s ", 100 * lost / n, with == a ? "first" : "second"); j += b; }
          else if (flat && len > 1.05 * told.length + 0.1) { snprintf(b, 300, "TWICE foot %.3g for %.3g on the %s ", len, told.length, with == a ? "first" : "second"); j += b; }
          // An upright wall should meet the surfaces in curves, so a region is an error.
          if (y.regions) j += "EXTRA region ";
        }
        // a level a little higher: the same line, raised
        if (s.b.kind == Sur::Plane && s.name.find("handle-under") == string::npos) {
          // Raising by h / 2 stays inside the wall, which ends at h. The shift is made before the
          // motion, so it goes along the scene's own z, the direction that becomes up.
          Sur high = s.b; high.o = high.o + V3(0, 0, h / 2);
          const Answer y = ask(f, rules, wall, build(f, high, m, 99));
          double len = 0; for (const Told& o : y.curves) len += o.length;
          if (std::fabs(len - told.length) > 0.01 * told.length + 0.01) { snprintf(b, 300, "MISSING raised line %.4g for %.4g ", len, told.length); j += b; }
        }
      } catch (const VekError::ThrowSmartPtr& e2) { j += string("error ") + e2->GetMessageText().ConvertToChar(); }
    }
  }
  // This is the slowest cut of a wall with the two surfaces; the first question and the raised
  // level are not timed here.
  if (sec > 2) j += "slow ";
  snprintf(b, 300, "%d %s L%g %s%d off%d %.3fs | ", q, s.name.c_str(), L, kNames[v], v < 2 ? d : 0, 0, sec);
  if (show) printf("%s%s\n", b, j.c_str());
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

// chimneys, wells and masts: upright pipes (and boxes' planes) through roofs and ground, free or touching a ridge, patch border or edge
#include "scenes5.h"
static string one(int q, bool show) {
  Rng r(q + 5000);
  const double L = r.of({10.0, 100.0, 1000.0, 20000.0}); const int ground = r.n(0, 3), n = r.of({2, 4, 5});
  vector<std::pair<double, int>> in; for (int i = 1; i < n; ++i) in.push_back({L * i / n, 1});
  const double R = L * r.of({0.05, 0.1, 0.2}), g = L / n * r.n(0, n), sl = r.of({0.3, 1.0});
  const bool touches = r.n(0, 3) > 0, isTyped = r.n(0, 1);
  const double x = touches ? g + (g > L / 2 ? -R : R) : L * r.in(0.3, 0.7), y = r.n(0, 1) ? L * r.in(0.3, 0.7) : L * 0.5;
  // heights by x: slope, folds at the knots, smooth waves; by y a bend
  vector<Term> fx; Knots ku;
  if (ground == 0) ku = knots(r.n(1, 3), 0, L, in), fx = mono(sl, 1);
  // The slope begins at sl and the folds add -2 sl and 2 sl in turn, so with sl 1 and n 4 it runs
  // 1, -1, 1, -1. A knot multiplicity equal to the degree p is what lets the surface bend sharply
  // there.
  if (ground == 1) { const int p = r.n(1, 2); auto k = in; for (auto& i : k) i.second = p; ku = knots(p, 0, L, k); for (int i = 1; i < n; ++i) fx.push_back({1, L * i / n, 1, (i % 2 ? -2 : 2) * sl}); fx.push_back({0, 0, 1, sl}); }
  // Here only the second derivative changes sign at a knot. Height and slope run on, which simple
  // knots of degree 2 can carry exactly.
  if (ground == 2) { ku = knots(2, 0, L, in); for (int i = 1; i < n; ++i) fx.push_back({1, L * i / n, 2, (i % 2 ? -2 : 2) * sl / L}); fx.push_back({0, 0, 2, sl / L}); }
  if (ground == 3) ku = knots(3, 0, L, in), fx = {{0, L / 2, 3, 2 * sl / L / L}, {0, L / 2, 1, -0.3 * sl}};
  const double ky = r.of({0.0, 0.5}) / L;
  const vector<Term> fy = mono(ky, 2, L / 2);
  Sur a = heights(ku, knots(r.n(2, 3), 0, L, r.n(0, 1) ? in : vector<std::pair<double, int>>{}), {{fx, kOne}, {kOne, fy}});
  // The ground stays well within 2 L of zero even at slope 1 with the bend in y, so the pipe
  // passes right through it and its ends play no part.
  Sur b = pipe(P(x, y, 0), V3(0, 0, 1), V3(cos(r.of({0.0, 0.5})), 0.2, 0), R, -2 * L, 2 * L);
  Want w; w.size = L; w.pieces = 20;
  Line l{{}, 0.01, true, false};
  // The expected curve is the circle lifted onto the ground's own formula, so it does not depend
  // on degree or knots. The small allowance in X keeps a circle that touches the border at 0 or L
  // from losing a point, and with it the closed flag, through rounding.
  for (int i = 0; i <= 400; ++i) { const double t = 2 * PI * i / 400, X = x + R * cos(t), Y = y + R * sin(t); if (X < -1e-9 * L || X > L * (1 + 1e-9) || Y < 0 || Y > L) { l.closed = false; continue; } l.p.push_back(P(X, Y, value(fx, X) + value(fy, Y))); }
  w.lines.push_back(l);
  VekGeoFactory* f = VekCreateOzmContainer(); VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  static const char* kk[] = {"slope", "folded-roof", "smooth-waves", "hill"};
  char t[300]; snprintf(t, 300, "%d pipe-through-%s-%s L%g %s off0 ", q, kk[ground], touches ? "touches-line" : "free", L, isTyped ? "typed3" : "exact0");
  if (show) printf("%s degree %d x %d n %d o (%g %g) R %g knot %g\n", t, a.ku.p, a.kv.p, n, x, y, R, g), fflush(stdout);
  gSamples = 600;
  const Answer ans = ask(f, rules, build(f, a, Motion(), isTyped ? 3 : 99), build(f, b, Motion(), 99));
  if (show) print(ans);
  VekSoftwareConfigurationRelease(rules, nullptr); VekCloseOzmContainer(f);
  string s = t; snprintf(t, 300, "%.3fs | ", ans.seconds);
  return s + t + judge(ans, w);
}
int main(int n, char** v) {
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); }, 2);
}

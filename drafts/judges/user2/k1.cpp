// columns, domes, cones, balls and rings on a floor of one, four or many patches: circles that touch its inner lines or borders
#include "scenes5.h"
static string one(int q, bool show) {
  Rng r(q + 5);
  const double L = r.of({10.0, 100.0, 1000.0}); const int p = r.n(1, 3), n = r.of({1, 2, 4, 5});
  vector<std::pair<double, int>> in; for (int i = 1; i < n; ++i) in.push_back({L * i / n, 1});
  const double R = L * r.of({0.05, 0.1, 0.2}), g = L / n * r.n(0, n), q2 = R * 0.2;
  const int kind = r.n(0, 5); const bool touches = r.n(0, 3) > 0;
  // A touching circle has its centre one R from g, towards the middle of the floor, so it is
  // tangent to a patch line or border and stays inside. With L 10, n 4, g 7.5 and R 1, x becomes
  // 6.5 and the circle spans 5.5 to 7.5.
  const double x = touches ? g + (g > L / 2 ? -R : R) : L * r.in(0.3, 0.7), y = r.n(0, 1) ? L * r.in(0.3, 0.7) : L * 0.5 ;
  const P o(x, y, 0); static const char* kk[] = {"column", "dome", "cone-foot", "ball-sunk", "pipe-through", "ring-sunk"};
  Sur a = heights(knots(p, 0, L, in), knots(p, 0, L, in), {{kOne, mono(0, 0)}}), b;
  if (kind == 0) b = pipe(o, V3(0, 0, 1), V3(1, 0, 0), R, 0, L);
  if (kind == 1) b = ball(o, R), b.l[0] = 7;
  if (kind == 2) b = cone(o, V3(0, 0, 1), V3(1, 0, 0), R, 1.2, 0, R);
  // The centre lies 0.75 R up and the radius is 1.25 R, so the floor cuts the ball at sqrt(1.5625
  // - 0.5625) R, which is exactly R again.
  if (kind == 3) b = ball(o + V3(0, 0, R * 0.75), R * 1.25);
  if (kind == 4) b = pipe(o, V3(0, 0, 1), V3(1, 0, 0), R, -L, L);
  if (kind == 5) b = ring(o + V3(0, 0, q2), V3(0, 0, 1), V3(1, 0, 0), R, q2);
  Want w; w.size = L; w.pieces = 12;
  // All six kinds meet the floor in the same circle. The ring's tube only rests on it, with a gap
  // growing as d squared / (2 q2), so its tolerance comes from that curvature.
  w.lines.push_back(circle(o, V3(1, 0, 0), V3(0, 1, 0), R, kind == 5 ? band(0.5 / q2) : 0.01));
  VekGeoFactory* f = VekCreateOzmContainer(); VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  char t[300]; snprintf(t, 300, "%d %s-%s L%g typed3 off0 ", q, kk[kind], touches ? "touches-line" : "free", L);
  if (show) printf("%s p %d n %d o (%g %g) R %g\n", t, p, n, x, y, R), fflush(stdout);
  const Answer ans = ask(f, rules, build(f, a, Motion(), 99), build(f, b, Motion(), 99));
  if (show) print(ans);
  VekSoftwareConfigurationRelease(rules, nullptr); VekCloseOzmContainer(f);
  string s = t; snprintf(t, 300, "%.3fs | ", ans.seconds);
  return s + t + judge(ans, w);
}
int main(int n, char** v) {
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); }, 2);
}

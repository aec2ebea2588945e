// A measured terrain of N x N heights, rounded to one or two decimals, and levels that many of them have. dem N DEGREE DECIMALS
#include "scenes9.h"
int main(int, char** v) {
  const int n = atoi(v[1]), p = atoi(v[2]), d = atoi(v[3]); const double L = n * 5.0;
  vector<std::pair<double, int>> in; for (int i = 1; i < n - p; ++i) in.push_back({i * L / (n - p), 1});
  Sur a; a.ku = a.kv = knots(p, 0, L, in); const vector<double> x = coefs(a.ku, kT);
  for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) a.c.push_back(P(x[i], x[j], typed(8 * sin(x[i] / 60) * cos(x[j] / 45) + 3 * sin(x[i] / 23 + x[j] / 31), d)));
  VekGeoFactory* f = VekCreateOzmContainer(); VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface* s = build(f, a, Motion(), 99);
  for (double z : {0.0, 1.0, 2.5}) { const Answer w = ask(f, rules, s, build(f, level(z, 2 * L), Motion(), 99)); double len = 0; for (auto& t : w.curves) len += t.length; printf("%d x %d degree %d, %d decimals, level %g: %.2f s, %zu curves of %.1f, %zu places, %d regions %s\n", n, n, p, d, z, w.seconds, w.curves.size(), len, w.points.size(), w.regions, w.error.c_str()); fflush(stdout); }
}

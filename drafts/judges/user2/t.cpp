// Terrain from measured heights and levels that just reach something of it, judged by its own heights. t FROM TO | t N
#include "scenes2.h"
constexpr int kVariants = 4;
static const char* kNames[kVariants] = {"typed", "typed-swapped", "typed-turned", "exact-turned"};
// Question q is split into a base and a variant: q = 10 gives base 2 and variant 2. The seed
// depends on the base alone, so the four variants share one terrain. The terrain is sampled by
// evaluating an unturned surface, and the places found where it crosses the level are then looked
// for in the answer. The result is a label followed by the complaints.
static string one(int q, bool show) {
  const int base = q / kVariants, v = q % kVariants;
  Rng r(base + 4242);
  const int kind = base % 5;  // 0, 1 facets; 2 smooth with equal heights; 3 summit; 4 pass
  const double d = r.of({1.0, 5.0, 10.0, 50.0, 500.0, 5000.0});
  // The extra p - 1 points keep the number of spans, n - p, between 3 and 8 for each degree.
  const int p = kind < 2 ? 1 : r.n(2, 4), n = r.n(4, 9) + (p > 1 ? p - 1 : 0);
  const double L = d * (n - p);
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - p; ++i) inner.push_back({i * d, 1});
  Scene s{kind < 2 ? "measured-facets" : kind == 2 ? "smooth-with-equal-heights" : kind == 3 ? "summit-just-reached" : "pass-just-reached", {}, {}, wants(L)};
  s.a.ku = s.a.kv = knots(p, 0, L, inner);
  const vector<double> x = coefs(s.a.ku, kT);
  const double step = d * r.of({0.05, 0.2});
  const int most = kind == 1 ? 4 : kind == 0 ? 2 : 5;
  vector<double> h(n * n);
  // Whole multiples of step make equal heights common, and with them corners, edges and facets
  // that lie exactly in the level 0.
  for (double& z : h) z = step * r.n(-most, most);
  for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) s.a.c.push_back(P(x[i], x[j], h[i * n + j]));
  // For odd bases this folds part of the negative heights upward, so that the terrain can touch
  // the level from above without crossing it.
  if (kind == 2) for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) if (i % 4 < 3 && j < n / 2 + 1 && r.n(0, 0) == 0 && base % 2) s.a.c[i * n + j][2] = std::fabs(s.a.c[i * n + j][2]);
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  const Motion still;
  // This reference copy has neither motion nor shortened digits, so the expected places don't
  // depend on the variant.
  VekSurface* flat = build(f, s.a, still, 99);
  auto height = [&](double u, double w) { return flat->EvalPoint(flat->CreateParam(u, w))[2]; };
  double z0 = 0; P special(-1, -1, 0); double wSpecial = 0;
  if (kind >= 3) {  // climb to a summit, or find a pass, and type the height
    bool found = false;
    // Up to 40 random starts, each with up to 40 Newton steps towards a point of zero slope. A
    // start is given up when the determinant is zero or the path comes within 2% of the border.
    for (int t = 0; t < 40 && !found; ++t) {
      double u = L * r.in(0.1, 0.9), w = L * r.in(0.1, 0.9);
      for (int k = 0; k < 40; ++k) {
        VekSurEvalLocal* dummy = nullptr; (void)dummy;
        V3 su, sv, suu, suv, svv; const VekSurParam at = flat->CreateParam(u, w);
        flat->EvalFirstDeriv(at, su, sv), flat->EvalSecondDeriv(at, suu, suv, svv);
        const double a = suu[2], b = suv[2], c = svv[2], det = a * c - b * b;
        if (!det) break;
        // A step is cut to at most 0.2 * d, so a nearly singular matrix can't throw the point far
        // away: len = 2 * d gives cut = 0.1.
        const double du = -(c * su[2] - b * sv[2]) / det, dw = -(a * sv[2] - b * su[2]) / det, len = std::hypot(du, dw), cut = std::min(1.0, 0.2 * d / std::max(len, 1e-300));
        u += du * cut, w += dw * cut;
        if (u < 0.02 * L || w < 0.02 * L || u > 0.98 * L || w > 0.98 * L) break;
        if (len < 1e-12 * L) {
          // A positive determinant admits a lowest point as well as a top; a negative one is a
          // pass. The limit is scaled by (step / d²)², so nearly flat places are refused at any
          // size. The determinant over the sum of the entries never exceeds the smaller curvature,
          // which makes the band wide enough for the flattest direction.
          if (kind == 3 ? det > 1e-4 * step * step / d / d / d / d : det < -1e-4 * step * step / d / d / d / d) found = true, special = P(u, w, 0), wSpecial = band(std::fabs(det) / (std::fabs(a) + std::fabs(c) + std::fabs(b)) / 2);
          break;
        }
      }
    }
    if (!found) { VekCloseOzmContainer(f); return ""; }
    z0 = typed(height(special[0], special[1]), v < 3 ? 3 : 99);
  }
  // The zeros along the lines of a grid.
  struct Zero { P p; double slope; };
  // The slope of a zero is the height change per unit of length along its grid edge; it later sets
  // how far a curve may lie from it.
  vector<Zero> zeros; vector<P> level0;  // level0: places in the plane that must be told
  int flats = 0;
  // Facets are sampled at their own corners, so g holds the typed heights. Smooth sheets get 12
  // steps per span.
  const int M = kind < 2 ? n - 1 : 12 * (n - p);
  vector<double> g((M + 1) * (M + 1));
  for (int i = 0; i <= M; ++i) for (int j = 0; j <= M; ++j) g[i * (M + 1) + j] = height(L * i / M, L * j / M) - z0;
  const double far = 0.003;
  auto edge = [&](int i, int j, int k, int l) {
    double a = g[i * (M + 1) + j], b = g[k * (M + 1) + l];
    // On facets an edge with both ends in the level lies in it entirely, and its middle is noted.
    // This test must come before the next one, which drops edges with an end too near the level to
    // tell.
    if (kind < 2 && std::fabs(a) < 1e-9 && std::fabs(b) < 1e-9) { level0.push_back(P(L * (i + k) / 2 / M, L * (j + l) / 2 / M, z0)); return; }
    if (std::fabs(a) < far || std::fabs(b) < far || (a > 0) == (b > 0)) return;
    double lo = 0, hi = 1; const double a0 = a;
    // Fifty halvings close in on the crossing; lo keeps the side that has the sign of the first
    // end.
    for (int t = 0; t < 50; ++t) { const double m = (lo + hi) / 2, z = height(L * (i + (k - i) * m) / M, L * (j + (l - j) * m) / M) - z0; ((z > 0) == (a0 > 0) ? lo : hi) = m; }
    zeros.push_back({P(L * (i + (k - i) * lo) / M, L * (j + (l - j) * lo) / M, z0), std::fabs(a - b) / (L / M)});
  };
  for (int i = 0; i <= M; ++i) for (int j = 0; j <= M; ++j) {
    if (i < M) edge(i, j, i + 1, j);
    if (j < M) edge(i, j, i, j + 1);
    if (kind < 2 && std::fabs(g[i * (M + 1) + j]) < 1e-9) level0.push_back(P(L * i / M, L * j / M, z0));
    // A facet with all four corners at zero lies wholly in the level, so the answer must contain a
    // region.
    if (kind < 2 && i < M && j < M && std::fabs(g[i * (M + 1) + j]) + std::fabs(g[(i + 1) * (M + 1) + j]) + std::fabs(g[i * (M + 1) + j + 1]) + std::fabs(g[(i + 1) * (M + 1) + j + 1]) < 1e-9) ++flats;
  }
  Motion m;
  if (v >= 2) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = v < 3 ? 3 : 99;
  s.b = level(z0, 3 * L);
  VekSurface *a = build(f, s.a, m, digits), *c = build(f, s.b, m, 99);
  const double t0 = 0; (void)t0;
  Answer ans = v == 1 ? ask(f, rules, c, a) : ask(f, rules, a, c);
  string j = ans.error; char b[300];
  // finer samples for long lines
  const V3 up = m.turn(V3(0, 0, 1)); const P o = m(P(0, 0, z0));
  int lost = 0, twice = 0, off = 0, lostFlat = 0; P ex, exFlat;
  const double fine = 0.004 * L / 10 + 0.002;
  for (const Zero& z : zeros) {
    // A shallow crossing may shift far sideways for a small error in height, so the allowance
    // grows as the slope falls. More than two curves within it count as a repeat, as two may
    // simply meet there.
    double best = 1e300; int n2 = 0; const double w = 0.002 / z.slope + 2e-3 * d + 0.002;
    for (const Told& t : ans.curves) { const double e = toPath(m(z.p), t.p); best = std::min(best, e); n2 += e < w; }
    if (best > w + 0.01 * d) ++lost, ex = z.p; else if (n2 > 2) ++twice;
  }
  for (const P& z : level0) {
    double best = 1e300;
    for (const Told& t : ans.curves) best = std::min(best, toPath(m(z), t.p));
    for (const P& t : ans.points) best = std::min(best, t.DistanceTo(m(z)));
    if (best > 0.02 * d + 0.05) ++lostFlat, exFlat = z;
  }
  // Each curve adds at most one for leaving the level, because of the break, and one more for its
  // gap.
  for (const Told& t : ans.curves) { for (const P& p : t.p) if (std::fabs((p - o) * up) > 0.0015) { ++off; if (show) printf("  off by %.4f at (%.4f %.4f %.4f), curve of %.3f\n", (p - o) * up, p[0], p[1], p[2], t.length); break; } if (t.gap > 0.0025) ++off; }
  if (lost) { snprintf(b, 300, "MISSING %d of %zu places of shores (%g %g) ", lost, zeros.size(), ex[0], ex[1]); j += b; }
  if (lostFlat) { snprintf(b, 300, "MISSING %d of %zu level places (%g %g) ", lostFlat, level0.size(), exFlat[0], exFlat[1]); j += b; }
  // Repeats are reported only above one in twenty: with 100 zeros it takes six.
  if (twice * 20 > static_cast<int>(zeros.size())) j += "TWICE ";
  if (off) j += "EXTRA off the level ";
  if (flats && !ans.regions) j += "MISSING region ";
  // Smooth sheets with equal heights are left out, because a block of zero control points can make
  // a level area that flats doesn't count.
  if (!flats && kind != 2 && ans.regions) j += "EXTRA region ";
  if (kind == 3) {
    bool place = false, loop = false;
    for (const P& t : ans.points) place |= t.DistanceTo(m(special)) < wSpecial + fine + 0.3 * d * 0 || std::fabs((t - m(P(special[0], special[1], z0))).Norm()) < wSpecial + fine;
    for (const Told& t : ans.curves) loop |= toPath(m(P(special[0], special[1], z0)), t.p) < wSpecial + fine;
    if (!place && !loop) j += "MISSING summit ";
    // A summit must be told as a point. A curve close by without a point is reported as a loop,
    // and neither as a missing summit.
    if (!place && loop) j += "TWICE loop for the summit ";
  }
  if (ans.seconds > 2) j += "slow ";
  snprintf(b, 300, "%d %s L%g %s%d off%d %.3fs | ", q, s.name.c_str(), d, kNames[v], v < 3 ? 3 : 0, 0, ans.seconds);
  if (show) {
    printf("%s%s\n", b, j.c_str()), print(ans);
    printf("  level %g, degree %d, heights of %d x %d, %g apart; special (%.6f %.6f) height %.7f w %g\n", z0, p, n, n, d, special[0], special[1], kind >= 3 ? height(special[0], special[1]) : 0, wSpecial);
    for (int i = 0; i < n; ++i) { for (int k = 0; k < n; ++k) printf(" %7g", s.a.c[i * n + k][2]); puts(""); }
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
int main(int n, char** v) {
  gSamples = 500;
  struct rlimit lim = {6000000000ul, 6000000000ul};
  // The address space is capped at 6 GB, so a runaway allocation fails instead of draining the
  // machine.
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

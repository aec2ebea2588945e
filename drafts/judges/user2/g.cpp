// Smooth typed ground against planes, balls, pipes, cones and rings that cross it, or just reach it somewhere; judged by signed distances. g FROM TO | g N
#include "scenes2.h"
// Builds random smooth spline grounds, crosses them with one exact surface, and checks the
// intersection operator against the zeros of a signed distance. A question number gives the model.
// Where touching is drawn, the cutter is shifted or resized until it meets the ground at a
// stationary point of the distance. Sign changes on a fine grid then give places the answer's
// curves must pass through. These places are found on the unmoved model and carried through the
// motion just before they are compared.
constexpr int kVariants = 3;
static const char* kNames[kVariants] = {"typed", "typed-swapped", "typed-turned"};
// Limits are ignored, so the surface counts as endless. The plane needs unit, perpendicular x and
// y. On the cone rho = r + l cos(slope) and h = l sin(slope), so the two terms cancel there.
static double away(const Sur& s, const P& p) {  // signed distance
  const V3 d = p - s.o; const double h = d * s.z, rho = (d - s.z * h).Norm();
  switch (s.kind) {
    case Sur::Plane: return d * (s.x ^ s.y);
    case Sur::Ball: return d.Norm() - s.r;
    case Sur::Pipe: return rho - s.r;
    case Sur::Ring: return std::hypot(rho - s.r, h) - s.r2;
    case Sur::Cone: return (rho - s.r) * sin(s.slope) - h * cos(s.slope);
    default: return 0;
  }
}
// Seeding by q / 3 lets questions 6, 7 and 8 share one model and differ in how it is asked. An
// empty string means the drawn model was unfit. The motion's numbers are drawn last, because a
// draw made earlier for one variant alone would change its model.
static string one(int q, bool show) {
  const int base = q / kVariants, v = q % kVariants;
  Rng r(base + 31337);
  const double d = r.of({1.0, 5.0, 10.0, 50.0, 500.0, 5000.0});
  const int p = r.n(2, 4), n = r.n(4, 8) + p - 1; const double L = d * (n - p);
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - p; ++i) inner.push_back({i * d, 1});
  Scene s{"", {}, {}, wants(L)};
  s.a.ku = s.a.kv = knots(p, 0, L, inner);
  // These coefficients make x = u and y = w on the ground, so parameters are also places. With p =
  // 2, d = 10 and three spans they are 0, 5, 15, 25, 30.
  const vector<double> x = coefs(s.a.ku, kT);
  const double step = d * r.of({0.02, 0.1, 0.3});
  for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) s.a.c.push_back(P(x[i], x[j], typed(step * r.in(-3, 3), 3)));
  const int kind = r.n(0, 4); const bool touch = r.n(0, 3) > 0;
  const P c(L * r.in(0.2, 0.8), L * r.in(0.2, 0.8), 0);
  const V3 dir(r.in(-1, 1), r.in(-1, 1), kind == 0 ? 6 : r.in(-0.3, 0.3));
  const double R = L * r.of({0.2, 0.5, 1.5});
  if (kind == 0) s.b = plane(c, V3(1, 0, -dir[0] / 6), V3(0, 1, -dir[1] / 6), -3 * L, -3 * L, 3 * L, 3 * L);
  if (kind == 1) s.b = ball(c + V3(0, 0, R * r.of({1, -1})), R);
  if (kind == 2) s.b = pipe(c + V3(0, 0, R * r.of({1, -1})), dir, V3(0, 0, 1), R, -4 * L, 4 * L);
  if (kind == 3) s.b = ring(c + V3(0, 0, R * 0.2 * r.of({1, -1})), V3(dir[0] / 5, dir[1] / 5, 1), V3(1, 0, 0), R, R * 0.2);
  if (kind == 4) s.b = cone(c + V3(0, 0, R * r.of({1, -1})), dir, V3(0, 0, 1), R, 1.4, -4 * R, 4 * R);
  // plane() keeps x and y as given and leaves z alone; away() and the shift along z below need a
  // unit frame.
  if (kind == 0) { V3 a = s.b.x, b = s.b.y; a.Normalize(); b = b - a * (a * b); b.Normalize(); s.b.x = a, s.b.y = b, s.b.z = a ^ b; }
  static const char* kCut[] = {"plane", "ball", "pipe", "ring", "cone"};
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  const Motion still; VekSurface* flat = build(f, s.a, still, 99);
  auto at = [&](double u, double w) { return flat->EvalPoint(flat->CreateParam(u, w)); };
  auto F = [&](double u, double w) { return away(s.b, at(u, w)); };
  P special(-1, -1, 0); double wSpecial = 0; bool isPass = false;
  if (touch) {
    bool found = false;
    for (int t = 0; t < 20 && !found; ++t) {
      double u = L * r.in(0.1, 0.9), w = L * r.in(0.1, 0.9); const double e = 1e-3 * d;
      // Newton steps towards a point where the distance is stationary, with slopes and curvatures
      // from central differences. A step is cut to 0.2 d, and a start that nears the border is
      // given up.
      for (int k = 0; k < 40; ++k) {
        const double f0 = F(u, w), fu = (F(u + e, w) - F(u - e, w)) / 2 / e, fw = (F(u, w + e) - F(u, w - e)) / 2 / e;
        const double a = (F(u + e, w) - 2 * f0 + F(u - e, w)) / e / e, b2 = (F(u, w + e) - 2 * f0 + F(u, w - e)) / e / e, m = (F(u + e, w + e) - F(u + e, w - e) - F(u - e, w + e) + F(u - e, w - e)) / 4 / e / e, det = a * b2 - m * m;
        if (!std::isfinite(det) || !det) break;
        const double du = -(b2 * fu - m * fw) / det, dw = -(a * fw - m * fu) / det, len = std::hypot(du, dw), cut = std::min(1.0, 0.2 * d / std::max(len, 1e-300));
        u += du * cut, w += dw * cut;
        if (u < 0.03 * L || w < 0.03 * L || u > 0.97 * L || w > 0.97 * L) break;
        // kk is at most half the smaller curvature, so band(kk) errs on the wide side. Nearly flat
        // spots are refused, and a negative det means a saddle, where lines cross instead of a
        // lone touch.
        if (len < 1e-6 * d) { const double kk = std::fabs(det) / (std::fabs(a) + std::fabs(b2) + std::fabs(m)) / 2; if (kk > 0.01 * step / d / d) found = true, special = at(u, w), wSpecial = band(kk), isPass = det < 0; break; }
      }
    }
    if (!found) { VekCloseOzmContainer(f); return ""; }
    // Each change below lowers the distance by the same amount everywhere, so the stationary point
    // stays where it is and its distance becomes zero, up to the typing of the sizes.
    const double off = away(s.b, special);  // the cutter is made to reach it
    if (kind == 0) s.b.o = s.b.o + s.b.z * off;
    if (kind == 1 || kind == 2) s.b.r = typed(s.b.r + off, 3);
    if (kind == 3) s.b.r2 = typed(s.b.r2 + off, 3);
    if (kind == 4) s.b.r = typed(s.b.r + off / sin(s.b.slope), 3);
    if (s.b.r < 0.02 * L && kind) { VekCloseOzmContainer(f); return ""; }
    if (kind == 3 && (s.b.r2 < 0.01 * L || s.b.r2 > 0.9 * s.b.r)) { VekCloseOzmContainer(f); return ""; }
  }
  // The radius r + l cos(slope) vanishes at lowest; the cone stops 2% before its tip. With slope
  // 1.4 this cuts in once r is below about 0.69 R.
  if (kind == 4) { const double lowest = -s.b.r / cos(s.b.slope); s.b.l[0] = std::max(-4 * R, 0.98 * lowest); }
  s.name = string(touch ? isPass ? "pass-touches-" : "ground-touches-" : "ground-crosses-") + kCut[kind];
  vector<std::pair<P, double>> zeros; const int M = 10 * (n - p);
  vector<double> g((M + 1) * (M + 1));
  for (int i = 0; i <= M; ++i) for (int j = 0; j <= M; ++j) g[i * (M + 1) + j] = F(L * i / M, L * j / M);
  // Bisects a grid edge whose ends lie on opposite sides. Ends nearer than 0.003 are skipped, as
  // their sign is too weak to demand a line. The slope is kept with the place to set its
  // tolerance.
  auto edge = [&](int i, int j, int k, int l) {
    const double a = g[i * (M + 1) + j], b = g[k * (M + 1) + l], far = 0.003;
    if (std::fabs(a) < far || std::fabs(b) < far || (a > 0) == (b > 0)) return;
    double lo = 0, hi = 1;
    for (int t = 0; t < 40; ++t) { const double m = (lo + hi) / 2, z = F(L * (i + (k - i) * m) / M, L * (j + (l - j) * m) / M); ((z > 0) == (a > 0) ? lo : hi) = m; }
    const P o = at(L * (i + (k - i) * lo) / M, L * (j + (l - j) * lo) / M);
    // Turns height into length along the cone's side, the measure l[0] and l[1] use, and drops
    // places near or beyond the ends.
    if (kind == 4) { const double h = (o - s.b.o) * s.b.z / sin(s.b.slope); if (h < s.b.l[0] + 0.01 * L || h > s.b.l[1] - 0.01 * L) return; }
    zeros.push_back({o, std::fabs(a - b) / (L / M)});
  };
  for (int i = 0; i <= M; ++i) for (int j = 0; j <= M; ++j) { if (i < M) edge(i, j, i + 1, j); if (j < M) edge(i, j, i, j + 1); }
  Motion m;
  if (v == 2) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  VekSurface *a = build(f, s.a, m, v == 2 ? 5 : 99), *cc = build(f, s.b, m, 99);
  // Must come before ask(), which samples the told curves with this count.
  gSamples = 800;
  const Answer ans = v == 1 ? ask(f, rules, cc, a) : ask(f, rules, a, cc);
  string j = ans.error; char b[300];
  int lost = 0, twice = 0, off = 0; P ex;
  for (const auto& z : zeros) {
    // A height error of 0.002 shifts the line sideways by 0.002 / slope: slope 0.1 and d = 10 give
    // w = 0.042. Two curves may share a place, as at a joint; a third counts as twice.
    double best = 1e300; int n2 = 0; const double w = 0.002 / z.second + 2e-3 * d + 0.002; const P zp = m(z.first);
    for (const Told& t : ans.curves) { const double e = toPath(zp, t.p); best = std::min(best, e); n2 += e < w; }
    if (best > w + 0.02 * d) ++lost, ex = zp; else if (n2 > 2) ++twice;
  }
  for (const Told& t : ans.curves) if (t.gap > 0.0025) ++off;
  if (lost) { snprintf(b, 300, "MISSING %d of %zu places of lines (%g %g %g) ", lost, zeros.size(), ex[0], ex[1], ex[2]); j += b; }
  if (twice * 20 > static_cast<int>(zeros.size())) j += "TWICE ";
  if (off) j += "EXTRA gap ";
  if (ans.regions) j += "EXTRA region ";
  // A saddle lies on lines already checked above. An extremum needs a point of its own, though a
  // curve passing there is reported more mildly.
  if (touch && !isPass) {
    bool place = false, loop = false; const P sp = m(special); const double w = wSpecial + 1e-3 * d + 0.003;
    for (const P& t : ans.points) place |= t.DistanceTo(sp) < w;
    for (const Told& t : ans.curves) loop |= toPath(sp, t.p) < w;
    if (!place && !loop) j += "MISSING touching place "; else if (!place) j += "place-as-line ";
  }
  if (ans.seconds > 2) j += "slow ";
  snprintf(b, 300, "%d %s L%g %s3 off%d %.3fs | ", q, s.name.c_str(), L, kNames[v], 0, ans.seconds);
  if (show) {
    printf("%s%s\n", b, j.c_str()), print(ans);
    const P sp = m(special); printf("  degree %d, grid %d, special (%.6f %.6f %.6f) distance %.7f w %g, cutter r %.6f\n", p, n, sp[0], sp[1], sp[2], away(s.b, special), wSpecial, s.b.r);
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  // Children forked by runAll inherit this ceiling on address space, so a runaway allocation fails
  // in the child.
  setrlimit(RLIMIT_AS, &lim);
  // A single number runs in this process, with no fork and no time limit.
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

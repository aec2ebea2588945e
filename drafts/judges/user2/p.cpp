// Flat faces of typed roofs, hoppers and boxes: two of them share an edge, a corner, or nothing. p FROM TO | p N
#include "scenes3.h"
// Faces hold indices into one corner list, so faces that meet refer to the same corner, and equal
// indices are enough to find what they share.
struct Body { vector<P> v; vector<vector<int>> f; const char* name; };  // faces of 3 or 4 corners
static Body make(Rng& r, double L) {
  const double W = L, D = L * r.of({0.5, 0.8}), H = L * r.of({0.15, 0.4}), a = W * r.of({0.15, 0.3}), b = W * r.of({0.2, 0.3});
  switch (r.n(0, 3)) {
    case 0: return {{P(0, 0, 0), P(W, 0, 0), P(W, D, 0), P(0, D, 0), P(a, D / 2, H), P(W - b, D / 2, H)}, {{0, 1, 5, 4}, {2, 3, 4, 5}, {3, 0, 4}, {1, 2, 5}, {0, 3, 2, 1}}, "hip-roof"};
    case 1: return {{P(0, 0, 0), P(W, 0, 0), P(W, D, 0), P(0, D, 0), P(0, D / 2, H), P(W, D / 2, H)}, {{0, 1, 5, 4}, {2, 3, 4, 5}, {3, 0, 4}, {1, 2, 5}, {0, 3, 2, 1}}, "gable-roof"};
    // The upper rim is the floor rectangle shrunk to 0.4 about its middle: with W 100 it runs from
    // 30 to 70 in x. Parallel rims keep the four sides flat before rounding.
    case 2: { const double k = 0.4, x = W / 2, y = D / 2; return {{P(0, 0, 0), P(W, 0, 0), P(W, D, 0), P(0, D, 0), P(x - k * x, y - k * y, H), P(x + k * x, y - k * y, H), P(x + k * x, y + k * y, H), P(x - k * x, y + k * y, H)}, {{0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}, {4, 5, 6, 7}, {0, 3, 2, 1}}, "hopper"}; }
    default: return {{P(0, 0, 0), P(W, 0, 0), P(W, D, 0), P(0, D, 0), P(0, 0, H), P(W, 0, H), P(W, D, H), P(0, D, H)}, {{0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}, {4, 5, 6, 7}, {0, 3, 2, 1}}, "box"};
  }
}
static string one(int q, bool show) {
  Rng r(q + 9001);
  const double L = r.of({1.0, 5.0, 20.0, 100.0, 1200.0, 20000.0});
  Body b = make(r, L);
  const int d = r.of({2, 3, 3, 4, 6}), how = r.n(0, 2), kind = r.n(0, 3);  // kind: plane-net, net-plane, net-net, limited plane - net
  const Motion m = how == 0 ? Motion() : how == 1 ? motion(r.of({0.3, 1.1, 2.0}), 0, 0, V3(L * r.in(0, 3), L * r.in(0, 3), 0)) : motion(r.in(0, 6), r.in(0, 6), r.in(0, 6), V3(L, 2 * L, L));
  if (d == 2 && how == 2) return "";  // 0.005 off a plane
  // Rounding comes after the motion, because turning rounded corners would give them long decimals
  // again. It can push the fourth corner of a face off the plane of the others.
  for (P& p : b.v) p = typed(m(p), d);
  // The offset runs from 1 to nf - 1, so j never equals i: with nf 5, i 3 and offset 4, j is 2.
  const int nf = b.f.size(), i = r.n(0, nf - 1), j = (i + r.n(1, nf - 1)) % nf;
  // How flat are the faces, and how far is what they share?
  auto flatness = [&](const vector<int>& f) { if (f.size() < 4) return 0.0; const V3 n = (b.v[f[1]] - b.v[f[0]]) ^ (b.v[f[2]] - b.v[f[0]]); return std::fabs((b.v[f[3]] - b.v[f[0]]) * n) / n.Norm(); };
  // flatness is the distance of the fourth corner from the plane through the first three, and 0
  // for a triangle. A pair beyond 0.0009 ends here with an empty string, before the container
  // exists.
  if (flatness(b.f[i]) > 0.0009 || flatness(b.f[j]) > 0.0009) return "";
  vector<int> common; for (int x : b.f[i]) for (int y : b.f[j]) if (x == y) common.push_back(x);
  VekGeoFactory* f = VekCreateOzmContainer(); VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  // v runs fastest in the points, so the order A, D, B, C leads the corners round the patch. A
  // triangle uses C twice, which shrinks the side at v = L to a point.
  auto net = [&](const vector<int>& g) { Sur s; s.ku = s.kv = knots(1, 0, L); const P &A = b.v[g[0]], &B = b.v[g[1]], &C = b.v[g[2]], &D = g.size() > 3 ? b.v[g[3]] : C; s.c = {A, D, B, C}; return build(f, s, Motion(), 99); };
  auto flat = [&](const vector<int>& g, bool limited) -> VekSurface* {
    VekPlane* p = f->CreatePlane(b.v[g[0]], b.v[g[1]], b.v[g[2]]);
    // The limits form the smallest parameter rectangle around the projected corners, so for a
    // triangle or trapezoid the cut plane still reaches beyond the face.
    if (limited) { double u0 = 1e300, v0 = 1e300, u1 = -1e300, v1 = -1e300; VekMathPlane mp; p->GetPlane(mp); for (int k : g) { double u, w; mp.Project(b.v[k], u, w); u0 = std::min(u0, u), u1 = std::max(u1, u), v0 = std::min(v0, w), v1 = std::max(v1, w); } p->SetLimits(VekSurLimits(u0, v0, u1, v1, p->GetParamReference())); }
    return p;
  };
  // The bodies are convex, so before rounding the whole plane of one face meets another face only
  // in what the two share. That is why an unlimited plane can be judged by the same common corners
  // as a patch.
  VekSurface *A = kind == 0 ? flat(b.f[i], false) : kind == 3 ? flat(b.f[i], true) : net(b.f[i]), *B = kind == 1 ? flat(b.f[j], false) : net(b.f[j]);
  char t[300];
  if (!A || !B) { snprintf(t, 300, "%d %s NULL", q, b.name); return t; }
  Want w; w.size = L;
  if (common.size() == 2) w.lines.push_back(line(b.v[common[0]], b.v[common[1]], 0.005));
  if (common.size() == 1) w.spots.push_back({b.v[common[0]], 0.005});
  const Answer x = ask(f, rules, A, B);
  static const char* kKind[] = {"plane-on-panel", "panel-on-plane", "panel-on-panel", "cut-plane-on-panel"};
  static const char* kHow[] = {"straight", "turned-flat", "turned"};
  const string s = judge(x, w);
  snprintf(t, 300, "%d %s-%s-%s L%g typed-%s%d off%.0e %.3fs | ", q, b.name, kKind[kind], common.size() == 2 ? "edge" : common.size() == 1 ? "corner" : "apart", L, kHow[how], d, std::max(flatness(b.f[i]), flatness(b.f[j])), x.seconds);
  if (show) { printf("%s%s\n", t, s.c_str()), print(x); for (int k : b.f[i]) printf("  first (%.10g %.10g %.10g)\n", b.v[k][0], b.v[k][1], b.v[k][2]); for (int k : b.f[j]) printf("  second (%.10g %.10g %.10g)\n", b.v[k][0], b.v[k][1], b.v[k][2]); }
  VekSoftwareConfigurationRelease(rules, nullptr); VekCloseOzmContainer(f);
  return string(t) + s;
}
int main(int n, char** v) {
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

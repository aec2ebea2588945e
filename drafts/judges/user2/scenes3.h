#pragma once
#include "scenes2.h"
// Borders that lie on contacts, halves of cutters, supports as they are really cut.
inline Scene edgeOfTable(Rng& r, double L) {  // the table's edge runs exactly below the keel
  double k; Scene s{"keel-on-edge-of-table", {}, {}, wants(L)};
  s.a = hull(r, L, L * 0.2, L * r.of({0.05, 0.1}), {}, r.n(2, 4), some(r, 0, L, 3), false, false, &k);
  const int side = r.of({1, -1}); const double x0 = L * r.of({-0.1, 0.0, 0.2}), x1 = L * r.of({0.6, 1.0, 1.2});
  s.b = plane(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), x0, side > 0 ? 0 : -L * 0.3, x1, side > 0 ? L * 0.3 : 0);
  s.want.lines.push_back(line(P(std::max(x0, 0.0), 0, 0), P(std::min(x1, L), 0, 0), band(k)));
  return s;
}
inline Scene halfOnEdge(Rng& r, double L) {  // border on border: two halves
  double k; const bool slope = r.n(0, 1); Scene s{slope ? "half-hull-on-edge-at-angle" : "half-hull-on-edge-level", {}, {}, wants(L)};
  s.a = hull(r, L, L * 0.2, L * r.of({0.05, 0.1}), {}, r.n(2, 4), some(r, 0, L, 3), true, slope, &k);
  const int side = r.of({1, -1});
  s.b = plane(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), 0, side > 0 ? 0 : -L * 0.3, L, side > 0 ? L * 0.3 : 0);
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), slope ? 0.0022 / k : band(k)));
  return s;
}
inline Scene halfPipe(Rng& r, double L) {  // a half pipe, its ruling on top is its border, its middle, or its quarter
  Scene s{"sheet-on-half-pipe", {}, {}, wants(L)};
  const double R = L * r.of({0.05, 0.2}), k = r.of({0.0, 0.05, 0.3}) / L, b = L * 0.3;
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), {{kOne, mono(k, 2)}});
  const double top = r.of({0.0, PI / 2, PI, PI / 4});  // angle of the top ruling within [0, pi]
  s.b = pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, 0, 1), R, -L * 0.1, L * 1.1);
  const V3 z(0, 0, 1), y = V3(1, 0, 0) ^ z;  // x cos + y sin
  s.b.x = z * cos(top) - y * sin(top), s.b.y = z * sin(top) + y * cos(top);
  s.b.l[2] = 0, s.b.l[3] = PI;
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(k + 0.5 / R)));
  return s;
}
inline Scene seat(Rng& r, double L) {  // a ball on a cone, pipe or ring seat that ends just where it touches, or goes on
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "lens-on-end-of-cone" : kind == 1 ? "lens-on-rim-of-pipe" : "lens-on-half-ring", {}, {}, wants(L)};
  const double R = L * r.of({0.5, 1.0}), top = r.of({1.2, 1.5}), at = top * r.of({0.4, 0.7}), q = R * 0.1;
  const Knots kv = knots(2, 0, 1);
  const vector<double> rr{0, R * tan(top / 2), R * sin(top)}, z{-R, -R, -R * cos(top)}, w{1, cos(top / 2), 1};
  s.a = r.n(0, 1) ? revolved(kv, rr, z, w) : turned(kv, rr, z, w, 4);
  const double rc = R * sin(at), zc = -R * cos(at);
  if (kind == 0) { const bool up = r.n(0, 1); s.b = cone(P(0, 0, zc), V3(0, 0, 1), V3(1, 0, 0), rc, at, up ? 0 : -rc * 0.5, up ? rc * 0.5 : 0); }
  if (kind == 1) s.b = pipe(P(0, 0, zc), V3(0, 0, 1), V3(1, r.n(0, 1), 0), rc, -L, 0);
  if (kind == 2) s.b = ring(P(0, 0, -(R + q) * cos(at)), V3(0, 0, 1), V3(1, 0, 0), (R + q) * sin(at), q), s.b.l[1] = r.of({PI, PI / 2});
  s.want.lines.push_back(circle(P(0, 0, zc), V3(1, 0, 0), V3(0, 1, 0), rc, kind == 1 ? 0.005 : band(kind ? 0.5 / q : 0.5 / R), 0, kind == 2 ? s.b.l[1] : 2 * PI));
  s.want.pieces = 8;
  return s;
}
inline Scene ribs(Rng& r, double L) {  // a shell lies on many ribs: one wavy floor, contacts on several pieces at once
  Scene s{"panel-on-several-rails", {}, {}, wants(L)};
  const int n = r.n(2, 5); const double pitch = L / (n + 1), q = pitch * r.of({0.05, 0.2});
  // one surface: beads of half circles between flats would be exact; here control points of a folded profile with rounded crests
  vector<std::pair<double, int>> inner; vector<double> y, z;
  for (int i = 1; i <= n; ++i) inner.push_back({i * pitch - q, 2}), inner.push_back({i * pitch, 2}), inner.push_back({i * pitch + q, 2});
  const Knots kv = knots(2, 0, L, inner);
  vector<Term> f;
  for (int i = 1; i <= n; ++i) { const double c = i * pitch, k = 1 / (q * 4); f.push_back({1, c - q, 2, k}), f.push_back({1, c, 2, -2 * k}), f.push_back({1, c + q, 2, k}); f.push_back({0, 0, 0, 0}); }
  // a staircase: each rail raises the floor by q / 2; so take it away by a straight slope between the rails
  const Knots ku = knots(r.n(1, 2), 0, L);
  s.a = heights(ku, kv, {{kOne, f}});
  s.b = level(0, 2 * L);
  s.want.regions = 1; s.ok = false;
  return s;
}
inline Scene wedge(Rng& r, double L) {  // a panel on two rails of different height: a slanted plane, typed
  Scene s{"slanted-panel-on-pipe", {}, {}, wants(L)};
  const double t = r.of({0.1, 0.25, 0.5}), R = L * r.of({0.02, 0.1}), n = std::sqrt(1 + t * t);
  s.a = heights(knots(r.n(1, 2), 0, L, some(r, 0, L, 3)), knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), {{kOne, mono(t, 1)}});
  const double y = L * r.of({0.3, 0.5});
  const P c = P(0, y, t * y) + V3(0, t / n, -1 / n) * R;  // below the panel
  s.b = pipe(c, V3(1, 0, 0), V3(0, r.n(0, 1), 1), R, L * r.of({-0.1, 0.2}), L * r.of({0.7, 1.1}));
  s.want.lines.push_back(line(P(std::max(0.0, s.b.l[0]), y, t * y), P(std::min(L, s.b.l[1]), y, t * y), band(0.5 / R)));
  return s;
}
inline Scene cornerOnPipe(Rng& r, double L) {  // a panel's lower edge stands on a pipe, ball or plane
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "edge-stands-on-pipe" : kind == 1 ? "edge-stands-across-pipe" : "edge-stands-on-ball", {}, {}, wants(L)};
  const double R = L * r.of({0.05, 0.2}), lean = r.of({0.0, 0.2}), bulge = r.of({0.0, 0.3}) / L;
  const Coord xyz[3] = {{{kT, kOne}}, {{kOne, {{0, 0, 1, lean}, {0, 0, 2, bulge}}}}, {{kOne, kT}}};
  s.a = sheet(knots(r.n(1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), knots(r.n(2, 3), 0, L / 2, some(r, 0, L / 2, 2)), xyz);
  if (kind == 0) s.b = pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, r.n(0, 1), 1), R, -L, L), s.want.lines.push_back(line(P(-L / 2, 0, 0), P(L / 2, 0, 0), 0.01));
  if (kind == 1) s.b = pipe(P(L * 0.1, 0, -R), V3(0, 1, 0), V3(r.n(0, 1), 0, 1), R, -L, L), s.want.spots.push_back({P(L * 0.1, 0, 0), band(0.5 / R)});
  if (kind == 2) s.b = ball(P(L * 0.1, 0, -R), R, V3(r.n(0, 1), 0, 1), V3(0, 1, 0)), s.want.spots.push_back({P(L * 0.1, 0, 0), band(0.5 / R)});
  return s;
}
inline Scene hullAndWater(Rng& r, double L) {  // the water reaches a deck edge with sheer: the border's lowest place
  Scene s{"water-reaches-sheer", {}, {}, wants(L)};
  const double m = L * r.of({0.4, 0.5}), c = r.of({0.1, 0.4}) / L, D = L * 0.1;
  const Coord xyz[3] = {{{kT, kOne}}, {{{{0, m, 0, L * 0.15}, {0, m, 2, -0.2 / L}}, {{0, 0, 0, 0.6}, {0, 0, 1, 0.4}}}}, {{{{0, m, 2, c}}, kT}, {kOne, {{0, 1, 1, D}}}}};
  s.a = sheet(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(r.n(2, 3), 0, 1, some(r, 0, 1, 2)), xyz);
  // below the deck line there is hull everywhere: the level cuts it except at the lowest place of the border
  s.b = level(0, 2 * L);
  s.ok = false;
  return s;
}
inline Scene ringOnRing(Rng& r, double L) {  // handles and washers: exact on imported
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "ring-on-ring" : kind == 1 ? "ring-on-ball" : "ring-in-bowl-cone", {}, {}, wants(L)};
  const double R = L * 0.3, q = L * r.of({0.03, 0.06}), p = L * r.of({0.02, 0.05});
  s.a = imported(ring(P(0, 0, q), V3(0, 0, 1), V3(1, 0, 0), R, q));
  if (kind == 0) s.b = ring(P(0, 0, -p), V3(0, 0, 1), V3(1, r.n(0, 1), 0), R, p), s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), R, band(0.5 / p + 0.5 / q)));
  if (kind == 1) { const double B = L * r.of({0.4, 0.8}), a = std::asin(R / (B + q)); s.b = ball(P(0, 0, q - (B + q) * cos(a)), B), s.want.lines.push_back(circle(P(0, 0, q - q * cos(a)), V3(1, 0, 0), V3(0, 1, 0), B * sin(a), band(0.5 / B + 0.5 / q))); }
  if (kind == 2) { const double sl = r.of({0.4, 1.0}), rc = R + q * sin(sl), zc = q - q * cos(sl); s.b = cone(P(0, 0, zc), V3(0, 0, 1), V3(1, r.n(0, 1), 0), rc, sl, -rc * 0.3, rc * 0.3), s.want.lines.push_back(circle(P(0, 0, zc), V3(1, 0, 0), V3(0, 1, 0), rc, band(0.5 / q))); }
  s.want.pieces = 8;
  return s;
}
inline Scene twistedPanel(Rng& r, double L) {  // a ruled panel lies on a girder along one of its rulings only
  Scene s{"twisted-panel-on-girder", {}, {}, wants(L)};
  const double b = L * 0.2, t = r.of({0.05, 0.3}) / L, x = L * r.of({0.3, 0.5});
  // z = t (x - x0) y: level along x0 and along y = 0; the girder is a pipe under the ruling x0, narrower than the twist
  const double R = L * r.of({0.02, 0.05});
  s.a = heights(knots(r.n(2, 3), 0, L, some(r, 0, L, 3)), knots(r.n(1, 3), -b, b, some(r, -b, b, 3)), {{{{0, x, 2, t}}, {{0, 0, 0, 1}, {0, 0, 1, r.of({0.0, 1.0, -2.0}) / L}}}});
  s.b = pipe(P(x, 0, -R), V3(0, 1, 0), V3(r.n(0, 1), 0, 1), R, -L, L);
  s.want.lines.push_back(line(P(x, -b, 0), P(x, b, 0), band(0.5 / R)));
  return s;
}
inline Scene fadingValley(Rng& r, double L) {  // a gutter whose depth fades out: z = y^2 (k0 + k1 x), and a bend of another power
  Scene s{"flat-bottomed-valley", {}, {}, wants(L)};
  const double b = L * 0.3, k = r.of({0.1, 1.0}) / L; const int p = r.of({4, 3});
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(r.n(p, 5), -b, b, p == 3 ? vector<std::pair<double, int>>{{0, 3}} : some(r, -b, b, 2)), {{kOne, p == 4 ? mono(k / b / b, 4) : vector<Term>{{1, 0, 3, k / b}, {-1, 0, 3, -k / b}}}});
  s.b = level(0, 2 * L);
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), p == 4 ? std::pow(0.0022 * b * b / k, 0.25) : std::cbrt(0.0022 * b / k)));
  return s;
}
inline const vector<Make> kScenes3{edgeOfTable, halfOnEdge, halfPipe, seat, wedge, cornerOnPipe, ringOnRing, twistedPanel, fadingValley};

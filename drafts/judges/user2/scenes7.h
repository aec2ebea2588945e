/*
 * Builds scenes whose contact is more than one plain line: level areas with borders, crossing
 * lines, and grids of feet or tops. Each function writes the height as sums of products of
 * one-sided or whole powers, or sets control points directly, and works out the borders and widths
 * in s.want from the same numbers. Knots are placed where the formula changes, so that the spline
 * can hold it exactly.
 */
#pragma once
#include "scenes6.h"
inline Scene intoPlain(Rng& r, double L) {  // a valley runs out into a level plain
  Scene s{"valley-runs-into-plain", {}, {}, wants(L)};
  // Dividing by u1^p makes the valley's coefficient at u = 0 the drawn value over L, whatever the
  // power p.
  const int p = r.n(1, 3); const double b = L * 0.2, u1 = L * r.of({0.4, 0.6}), k = r.of({0.3, 1.0}) / L / std::pow(u1, p);
  s.a = heights(knots(std::max(p, r.n(1, 3)), 0, L, {{u1, 1}}), knots(r.n(2, 3), -b, b, some(r, -b, b, 2)), {{{{-1, u1, p, p % 2 ? -k : k}}, mono(1, 2)}});
  // the knot at u1 needs the multiplicity of a kink of power p
  const int pu = r.n(p, 3); s.a = heights(knots(pu, 0, L, {{u1, pu - p + 1}}), knots(r.n(2, 3), -b, b, some(r, -b, b, 2)), {{{{-1, u1, p, p % 2 ? -k : k}}, mono(1, 2)}});
  s.b = level(0, 2 * L);
  // At the side v = b the height is k * s^p * b² at a distance s before u1. Solving for 0.0022
  // gives s, widened by half.
  const double soft = std::pow(0.0022 / (k * b * b), 1.0 / p) * 1.5;  // where the plain ends at its sides
  s.want.regions = 1; s.want.pieces = 12;
  // The valley line stops 4 * soft before u1, where its coefficient has shrunk to k * (4 *
  // soft)^p, and max keeps its end on the sheet. The plain is asked for by three borders only, as
  // its fourth, near u1, has no sharp place.
  s.want.lines = {line(P(0, 0, 0), P(std::max(0.0, u1 - 4 * soft), 0, 0), band(k * std::pow(4 * soft, p)), false), line(P(L, -b, 0), P(L, b, 0), 0.01, false), line(P(u1, b, 0), P(L, b, 0), 0.01, false), line(P(u1, -b, 0), P(L, -b, 0), 0.01, false)};
  s.want.may = {line(P(0, 0, 0), P(L, 0, 0), 2 * b, false)};
  return s;
}
inline Scene crossingGutters(Rng& r, double L) {
  Scene s{"gutters-cross", {}, {}, wants(L)};
  const double b = L * 0.5, k = r.of({1.0, 5.0}) / L / L / L;
  s.a = heights(knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), {{mono(k, 2), mono(1, 2)}});
  s.b = level(0, 2 * L);
  // The height is k * u² * v², which is k * s^4 on the diagonal u = v = s, hence the fourth root.
  const double w = std::pow(0.0022 / k, 0.25) * 1.1;  // along the diagonal
  // Each arm starts at 3 * w, clear of the blurred middle. There the height reaches 0.0022 at
  // about 0.28 * w from the axis, within the width w / 2.
  for (int e : {-1, 1}) s.want.lines.push_back(line(P(e * 3 * w, 0, 0), P(e * b, 0, 0), w / 2, false)), s.want.lines.push_back(line(P(0, e * 3 * w, 0), P(0, e * b, 0), w / 2, false));
  for (const Line& l : {line(P(-b, 0, 0), P(b, 0, 0), w), line(P(0, -b, 0), P(0, b, 0), w)}) s.want.may.push_back(l);
  // At w = L / 8 an arm from 3 * w to L / 2 is only L / 8 long, so wider contacts are not ok.
  s.want.pieces = 6; if (w > L / 8) s.ok = false;
  return s;
}
inline Scene eggBox(Rng& r, double L) {  // a shell with many feet or tops
  Scene s{"egg-box-on-floor", {}, {}, wants(L)};
  const double pitch = L * 0.1, h = pitch * r.of({0.3, 0.6}), sg = r.of({1, -1});
  const int cu = r.n(1, 3), cv = r.n(1, 3), nu = 2 * cu + 5, nv = 2 * cv + 5;
  auto kn = [&](int n) { vector<std::pair<double, int>> inner; for (int i = 1; i < n - 3; ++i) inner.push_back({i * pitch, 1}); return knots(3, 0, (n - 3) * pitch, inner); };
  s.a.ku = kn(nu), s.a.kv = kn(nv);
  const vector<double> x = coefs(s.a.ku, kT), y = coefs(s.a.kv, kT);
  auto f = [&](int j, int n) { return (j >= 3 && j < n - 3 && j % 2 ? h : -h) - h / 3; };
  // Adding a term in i and a term in j gives a surface that is the sum of two waves, each at most
  // 0 and equal to 0 at its crests. It therefore meets the level only where both crest: sg = 1
  // gives tops below it, sg = -1 feet above it.
  for (int i = 0; i < nu; ++i) for (int j = 0; j < nv; ++j) s.a.c.push_back(P(x[i], y[j], sg * (f(i, nu) + f(j, nv))));
  s.b = level(0, 2 * L);
  for (int i = 0; i < cu; ++i) for (int j = 0; j < cv; ++j) if (3 + 2 * i < nu - 3 && 3 + 2 * j < nv - 3) s.want.spots.push_back({P((2 + 2 * i) * pitch, (2 + 2 * j) * pitch, 0), band(2 * h / pitch / pitch)});
  return s;
}
inline Scene taperedBottom(Rng& r, double L) {  // a flat bottom that narrows towards the bow, down to a place or a short border
  const int p = r.n(1, 2); Scene s{p == 1 ? "flat-bottom-narrows-with-chine" : "flat-bottom-narrows", {}, {}, wants(L)};
  const double B = L * 0.2, v1 = 0.5, e = r.of({0.3, 0.1}), D = L * r.of({0.05, 0.2});
  const int pv = r.n(p, 3), m = pv - p + 1;
  const Coord xyz[3] = {{{kT, kOne}}, {{{{0, 0, 0, B}, {0, 0, 1, -B * (1 - e) / L}}, kT}}, {{kOne, {{1, v1, p, D}, {-1, -v1, p, p == 1 ? -D : D}}}}};
  s.a = sheet(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(pv, -1, 1, {{-v1, m}, {v1, m}}), xyz);
  s.b = level(0, 2 * L);
  // With p = 1 the side rises D per B across the wide end, so 0.0022 is reached after 0.0022 * B /
  // D. The narrow end is steeper, so this width covers it too.
  const double w = p == 1 ? 0.0022 * B / D : band(D / B / B);
  s.want.regions = 1; s.want.pieces = 12;
  for (int g : {-1, 1}) s.want.lines.push_back(line(P(0, g * B * v1, 0), P(L, g * B * v1 * e, 0), w, false));
  for (double x : {0.0, L}) s.want.lines.push_back(line(P(x, -B * v1 * (x ? e : 1), 0), P(x, B * v1 * (x ? e : 1), 0), w, false));
  return s;
}
inline Scene poolInYard(Rng& r, double L) {  // a level yard with a pit or a mound in it: a region with a hole
  Scene s{"mound-in-level-yard", {}, {}, wants(L)};
  const int p = r.n(1, 3), n = 12; const double d = L / (n - p);
  vector<std::pair<double, int>> inner; for (int i = 1; i < n - p; ++i) inner.push_back({i * d, 1});
  s.a.ku = s.a.kv = knots(p, 0, L, inner);
  const vector<double> x = coefs(s.a.ku, kT); const double h = d * r.of({0.3, 1.0}) * r.of({1, -1});
  const int i0 = r.n(4, 6), j0 = r.n(4, 6);
  for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) s.a.c.push_back(P(x[i], x[j], i == i0 && j == j0 ? h : 0));
  s.b = level(0, 2 * L);
  // The one raised point acts from knot (i0 - p) * d to (i0 + 1) * d: p = 3 and i0 = 4 give d to 5
  // * d. Keeping i0 and j0 within 4 to 6 holds this square off the sheet's border for each degree
  // drawn.
  const double a = s.a.ku.flat[i0], b = s.a.ku.flat[i0 + p + 1], c = s.a.kv.flat[j0], e = s.a.kv.flat[j0 + p + 1];
  const double w = std::pow(0.0022 / std::fabs(h), 1.0 / (p + 1)) * d * 1.5;
  s.want.regions = -1; s.want.pieces = 40;
  s.want.lines = {line(P(0, 0, 0), P(L, 0, 0), 0.01), line(P(0, L, 0), P(L, L, 0), 0.01), line(P(0, 0, 0), P(0, L, 0), 0.01), line(P(L, 0, 0), P(L, L, 0), 0.01)};
  for (const Line& l : {line(P(a, c, 0), P(b, c, 0), w, false), line(P(b, c, 0), P(b, e, 0), w, false), line(P(b, e, 0), P(a, e, 0), w, false), line(P(a, e, 0), P(a, c, 0), w, false)}) s.want.lines.push_back(l);
  return s;
}
inline const vector<Make> kScenes7{intoPlain, crossingGutters, eggBox, taperedBottom, poolInYard};

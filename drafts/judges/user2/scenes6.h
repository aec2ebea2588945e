/*
 * Builds random scenes in which a spline sheet or tube touches a plane or pipe along a line or at
 * places known beforehand. Each function draws its shape from the Rng, scaled by L, puts the two
 * surfaces in s.a and s.b, and derives the expected contact in s.want from the same formula. The
 * order of the draws matters, since an added or dropped one shifts the later values for the same
 * seed.
 */
#pragma once
#include "scenes5.h"
// The height is sl * (1 - u / L) * tent(v) + k * v², with tent = |v|, or v on the half sheet. At u
// = L only k * v² is left, so the band rests on k and not on the slope. A pipe adds 0.5 / R
// because its top falls off as y² / (2R).
inline Scene fadingChine(Rng& r, double L) {  // a crease that fades out towards one end, on a slip or along a pipe
  const bool onPipe = r.n(0, 1), half = r.n(0, 1);
  Scene s{half ? "deadrise-fades-out" : "chine-fades-out", {}, {}, wants(L)};
  const double b = L * 0.2, sl = r.of({0.1, 0.4}), k = r.of({0.1, 0.5}) / L; const int p = r.n(2, 3);
  const vector<Term> fade{{0, 0, 0, sl}, {0, 0, 1, -sl / L}};
  vector<Term> tent{{1, 0, 1, 1}}; if (!half) tent.push_back({-1, 0, 1, -1});
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), half ? knots(p, 0, b, some(r, 0, b, 2)) : knots(p, -b, b, {{0, p}}), {{fade, tent}, {kOne, mono(k, 2)}});
  const double R = L * r.of({0.1, 0.3});
  s.b = onPipe ? pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, r.n(0, 1), 1), R, -L, 2 * L) : level(0, 2 * L);
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(k + (onPipe ? 0.5 / R : 0))));
  return s;
}
inline Scene openingValley(Rng& r, double L) {  // from steep to gentle
  Scene s{"valley-opens", {}, {}, wants(L)};
  const double b = L * 0.3, k = r.of({0.2, 1.0}) / L, e = r.of({0.9, 0.97});
  const double t = r.of({0.0, 0.2}) / L;
  const Coord xyz[3] = {{{kT, kOne}}, {{kOne, kT}, {{{0, L / 3, 3, t / L}, {0, L / 3, 1, -t * L * 0.2}}, kOne}}, {{{{0, 0, 0, k}, {0, 0, 1, -k * e / L}}, mono(1, 2)}}};
  s.a = sheet(knots(r.n(3, 4), 0, L, some(r, 0, L, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), xyz);
  s.b = level(0, 2 * L);
  // The height is k * (1 - e * u / L) * v², so the band takes the flattest end, u = L: with e =
  // 0.97 that is 0.03 * k.
  Line l{{}, band(k * (1 - e)), false, true};
  for (int i = 0; i <= 200; ++i) { const double x = L * i / 200, u = x - L / 3; l.p.push_back(P(x, t / L * u * u * u - t * L * 0.2 * u, 0)); }
  s.want.lines = {l};
  return s;
}
inline Scene hose(Rng& r, double L) {  // a bent hose on the floor, or below a shelf
  Scene s{"hose-on-floor", {}, {}, wants(L)};
  const double R = L * r.of({0.01, 0.05}), t = r.of({0.0, 0.3, 1.0}) / L, a0 = r.of({0.0, -PI / 2, 0.5, PI / 4});
  s.a.ku = knots(r.n(2, 3), 0, L, some(r, 0, L, 4)), s.a.kv = knots(2, 0, 4, {{1, 2}, {2, 2}, {3, 2}});
  const vector<double> x = coefs(s.a.ku, kT), y = coefs(s.a.ku, {{0, L / 2, 2, t}});
  // Nine weighted points make an exact circle: the odd ones are corners at sqrt(2) * R with weight
  // sqrt(0.5). The centre lies at height R, so the hose spans 0 to 2 * R.
  for (size_t i = 0; i < x.size(); ++i) for (int j = 0; j < 9; ++j) { const double f = j % 2 ? std::sqrt(2.0) : 1, a = a0 + j * PI / 4; s.a.c.push_back(P(x[i], y[i] + R * f * cos(a), R + R * f * sin(a))), s.a.w.push_back(j % 2 ? std::sqrt(0.5) : 1); }
  s.b = level(r.n(0, 1) ? 0 : 2 * R, 2 * L);
  Line l{{}, band(0.5 / R), false, true};
  for (int i = 0; i <= 200; ++i) { const double X = L * i / 200; l.p.push_back(P(X, t * (X - L / 2) * (X - L / 2), s.b.o[2])); }
  s.want.lines = {l}; s.want.pieces = 2;
  return s;
}
inline Scene bellows(Rng& r, double L) {  // crests of a turned wave: in a pipe as wide, or on a plane
  const bool inPipe = r.n(0, 1), rev = r.n(0, 1);
  Scene s{inPipe ? "bellows-in-pipe" : "bellows-on-floor", {}, {}, wants(L)};
  const int crests = r.n(1, 4), n = 2 * crests + 5;
  const double pitch = L * 0.08, h = pitch * r.of({0.3, 0.6, 1.0}), R = L * 0.2;
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - 3; ++i) inner.push_back({i * pitch, 1});
  const Knots kv = knots(3, 0, (n - 3) * pitch, inner);
  // At the knot of a raised point the uniform cubic gives (-h + 4h - h) / 6 = h / 3, so taking off
  // h / 3 makes the crest reach exactly R.
  vector<double> rr; for (int j = 0; j < n; ++j) rr.push_back(R + (j >= 3 && j < n - 3 && j % 2 ? h : -h) - h / 3);
  s.a = rev ? revolved(kv, rr, coefs(kv, kT), {}) : turned(kv, rr, coefs(kv, kT), {}, 4, r.of({0.0, 0.4}));
  s.b = inPipe ? pipe(P(0, 0, 0), V3(0, 0, 1), V3(1, r.n(0, 1), 0), R, -L, L) : plane(P(R, 0, 0), V3(0, 1, 0), V3(0, 0, 1), -L, -L, L, L);
  for (int i = 0; i < crests; ++i) if (3 + 2 * i < n - 3) {
    // Raised point j = 3 + 2 * i peaks at (j - 1) * pitch. The second derivative there is -4h /
    // pitch², and half its size is k.
    const double z = (2 + 2 * i) * pitch, k = 2 * h / pitch / pitch;
    if (inPipe) s.want.lines.push_back(circle(P(0, 0, z), V3(1, 0, 0), V3(0, 1, 0), R, band(k))); else s.want.spots.push_back({P(R, 0, z), band(std::min(k, 0.5 / R))});
  }
  s.want.pieces = 30;
  return s;
}
inline Scene sagRidge(Rng& r, double L) {  // a membrane between two masts: it reaches the level at both ends of its ridge
  Scene s{"tent-ridge-sags", {}, {}, wants(L)};
  const double c = r.of({0.1, 0.4}) / L, k = r.of({0.2, 1.0}) / L, b = L * 0.3;
  s.a = heights(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), {{{{0, 0, 2, c}, {0, 0, 1, -c * L}}, kOne}, {kOne, mono(-k, 2)}});
  s.b = level(0, 2 * L);
  // The ridge c * u * (u - L) meets the level with slope c * L at both ends, so it drops by 0.0022
  // within 0.0022 / (c * L).
  const double w = 0.0022 / (c * L) + band(k);
  for (double x : {0.0, L}) s.want.spots.push_back({P(x, 0, 0), w});
  return s;
}
inline const vector<Make> kScenes6{fadingChine, openingValley, hose, bellows, sagRidge, fadingChine, hose};

#pragma once
#include "scenes4.h"
// Rounded edges and smooth blends end where they touch their supports.
inline void trim(Sur& s, Rng& r, double L) {  // the plate: whole, cut at the line, or a little beyond
  const int how = r.n(0, 2);
  s = plane(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), -L * 0.1, -L, L * 1.1, how == 0 ? L : how == 1 ? 0 : L * 0.05);
}
inline Scene roundedEdge(Rng& r, double L) {
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "rounded-edge-on-plate" : kind == 1 ? "extruded-round-on-plate" : "smooth-blend-on-plate", {}, {}, wants(L)};
  const double R = L * r.of({0.02, 0.1, 0.3}), a = r.of({PI / 2, 1.0}), ca = cos(a / 2);
  const vector<double> y{0, R * tan(a / 2), R * sin(a)}, z{0, 0, R - R * cos(a)}, w{1, ca, 1};
  if (kind == 0) { s.a.ku = knots(1, 0, L, some(r, 0, L, 2)), s.a.kv = knots(2, 0, 1); for (double x : coefs(s.a.ku, kT)) for (int j = 0; j < 3; ++j) s.a.c.push_back(P(x, y[j], z[j])), s.a.w.push_back(w[j]); }
  if (kind == 1) s.a = extruded(knots(2, 0, 1), y, z, w, 0, L);
  const int p = r.of({3, 4}); const double b = R, c = r.of({0.3, 1.0}) / std::pow(b, p - 1);
  if (kind == 2) s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 2)), knots(r.n(p, 5), 0, b, some(r, 0, b, 2)), {{kOne, mono(c, p)}});
  trim(s.b, r, L);
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), kind == 2 ? std::pow(0.0022 / c, 1.0 / p) : band(0.5 / R)));
  return s;
}
inline Scene roundedFoot(Rng& r, double L) {  // the round between a column and a deck, as NURBS, against deck, column or both ends
  const int kind = r.n(0, 1); const bool rev = r.n(0, 1);
  Scene s{kind == 0 ? "rounded-foot-on-deck" : "rounded-foot-on-column", {}, {}, wants(L)};
  const double C = L * r.of({0.05, 0.2}), R = C * r.of({0.2, 1.0}), h = std::sqrt(0.5);
  const vector<double> rr{C + R, C, C}, z{0, 0, R}, w{1, h, 1};
  s.a = rev ? revolved(knots(2, 0, 1), rr, z, w) : turned(knots(2, 0, 1), rr, z, w, 4, r.of({0.0, 0.4}));
  if (kind == 0) s.b = r.n(0, 1) ? level(0, L) : plane(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), 0, 0, L, L);
  else s.b = pipe(P(0, 0, 0), V3(0, 0, 1), V3(1, r.n(0, 1), 0), C, r.n(0, 1) ? R : 0, L);
  const double rc = kind == 0 ? C + R : C; const bool quarter = kind == 0 && s.b.l[0] == 0;
  s.want.lines.push_back(circle(P(0, 0, kind == 0 ? 0 : R), V3(1, 0, 0), V3(0, 1, 0), rc, band(0.5 / R), 0, quarter ? PI / 2 : 2 * PI));
  s.want.pieces = 8;
  return s;
}
inline Scene ballCorner(Rng& r, double L) {  // an eighth of a ball rounds a corner; it touches the plates at its corners
  Scene s{"ball-corner-on-plate", {}, {}, wants(L)};
  const double R = L * r.of({0.1, 0.5}), h = std::sqrt(0.5); const int side = r.n(0, 1);
  s.a = turned(knots(2, 0, 1), {0, R, R}, {-R, -R, 0}, {1, h, 1}, 1);
  s.b = side ? level(-R, L) : plane(P(R, 0, 0), V3(0, 1, 0), V3(0, 0, 1), -L, -L, L, L);
  s.want.spots.push_back({side ? P(0, 0, -R) : P(R, 0, 0), band(0.5 / R)});
  return s;
}
inline Scene bead(Rng& r, double L) {  // a half-round moulding: both borders on the plate
  Scene s{"moulding-on-plate", {}, {}, wants(L)};
  const double R = L * r.of({0.02, 0.1}), h = r.of({0.3, 1.0}) * R;
  const Knots kv = knots(r.n(2, 4), -R, R, some(r, -R, R, 2));
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 2)), kv, {{kOne, {{0, 0, 0, h}, {0, 0, 2, -h / R / R}}}});
  s.b = r.n(0, 1) ? level(0, 2 * L) : plane(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), 0, -R, L, R);
  for (int e : {-1, 1}) s.want.lines.push_back(line(P(0, e * R, 0), P(L, e * R, 0), 0.0022 * R / h));
  return s;
}
inline Scene sailCorner(Rng& r, double L) {  // a triangular sail (two corners are one) and its tack on the deck
  Scene s{"sail-stands-on-its-tack", {}, {}, wants(L)};
  const double b = L * 0.4, belly = r.of({0.0, 0.1}) * L, up = r.of({0.1, 0.3});
  // u from tack (one place) to leech, v along the leech
  const Coord xyz[3] = {{{{{0, 0, 1, b / L}}, {{0, 0, 0, 1}, {0, 0, 1, -0.5}}}}, {{{{0, 0, 1, belly * 2 / L}, {0, 0, 2, -belly / L / L}}, {{0, 0, 1, 1}, {0, 0, 2, -1}}}}, {{{{0, 0, 1, 1}}, {{0, 0, 0, up}, {0, 0, 1, 1}}}}};
  s.a = sheet(knots(2, 0, L), knots(2, 0, 1), xyz);
  s.b = level(0, 2 * L);
  s.want.spots.push_back({P(0, 0, 0), 0.03});
  return s;
}
inline const vector<Make> kScenes5{roundedEdge, roundedFoot, ballCorner, bead, sailCorner, roundedEdge, roundedFoot};

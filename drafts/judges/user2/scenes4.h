/*
 * Sets pipes, cones, balls, rings and planes on spline sheets so that a border or tip of one part
 * carries the contact. ground gives the floor, hill or crest for the first four makers, with its
 * highest or level place at z = 0, and the exact part is then put at that height. The last two
 * makers turn a sheet with a round hole instead, whose rim is the contact.
 */
#pragma once
#include "scenes3.h"
// Exact parts whose own borders or tips stand on imported ground.
inline Sur ground(Rng& r, double L, double k, double k2 = 0) {
  // The height is k * x^2 + k2 * y^2. A direction with a nonzero factor needs degree 2 or more to
  // hold the square; a flat one may be of degree 1.
  return heights(knots(r.n(k ? 2 : 1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), knots(r.n(k2 ? 2 : 1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), {{mono(k, 2), kOne}, {kOne, mono(k2, 2)}});
}
inline Scene column(Rng& r, double L) {
  const int kind = r.n(0, 3);
  Scene s{kind == 0 ? "column-on-floor" : kind == 1 ? "cone-foot-on-floor" : kind == 2 ? "dome-on-floor" : "half-tube-ring-on-floor", {}, {}, wants(L)};
  s.a = ground(r, L, 0);
  const double R = L * r.of({0.05, 0.2}), q = R * 0.2; const P o(L * 0.05, -L * 0.02, 0); const V3 x(1, r.n(0, 1), 0);
  if (kind == 0) s.b = pipe(o, V3(0, 0, 1), x, R, 0, L);
  // The limits follow the axis so that the cone stands above the floor either way: with z down,
  // the range -R to 0 is the upper side.
  if (kind == 1) s.b = cone(o, V3(0, 0, r.of({1, -1})), x, R, 1.2, 0, 0), s.b.l[0] = s.b.z[2] > 0 ? 0 : -R, s.b.l[1] = s.b.z[2] > 0 ? R : 0;
  if (kind == 2) s.b = ball(o, R, V3(0, 0, 1), x), s.b.l[0] = 7;  // a half ball, see build
  // Half the tube's angle leaves an arched strip with two borders on the floor, at R - q and R +
  // q, hence two expected circles.
  if (kind == 3) s.b = ring(o, V3(0, 0, 1), x, R, q), s.b.l[3] = PI;
  if (kind == 2) { s.ok = true; }
  for (double e : kind == 3 ? vector<double>{R - q, R + q} : vector<double>{R}) s.want.lines.push_back(circle(o, V3(1, 0, 0), V3(0, 1, 0), e, 0.01));
  s.want.pieces = 10;
  return s;
}
inline Scene tipOn(Rng& r, double L) {
  const bool hill = r.n(0, 1);
  Scene s{hill ? "cone-tip-on-hill" : "cone-tip-on-floor", {}, {}, wants(L)};
  s.a = ground(r, L, hill ? -0.2 / L : 0, hill ? -0.1 / L : 0);
  const double sl = r.of({0.8, 1.3}), R = L * 0.1;  // the tip points down: the cone opens upwards from it
  // The radius is R + l * cos(sl) along the cone, so it reaches 0 at -l. Lifting the origin by l *
  // sin(sl) puts that tip at z = 0.
  const double l = R / cos(sl);
  s.b = cone(P(0, 0, l * sin(sl)), V3(r.of({0.0, 0.0}), 0, 1), V3(1, r.n(0, 1), 0), R, sl, -l, l * 0.5);
  s.want.spots.push_back({P(0, 0, 0), 0.01});
  return s;
}
inline Scene standing(Rng& r, double L) {  // an exact panel stands on ground
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "wall-on-floor" : kind == 1 ? "wall-across-crest" : "wall-along-crest", {}, {}, wants(L)};
  const double k = r.of({0.05, 0.3}) / L, t = r.of({0.0, 0.4}), h = L * 0.3;
  s.a = ground(r, L, 0, kind ? -k : 0);
  const V3 along = kind == 1 ? V3(0, 1, 0) : kind == 2 ? V3(1, 0, 0) : V3(cos(t), sin(t), 0);
  s.b = plane(P(0, 0, 0), along, V3(0, 0, 1), -h, 0, h, h);
  // Across the crest the ground falls as k * y^2 below the wall's straight foot, which leaves one
  // spot; otherwise the ground is level along the whole foot.
  if (kind == 1) s.want.spots.push_back({P(0, 0, 0), band(k)}); else s.want.lines.push_back(line(P(0, 0, 0) - along * h, P(0, 0, 0) + along * h, 0.01));
  return s;
}
inline Scene columnOnHill(Rng& r, double L) {  // the foot of a column stands on a crowned deck: two places
  Scene s{"column-on-crowned-deck", {}, {}, wants(L)};
  const double k = r.of({0.05, 0.3}) / L, R = L * r.of({0.05, 0.2});
  s.a = ground(r, L, 0, -k);
  s.b = pipe(P(0, 0, 0), V3(0, 0, 1), V3(r.n(0, 1), 1, 0), R, 0, L);
  // The deck falls with y on both sides, so the level foot circle meets it only where y = 0, at x
  // = -R and R.
  for (int e : {-1, 1}) s.want.spots.push_back({P(e * R, 0, 0), band(k)});
  return s;
}
inline Scene ballOnHoop(Rng& r, double L) {  // exact ball in the round hole of an imported sheet: its border circle carries it
  Scene s{"ball-in-round-hole", {}, {}, wants(L)};
  const double R = L * r.of({0.1, 0.2}), B = R * r.of({1.1, 2.0}), sl = r.of({0.0, 0.2, -0.2});
  const Knots kv = knots(r.n(1, 2), R, L / 2, some(r, R, L / 2, 2));
  s.a = turned(kv, coefs(kv, kT), coefs(kv, {{0, R, 1, sl}}), {}, 4, r.of({0.0, 0.7}));
  // The ball passes through the rim of the hole. Even the largest, B = 2 * R, climbs there with
  // slope 0.58, steeper than the sheet's 0.2, so the sheet stays clear of it outside the rim.
  s.b = ball(P(0, 0, std::sqrt(B * B - R * R)), B, V3(r.n(0, 1), 0, 1), V3(0, 1, 0));
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), R, 0.01));
  s.want.pieces = 10;
  return s;
}
inline Scene pipeThroughHole(Rng& r, double L) {  // a pipe through a hole as wide in an imported sheet
  Scene s{"pipe-through-hole-as-wide", {}, {}, wants(L)};
  const double R = L * r.of({0.1, 0.2}), sl = r.of({0.0, 0.2, -0.5});
  const Knots kv = knots(r.n(1, 2), R, L / 2, some(r, R, L / 2, 2));
  s.a = turned(kv, coefs(kv, kT), coefs(kv, {{0, R, 1, sl}}), {}, 4, r.of({0.0, 0.7}));
  // The sheet starts at radius R and only goes outwards, so it meets the pipe's wall at the rim
  // alone, whatever its slope.
  s.b = pipe(P(0, 0, 0), V3(0, 0, 1), V3(r.n(0, 1), 1, 0), R, -L, L);
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), R, 0.01));
  s.want.pieces = 10;
  return s;
}
inline const vector<Make> kScenes4{column, tipOn, standing, columnOnHill, ballOnHoop, pipeThroughHole, column, standing};

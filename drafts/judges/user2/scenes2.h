/*
 * Builds pairs of surfaces that touch in places known beforehand. A maker draws its sizes from r,
 * shapes s.a, sets s.b against it and writes the expected lines, spots or regions of contact to
 * s.want. Lengths scale with L and curvatures with 1 / L, so a scene keeps its shape at other
 * sizes. band is given the factor k of a gap that opens as k * d^2, which is 0.5 / R for a circle
 * of radius R. The draws from r share one state, so adding or reordering one changes those after
 * it.
 */
#pragma once
#include "scenes.h"
// The profile (y, z) of control values over kv, extruded along x.
inline Sur extruded(const Knots& kv, const vector<double>& y, const vector<double>& z, const vector<double>& w, double x0, double x1) {
  // The profile lies in kv alone, so c holds one row of points and ku is a bare span from 0 to 1.
  Sur s; s.kind = Sur::Extruded; s.kv = kv, s.w = w; s.ku = knots(1, 0, 1);
  for (size_t j = 0; j < y.size(); ++j) s.c.push_back(P(0, y[j], z[j]));
  // The frame's z is the sweep axis, world x; its x and y are world y and z, which keeps it
  // right-handed. l holds start and end of the sweep.
  s.z = V3(1, 0, 0), s.x = V3(0, 1, 0), s.y = V3(0, 0, 1), s.l[0] = x0, s.l[1] = x1;
  return s;
}
inline Sur revolved(const Knots& kv, const vector<double>& r, const vector<double>& z, const vector<double>& w, double a0 = 0, double a1 = 2 * PI) {
  Sur s; s.kind = Sur::Revolved; s.kv = kv, s.w = w; s.ku = knots(1, 0, 1);
  // The profile stands in the half plane y = 0 with the radius as x; l then holds the start and
  // end angles.
  for (size_t j = 0; j < r.size(); ++j) s.c.push_back(P(r[j], 0, z[j]));
  s.l[0] = a0, s.l[1] = a1;
  return s;
}
inline Scene corrugated(Rng& r, double L) {  // an extruded wave on a level
  Scene s{"corrugated-sheet-on-level", {}, {}, wants(L)};
  // A cubic with n - 4 inner knots has n control values, so n and the knot loop must change
  // together: one crest gives n = 7 and 3 inner knots.
  const int crests = r.n(1, 5), n = 2 * crests + 5;
  const double pitch = L * 0.1, h = pitch * r.of({0.3, 0.6, 1.5}), sg = r.of({1, -1});
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - 3; ++i) inner.push_back({i * pitch, 1});
  const Knots kv = knots(3, 0, (n - 3) * pitch, inner);
  vector<double> z;
  // A crest is one control value h between neighbours at -h. At its knot a uniform cubic weighs
  // them 1/6, 4/6, 1/6, which gives h / 3, so taking h / 3 away brings the crests to exactly 0.
  // With sg = -1 the sheet is turned over and lies above the level.
  for (int j = 0; j < n; ++j) z.push_back(sg * ((j >= 3 && j < n - 3 && j % 2 ? h : -h) - h / 3));
  s.a = extruded(kv, coefs(kv, kT), z, {}, 0, L);
  s.b = level(0, 2 * L);
  // Control value 3 + 2 * i peaks at (2 + 2 * i) * pitch. The second derivative there has size 4 *
  // h / pitch^2, and band gets half of it.
  for (int i = 0; i < crests; ++i) if (3 + 2 * i < n - 3) s.want.lines.push_back(line(P(0, (2 + 2 * i) * pitch, 0), P(L, (2 + 2 * i) * pitch, 0), band(2 * h / pitch / pitch)));
  return s;
}
inline Scene gutter(Rng& r, double L) {  // an extruded trough on a plane or pipe
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "extruded-gutter-on-level" : kind == 1 ? "extruded-gutter-on-pipe" : "pipe-in-extruded-gutter", {}, {}, wants(L)};
  const double b = L * 0.2, k = r.of({0.05, 0.3, 1.0}) / L;
  const Knots kv = knots(r.n(2, 4), -b, b, some(r, -b, b, 3));
  s.a = extruded(kv, coefs(kv, kT), coefs(kv, mono(k, 2)), {}, 0, L);
  double kk = k;
  if (kind == 0) s.b = level(0, 2 * L);
  // Trough and pipe bend away from each other, so their factors add.
  if (kind == 1) { const double R = L * r.of({0.02, 0.2}); s.b = pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, 0, r.of({1, -1})), R, -L, 2 * L), kk = k + 0.5 / R; }
  // The pipe must be rounder than the trough's bottom, whose radius is 0.5 / k, or it would not
  // rest there. With the choice 0.2, 0.5 / R is 5 * k and the gap opens with 4 * k.
  if (kind == 2) { const double R = 0.5 / k * r.of({0.2, 0.7}); s.b = pipe(P(0, 0, R), V3(1, 0, 0), V3(0, 0, r.of({1, -1})), R, -L, 2 * L), kk = 0.5 / R - k; }
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(kk)));
  return s;
}
inline Scene pot(Rng& r, double L) {  // a turned profile: foot ring, on a table, in a cone, on a ball, in a ring
  Scene s{"turned-pot-on-table", {}, {}, wants(L)};
  const double r0 = L * 0.3, k = r.of({0.2, 1.0, 3.0}) / L;
  // The height k * (radius - r0)^2 needs degree 2 or more. Its lowest place r0 = 0.3 * L lies
  // inside the profile's range, so the foot is not a border.
  const Knots kv = knots(r.n(2, 4), L * r.of({0.0, 0.1}), L * 0.5, some(r, 0.1 * L, 0.5 * L, 2));
  const bool half = r.n(0, 2) == 0;
  s.a = revolved(kv, coefs(kv, kT), coefs(kv, mono(k, 2, r0)), {}, 0, half ? PI : 2 * PI);
  s.b = level(0, 2 * L);
  // The expected circle must span the same angles as the surface, half or whole.
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), r0, band(k), 0, half ? PI : 2 * PI));
  return s;
}
inline Scene ballOnMouth(Rng& r, double L) {  // the upper border of a bottle carries a ball, or a cone stops it
  const bool isBall = r.n(0, 1), isTurned = r.n(0, 1);
  Scene s{isBall ? "ball-on-bottle-mouth" : "cone-in-bottle-mouth", {}, {}, wants(L)};
  const double r0 = L * r.of({0.1, 0.2}), sl = r.of({0.0, 0.3});
  const Knots kv = knots(r.n(1, 3), 0, L * 0.5);  // from the mouth (z = 0) down
  vector<double> rr = coefs(kv, {{0, 0, 0, r0}, {0, 0, 1, sl}}), z = coefs(kv, mono(-1, 1));
  s.a = isTurned ? revolved(kv, rr, z, {}) : turned(kv, rr, z, {}, 4);
  // The centre is lifted until the sphere passes through the rim: R = 1.25 * r0 gives a height of
  // 0.75 * r0. R must not fall below r0, or the root fails.
  if (isBall) { const double R = r0 * r.of({1.25, 2.0}); s.b = ball(P(0, 0, std::sqrt(R * R - r0 * r0)), R); }
  else s.b = cone(P(0, 0, 0), V3(0, 0, 1), V3(1, 0, 0), r0, 1.1, -r0 * 0.8, r0);
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), r0, 0.01));
  s.want.pieces = 8;
  return s;
}
inline Scene ballOnRing(Rng& r, double L) {  // a bowl or lens, as NURBS, lies on a ring
  Scene s{"bowl-on-ring", {}, {}, wants(L)};
  const double R = L * r.of({0.5, 1.0}), top = r.of({1.2, 1.5}), at = top * r.of({0.4, 0.7}), q = R * r.of({0.05, 0.2});
  const Knots kv = knots(2, 0, 1);
  // One rational quadratic draws the arc exactly, from the lowest point to the angle top: the
  // middle point is where the end tangents meet, and its weight is cos(top / 2).
  const vector<double> rr{0, R * tan(top / 2), R * sin(top)}, z{-R, -R, -R * cos(top)}, w{1, cos(top / 2), 1};
  s.a = r.n(0, 1) ? revolved(kv, rr, z, w) : turned(kv, rr, z, w, 4);
  // The tube's centre lies R + q from the ball's centre at the angle at, so the two touch from
  // outside at distance R. As at is at most 0.7 * top, the contact stays clear of the bowl's
  // border.
  s.b = ring(P(0, 0, -(R + q) * cos(at)), V3(0, 0, 1), V3(1, r.n(0, 1), 0), (R + q) * sin(at), q);
  s.want.lines.push_back(circle(P(0, 0, -R * cos(at)), V3(1, 0, 0), V3(0, 1, 0), R * sin(at), band(0.5 / R + 0.5 / q)));
  s.want.pieces = 8;
  return s;
}
inline Scene stiffener(Rng& r, double L) {  // a ring inside a shell, a ball in a pipe as wide
  const bool isBall = r.n(0, 1);
  Scene s{isBall ? "ball-in-tube-as-wide" : "ring-in-shell", {}, {}, wants(L)};
  const double R = L * r.of({0.1, 0.3}), q = R * r.of({0.05, 0.2});
  const Knots kv = knots(r.n(1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 2));
  const vector<double> rr = coefs(kv, {{0, 0, 0, R}}), z = coefs(kv, kT);
  s.a = r.n(0, 1) ? revolved(kv, rr, z, {}) : turned(kv, rr, z, {}, 4);
  const double z0 = L * r.of({0.0, 0.1});
  // A ring of radius R - q with a tube of q reaches out to exactly R, as the ball does. The wall
  // is straight along the axis, so only the curvature of the inner part opens the gap.
  if (isBall) s.b = ball(P(0, 0, z0), R, V3(0, r.n(0, 1), 1)); else s.b = ring(P(0, 0, z0), V3(0, 0, 1), V3(1, r.n(0, 1), 0), R - q, q);
  s.want.lines.push_back(circle(P(0, 0, z0), V3(1, 0, 0), V3(0, 1, 0), R, band(0.5 / (isBall ? R : q))));
  s.want.pieces = 8;
  return s;
}
inline Scene pipesSideBySide(Rng& r, double L) {  // a tube as NURBS beside or across an exact one
  const bool across = r.n(0, 1);
  Scene s{across ? "tubes-across" : "tubes-side-by-side", {}, {}, wants(L)};
  const double R = L * r.of({0.05, 0.2}), q = L * r.of({0.05, 0.1}), a0 = r.of({0.0, 0.3, PI / 4});
  const Knots kv = knots(r.n(1, 3), 0, L, some(r, 0, L, 2));
  s.a = turned(kv, coefs(kv, {{0, 0, 0, R}}), coefs(kv, kT), {}, 4, a0);
  // n points from the tube's axis to the contact and e is the tangent there. With t = a0 = 0 the
  // contact falls on the start of the turned surface, with other draws it can lie between.
  const double t = r.of({0.0, 1.0, 2.5}), z = L * 0.4; const V3 n(cos(t), sin(t), 0), e(-sin(t), cos(t), 0);
  // Crossing tubes part with 0.5 / R along e and 0.5 / q along z, and the smaller factor gives the
  // longer reach. Parallel tubes curve in the same section, so there the factors add.
  if (across) s.b = pipe(P(0, 0, z) + n * (R + q), e, n * r.of({1.0, -1.0}), q, -L, L), s.want.spots.push_back({P(0, 0, z) + n * R, band(std::min(0.5 / R, 0.5 / q))});
  else s.b = pipe(P(0, 0, 0) + n * (R + q), V3(0, 0, 1), n * r.of({1.0, -1.0}), q, -L, 2 * L), s.want.lines.push_back(line(P(0, 0, 0) + n * R, P(0, 0, L) + n * R, band(0.5 / R + 0.5 / q)));
  return s;
}
inline Scene terraces(Rng& r, double L) {  // heights on a grid, of which a block is level
  Scene s{"level-yard-in-terrain", {}, {}, wants(L)};
  const int p = r.n(1, 3), n = r.n(8, 12); const double d = L / (n - p);
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - p; ++i) inner.push_back({i * d, 1});
  s.a.ku = s.a.kv = knots(p, 0, L, inner);
  // A patch is exactly level only if all its (p + 1)^2 control points are 0, so the block must be
  // longer than p in both directions.
  const int i0 = r.n(1, 2), i1 = i0 + p + r.n(1, 3), j0 = r.n(1, 2), j1 = j0 + p + r.n(1, 3);  // control points at 0
  const vector<double> x = coefs(s.a.ku, kT);
  const double h = d * r.of({0.1, 0.4});
  for (int i = 0; i < n; ++i) for (int j = 0; j < n; ++j) s.a.c.push_back(P(x[i], x[j], i >= i0 && i <= i1 && j >= j0 && j <= j1 ? 0 : h * r.n(2, 9) / 4));
  s.b = level(0, 2 * L);
  // The level part runs from knot i0 + p to knot i1 + 1: p = 2, i0 = 1, i1 = 4 gives d to 3 * d. x
  // follows u linearly, so knot values are also places.
  const double a = s.a.ku.flat[i0 + p], b = s.a.ku.flat[i1 + 1], c = s.a.ku.flat[j0 + p], e = s.a.ku.flat[j1 + 1];
  // Beside the yard the ground rises with the p-th power of the distance; this solves h / 12 * (w
  // / d)^p = 0.0022 for w.
  const double w = std::pow(0.0022 / (h / 12), 1.0 / p) * d;
  s.want.regions = 1, s.want.pieces = 40;
  s.want.lines = {line(P(a, c, 0), P(b, c, 0), w, false), line(P(b, c, 0), P(b, e, 0), w, false), line(P(b, e, 0), P(a, e, 0), w, false), line(P(a, e, 0), P(a, c, 0), w, false)};
  return s;
}
inline Scene saddlePad(Rng& r, double L) {  // a pad whose middle fits a pipe exactly
  Scene s{"pad-fits-pipe", {}, {}, wants(L)};
  const double R = L * r.of({0.3, 1.0}), a = r.of({0.3, 0.7}), ca = cos(a);
  s.a.ku = knots(1, 0, L), s.a.kv = knots(2, 0, 1);
  // The middle point at R / ca with weight ca makes the arc from -a to a exact. Points run along
  // the arc first, then along x, and the weights must keep that order.
  for (double x : {0.0, L}) { s.a.c.push_back(P(x, -R * sin(a), R * ca)), s.a.c.push_back(P(x, 0, R / ca)), s.a.c.push_back(P(x, R * sin(a), R * ca)); for (double w : {1.0, ca, 1.0}) s.a.w.push_back(w); }
  s.b = pipe(P(0, 0, 0), V3(1, 0, 0), V3(0, 0, r.of({1, -1})), R, -L, 2 * L);
  s.want.regions = 1, s.want.pieces = 12;
  // With x pointing up, the pipe's zero angle runs under the middle of the pad.
  if (s.b.x[2] > 0) s.want.regions = -1;
  for (int e : {-1, 1}) s.want.lines.push_back(line(P(0, e * R * sin(a), R * ca), P(L, e * R * sin(a), R * ca), 0.01, false));
  for (double x : {0.0, L}) s.want.lines.push_back(circle(P(x, 0, 0), V3(0, 0, 1), V3(0, 1, 0), R, 0.01, -a, a));
  return s;
}
inline Scene chine(Rng& r, double L) {  // two plates that meet in a bent chine, which reaches the level at its lowest
  Scene s{"chine-on-level", {}, {}, wants(L)};
  const double b = L * 0.1, c = r.of({0.05, 0.3}) / L, m = L * r.of({0.4, 0.5}), s1 = r.of({0.1, 0.5}), s2 = r.of({0.3, 1.0});
  s.a = heights(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(r.n(1, 2), -b, b, {{0, 0}}), {{{{0, m, 2, c}}, kOne}});
  const int p = r.n(1, 3);
  // A knot of multiplicity p at y = 0 keeps the surface continuous but lets it bend sharply. The
  // height is c * (x - m)^2 plus a slope on either side, so only x = m on the chine reaches 0.
  s.a = heights(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(p, -b, b, {{0, p}}), {{{{0, m, 2, c}}, kOne}, {kOne, {{1, 0, 1, s1}, {-1, 0, 1, -s2}}}});
  s.b = level(0, 2 * L);
  s.want.spots.push_back({P(m, 0, 0), band(c)});
  return s;
}
inline Scene chineAlong(Rng& r, double L) {  // the same with a straight chine, on a plane, a pipe or a ball
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "straight-chine-on-level" : kind == 1 ? "straight-chine-along-pipe" : "straight-chine-across-pipe", {}, {}, wants(L)};
  const double b = L * 0.1, s1 = r.of({0.1, 0.5}), s2 = r.of({0.3, 1.0}), R = L * r.of({0.05, 0.2});
  const int p = r.n(1, 3);
  s.a = heights(knots(r.n(1, 4), 0, L, some(r, 0, L, 3)), knots(p, -b, b, {{0, p}}), {{kOne, {{1, 0, 1, s1}, {-1, 0, 1, -s2}}}});
  s.b = kind == 0 ? level(0, 2 * L) : kind == 1 ? pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, 0, r.of({1, -1})), R, -L, 2 * L) : pipe(P(L * 0.4, 0, -R), V3(0, 1, 0), V3(0, 0, r.of({1, -1})), R, -L, L);
  // On the level or along the pipe, the width is where the slope s1 has climbed 0.0022. Across the
  // pipe the chine is straight, so only the pipe's curve opens the gap along it.
  if (kind < 2) s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), 0.0022 / s1)); else s.want.spots.push_back({P(L * 0.4, 0, 0), band(0.5 / R)});
  return s;
}
inline Scene arch(Rng& r, double L) {  // a handle that stands: half a ring as NURBS, on its top a shelf
  Scene s{"handle-under-shelf", {}, {}, wants(L)};
  const double R = L * 0.4, q = L * r.of({0.05, 0.1});
  const Knots kv = knots(2, 0, 4, {{1, 2}, {2, 2}, {3, 2}});
  vector<double> rr, zz, ww;
  // Four quarter arcs close the tube's section: odd points are corners of the square around it, at
  // q * sqrt(2) from the centre with weight sqrt(0.5).
  for (int i = 0; i < 9; ++i) { const double f = i % 2 ? std::sqrt(2.0) : 1; rr.push_back(R + q * f * cos(i * PI / 4)), zz.push_back(q * f * sin(i * PI / 4)), ww.push_back(i % 2 ? std::sqrt(0.5) : 1); }
  s.a = turned(kv, rr, zz, ww, 2, r.of({0.0, 0.4 - 0.4}));
  s.b = plane(P(0, R + q, 0), V3(1, 0, 0), V3(0, 0, 1), -L, -L, L, L);
  s.want.spots.push_back({P(0, R + q, 0), band(0.5 / (R + q))});
  return s;
}
inline Scene thickShell(Rng& r, double L) {  // the outer face of a shell of some thickness
  static const Make kOf[] = {hullOnSlip, hullOnItsLowest, slantValley, bentCrest, crater, summits, pleats, handle, bottle};
  // The range of r.n must match the nine entries, and the chosen maker has to name a line or a
  // spot, since a contact point is taken from it below.
  Scene s = kOf[r.n(0, 8)](r, L);
  s.name = "thick-" + s.name;
  double t = L * r.of({0.002, 0.01});
  // away from the surface, towards the level: found by its mean height; the normal of sheets points up, of turned ones see below
  double mean = 0; for (const P& p : s.a.c) mean += p[2] - s.b.o[2];
  // Only the sign of mean counts, so the sum is not divided.
  const double side = mean > 0 ? -1 : 1;  // of the level seen from the surface
  Motion m; VekGeoFactory* f = VekCreateOzmContainer(); VekSurface* b = buildBase(f, s.a, m, 99);
  const P at = s.want.lines.empty() ? s.want.spots[0].p : s.want.lines[0].p[30];
  double best = 1e300, up = 1;
  VekSurLimits lim = b->GetLimits(); double u0, v0, u1, v1; lim.GetExtremities(u0, v0, u1, v1);
  // The sample nearest to the contact, out of 39 by 39 inside the limits, decides which way the
  // normal points. Samples without a normal are passed over; if none has one, up stays 1.
  for (int i = 1; i < 40; ++i) for (int j = 1; j < 40; ++j) { const VekSurParam q = b->CreateParam(u0 + (u1 - u0) * i / 40, v0 + (v1 - v0) * j / 40); const double d = b->EvalPoint(q).DistanceTo(at); V3 n; if (d < best && b->EvalNormal(q, n)) best = d, up = n[2] > 0 ? 1 : -1; }
  VekCloseOzmContainer(f);
  // The offset is measured along the normal, so a normal that points down flips its sign. For a
  // surface above the level with such a normal, side = -1 and up = -1 give +t, while level and
  // expected places go down by t.
  s.a.offset = t * side * up;
  s.b.o = s.b.o + V3(0, 0, side * t);
  for (Line& l : s.want.lines) for (P& p : l.p) p = p + V3(0, 0, side * t);
  for (Spot& p : s.want.spots) p.p = p.p + V3(0, 0, side * t);
  return s;
}
inline const vector<Make> kScenes2{corrugated, gutter, pot, ballOnMouth, ballOnRing, stiffener, pipesSideBySide, terraces, saddlePad, chine, chineAlong, arch, thickShell, gutter, pot, thickShell};

/*
 * Builds random pairs of touching surfaces together with the contact expected between them. A
 * scene function draws its sizes from the Rng, writes one surface from a formula, sets a plane,
 * pipe, cone, ball or ring against it, and derives the lines, spots and tolerances of its Want
 * from the same numbers. Degrees and inner knots are drawn too but do not enter the Want, so a
 * degree must not fall below the highest power in the formula. Draws come from one sequence, so an
 * added draw changes the later ones for the same seed.
 */
#pragma once
#include "k.h"
using Make = Scene (*)(Rng&, double);
inline int gMore = 1;  // times as many inner knots
// Spreads simple knots evenly and strictly between lo and hi: 0 to 10 with n 3 gives 2.5, 5 and
// 7.5. A draw of 0 gives an empty list, whatever gMore is.
inline vector<std::pair<double, int>> some(Rng& r, double lo, double hi, int most, int skip = 0) {
  vector<std::pair<double, int>> k;
  const int n = r.n(0, most) * gMore;
  for (int i = 1; i <= n; ++i) k.push_back({lo + (hi - lo) * i / (n + 1), 1});
  (void)skip;
  return k;
}
inline Coord Z(std::initializer_list<Prod> l) { return Coord(l); }
// One term c * (x - a)^k. The first number picks the side: 0 holds everywhere, 1 only above a and
// -1 only below it, as the folds and flat bottoms here use it.
inline vector<Term> mono(double c, int k, double a = 0) { return {{0, a, k, c}}; }
inline Want wants(double L) { Want w; w.size = L; return w; }

// --- Ships
inline Sur hull(Rng& r, double L, double B, double D, const Coord& more, int pu, vector<std::pair<double, int>> ku, bool half, bool slope, double* k) {
  // The height is quadratic across the hull, so the degree here starts at 2. Along the hull the
  // width is quadratic as well, hence the max with 2 below.
  const int pv = r.n(2, 4);
  const double c = r.of({0.0, 0.3, 0.6}), e = r.of({0.0, 0.2, 0.5});
  // The width is B amidships and B * (1 - c) at both ends, so with c 0.6 the ends keep 0.4 B. It
  // must stay above zero for k to be a usable bound.
  const vector<Term> width{{0, L / 2, 0, B}, {0, L / 2, 2, -c * B * 4 / L / L}};
  const vector<Term> depth{{0, 0, 0, D}, {0, 0, 1, e * D / L}};
  // The position is x = u, y = width(u) * v, z = depth(u) * v squared, or depth * (v + v squared)
  // / 2 with slope. The slope form needs half, since at v = -0.5 it would give -0.125 depth, below
  // the keel.
  Coord xyz[3] = {{{kT, kOne}}, {{width, kT}}, {{depth, slope ? vector<Term>{{0, 0, 1, 0.5}, {0, 0, 2, 0.5}} : mono(1, 2)}}};
  for (const Prod& p : more) xyz[2].push_back(p);
  *k = slope ? 0.5 * D / B : D / B / B;
  // k is the weakest rise away from the keel, taken at full width B and least depth D, so a
  // tolerance made from it is wide enough for the whole length. It multiplies y squared, or plain
  // y with slope: B 20 and D 5 give 0.0125 or 0.125.
  return sheet(knots(std::max(2, pu), 0, L, ku), knots(pv, half ? 0 : -1, 1, some(r, half ? 0 : -1, 1, 3)), xyz);
}
inline Scene hullOnSlip(Rng& r, double L) {
  double k; Scene s{"hull-on-slip", {}, {}, wants(L)};
  s.a = hull(r, L, L * r.of({0.1, 0.2, 0.3}), L * r.of({0.02, 0.05, 0.1}), {}, r.n(2, 5), some(r, 0, L, 4), false, false, &k);
  s.b = level(0, 2 * L);
  // The keel has height 0 for its full length, because depth only scales v squared, so the contact
  // is the whole line y = 0.
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(k)));
  return s;
}
inline Scene hullOnBlock(Rng& r, double L) {
  double k; Scene s{"hull-on-block", {}, {}, wants(L)};
  s.a = hull(r, L, L * 0.2, L * r.of({0.05, 0.1}), {}, r.n(2, 4), some(r, 0, L, 4), false, false, &k);
  const double x = L * r.of({0.1, 0.25, 0.4}), l = L * r.of({0.05, 0.1, 0.2});
  // The block is a plane cut to l along the keel and 0.1 L to each side. x + l is at most 0.6 L,
  // so the contact ends with the block and not with the hull.
  s.b = plane(P(x, 0, 0), V3(1, 0, 0), V3(0, 1, 0), 0, -L * 0.1, l, L * 0.1);
  s.want.lines.push_back(line(P(x, 0, 0), P(x + l, 0, 0), band(k)));
  return s;
}
inline Scene hullWithRocker(Rng& r, double L) {
  double k; Scene s{"hull-with-rocker", {}, {}, wants(L)};
  const int p = r.n(3, 5);
  const double a = L * r.of({0.2, 0.3}), b = L * r.of({0.6, 0.75}), c = r.of({0.1, 0.3, 1.0}) / L / L;
  // The keel is level from a to b and rises as c * d cubed outside. Multiplicity p - 2 leaves two
  // continuous derivatives at a and b, just what a cubic starting there needs, so the shape is
  // exact for each p.
  s.a = hull(r, L, L * 0.2, L * r.of({0.03, 0.1}), {{{{-1, a, 3, -c}, {1, b, 3, c}}, kOne}}, p, {{a, p - 2}, {b, p - 2}}, false, false, &k);
  s.b = level(0, 2 * L);
  s.want.lines.push_back(line(P(a, 0, 0), P(b, 0, 0), band(k), false));
  // This is the distance at which the cubic has risen by 0.0022: with L 10 and c 0.001 it is about
  // 1.3. An answer may run that far past the level part, so the longer line is listed as allowed
  // and not as required.
  const double more = std::cbrt(0.0022 / c);
  s.want.may.push_back(line(P(a - more, 0, 0), P(b + more, 0, 0), band(k)));
  return s;
}
inline Scene hullOnItsLowest(Rng& r, double L) {
  double k; Scene s{"hull-on-its-lowest", {}, {}, wants(L)};
  const double m = L * r.of({0.3, 0.45, 0.5}), c = r.of({0.02, 0.1, 0.3}) / L;
  // The added c * (x - m) squared lifts the keel on both sides of m, leaving one lowest point.
  s.a = hull(r, L, L * 0.2, L * r.of({0.03, 0.1}), {{{{0, m, 2, c}}, kOne}}, r.n(2, 4), some(r, 0, L, 4), false, false, &k);
  s.b = level(0, 2 * L);
  // The spot is longest in the direction where the gap opens most slowly, so the smaller
  // coefficient sets the tolerance.
  s.want.spots.push_back({P(m, 0, 0), band(std::min(k, c))});
  return s;
}
inline Scene halfHull(Rng& r, double L) {
  double k; const bool slope = r.n(0, 1);
  Scene s{slope ? "half-hull-with-deadrise" : "half-hull-level-at-keel", {}, {}, wants(L)};
  s.a = hull(r, L, L * 0.2, L * r.of({0.02, 0.05, 0.1}), {}, r.n(2, 4), some(r, 0, L, 4), true, slope, &k);
  s.b = level(0, 2 * L);
  // The contact is the border v = 0. With slope the gap grows linearly and k is a slope, so the
  // width is a plain quotient: 0.25 gives 0.0088. Without it the gap is quadratic and band
  // applies.
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), slope ? 0.0022 / k : band(k)));
  return s;
}
// A strip that is level between -b1 and b1 and rises to D at -b and b. b must exceed b1, as their
// difference is divided by.
inline Sur flatBottom(Rng& r, double L, double b, double b1, double D, int power) {
  // Multiplicity p - power + 1 leaves power - 1 continuous derivatives at the edges of the level
  // part. Degree 3 with power 2 takes double knots, and power 1 gives a true fold. On the lower
  // side an odd power is negative, which the sign of c cancels.
  const int p = r.n(std::max(power, 1), 4), m = p - power + 1;
  const double c = D / std::pow(b - b1, power);
  return heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(p, -b, b, {{-b1, m}, {b1, m}}),
                 {{kOne, {{1, b1, power, c}, {-1, -b1, power, power % 2 ? -c : c}}}});
}
inline Scene flatBottomOnSlip(Rng& r, double L) {
  const int power = r.n(1, 3);
  Scene s{power == 1 ? "terrace-on-level" : "flat-bottom-on-slip", {}, {}, wants(L)};
  const double b = L * 0.3, b1 = L * r.of({0.1, 0.2}), D = L * r.of({0.03, 0.1});
  s.a = flatBottom(r, L, b, b1, D, power), s.b = level(0, 2 * L);
  // Solves c * w^power = 0.0022 for the distance beyond the level part. With b 30, b1 10, D 10 and
  // power 2, c is 0.025 and w about 0.3.
  const double w = std::pow(0.0022 / (D / std::pow(b - b1, power)), 1.0 / power);
  // The level part lies in the plane over an area, so one region is expected, bounded by its two
  // long edges and the two ends of the surface.
  s.want.regions = 1;
  for (double y : {-b1, b1}) s.want.lines.push_back(line(P(0, y, 0), P(L, y, 0), w, false));
  for (double x : {0.0, L}) s.want.lines.push_back(line(P(x, -b1, 0), P(x, b1, 0), w, false));
  s.want.pieces = 12;
  return s;
}
inline Scene bottomOnRoller(Rng& r, double L) {
  const int power = r.n(1, 3);
  Scene s{"bottom-on-roller", {}, {}, wants(L)};
  const double b = L * 0.3, b1 = L * r.of({0.1, 0.2}), D = L * r.of({0.03, 0.1}), R = L * r.of({0.02, 0.05, 0.2}), x = L * r.of({0.3, 0.5});
  // The axis lies R below the level part, so the roller's top line touches it from beneath.
  s.a = flatBottom(r, L, b, b1, D, power), s.b = pipe(P(x, 0, -R), V3(0, 1, 0), r.n(0, 1) ? V3(1, 0, 0) : V3(0, 0, 1), R, -L, L);
  const double w = std::pow(0.0022 / (D / std::pow(b - b1, power)), 1.0 / power);
  s.want.lines.push_back(line(P(x, -b1, 0), P(x, b1, 0), band(0.5 / R), power == 1));
  // With a smooth rise the gap beyond b1 stays tiny for a length w, so a longer contact is
  // allowed. With a fold it opens at once.
  if (power > 1) s.want.may.push_back(line(P(x, -b1 - w, 0), P(x, b1 + w, 0), band(0.5 / R)));
  s.want.pieces = 2;
  return s;
}
// --- Roofs
inline Sur folds(Rng& r, double L, double pitch, double h, int n, int p, const vector<Term>& along) {
  vector<std::pair<double, int>> inner;
  // Across the folds the degree is 1, so the points lie on the surface and each inner knot is a
  // sharp fold.
  for (int i = 1; i < n; ++i) inner.push_back({i * pitch, 1});
  const Knots kv = knots(1, 0, n * pitch, inner), ku = knots(p, 0, L, some(r, 0, L, 3));
  const vector<double> x = coefs(ku, kT), a = coefs(ku, along);
  Sur s; s.ku = ku, s.kv = kv;
  // Odd j are ridges at 0 and even j valleys at -h, both shifted by the height along x. Points go
  // row by row in x with j fastest, the order in which the two knot lists are used.
  for (size_t i = 0; i < x.size(); ++i) for (int j = 0; j <= n; ++j) s.c.push_back(P(x[i], j * pitch, (j % 2 ? 0 : -h) + a[i]));
  return s;
}
inline Scene foldedRoof(Rng& r, double L) {
  Scene s{"folded-roof-under-level", {}, {}, wants(L)};
  // An even n puts valleys on both borders, so the ridges are all inside and there are n / 2 of
  // them.
  const int n = 2 * r.n(1, 4);
  const double pitch = L * r.of({0.05, 0.1, 0.2}), h = pitch * r.of({0.1, 0.5, 1.0});
  s.a = folds(r, L, pitch, h, n, r.n(1, 3), mono(0, 0)), s.b = level(0, 3 * L);
  // The sides fall with slope h / pitch, so the gap is 0.0022 at this distance: pitch 10 and h 5
  // give 0.0044.
  for (int j = 1; j < n; j += 2) s.want.lines.push_back(line(P(0, j * pitch, 0), P(L, j * pitch, 0), 0.0022 * pitch / h));
  return s;
}
inline Scene archedFolds(Rng& r, double L) {
  Scene s{"arched-folds-under-level", {}, {}, wants(L)};
  const int n = 2 * r.n(1, 4);
  const double pitch = L * r.of({0.05, 0.1, 0.2}), h = pitch * r.of({0.1, 0.5, 1.0}), c = r.of({0.05, 0.2, 0.5}) / L, m = L * r.of({0.4, 0.5});
  // The arch lowers each ridge except at x = m, so ridge lines shrink to single spots. Its square
  // term is why the degree starts at 2.
  s.a = folds(r, L, pitch, h, n, r.n(2, 3), {{0, m, 2, -c}}), s.b = level(0, 3 * L);
  for (int j = 1; j < n; j += 2) s.want.spots.push_back({P(m, j * pitch, 0), band(c)});
  return s;
}
inline Scene purlin(Rng& r, double L) {
  Scene s{"purlin-under-ridge", {}, {}, wants(L)};
  const double pitch = L * 0.2, slope = r.of({0.2, 0.5, 1.0}), R = L * r.of({0.02, 0.05}), n = std::sqrt(1 + slope * slope);
  s.a = folds(r, L, pitch, slope * pitch, 2, r.n(1, 3), mono(0, 0));
  // The axis lies R * n below the ridge, which is R from both sloping sides, so the pipe touches
  // both and not the ridge itself.
  s.b = pipe(P(0, pitch, -R * n), V3(1, 0, 0), r.n(0, 1) ? V3(0, 1, 0) : V3(0, 0, 1), R, -L * 0.1, L * 1.1);
  // The touching points lie R from the axis along each side's normal. For slope 1 and R 2 the axis
  // is 2.83 below the ridge and the lines are 1.41 beside and 1.41 below it.
  for (int e : {-1, 1}) s.want.lines.push_back(line(P(0, pitch + e * R * slope / n, -slope * R * slope / n), P(L, pitch + e * R * slope / n, -slope * R * slope / n), band(0.5 / R)));
  return s;
}
inline Scene hypar(Rng& r, double L) {
  Scene s{"hypar-on-column", {}, {}, wants(L)};
  const double c = r.of({0.1, 0.3, 1.0}) / L, x = L * r.of({0.3, 0.5, 0.6}), y = L * r.of({0.25, 0.5});
  // The height is c times the product of the distances from x and y, so it is 0 on two straight
  // lines that cross, and the surface changes sign between them.
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), {{{{0, x, 1, c}}, {{0, y, 1, 1}}}});
  const bool cap = r.n(0, 1); const double h = L * 0.1;
  // The cap reaches h to each side of the crossing and stays inside the surface, so the arms of
  // the cross end with the cap. The level runs them to the borders.
  s.b = cap ? plane(P(x, y, 0), V3(1, 0, 0), V3(0, 1, 0), -h, -h, h, h) : level(0, 2 * L);
  s.want.lines.push_back(cap ? line(P(x, y - h, 0), P(x, y + h, 0), band(c)) : line(P(x, 0, 0), P(x, L, 0), band(c)));
  s.want.lines.push_back(cap ? line(P(x - h, y, 0), P(x + h, y, 0), band(c)) : line(P(0, y, 0), P(L, y, 0), band(c)));
  s.want.pieces = 4;
  return s;
}
inline Scene vault(Rng& r, double L) {
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "vault-under-girder-plane" : kind == 1 ? "pipe-in-vault" : "pipe-across-vault", {}, {}, wants(L)};
  const double R = L * r.of({0.2, 0.5, 2.0}), a = r.of({0.3, 0.6, 1.0}), ca = cos(a);
  Sur& v = s.a;
  v.ku = knots(1, 0, L), v.kv = knots(2, 0, 1);
  for (double x : {0.0, L}) {
    // An exact arc about an axis at z = -R: the middle point is where the end tangents meet, at R
    // / ca, and has weight ca. The half angle a must stay below PI / 2. The top comes out at
    // height 0.
    v.c.push_back(P(x, -R * sin(a), -R + R * ca)), v.c.push_back(P(x, 0, -R + R / ca)), v.c.push_back(P(x, R * sin(a), -R + R * ca));
    for (double w : {1.0, ca, 1.0}) v.w.push_back(w);
  }
  if (kind == 0) s.b = level(0, 3 * L), s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(0.5 / R)));
  // Both surfaces curve the same way, so the gap opens only by the difference: R 10 and q 5 give
  // 0.1 - 0.05. q must stay below R.
  if (kind == 1) { const double q = R * r.of({0.1, 0.5, 0.8}); s.b = pipe(P(0, 0, -q), V3(1, 0, 0), V3(0, 0, r.n(0, 1) ? 1 : -1), q, -L, 2 * L); s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), band(0.5 / q - 0.5 / R))); }
  // The pipe lies on top and across, so they meet in one spot, stretched along the vault's weaker
  // curvature 0.5 / R.
  if (kind == 2) { const double q = R * r.of({0.1, 0.5}), x = L * r.of({0.3, 0.5}); s.b = pipe(P(x, 0, q), V3(0, 1, 0), V3(0, 0, r.n(0, 1) ? 1 : -1), q, -L, 2 * L); s.want.spots.push_back({P(x, 0, 0), band(0.5 / R)}); }
  return s;
}
inline Scene dome(Rng& r, double L) {
  Scene s{"dome-under-level", {}, {}, wants(L)};
  const double R = L * r.of({0.5, 1.0}), a = r.of({0.4, 0.9, 1.4});
  // The profile is one arc from the rim to the pole, with the middle point level with the pole, so
  // the dome is flat there. The last point has radius 0, which draws that row together into the
  // spot being tested.
  s.a = turned(knots(2, 0, 1), {R * sin(a), R * tan(a / 2), 0}, {R * cos(a) - R, 0, 0}, {1, cos(a / 2), 1}, r.of({2, 4}));
  s.b = level(0, 2 * L);
  s.want.spots.push_back({P(0, 0, 0), band(0.5 / R)});
  return s;
}
inline Scene tent(Rng& r, double L) {
  Scene s{"tent-tip-under-level", {}, {}, wants(L)};
  // With q negative the profile flattens outwards, but at r = L / 2 it has still lost at most a
  // fifth of its fall, so the tip stays the only highest point.
  const double sl = r.of({0.3, 1.0}), q = r.of({0.0, 0.5, -0.4}) * sl / L;
  const Knots kv = knots(r.n(2, 3), 0, L / 2);
  s.a = turned(kv, coefs(kv, kT), coefs(kv, {{0, 0, 1, -sl}, {0, 0, 2, -q}}), {}, r.of({2, 4}));
  s.b = level(0, 2 * L);
  s.want.spots.push_back({P(0, 0, 0), 0.0022 / sl});
  return s;
}
inline Scene pleats(Rng& r, double L) {  // a smooth wave below a level
  Scene s{"waves-reach-level", {}, {}, wants(L)};
  const int crests = r.n(1, 4), n = 2 * crests + 5;
  const double pitch = L * 0.1, h = pitch * r.of({0.3, 0.6, 1.5});
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n - 3; ++i) inner.push_back({i * pitch, 1});
  const Knots kv = knots(3, 0, (n - 3) * pitch, inner), ku = knots(r.n(1, 3), 0, L, some(r, 0, L, 3));
  const vector<double> y = coefs(kv, kT), x = coefs(ku, kT);
  s.a.ku = ku, s.a.kv = kv;
  // On this even cubic grid a crest is (-h + 4h - h) / 6 = h / 3, so lowering all points by h / 3
  // brings the crests exactly to 0. Troughs between crests reach -2h / 3.
  for (double xi : x) for (int j = 0; j < n; ++j) s.a.c.push_back(P(xi, y[j], (j >= 3 && j < n - 3 && j % 2 ? h : -h) - h / 3));
  s.b = level(0, 2 * L);
  // Point 3 + 2i has its peak at knot 2 + 2i. The second derivative there is -4h / pitch squared,
  // and half of it goes into band.
  for (int i = 0; i < crests; ++i) if (3 + 2 * i < n - 3) s.want.lines.push_back(line(P(0, (2 + 2 * i) * pitch, 0), P(L, (2 + 2 * i) * pitch, 0), band(2 * h / pitch / pitch)));
  return s;
}
// --- Terrain
inline Scene crestAndShore(Rng& r, double L) {
  Scene s{"crest-and-shore", {}, {}, wants(L)};
  const double b = L * 0.5, m = b * r.of({0.3, 0.6, 0.8}), k = r.of({0.05, 0.2, 0.5}) / L;
  // The height is k * y squared * (y / m - 1): it touches 0 from below at y = 0 and cuts through
  // it at y = m with slope k * m. Hence the two kinds of tolerance.
  s.a = heights(knots(r.n(1, 3), 0, L, some(r, 0, L, 3)), knots(r.n(3, 5), -b, b, some(r, -b, b, 3)), {{kOne, {{0, 0, 2, -k}, {0, 0, 3, k / m}}}});
  s.b = level(0, 2 * L);
  s.want.lines = {line(P(0, 0, 0), P(L, 0, 0), band(k)), line(P(0, m, 0), P(L, m, 0), 0.0022 / (k * m))};
  return s;
}
inline Scene pass(Rng& r, double L) {
  Scene s{"lakes-meet-at-pass", {}, {}, wants(L)};
  const double b = L * 0.5, a = b * r.of({0.5, 0.7}), q = r.of({1.0, 2.0, 4.0}), c = r.of({0.2, 1.0}) / L / a / a;
  // The zero line satisfies y squared = x squared * (a squared - x squared) / (a squared * q), a
  // figure eight around two hollows that meet at the origin.
  s.a = heights(knots(r.n(4, 5), -b, b, some(r, -b, b, 2)), knots(r.n(2, 4), -b, b, some(r, -b, b, 2)),
                {{{{0, 0, 4, c}, {0, 0, 2, -c * a * a}}, kOne}, {kOne, mono(c * a * a * q, 2)}});
  s.b = level(0, 2 * L);
  Line l{{}, band(c * a * a), true, false};
  // x = a sin(t) solves that equation for every t and passes the origin at 0, PI and 2 PI, so one
  // closed line covers both loops.
  for (int i = 0; i <= 400; ++i) { const double t = 2 * PI * i / 400; l.p.push_back(P(a * sin(t), a * sin(t) * cos(t) / std::sqrt(q), 0)); }
  s.want.lines = {l};
  return s;
}
inline Scene crater(Rng& r, double L) {
  Scene s{"crater-rim-reached", {}, {}, wants(L)};
  const double b = L * 0.5, R = b * r.of({0.4, 0.7}), c = r.of({0.1, 0.5}) / L / R / R;
  // This is -c * (x squared + y squared - R squared) squared multiplied out, so the rim is a
  // circle at height 0. The mixed term needs its own product, and both degrees must be at least 4.
  s.a = heights(knots(r.n(4, 5), -b, b, some(r, -b, b, 2)), knots(4, -b, b, some(r, -b, b, 2)),
                {{{{0, 0, 4, -c}, {0, 0, 2, 2 * c * R * R}, {0, 0, 0, -c * R * R * R * R}}, kOne}, {kOne, {{0, 0, 4, -c}, {0, 0, 2, 2 * c * R * R}}}, {mono(-2 * c, 2), mono(1, 2)}});
  s.b = level(0, 2 * L);
  // Close to the rim the square is about 4 R squared * d squared, which gives the coefficient.
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), R, band(4 * c * R * R)));
  return s;
}
inline Scene summits(Rng& r, double L) {
  Scene s{"two-summits-reached", {}, {}, wants(L)};
  const double b = L * 0.5, a = b * r.of({0.4, 0.6}), c = r.of({0.1, 0.5}) / L;
  // Equals -c / a squared * (x squared - a squared) squared - c * y squared, so there are two
  // peaks at height 0. The fall is 4c along x and c along y, and the weaker one sets the
  // tolerance.
  s.a = heights(knots(r.n(4, 5), -b, b, some(r, -b, b, 2)), knots(r.n(2, 4), -b, b, some(r, -b, b, 2)),
                {{{{0, 0, 4, -c / a / a}, {0, 0, 2, 2 * c}, {0, 0, 0, -c * a * a}}, kOne}, {kOne, mono(-c, 2)}});
  s.b = level(0, 2 * L);
  for (double e : {-a, a}) s.want.spots.push_back({P(e, 0, 0), band(c)});
  return s;
}
inline Scene slantValley(Rng& r, double L) {
  Scene s{"valley-across-the-grid", {}, {}, wants(L)};
  const double b = L * 0.5, m = r.of({0.2, 0.5, 1.0}), k = r.of({0.05, 0.3}) / L, f = r.of({0.0, 0.1});
  // These are the three products of k * (m * x - y) squared, which is 0 along y = m * x. m is at
  // most 1, so the line leaves through the sides x = -b and x = b. Measured square to the line,
  // the coefficient grows by 1 + m squared.
  s.a = heights(knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)),
                {{mono(k * m * m, 2), kOne}, {mono(-2 * k * m, 1), kT}, {kOne, mono(k, 2)}});
  (void)f;
  s.b = level(0, 2 * L);
  s.want.lines.push_back(line(P(-b, -b * m, 0), P(b, b * m, 0), band(k * (1 + m * m))));
  return s;
}
inline Scene bentCrest(Rng& r, double L) {  // a road whose crown is a bend in the plan
  Scene s{"bent-crown-reached", {}, {}, wants(L)};
  const double b = L * 0.1, t = r.of({0.1, 0.3, 0.5}) / L, k = r.of({0.05, 0.2}) / b;
  // The surface is shifted sideways by t * u squared while the height depends on v alone, so the
  // crown v = 0 follows y = t * x squared.
  const Coord xyz[3] = {{{kT, kOne}}, {{kOne, kT}, {mono(t, 2), kOne}}, {{kOne, mono(-k, 2)}}};
  s.a = sheet(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 2)), xyz);
  s.b = level(0, 2 * L);
  Line l{{}, band(k), false, true};
  for (int i = 0; i <= 200; ++i) { const double x = L * i / 200; l.p.push_back(P(x, t * x * x, 0)); }
  s.want.lines = {l};
  return s;
}
inline Scene facets(Rng& r, double L) {  // a terrain of measured heights: its crest is a polyline
  Scene s{"measured-crest-reached", {}, {}, wants(L)};
  const int n = r.n(3, 6); const double d = L / n;
  vector<std::pair<double, int>> inner;
  for (int i = 1; i < n; ++i) inner.push_back({i * d, 1});
  s.a.ku = s.a.kv = knots(1, 0, L, inner);
  vector<double> h((n + 1) * (n + 1));
  // All heights start at least 0.05 d below the level. The crest points are raised to 0
  // afterwards, so this loop has to come first.
  for (double& z : h) z = -d * 0.05 * r.n(1, 6);
  int i = r.n(0, 1), j = r.n(1, n - 1); h[i * (n + 1) + j] = 0;
  P last(i * d, j * d, 0);
  const int steps = r.n(0, 4);
  for (int k = 0; k < steps; ++k) {
    // Steps go in x and y by turns, so neighbouring crest points share a grid edge, which the
    // degree 1 surface holds at 0. In a cell with three raised corners only the two edges are at
    // 0.
    const int ni = i + (k % 2 == 0 ? 1 : 0), nj = j + (k % 2 == 0 ? 0 : 1);
    if (ni > n || nj > n) break;
    i = ni, j = nj, h[i * (n + 1) + j] = 0;
    s.want.lines.push_back(line(last, P(i * d, j * d, 0), 0.0022 / 0.05 * 2)), last = P(i * d, j * d, 0);
  }
  // Without a step only the starting point reaches the level, so a spot is expected.
  if (s.want.lines.empty()) s.want.spots.push_back({last, 0.0022 / 0.05 * 2});
  for (int a = 0; a <= n; ++a) for (int b = 0; b <= n; ++b) s.a.c.push_back(P(a * d, b * d, h[a * (n + 1) + b]));
  s.b = level(0, 2 * L);
  return s;
}
// --- Products
inline Scene bottle(Rng& r, double L) {
  Scene s{"bottle-on-table", {}, {}, wants(L)};
  const double r0 = L * 0.3, k = r.of({0.2, 1.0, 3.0}) / L, q = r.of({0.0, 0.5}) * k / L;
  const Knots kv = knots(r.n(3, 4), L * r.of({0.0, 0.1}), L * 0.5, some(r, 0.1 * L, 0.5 * L, 2));
  s.a = turned(kv, coefs(kv, kT), coefs(kv, {{0, r0, 2, k}, {0, r0, 3, q}}), {}, r.of({2, 4}));
  // The number of quarters was drawn inside the call and must be read back from the point count:
  // two quadratic quarter arcs take five rows and four take nine.
  const bool half = s.a.c.size() < 6u * count(kv);
  s.b = level(0, 2 * L);
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), r0, band(k), 0, half ? PI : 2 * PI));
  s.want.pieces = 4;
  return s;
}
inline Scene lens(Rng& r, double L) {
  Scene s{"lens-in-cone-seat", {}, {}, wants(L)};
  // at is the angle of the seat from the lowest point of the lens and is smaller than top, so the
  // circle lies on the lens. With R 10 and at 0.52 it has radius 4.97 at height -8.68.
  const double R = L * r.of({0.5, 1.0}), top = r.of({0.9, 1.3}), at = top * r.of({0.4, 0.7}), beta = PI / 2 - at;
  s.a = turned(knots(2, 0, 1), {0, R * tan(top / 2), R * sin(top)}, {-R, -R, -R * cos(top)}, {1, cos(top / 2), 1}, 4);
  const double rc = R * cos(beta);
  // The angle passed is measured from the cone's base plane, so the side stands at beta to the
  // axis, which is the tangent of the lens at that circle.
  s.b = cone(P(0, 0, -R * sin(beta)), V3(0, 0, 1), V3(cos(0.3), sin(0.3), 0), rc, PI / 2 - beta, -rc * 0.5, rc * 0.5);
  if (r.n(0, 1)) s.b.x = V3(1, 0, 0), s.b.y = V3(0, 1, 0);
  s.want.lines.push_back(circle(P(0, 0, -R * sin(beta)), V3(1, 0, 0), V3(0, 1, 0), rc, band(0.5 / R)));
  s.want.pieces = 8;
  return s;
}
inline Scene ballInBowl(Rng& r, double L) {
  Scene s{"ball-in-bowl", {}, {}, wants(L)};
  const double a = r.of({0.5, 1.0, 2.0}) / L, r0 = L * r.of({0.2, 0.3}), rho = std::sqrt(r0 * r0 + 0.25 / a / a);
  const Knots kv = knots(r.n(2, 3), 0, L / 2, some(r, 0, L / 2, 2));
  s.a = turned(kv, coefs(kv, kT), coefs(kv, mono(a, 2)), {}, 4);
  // The normal of the bowl at r0 meets the axis 0.5 / a above the circle. A ball centred there
  // with radius rho touches the bowl all round.
  s.b = ball(P(0, 0, a * r0 * r0 + 0.5 / a), rho);
  const double g = 4 * a * a * r0 * r0;
  // The bowl's curvature along its profile is 1 / rho divided by 1 + g, so this is half the
  // difference of the two curvatures.
  s.want.lines.push_back(circle(P(0, 0, a * r0 * r0), V3(1, 0, 0), V3(0, 1, 0), r0, band(0.5 / rho * (1 - 1 / (1 + g)))));
  s.want.pieces = 8;
  return s;
}
inline Scene handle(Rng& r, double L) {
  Scene s{"handle-on-table", {}, {}, wants(L)};
  const double R = L * 0.5, q = L * r.of({0.05, 0.1}), a = r.of({0.0, PI / 2, 0.4, -PI / 2}), sense = r.of({1, -1});
  const Knots kv = knots(2, 0, 4, {{1, 2}, {2, 2}, {3, 2}});
  vector<double> rr, zz, ww;
  // Nine points at steps of 45 degrees make four exact quarter arcs: even ones lie on the circle,
  // odd ones on the corners of the square around it with weight sqrt(0.5). a only moves the seam,
  // which for PI / 2 and -PI / 2 falls at the top or bottom.
  for (int i = 0; i < 9; ++i) { const double f = i % 2 ? std::sqrt(2.0) : 1; rr.push_back(R + q * f * cos(a + i * PI / 4)), zz.push_back(q * f * sin(a + i * PI / 4)), ww.push_back(i % 2 ? std::sqrt(0.5) : 1); }
  const int quarters = r.of({1, 2, 4});
  s.a = turned(kv, rr, zz, ww, quarters);
  s.b = level(q * sense, 2 * L);
  s.want.lines.push_back(circle(P(0, 0, q * sense), V3(1, 0, 0), V3(0, 1, 0), R, band(0.5 / q), 0, quarters * PI / 2));
  s.want.pieces = 4;
  return s;
}
inline Scene sail(Rng& r, double L) {
  const int kind = r.n(0, 2);
  Scene s{kind == 0 ? "sail-around-mast" : kind == 1 ? "sail-leaves-mast-level" : "luff-stands-on-mast", {}, {}, wants(L)};
  const double R = L * r.of({0.01, 0.03}), b = L * 0.3, k = r.of({0.02, 0.2}) / L, sl = r.of({0.2, 1.0}), e = r.of({0.0, 1.0});
  // Kind 0 reaches to both sides of the mast line. The others start at y = 0, so their contact is
  // a border. The factor along x is at least 1, so k and sl remain the weakest rise.
  s.a = heights(knots(r.n(2, 4), 0, L, some(r, 0, L, 3)), knots(r.n(2, 4), kind ? 0 : -b, b, some(r, kind ? 0 : -b, b, 3)),
                {{{{0, 0, 0, 1}, {0, L / 2, 2, e / L / L}}, kind == 2 ? vector<Term>{{0, 0, 1, sl}, {0, 0, 2, -k}} : mono(k, 2)}});
  s.b = pipe(P(0, 0, -R), V3(1, 0, 0), V3(0, r.n(0, 1), 1), R, -L, 2 * L);
  s.want.lines.push_back(line(P(0, 0, 0), P(L, 0, 0), kind == 2 ? 0.0022 / sl : band(k + 0.5 / R)));
  return s;
}
inline Sur panel(Rng& r, double L) { return heights(knots(r.n(1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), knots(r.n(1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), {{kOne, mono(0, 0)}}); }
inline Scene panelOn(Rng& r, double L) {
  const int kind = r.n(0, 3);
  Scene s{kind == 0 ? "panel-on-pipe" : kind == 1 ? "panel-on-ring" : kind == 2 ? "panel-on-cone" : "panel-on-ball", {}, {}, wants(L)};
  s.a = panel(r, L);
  const double R = L * r.of({0.02, 0.1, 0.5});
  if (kind == 0) {
    // h is where a line at angle t leaves the square: for t 0.7 it is about 0.65 L.
    const double t = r.of({0.0, 0.3, 0.7, -1.1}), c = cos(t), n = sin(t), h = L / 2 / std::max(std::fabs(c), std::fabs(n));
    s.b = pipe(P(0, 0, -R), V3(c, n, 0), r.n(0, 1) ? V3(0, 0, 1) : V3(-n, c, 0), R, -L, L);
    s.want.lines.push_back(line(P(-h * c, -h * n, 0), P(h * c, h * n, 0), band(0.5 / R)));
  } else if (kind == 1) {
    const double q = L * r.of({0.02, 0.05}), M = L * r.of({0.2, 0.35});
    s.b = ring(P(0, 0, -q), V3(0, 0, 1), V3(1, r.n(0, 1), 0), M, q);
    s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), M, band(0.5 / q)));
  } else if (kind == 2) {
    const double be = r.of({0.1, 0.3, 0.7}), m = L, l0 = -0.3 * L, l1 = 0.3 * L;  // the reference circle touches at the origin
    const P apex(-m, 0, 0); const V3 ax(cos(be), 0, -sin(be));
    // The half angle equals the tilt be, so the upper side of the cone lies along the x axis. The
    // reference circle is m * cos(be) from the apex, where the radius is m * sin(be), and it
    // passes through the origin.
    const double t = m * cos(be);
    s.b = cone(apex + ax * t, ax, r.n(0, 1) ? V3(0, 0, 1) : V3(0, 1, 0), m * sin(be), PI / 2 - be, l0, l1);
    // The cone is flattest at its far end, 1.3 m from the apex, so that end sets the widest
    // tolerance.
    s.want.lines.push_back(line(P(l0, 0, 0), P(l1, 0, 0), band(0.5 / (1.3 * m * tan(be)))));
  } else {
    s.b = ball(P(0.1 * L, 0, -R), R, r.n(0, 1) ? V3(0, 0, 1) : V3(0, 1, 0), V3(1, 0, 0));
    s.want.spots.push_back({P(0.1 * L, 0, 0), band(0.5 / R)});
  }
  return s;
}
inline Scene corner(Rng& r, double L) {
  Scene s{"panel-on-its-corner", {}, {}, wants(L)};
  const double a = r.of({0.1, 0.5}), b = r.of({0.05, 0.7}), k = r.of({0.0, 0.2}) / L;
  // Both slopes are positive, so the corner at the origin is the lowest point. The gentler slope
  // decides how far the spot may spread.
  s.a = heights(knots(r.n(1, 3), 0, L), knots(r.n(2, 3), 0, L), {{mono(a, 1), kOne}, {kOne, {{0, 0, 1, b}, {0, 0, 2, k}}}});
  s.b = level(0, 2 * L);
  s.want.spots.push_back({P(0, 0, 0), 0.0022 / std::min(a, b)});
  return s;
}
inline Scene saddle(Rng& r, double L) {
  const bool flat = r.n(0, 1);
  Scene s{flat ? "trough-over-pipe" : "saddle-on-pipe", {}, {}, wants(L)};
  // c is 0.2 or 0.6 of the pipe's own 0.5 / R, so the surface bends less than the pipe and stays
  // above it. With R 10 and 0.6 the gap coefficient is 0.05 - 0.03.
  const double R = L * r.of({0.1, 0.3}), c = r.of({0.2, 0.6}) * 0.5 / R, k = flat ? 0 : r.of({0.05, 0.3}) / L, b = L * 0.2;
  s.a = heights(knots(r.n(2, 4), -b, b, some(r, -b, b, 2)), knots(r.n(2, 4), -b, b, some(r, -b, b, 2)), {{mono(-c, 2), kOne}, {kOne, mono(k, 2)}});
  s.b = pipe(P(0, 0, -R), V3(0, 1, 0), V3(0, 0, r.of({1, -1})), R, -L, L);
  if (flat) s.want.lines.push_back(line(P(0, -b, 0), P(0, b, 0), band(0.5 / R - c)));
  else s.want.spots.push_back({P(0, 0, 0), band(std::min(k, 0.5 / R - c))});
  return s;
}
inline Scene shellOnBall(Rng& r, double L) {
  Scene s{"shell-on-ball", {}, {}, wants(L)};
  const double R = L * r.of({0.05, 0.2}), c = r.of({-0.3, 0.2, 0.6}) * 0.5 / R, d = r.of({-0.3, 0.0, 0.5}) * 0.5 / R, b = std::min(L * 0.5, R);
  s.a = heights(knots(r.n(2, 4), -b, b, some(r, -b, b, 2)), knots(r.n(2, 4), -b, b, some(r, -b, b, 2)), {{mono(-c, 2), kOne}, {kOne, mono(-d, 2)}});
  s.b = ball(P(0, 0, -R), R, V3(r.n(0, 1), 0, 1), V3(0, 1, 0));
  // Both bends are below the ball's 0.5 / R, so the gap opens in each direction. The stronger bend
  // follows the ball most closely and sets the tolerance.
  s.want.spots.push_back({P(0, 0, 0), band(0.5 / R - std::max(c, d))});
  return s;
}
inline Scene collar(Rng& r, double L) {
  Scene s{"collar-around-column", {}, {}, wants(L)};
  const double R = L * r.of({0.05, 0.2}), k = r.of({0.2, 2.0}) / L, h = L * 0.3;
  const Knots kv = knots(r.n(2, 4), -h, h, some(r, -h, h, 3));
  // The radius is R + k * z squared, so the collar is narrowest at z = 0 and touches the column
  // only in that circle.
  s.a = turned(kv, coefs(kv, {{0, 0, 0, R}, {0, 0, 2, k}}), coefs(kv, kT), {}, 4);
  s.b = pipe(P(0, 0, 0), V3(0, 0, 1), V3(1, r.n(0, 1), 0), R, -L, L);
  s.want.lines.push_back(circle(P(0, 0, 0), V3(1, 0, 0), V3(0, 1, 0), R, band(k)));
  s.want.pieces = 8;
  return s;
}
// Entries must match Make. hull, flatBottom, folds and panel are left out because they return one
// surface without a partner or a Want.
inline const vector<Make> kScenes{hullOnSlip, hullOnBlock, hullWithRocker, hullOnItsLowest, halfHull, flatBottomOnSlip, bottomOnRoller, foldedRoof,
  archedFolds, purlin, hypar, vault, dome, tent, pleats, crestAndShore, pass, crater, summits, slantValley, bentCrest, facets, bottle, lens, ballInBowl,
  handle, sail, panelOn, corner, saddle, shellOnBall, collar};

/*
 * Builds pairs of parts whose contact is known beforehand from plain geometry. A caller looks up a
 * maker by name and passes it a random generator; the maker draws the dimensions, places two
 * shapes and returns them with a Want. In the Want, touch holds lines of tangency, points single
 * places of contact, cross the lines where the parts cut through each other, and regions the
 * number of shared patches; the makers for parts that just miss each other leave it empty.
 * near.cpp starts from the first point, or else from the middle of the first touch line, and turns
 * bend into a tolerance. The draws of a maker follow one another on the same generator, so adding
 * or reordering one changes what a given seed builds.
 */
#pragma once
#include "judge.h"
#include <map>
// The makers scale their other dimensions from this one draw, so a scene keeps its proportions
// from 4 up to 500.
static double Size(Rng& r) { return r.of({4., 5., 6., 8., 10., 12., 12.5, 15., 16., 16.85, 20., 24.15, 25., 25.4, 30., 30.15, 40., 50., 57.15, 63., 80., 100., 109.55, 125., 160., 200., 250., 400., 500.}); }
// Stays below R, so R - r in the bend of an inner contact cannot become zero. The factor .98 gives
// a bend of 49 R, the factor .2 one of R / 4.
static double Less(Rng& r, double R) { return R * r.of({.2, .25, .4, .5, .6, .75, .8, .9, .95, .98}); }
// Because local y points down, a profile that should rise in the world is drawn with negative y,
// and the lowest line of a cylinder in this frame lies at angle pi / 2.
static Frame Y(P o) { return FZ(o, V(0, 1, 0), V(1, 0, 0)); }  // axis along y; x stays, y -> -z
// Local x becomes world y and local y becomes world z, so angle 0 of a cylinder in this frame
// points along y.
static Frame X(P o) { return FZ(o, V(1, 0, 0), V(0, 1, 0)); }

using Make = Scene (*)(Rng&);
// The lambdas capture nothing, which is what lets them turn into plain function pointers. Keys
// must be unique: the map keeps one entry of a repeated name and drops the other silently. Lookup
// with at(), as in near.cpp, throws for a name that is not here.
static const std::map<std::string, Make> scenes = {
 {"shaft-in-bore", [](Rng& g) { double R = Size(g), r = Less(g, R), L = R * g.of({1., 2., 3.}), a = g.of({0., pi / 2, pi, 1.5 * pi, pi / 4, pi / 6});
   // The shaft's axis is R - r away from the bore's axis in direction a, so the shaft reaches
   // exactly R on that side. With R = 100 and r = 80 the axes are 20 apart and the bend is 8000 /
   // 20 = 400.
   Frame f{P((R - r) * cos(a), (R - r) * sin(a), 0)}; Want w; w.bend = r * R / (R - r);
   // The shaft sticks out by L / 2 at both ends, so the bore's length from 0 to L sets the ends of
   // the touch line.
   w.touch = {Seg(P(R * cos(a), R * sin(a), 0), P(R * cos(a), R * sin(a), L))}; return Scene{Cyl(f, r, -L / 2, 1.5 * L), Cyl({}, R, 0, L), w}; }},
 {"roller-on-plate", [](Rng& g) { double r = Size(g), L = r * g.of({.5, 2., 5.}), x = g.of({0., 1., 7.5}) * r / 10; Want w; w.bend = r;
   // The longest roller is 5 r and ends at 2.5 r on either side, inside the plate's 3 r. The touch
   // line is therefore as long as the roller.
   w.touch = {Seg(P(x, -L / 2, 0), P(x, L / 2, 0))}; return Scene{Cyl(Y(P(x, 0, r)), r, -L / 2, L / 2), Plane({}, -2 * r, -3 * r, 2 * r, 3 * r), w}; }},
 {"roller-over-plate-ends", [](Rng& g) { double r = Size(g), L = r * g.of({3., 4.}); Want w; w.bend = r;
   // Here it is the other way round: the roller reaches at least 1.5 r to each side, the plate
   // stops at r, and the line is cut to 2 r by the plate's ends.
   w.touch = {Seg(P(0, -r, 0), P(0, r, 0))}; return Scene{Cyl(Y(P(0, 0, r)), r, -L / 2, L / 2), Plane({}, -2 * r, -r, 2 * r, r), w}; }},
 {"rod-in-prism", [](Rng& g) { double r = Size(g), h = g.of({pi / 4, pi / 3, pi / 6}), L = r * g.of({2., 4.}), d = r / sin(h), t = r / tan(h);  // half angle h from the vertical z... profile in x,y of frame Y => (x, -z)
   // d is the height of the rod's axis above the apex and t the way from the apex along a wall to
   // the contact. The walls are 2 t long, so the contact lies halfway up. The y values are
   // negative because frame Y turns local y downwards.
   Profile p; double e = 2 * t; p.line(-e * sin(h), -e * cos(h), 0, 0).to(e * sin(h), -e * cos(h)); Want w; w.bend = r;
   // With h = pi / 6 the axis is at height 2 r, t is 1.73 r, and the contacts lie at x = +-.87 r,
   // z = 1.5 r, which is r away from the axis.
   for (int s : {-1, 1}) w.touch.push_back(Seg(P(s * t * sin(h), 0, t * cos(h)), P(s * t * sin(h), L, t * cos(h))));
   // The rod runs from -L to 2 L and the prism from 0 to L, so both touch lines end with the
   // prism.
   return Scene{Cyl(Y(P(0, 0, d)), r, -L, 2 * L), Extrude(Y(P()), p, 0, L), w}; }},
 {"rod-in-corner-with-radius", [](Rng& g) { double r = Size(g), q = Less(g, r), L = 2 * r; Profile p; p.line(3 * r, 0, q, 0).arc(q, q, q, 1.5 * pi, pi).to(0, 3 * r); Want w; w.bend = r;
   // q is smaller than r, so the rounded corner stays clear of the rod. The flats begin at q, and
   // the contacts at r lie on them.
   w.touch = {Seg(P(r, 0, 0), P(r, 0, L)), Seg(P(0, r, 0), P(0, r, L))}; return Scene{Cyl({P(r, r, 0)}, r, 0, L), Extrude({}, p, -r, L + r), w}; }},
 {"pipes-side-by-side", [](Rng& g) { double R = Size(g), r = Less(g, R), L = 3 * R; Want w; w.bend = r * R / (R + r); w.touch = {Seg(P(R, 0, 0), P(R, 0, L))};
   // The pipes are staggered: one runs from -R to L, the other from 0 to L + R, and just 0 to L is
   // common to both. For outer contact the radii add in the bend: R = 100 and r = 50 give 5000 /
   // 150 = 33.3.
   return Scene{Cyl({P(R + r, 0, 0)}, r, -R, L), Cyl({}, R, 0, L + R), w}; }},
 {"pipes-crossing-on-top", [](Rng& g) { double R = Size(g), r = Less(g, R), a = g.of({pi / 2, pi / 4, pi / 3, pi / 6}); Want w; w.bend = std::max(r, R) / pow(sin(a), 2); w.points = {P(0, 0, R)};
   // The axes are R + r apart in height, so the pipes touch at one point. The smaller the angle
   // between them, the longer the contact stretches: a = pi / 6 makes the bend four times the
   // larger radius.
   return Scene{Cyl(FZ(P(0, 0, R + r), V(cos(a), sin(a), 0), V(0, 0, 1)), r, -3 * R, 3 * R), Cyl(X(P()), R, -2 * R, 2 * R), w}; }},
 {"ball-on-plate", [](Rng& g) { double r = Size(g), x = r * g.of({0., .5}); Want w; w.bend = r; w.points = {P(x, 0, 0)}; return Scene{Ball({P(x, 0, r)}, r), Plane({}, -2 * r, -2 * r, 2 * r, 3 * r), w}; }},
 {"ball-in-pipe", [](Rng& g) { double r = Size(g), h = r * g.of({0., 2.}); Want w; w.bend = r; w.touch = {Arc({P(0, 0, h)}, r)}; return Scene{Ball({P(0, 0, h)}, r), Cyl({}, r, -2 * r, 4 * r), w}; }},
 {"ball-in-wider-pipe", [](Rng& g) { double R = Size(g), r = Less(g, R); Want w; w.bend = r * R / (R - r); w.points = {P(R, 0, 0)}; return Scene{Ball({P(R - r, 0, 0)}, r), Cyl({}, R, -2 * R, 3 * R), w}; }},
 {"ball-valve-seat", [](Rng& g) { double r = Size(g), s = g.of({pi / 4, pi / 6, pi / 3});  // slope of the cone's wall against the axis s
   // The ball touches where its radius is square to the cone's wall, in direction (cos s, -sin s).
   // With s = pi / 6 the circle has radius .87 r and lies .5 r below the centre.
   double rc = r * cos(s), hc = -r * sin(s); Want w; w.bend = r; w.touch = {Arc({P(0, 0, hc)}, rc)}; double l = r / 4;
   // The cone is a narrow strip that reaches l to either side of the circle, measured along the
   // wall. In the steepest draw, s = pi / 3, its small end still has radius .5 r - .22 r = .28 r.
   return Scene{Ball({}, r), Cone({}, rc - l * sin(s), hc - l * cos(s), rc + l * sin(s), hc + l * cos(s)), w}; }},
 {"ring-on-plate", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R)}; return Scene{Ring({P(0, 0, r)}, R, r), Plane({}, -2 * R, -2 * R, 2 * R, 2 * R), w}; }},
 {"ring-on-shaft", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R - r)}; return Scene{Ring({}, R, r), Cyl({}, R - r, -2 * r, 4 * r), w}; }},
 {"ring-in-housing", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R + r)}; return Scene{Ring({}, R, r), Cyl({}, R + r, -2 * r, 4 * r), w}; }},
 {"ring-in-groove", [](Rng& g) { double R = Size(g), r = Less(g, R) / 4; Profile p; p.line(R + 2 * r, -r, R - r, -r).to(R - r, r).to(R + 2 * r, r); Want w; w.bend = r;
   // The groove is as wide as the ring is thick and its floor lies at R - r, so the ring touches
   // both flanks at radius R and the floor as well: three circles in one scene.
   w.touch = {Arc({P(0, 0, -r)}, R), Arc({P(0, 0, r)}, R), Arc({}, R - r)}; return Scene{Ring({}, R, r), Revolve({}, p), w}; }},
 {"belt-in-vee-pulley", [](Rng& g) { double R = Size(g) + 20, r = R / 10; const double c = sqrt(.5); Profile p; double d = r / c; p.line(R - d + 2.5 * r, -2.5 * r, R - d, 0).to(R - d + 2.5 * r, 2.5 * r); Want w; w.bend = r;
   // The apex sits d = 1.41 r inside the ring's centre line, which puts both 45 degree flanks at
   // distance r from it. With R = 120 and r = 12 the apex is at radius 103.03 and the circles have
   // radius 111.51 at heights +-8.49.
   w.touch = {Arc({P(0, 0, -r * c)}, R - r * c), Arc({P(0, 0, r * c)}, R - r * c)}; return Scene{Ring({}, R, r), Revolve({}, p), w}; }},
 {"taper-roller-on-plate", [](Rng& g) { double R = Size(g), r = Less(g, R), L = 2 * R; double t = atan2(R - r, L), n = hypot(R - r, L);  // touches the plate z=0 along x
   // The axis rises by t, the half angle of the cone, so that the lower wall comes to lie flat on
   // the plate. R = 100 and r = 50 give L = 200, t = .245 and a wall length n of 206.2.
   Frame f = FZ(P(0, 0, r * cos(t)) + V(r * sin(t) * 1, 0, 0) * -1, V(cos(t), 0, sin(t)), V(0, 1, 0)); // small end circle's lowest point at x=0
   // The centre of the small end stands r away from the origin along the plate-side normal of the
   // axis, (-sin t, 0, cos t). That starts the contact at x = 0 and lets it run over the whole
   // wall, n long.
   f.o = P(-r * sin(t), 0, r * cos(t)); Want w; w.bend = R; w.touch = {Seg(P(0, 0, 0), P(n, 0, 0))}; return Scene{Cone(f, r, 0, R, L), Plane({}, -R, -2 * R, n + R, 2 * R), w}; }},
 {"bevel-wheels", [](Rng& g) { double a = g.of({pi / 4, pi / 6, pi / 3}), b = pi / 2 - a, m = Size(g) + 10, n = m * 1.5;  // cones with common apex at the origin, axes z and x, touching along direction (sin a, 0, cos a)
   // The half angles a and b add up to pi / 2, so the direction (sin a, 0, cos a) belongs to both
   // cones. With a = pi / 6 and m = 110 the line runs from (55, 0, 95.3) to (82.5, 0, 142.9).
   Want w; w.bend = m; w.touch = {Seg(P(m * sin(a), 0, m * cos(a)), P(n * sin(a), 0, n * cos(a)))};
   // Both cones are cut at the same distances m and n from the apex, so neither sticks out beyond
   // the other and the touch line ends on the rims of both.
   return Scene{Cone({}, m * sin(a), m * cos(a), n * sin(a), n * cos(a)), Cone(X(P()), m * sin(b), m * cos(b), n * sin(b), n * cos(b)), w}; }},
 {"ball-in-race", [](Rng& g) { double R = Size(g) + 20, r = R / 5, q = r * g.of({1.04, 1.08, 1.1, 1.25}); // groove of the inner ring: torus radius q about R, deepest at R - q.. ball touches there
   // The ball is pushed against the inner side of the wider groove. R = 100, r = 20 and q = 25 put
   // its centre at 95, the contact at 75 and the bend at 500 / 5 = 100. The patch of the ring from
   // .7 pi to 1.3 pi faces the axis, with the contact in its middle at pi.
   double c = R; Want w; w.bend = r * q / (q - r); double x = c - q + r; w.points = {P(c - q, 0, 0)}; return Scene{Ball({P(x, 0, 0)}, r), Ring({}, c, q, 0, 2 * pi, pi * .7, pi * 1.3), w}; }},
 {"ball-in-race-as-wide", [](Rng& g) { double R = Size(g) + 20, r = R / 5, a = g.of({0., pi / 2, pi / 3}); Want w; w.bend = r; Frame f{P(R * cos(a), R * sin(a), 0), V(cos(a), sin(a), 0), V(0, 0, 1), V(0, 0, 0)};
   // The groove has the ball's own radius, so the contact is an arc and not a point. It has the
   // same limits as the ring's patch, which ends it on both sides.
   w.touch = {Arc(f, r, pi * .7, pi * 1.3)}; return Scene{Ball({P(R * cos(a), R * sin(a), 0)}, r), Ring({}, R, r, 0, 2 * pi, pi * .7, pi * 1.3), w}; }},
 {"spherical-roller", [](Rng& g) { double S = Size(g) + 20, r = S / 6; // roller: arc of radius S about the centre of the sphere, turned about a line at distance S - r parallel to z
   // The roller reaches S / 4 to each side of its middle, because sin h is .25; h itself is about
   // .253.
   double h = asin(.25); Profile p; p.arc(r - S, 0, S, -h, h); Want w; w.bend = r; w.touch = {Arc({P(), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}, S, -h, h)};
   // Moving the roller's axis out to S - r brings the centre of its profile arc onto the centre of
   // the ball. The ball's band from -.6 to .6 is wider than h, so the roller's ends limit the
   // touch arc.
   return Scene{Revolve({P(S - r, 0, 0)}, p), Ball({}, S, 0, 2 * pi, -.6, .6), w}; }},
 {"barrel-on-plate", [](Rng& g) { double r = Size(g), C = r * g.of({3., 5., 10.}), h = .5 * r / C; Profile p; p.arc(r - C, 0, C, -h, h); Want w; w.bend = C; w.points = {P(0, 0, 0)};
   // The arc's centre at r - C gives the barrel radius r at its middle and less towards the ends,
   // so it stands on one point. With r = 20 and C = 100 h is .1 and the barrel reaches 9.98 to
   // each side.
   return Scene{Revolve(X(P(0, 0, r)), p), Plane({}, -2 * r, -2 * r, 2 * r, 2 * r), w}; }},
 {"cam-flat-follower", [](Rng& g) { double r = Size(g), q = r / 2, d = r * 1.2, L = r / 2, b = asin((r - q) / d); // base circle r at 0, nose q at (0, d), tangents
   // With sin b = (r - q) / d the normal (cos b, sin b) is the same on both circles, so each flank
   // leaves one arc and enters the other without a kink. r = 10 gives q = 5, d = 12, b = .43 and a
   // nose top at 17. The last line returns to the start of the first arc.
   Profile p; p.arc(0, 0, r, pi - b, 2 * pi + b).to(q * cos(b), d + q * sin(b)).arc(0, d, q, b, pi - b).to(r * cos(pi - b), r * sin(pi - b)); Want w; w.bend = q; w.touch = {Seg(P(0, d + q, 0), P(0, d + q, L))};
   // The follower lies on top of the nose with its middle at L / 2. It reaches r to each side,
   // more than the cam's width of r / 2, so the cam limits the line.
   return Scene{Extrude({}, p, 0, L), Plane(FZ(P(0, d + q, L / 2), V(0, 1, 0), V(1, 0, 0)), -r, -r, r, r), w}; }},
 {"cam-roller-follower", [](Rng& g) { double r = Size(g), q = r / 2, d = r * 1.2, L = r / 2, b = asin((r - q) / d), f = r * .6; // roller on the middle of the right flank
   // The outline is that of the flat follower's cam. The flank is flat, so the roller's radius f
   // alone makes the bend.
   Profile p; p.arc(0, 0, r, pi - b, 2 * pi + b).to(q * cos(b), d + q * sin(b)).arc(0, d, q, b, pi - b).to(r * cos(pi - b), r * sin(pi - b)); Want w; w.bend = f;
   // m is the middle between the two ends of the right flank, and the roller's axis lies f further
   // out along the flank's normal. With r = 10, m is (6.82, 9.13) and the axis is at (12.27,
   // 11.63).
   P m((r + q) / 2 * cos(b), (d + (r + q) * sin(b)) / 2, 0); w.touch = {Seg(m, m + V(0, 0, L))}; return Scene{Extrude({}, p, 0, L), Cyl({m + V(cos(b), sin(b), 0) * f}, f, -L, 2 * L), w}; }},
 {"cam-ball-follower", [](Rng& g) { double r = Size(g), q = r / 2, d = r * 1.2, L = r, b = asin((r - q) / d), f = r * .6;
   // This cam is r wide, twice as wide as for the other followers, and the ball touches at half
   // its width, well away from the end faces. The bend r is larger than both the nose radius .5 r
   // and the ball radius .6 r.
   Profile p; p.arc(0, 0, r, pi - b, 2 * pi + b).to(q * cos(b), d + q * sin(b)).arc(0, d, q, b, pi - b).to(r * cos(pi - b), r * sin(pi - b)); Want w; w.bend = r; w.points = {P(0, d + q, L / 2)};
   // The ball's centre is f above the top of the nose: with r = 10 the nose ends at 17 and the
   // centre is at 23.
   return Scene{Extrude({}, p, 0, L), Ball({P(0, d + q + f, L / 2)}, f), w}; }},
 {"wheel-on-rail", [](Rng& g) { double R = g.of({300., 460., 500., 420.}), C = g.of({80., 200., 300.}), k = 13, h = 72 / 2.; // rail head: crown C, corners k; runs along x; profile in (y, z)
   // The corner's centre is C - k away from the crown's centre and must lie h - k = 23 off the
   // middle; this fixes e, the angle where the arcs meet. For C = 80 it is asin(23 / 67) = .350.
   double e = asin((h - k) / (C - k)); Profile p; // corners tangential to the crown
   // cy comes out as 23 for each crown, so the head is 72 wide whatever C is. For C = 80 cz is -80
   // + 62.93 = -17.07, and the straight sides go down 20 from there.
   double cy = (C - k) * sin(e), cz = -C + (C - k) * cos(e); p.line(-cy - k, cz - 20, -cy - k, cz).arc(-cy, cz, k, pi, pi / 2 + e).arc(0, -C, C, pi / 2 + e, pi / 2 - e).arc(cy, cz, k, pi / 2 - e, 0).to(cy + k, cz - 20);
   // f lays the profile's x along world y and its y along world z, so the extrusion runs along x.
   // The wheel is wider than the head, 70 against 36 to each side. R is at least as large as C in
   // each draw, which is why the bend takes R.
   Want w; w.bend = R; w.points = {P(0, 0, 0)}; Frame f{P(), V(0, 1, 0), V(0, 0, 1), V(1, 0, 0)}; return Scene{Cyl(Y(P(0, 0, R)), R, -70, 70), Extrude(f, p, -600, 600), w}; }},
 {"dished-end-on-vessel", [](Rng& g) { double r = Size(g); Want w; w.bend = r; w.touch = {Arc({}, r)}; return Scene{Ball({}, r, 0, 2 * pi, 0, pi / 2), Cyl({}, r, -2 * r, 0), w}; }},
 {"knuckle-on-vessel", [](Rng& g) { double D = Size(g) * 2, k = D / 10, S = D, R = D / 2 - k; double e = asin(R / (S - k)); Want w; w.bend = k; w.touch = {Arc({}, D / 2)}; return Scene{Ring({}, R, k, 0, 2 * pi, 0, pi / 2 - e), Cyl({}, D / 2, -D, 0), w}; }},
 {"knuckle-on-dish", [](Rng& g) { double D = Size(g) * 2, k = D / 10, S = D, R = D / 2 - k; double e = asin(R / (S - k)), z = -(S - k) * cos(e); Want w; w.bend = k * S / (S - k); w.touch = {Arc({P(0, 0, z + S * cos(e))}, S * sin(e))};
   // The centre of the knuckle's tube is S - k away from the centre of the dish, so the two touch
   // from inside with a common normal. D = 100 gives k = 10, R = 40 and z = -80.6; the circle has
   // radius 44.4 at height 8.96. The patches end on this circle, one from each side.
   return Scene{Ring({}, R, k, 0, 2 * pi, 0, pi / 2 - e), Ball({P(0, 0, z)}, S, 0, 2 * pi, pi / 2 - e, pi / 2), w}; }},
 {"elbow-on-pipe", [](Rng& g) { double r = Size(g), R = r * g.of({2., 3., 5.}); Want w; w.bend = r * 5; w.touch = {Arc({P(R, 0, 0), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}, r)}; // elbow from angle 0 up; the pipe runs to -y
   // Elbow and pipe both end in the plane y = 0 with the same circle and the same tangent there,
   // so the contact is an edge of both faces.
   return Scene{Ring({}, R, r, 0, pi / 2), Cyl(FZ(P(R, 0, 0), V(0, -1, 0), V(1, 0, 0)), r, 0, 4 * r), w}; }},
 {"fillet-on-plate", [](Rng& g) { double r = Size(g), L = 4 * r; Want w; w.bend = r; w.touch = {Seg(P(r, 0, 0), P(r, L, 0))}; // quarter pipe between plate z=0 and wall x=0; plate begins at the fillet or under it
   // The quarter runs from angle 1.5 pi, its bottom line at x = r, to 2 pi, its line on the wall.
   // If the plate begins at r, the contact is an edge of both faces; if it begins at 0, the
   // contact lies inside the plate.
   double x0 = g.in(2) ? r : 0; return Scene{Cyl(FZ(P(r, 0, r), V(0, 1, 0), V(-1, 0, 0)), r, 0, L, pi * 1.5, 2 * pi), Plane({}, x0, 0, 5 * r, L), w}; }},
 {"boss-fillet-on-plate", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 10.}); Want w; w.bend = r; w.touch = {Arc({}, R + r)}; return Scene{Ring({P(0, 0, r)}, R + r, r, 0, 2 * pi, pi, 1.5 * pi), Plane({}, -3 * R, -3 * R, 3 * R, 3 * R), w}; }},
 {"boss-fillet-on-boss", [](Rng& g) { double R = Size(g), r = R / g.of({4., 5., 10.}); Want w; w.bend = r; w.touch = {Arc({P(0, 0, r)}, R)}; double h = g.in(2) ? r : 0; return Scene{Ring({P(0, 0, r)}, R + r, r, 0, 2 * pi, pi, 1.5 * pi), Cyl({}, R, h, 4 * R), w}; }},
 {"corner-ball-on-fillet", [](Rng& g) { double r = Size(g); Want w; w.bend = r; w.touch = {Arc({}, r, 0, pi / 2)}; return Scene{Ball({}, r, 0, pi / 2, 0, pi / 2), Cyl({}, r, -5 * r, 0, 0, pi / 2), w}; }},
 {"pipe-on-saddle", [](Rng& g) { double R = Size(g), r = Less(g, R), L = R, e = pi / 3; Profile p; p.arc(0, 0, R, 1.5 * pi - e, 1.5 * pi + e); Want w; w.bend = r * R / (R - r); w.touch = {Seg(P(0, -R, 0), P(0, -R, L))};
   // The pipe's axis lies R - r below that of the saddle: R = 100 and r = 80 put it at y = -20 and
   // its lowest line at -100. The saddle reaches 60 degrees to each side of that line, and the
   // longer pipe leaves the saddle to set the ends.
   return Scene{Cyl({P(0, r - R, 0)}, r, -3 * R, 4 * R), Extrude({}, p, 0, L), w}; }},
 {"rod-in-hexagon", [](Rng& g) { double r = Size(g), L = r, c = r / cos(pi / 6); int n = g.of({6, 4}); c = r / cos(pi / n); Profile p; p.line(c, 0, c * cos(2 * pi / n), c * sin(2 * pi / n)); for (int i = 2; i <= n; ++i) p.to(i == n ? c : c * cos(2 * pi * i / n), i == n ? 0 : c * sin(2 * pi * i / n));
   // Corners at r / cos(pi / n) put the flats at distance r: 1.155 r for six sides, 1.414 r for
   // four. The contacts are in the middle of the flats, hence i + .5, which for six sides gives
   // 30, 90, 150 degrees and so on. The outline's last corner is written as c and 0 because the
   // computed sine of 2 pi is not quite zero.
   Want w; w.bend = r; for (int i = 0; i < n; ++i) { double t = 2 * pi * (i + .5) / n; w.touch.push_back(Seg(P(r * cos(t), r * sin(t), 0), P(r * cos(t), r * sin(t), L))); } return Scene{Cyl({}, r, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 {"ball-in-prism", [](Rng& g) { double r = Size(g), L = 4 * r; const double c = sqrt(.5); Profile p; p.line(-3 * r * c, -3 * r * c, 0, 0).to(3 * r * c, -3 * r * c); Want w; w.bend = r; w.points = {P(r * c, L / 2, r * c), P(-r * c, L / 2, r * c)};
   // The walls stand at 45 degrees, so the centre at height 1.41 r is r away from both. The
   // contacts are r up from the apex on walls that are 3 r long.
   return Scene{Ball({P(0, L / 2, r / c)}, r), Extrude(Y(P()), p, 0, L), w}; }},
 {"ball-on-tube-end", [](Rng& g) { double R = Size(g), r = Less(g, R); Want w; w.bend = .01; double h = -sqrt(R * R - r * r); w.cross = {Arc({P(0, 0, h)}, r)}; return Scene{Ball({}, R), Cyl({}, r, h - 2 * R, h), w}; }},
 {"tee-of-equal-pipes", [](Rng& g) { double r = Size(g); Want w; w.bend = .01; // branch along +z from axis, run along x; two half ellipses: z = |x|
   // With equal radii x * x + y * y and y * y + z * z are both r * r at these points, so they lie
   // on both pipes. The halves join at (0, r, 0) for t = 0 and at (0, -r, 0) for t = pi. They go
   // into cross because the pipes cut through each other.
   for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 96; ++i) { double t = pi * i / 96; q.push_back(P(s * r * sin(t), r * cos(t), r * sin(t))); } w.cross.push_back(q); } return Scene{Cyl({}, r, 0, 4 * r), Cyl(X(P()), r, -3 * r, 3 * r), w}; }},
 {"slot-mill-in-slot", [](Rng& g) { double r = Size(g), q = Less(g, r), L = r; Profile p; p.line(-4 * r, r, 0, r).arc(0, 0, r, pi / 2, -pi / 2).to(-4 * r, -r); Want w; w.bend = q * r / (r - q); w.touch = {Seg(P(r, 0, 0), P(r, 0, L))};
   // The mill's axis is r - q from the centre of the slot's round end, so it touches the end at
   // its outermost line x = r. The mill sticks out of the slot at both ends, which leaves the
   // length to the slot.
   return Scene{Cyl({P(r - q, 0, 0)}, q, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 {"slot-mill-at-flank", [](Rng& g) { double r = Size(g), q = Less(g, r), L = r; Profile p; p.line(-4 * r, r, 0, r).arc(0, 0, r, pi / 2, -pi / 2).to(-4 * r, -r); Want w; w.bend = q; w.touch = {Seg(P(-2 * r, r, 0), P(-2 * r, r, L))};
   // The contact is at x = -2 r, halfway along a flank 4 r long. The flank is flat, so the bend is
   // the mill's radius and has no part from r.
   return Scene{Cyl({P(-2 * r, r - q, 0)}, q, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 {"mill-at-slot-transition", [](Rng& g) { double r = Size(g), q = Less(g, r), L = r; Profile p; p.line(-4 * r, r, 0, r).arc(0, 0, r, pi / 2, -pi / 2).to(-4 * r, -r); Want w; w.bend = q * r / (r - q); w.touch = {Seg(P(0, r, 0), P(0, r, L))};
   // The contact falls on the seam between flank and round end. The bend would be q on the flat
   // side and q * r / (r - q) on the round side; the larger one is used. With q = .8 r that is 4 r
   // instead of .8 r.
   return Scene{Cyl({P(0, r - q, 0)}, q, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 {"ball-end-mill-in-groove", [](Rng& g) { double r = Size(g), L = 6 * r; Profile p; p.line(-r, 2 * r, -r, 0).arc(0, 0, r, pi, 2 * pi).to(r, 2 * r); Want w; w.bend = r; Frame f{P(), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)};
   // f stands the groove upright and lets it run along y. The lower half of the ball fits its
   // round bottom, so the contact is the half circle from pi to 2 pi at y = 0. Its ends lie on the
   // ball's rim and where the groove's bottom meets its walls.
   w.touch = {Arc(f, r, pi, 2 * pi)}; return Scene{Ball({}, r, 0, 2 * pi, -pi / 2, 0), Extrude(f, p, -L / 2, L / 2), w}; }},
 {"ring-seat-on-cone", [](Rng& g) { double R = Size(g) + 10, r = R / 8, s = g.of({pi / 4, pi / 6}); // ring in a cone that opens upwards, wall at s against the axis: contact at normal direction (cos s, -sin s)
   // R = 40, r = 5 and s = pi / 6 give a circle of radius 44.33 at height -2.5. The cone reaches l
   // = 15 to either side along its wall, from radius 36.83 to 51.83.
   double rc = R + r * cos(s), hc = -r * sin(s), l = 3 * r; Want w; w.bend = r; w.touch = {Arc({P(0, 0, hc)}, rc)}; return Scene{Ring({}, R, r), Cone({}, rc - l * sin(s), hc - l * cos(s), rc + l * sin(s), hc + l * cos(s)), w}; }},
 {"balls-in-a-row", [](Rng& g) { double R = Size(g), r = Less(g, R); Want w; w.bend = r; w.points = {P(R, 0, 0)}; return Scene{Ball({}, R), Ball({P(R + r, 0, 0)}, r), w}; }},
 {"crowned-piston", [](Rng& g) { double R = Size(g), C = R * g.of({4., 10., 20.}), h = .5 * R / C; Profile p; p.arc(R - C, 0, C, -h, h); Want w; w.bend = C; w.touch = {Arc({}, R)}; return Scene{Revolve({}, p), Cyl({}, R, -3 * R, 2 * R), w}; }},
 {"half-round-on-plate", [](Rng& g) { double r = Size(g), L = 3 * r; Profile p; p.line(r, 2 * r, r, r).arc(0, r, r, 0, -pi).to(-r, 2 * r); Want w; w.bend = r; Frame f{P(), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}; w.touch = {Seg(P(0, -L, 0), P(0, 0, 0))};
   // f turns the extrusion's direction to -y, so the bar lies between y = -L and 0. The plate goes
   // from -2 L to L, and the bar's ends limit the line.
   return Scene{Extrude(f, p, 0, L), Plane({}, -3 * r, -2 * L, 3 * r, L), w}; }},
 {"square-tube-corner-on-tube", [](Rng& g) { double a = g.of({20., 25., 30., 40., 50.}), k = a / 5, r = Size(g), L = 3 * a; // rounded corner of a square tube, seen along its diagonal, on a round tube
   // h is the offset of the corner arcs' centres from the middle. The outline starts and ends at
   // (a / 2, -h), where a side meets a corner, so its seam is away from the corner that is
   // touched.
   Profile p; double h = a / 2 - k; p.line(a / 2, -h, a / 2, h).arc(h, h, k, 0, pi / 2).to(-h, a / 2).arc(-h, h, k, pi / 2, pi).to(-a / 2, -h).arc(-h, -h, k, pi, 1.5 * pi).to(h, -a / 2).arc(h, -h, k, 1.5 * pi, 2 * pi);
   // d is the distance from the middle of the square tube to its rounded corner along the
   // diagonal. For a = 40 k is 8, h is 12 and d is 16.97 + 8 = 24.97; the round tube's axis lies r
   // further out.
   const double c = sqrt(.5); double d = h / c + k; Want w; w.bend = r * k / (r + k); w.touch = {Seg(P(d * c, d * c, 0), P(d * c, d * c, L))}; return Scene{Cyl({P((d + r) * c, (d + r) * c, 0)}, r, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 {"pipe-in-square-tube", [](Rng& g) { double a = g.of({20., 25., 30., 40., 50., 80.}), k = a / 8, r = a / 2, L = 3 * a; Profile p; double h = a / 2 - k;
   // This outline starts and ends in the middle of a side, at (a / 2, 0), and that is also where
   // the pipe touches. One of the four contact lines therefore lies on the profile's seam.
   p.line(a / 2, 0, a / 2, h).arc(h, h, k, 0, pi / 2).to(-h, a / 2).arc(-h, h, k, pi / 2, pi).to(-a / 2, -h).arc(-h, -h, k, pi, 1.5 * pi).to(h, -a / 2).arc(h, -h, k, 1.5 * pi, 2 * pi).to(a / 2, 0);
   // The pipe fills the tube from side to side and touches the middle of all four. The corner
   // radius a / 8 is smaller than the pipe's a / 2, so the corners stay clear.
   Want w; w.bend = r; for (int i = 0; i < 4; ++i) { P q(r * cos(pi / 2 * i), r * sin(pi / 2 * i), 0); w.touch.push_back(Seg(q, q + V(0, 0, L))); } return Scene{Cyl({}, r, -L, 2 * L), Extrude({}, p, 0, L), w}; }},
 // --- faces that end at the contact, as importers cut pipes into halves
 {"edge-half-pipe-on-plate", [](Rng& g) { double r = Size(g), L = 3 * r; int k = g.in(2); Want w; w.bend = r; w.touch = {Seg(P(0, 0, 0), P(0, L, 0))}; return Scene{Cyl(Y(P(0, 0, r)), r, 0, L, k ? pi / 2 : -pi / 2, k ? 1.5 * pi : pi / 2), Plane({}, -2 * r, -r, 2 * r, 2 * L), w}; }},
 {"edge-pipe-on-plate-end", [](Rng& g) { double r = Size(g), L = 3 * r; Want w; w.bend = r; w.touch = {Seg(P(0, 0, 0), P(0, L, 0))}; return Scene{Cyl(Y(P(0, 0, r)), r, 0, L), Plane({}, 0, -r, 2 * r, 2 * L), w}; }},
 {"edge-half-pipe-on-plate-end", [](Rng& g) { double r = Size(g), L = 3 * r; int k = g.in(2); Want w; w.bend = r; w.touch = {Seg(P(0, 0, 0), P(0, L, 0))}; return Scene{Cyl(Y(P(0, 0, r)), r, 0, L, k ? pi / 2 : -pi / 2, k ? 1.5 * pi : pi / 2), Plane({}, 0, 0, 2 * r, L), w}; }},
 {"edge-half-shaft-in-bore", [](Rng& g) { double R = Size(g), r = Less(g, R), L = 2 * R; Want w; w.bend = r * R / (R - r); w.touch = {Seg(P(R, 0, 0), P(R, 0, L))}; return Scene{Cyl({P(R - r, 0, 0)}, r, 0, L, 0, pi), Cyl({}, R, 0, L), w}; }},
 {"edge-half-shaft-in-half-bore", [](Rng& g) { double R = Size(g), r = Less(g, R), L = 2 * R; Want w; w.bend = r * R / (R - r); w.touch = {Seg(P(R, 0, 0), P(R, 0, L))}; return Scene{Cyl({P(R - r, 0, 0)}, r, 0, L, 0, pi), Cyl({}, R, -L, 2 * L, 0, pi), w}; }},
 {"edge-half-pipes-side-by-side", [](Rng& g) { double R = Size(g), r = Less(g, R), L = 3 * R; Want w; w.bend = r * R / (R + r); w.touch = {Seg(P(R, 0, 0), P(R, 0, L))}; return Scene{Cyl({P(R + r, 0, 0)}, r, 0, L, pi, 2 * pi), Cyl({}, R, 0, L, 0, pi), w}; }},
 {"edge-half-ball-in-pipe", [](Rng& g) { double r = Size(g); Want w; w.bend = r; w.touch = {Arc({}, r)}; return Scene{Ball({}, r, 0, 2 * pi, 0, pi / 2), Cyl({}, r, -2 * r, 2 * r), w}; }},
 {"edge-quarter-ball-in-half-pipe", [](Rng& g) { double r = Size(g); Want w; w.bend = r; w.touch = {Arc({}, r, 0, pi)}; return Scene{Ball({}, r, 0, pi, 0, pi / 2), Cyl({}, r, -2 * r, 2 * r, 0, pi), w}; }},
 {"edge-half-ring-on-plate", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R)}; return Scene{Ring({P(0, 0, r)}, R, r, 0, 2 * pi, -pi / 2, pi / 2), Plane({}, -2 * R, -2 * R, 2 * R, 2 * R), w}; }},
 {"edge-half-ring-on-shaft", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R - r)}; return Scene{Ring({}, R, r, 0, 2 * pi, pi, 2 * pi), Cyl({}, R - r, -2 * r, 4 * r), w}; }},
 {"edge-half-ring-half-turn-on-plate", [](Rng& g) { double R = Size(g), r = Less(g, R) / 2; Want w; w.bend = r; w.touch = {Arc({}, R, 0, pi)}; return Scene{Ring({P(0, 0, r)}, R, r, 0, pi, -pi / 2, pi / 2), Plane({}, -2 * R, -2 * R, 2 * R, 2 * R), w}; }},
 {"edge-ball-on-plate-edge", [](Rng& g) { double r = Size(g); int k = g.in(2); Want w; w.bend = r; w.points = {P(0, 0, 0)}; return Scene{Ball({P(0, 0, r)}, r), Plane({}, 0, k ? 0 : -r, 2 * r, 2 * r), w}; }},
 {"edge-half-ball-on-plate", [](Rng& g) { double r = Size(g); Want w; w.bend = r; w.points = {P(0, 0, 0)}; return Scene{Ball({P(0, 0, r)}, r, 0, pi), Plane({}, -r, -r, 2 * r, 2 * r), w}; }},
 {"edge-quarter-fillet-in-corner", [](Rng& g) { double r = Size(g), L = 4 * r; Profile p; p.line(4 * r, 0, 0, 0).to(0, 4 * r); Want w; w.bend = r; w.touch = {Seg(P(r, 0, 0), P(r, 0, L)), Seg(P(0, r, 0), P(0, r, L))}; return Scene{Cyl({P(r, r, 0)}, r, 0, L, pi, 1.5 * pi), Extrude({}, p, 0, L), w}; }},
 {"edge-bend-sheet-on-flange", [](Rng& g) { double r = Size(g), L = 4 * r, a = g.of({pi / 2, pi / 4, pi / 3}); Want w; w.bend = r; w.touch = {Seg(P(0, 0, 0), P(0, L, 0))}; return Scene{Cyl(Y(P(0, 0, r)), r, 0, L, pi / 2 - a, pi / 2), Plane({}, -5 * r, 0, 0, L), w}; }},
 // --- many contacts at once
 {"many-corrugated-sheet-on-plate", [](Rng& g) { double r = Size(g) / 4; int n = g.of({3, 6, 12, 24}); double a = g.of({pi / 3, pi / 4, pi / 2}), p4 = 2 * r * sin(a), L = 10 * r; Profile p; Want w; w.bend = r; // arcs of +-a; valleys at y = -r cos... lowest at 0
   // A crest's centre is p4 to the right of its valley's centre and 2 r cos(a) lower, so the arcs
   // meet with a common tangent. With a = pi / 3 the first valley has its centre at (0, r), the
   // crest at (1.73 r, 0), and they join at (.87 r, .5 r). Just the valleys reach the plate, one
   // line per wave.
   for (int i = 0; i < n; ++i) { double x = 2 * p4 * i; if (i == 0) p.arc(x, r, r, 1.5 * pi - a, 1.5 * pi + a); else p.arc(x, r, r, 1.5 * pi - a, 1.5 * pi + a); p.arc(x + p4, r - 2 * r * cos(a), r, pi / 2 + a, pi / 2 - a); w.touch.push_back(Seg(P(x, 0, 0), P(x, L, 0))); }
   // Extruding from -L to 0 along -y puts the sheet between y = 0 and L, where the touch lines
   // are. The plate's length grows with n so that it carries the last wave too.
   Frame f{P(), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}; return Scene{Extrude(f, p, -L, 0), Plane({}, -4 * r, -L, 2 * p4 * n + r, 2 * L), w}; }},
 {"many-bellows-in-pipe", [](Rng& g) { double R = Size(g) + 10; int n = g.of({3, 6, 12}); double r = R / 12; Profile p; Want w; w.bend = r; for (int i = 0; i < n; ++i) { p.arc(R - r, 4 * r * i, r, -pi / 2, pi / 2); p.arc(R - r, 4 * r * i + 2 * r, r, 1.5 * pi, pi / 2); w.touch.push_back(Arc({P(0, 0, 4 * r * i)}, R)); }
   // The outward arcs touch the pipe, one every 4 r; the inward arcs between them only connect.
   // With R = 60 and n = 3, r is 5, the circles are at heights 0, 20 and 40, and the pipe runs
   // from -25 to 85.
   return Scene{Revolve({}, p), Cyl({}, R, -5 * r, 4 * r * n + 5 * r), w}; }},
 {"many-bellows-on-shaft", [](Rng& g) { double R = Size(g) + 10; int n = g.of({3, 6, 12}); double r = R / 12; Profile p; Want w; w.bend = r; for (int i = 0; i < n; ++i) { p.arc(R + r, 4 * r * i, r, -pi / 2, pi / 2); p.arc(R + r, 4 * r * i + 2 * r, r, 1.5 * pi, pi / 2); w.touch.push_back(Arc({P(0, 0, 4 * r * i + 2 * r)}, R)); }
   // The shaft is inside the bellows, so here the inward arcs touch. They sit 2 r above the
   // outward ones: with R = 60 and n = 3 the circles are at 10, 30 and 50.
   return Scene{Revolve({}, p), Cyl({}, R, -5 * r, 4 * r * n + 5 * r), w}; }},
 {"many-balls-row-groove", [](Rng& g) { double R = Size(g) + 10; int n = g.of({4, 8, 16}); double r = R / n; Profile p; Want w; w.bend = r; // a scalloped rack; a round bar lies across all crests
   // The rack's frame starts at y = -2 r and the extrusion goes back by 4 r, which centres the
   // rack under the bar. Crests and bar cross at right angles, so the bar with its axis at 2 r
   // rests on one point per crest, at height r.
   for (int i = 0; i < n; ++i) { p.arc(2 * r * i, 0, r, pi, 0); w.points.push_back(P(2 * r * i, 0, r)); } Frame f{P(0, -2 * r, 0), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}; return Scene{Extrude(f, p, -4 * r, 0), Cyl(X(P(0, 0, 2 * r)), r, -2 * r, 2 * r * n + r), w}; }},
 {"many-saw-teeth-on-plate", [](Rng& g) { double h = Size(g) / 4, L = 8 * h; int n = g.of({3, 6, 12}); Profile p; Want w; w.bend = .01; p.line(-h, h, 0, 0); for (int i = 0; i < n; ++i) { if (i) p.to(2 * h * i, 0); p.to(2 * h * i + h, h); w.touch.push_back(Seg(P(2 * h * i, 0, 0), P(2 * h * i, L, 0))); }
   // The tips are sharp, so the bend is close to zero. The opening line of the profile already
   // ends in the first tip, which is why the loop adds a point at the bottom just for i above 0.
   // With h = 10 the tips stand at 0, 20, 40 and so on.
   Frame f{P(), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}; return Scene{Extrude(f, p, -L, 0), Plane({}, -4 * h, -L, 2 * h * n + 3 * h, 2 * L), w}; }},
 // --- surfaces in common
 {"same-shaft-in-bore", [](Rng& g) { double r = Size(g); Want w; w.regions = 1; return Scene{Cyl({}, r, 0, 3 * r, 0, pi), Cyl({}, r, r, 5 * r, pi / 2, 1.5 * pi), w}; }},
 {"same-plates", [](Rng& g) { double r = Size(g); Want w; w.regions = 1; return Scene{Plane({}, 0, 0, 3 * r, 2 * r), Plane({P(r, r, 0)}, 0, 0, 4 * r, 4 * r), w}; }},
 {"same-rod-in-corner", [](Rng& g) { double r = Size(g), L = 2 * r; Profile p; p.line(3 * r, 0, r, 0).arc(r, r, r, 1.5 * pi, pi).to(0, 3 * r); Want w; w.regions = 1; return Scene{Cyl({P(r, r, 0)}, r, 0, L), Extrude({}, p, -r, L + r), w}; }},
 {"same-belt-on-pulley", [](Rng& g) { double r = Size(g), L = r / 2; Profile p; p.line(4 * r, r, 0, r).arc(0, 0, r, pi / 2, 1.5 * pi).to(4 * r, -r); Want w; w.regions = 1; return Scene{Cyl({}, r, -L, 2 * L, -pi / 4, 1.75 * pi), Extrude({}, p, 0, L), w}; }},
 {"same-ball-in-socket", [](Rng& g) { double r = Size(g); Want w; w.regions = 1; return Scene{Ball({}, r, 0, pi, -1.2, 1.2), Ball({}, r, pi / 2, 1.5 * pi, -.7, .7), w}; }},
 {"same-cone-seat", [](Rng& g) { double r = Size(g); Want w; w.regions = 1; return Scene{Cone({}, r, 0, 2 * r, 2 * r, 0, pi), Cone({}, 1.25 * r, .5 * r, 2.5 * r, 3 * r, pi / 2, 1.5 * pi), w}; }},
 {"more-face-seal-on-plate", [](Rng& g) { double R = Size(g) + 10; int n = g.of({2, 4, 6}); double r = R / 20; Profile p; Want w; w.bend = r; for (int i = 0; i < n; ++i) { p.arc(R + 4 * r * i, r, r, pi, 2 * pi); p.arc(R + 4 * r * i + 2 * r, r, r, pi, 0); w.touch.push_back(Arc({}, R + 4 * r * i)); }
   // The plate must reach past the widest seal. With n = 6 the last arc ends at R + 23 r, which is
   // 2.15 R, and the plate goes to 3 R.
   double e = 3 * R; return Scene{Revolve({}, p), Plane({}, -e, -e, e, e), w}; }},
 {"more-beads-in-cone", [](Rng& g) { double R = Size(g) + 10, s = g.of({pi / 6, pi / 4}); int n = g.of({2, 4, 6}); double r = R / 20; Profile p; Want w; w.bend = r; // beads stand on a line that leans by s against the axis; the cone lies outside
   // (dx, dz) runs along the leaning line and (nx, nz) points out of it. A bead's centre is r
   // inside the line, so adding r times the normal gives its touch point, 4 r * i along the line.
   // The second arc, 2 r further on, bulges inwards and leads to the next bead. With R = 40, r = 2
   // and s = pi / 6 the second circle has radius 44 at height 6.93.
   double dx = sin(s), dz = cos(s), nx = cos(s), nz = -sin(s), t = atan2(nz, nx); for (int i = 0; i < n; ++i) { double a = R + 4 * r * i * dx - r * nx, b = 4 * r * i * dz - r * nz; p.arc(a, b, r, t - pi / 2, t + pi / 2); p.arc(a + 2 * r * dx, b + 2 * r * dz, r, t + 1.5 * pi, t + pi / 2); w.touch.push_back(Arc({P(0, 0, b + r * nz)}, a + r * nx)); }
   // The cone's wall is the same line, begun 4 r before the first touch point and ended well past
   // the last. If the line changes, beads and cone must change together.
   double l0 = -4 * r, l1 = 4 * r * n + 4 * r; return Scene{Revolve({}, p), Cone({}, R + l0 * dx, l0 * dz, R + l1 * dx, l1 * dz), w}; }},
 {"more-beads-in-ball", [](Rng& g) { double S = Size(g) + 10; int n = g.of({2, 3}); double r = S / 20; Profile p; Want w; w.bend = r; for (int i = 0; i < n; ++i) { double t = .2 + .5 * i; p.arc((S - r) * cos(t), (S - r) * sin(t), r, t - 1, t + 1); w.touch.push_back(Arc({P(0, 0, S * sin(t))}, S * cos(t))); if (i + 1 < n) { double u = t + .5; p.to((S - r) * cos(u) + r * cos(u - 1), (S - r) * sin(u) + r * sin(u - 1)); } }
   // Bead centres lie S - r from the ball's centre at angles .2, .7 and, with three beads, 1.2, so
   // the beads touch the ball from inside. Straight pieces join the end of one arc to the start of
   // the next. For S = 50 the first circle has radius 49 at height 9.93.
   return Scene{Revolve({}, p), Ball({}, S), w}; }},
 {"more-thread-crests-in-pipe", [](Rng& g) { double R = Size(g) + 10; int n = g.of({3, 6, 12}); double h = R / 20; Profile p; Want w; w.bend = .01; p.line(R - h, -h, R, 0); for (int i = 0; i < n; ++i) { if (i) p.to(R, 2 * h * i); p.to(R - h, 2 * h * i + h); w.touch.push_back(Arc({P(0, 0, 2 * h * i)}, R)); }
   // The crests come to a sharp edge at radius R, so the bend is next to nothing. They follow each
   // other every 2 h: R = 60 gives h = 3 and crests at 0, 6, 12 and so on.
   return Scene{Revolve({}, p), Cyl({}, R, -5 * h, 2 * h * n + 5 * h), w}; }},
 {"more-splines-in-hub", [](Rng& g) { double R = Size(g) + 10; int n = g.of({4, 6, 8}); double r = R / n, L = R; Profile p; Want w; w.bend = r * R / (R - r); double c = R - r; for (int i = 0; i < n; ++i) { double t = 2 * pi * i / n; if (i) p.to(c * cos(t) + r * cos(t - 1.2), c * sin(t) + r * sin(t - 1.2)); p.arc(c * cos(t), c * sin(t), r, t - 1.2, t + 1.2); w.touch.push_back(Seg(P(R * cos(t), R * sin(t), 0), P(R * cos(t), R * sin(t), L))); }
   // The spline arcs have their centres at R - r and reach 1.2 to each side of their crests, with
   // straight pieces between them. Since r is R / n the bend is R / (n - 1): R / 3 for four
   // splines, R / 7 for eight. The hub is longer than the splines at both ends.
   return Scene{Extrude({}, p, 0, L), Cyl({}, R, -L, 2 * L), w}; }},
 {"more-piston-lands", [](Rng& g) { double R = Size(g) + 10; int n = g.of({2, 3, 4}); double h = R / 10; Profile p; Want w; p.line(R, 0, R, h); for (int i = 1; i < n; ++i) p.to(R - h, h * (3 * i - 2)).to(R - h, h * (3 * i)).to(R, h * (3 * i)).to(R, h * (3 * i + 1)); w.regions = n;
   // A land is h high and a groove 2 h wide, so the lands lie from 0 to h, 3 h to 4 h and so on,
   // and each one shares its own patch with the pipe. The half turns 0 to pi and -pi / 2 to pi / 2
   // overlap in a quarter, which limits the patches sideways.
   return Scene{Revolve({}, p, 0, pi), Cyl({}, R, -5 * h, 3 * h * n + 5 * h, -pi / 2, pi / 2), w}; }},
 {"more-crowned-rollers-on-shaft", [](Rng& g) { double R = Size(g) + 10; int n = g.of({2, 3, 5}); double C = 2 * R, a = .1; Profile p; Want w; w.bend = C * R / (C + R); for (int i = 0; i < n; ++i) { double z = 3 * C * a * i; p.arc(R + C, z, C, pi + a, pi - a); w.touch.push_back(Arc({P(0, 0, z)}, R)); if (i + 1 < n) p.to(R + C - C * cos(a), z + 3 * C * a - C * sin(a)); }
   // With C = 2 R and a = .1 the rollers are .6 R apart and about .4 R high, and straight pieces
   // bridge the rest. The crowns bend away from the shaft, so the radii add and the bend is 2 R /
   // 3.
   return Scene{Revolve({}, p), Cyl({}, R, -R, 3 * C * a * n + R), w}; }},
 // --- parts that cross and touch at one place: curves with double points
 {"knot-cyclone-inlet", [](Rng& g) { double R = Size(g) + 10, r = R * g.of({.2, .25, .4, .5}), e = R - r; Want w; w.bend = .5; for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400, y = e + r * cos(t); q.push_back(P(s * sqrt(std::max(0., R * R - y * y)), y, r * sin(t))); } w.cross.push_back(q); }
   // The inlet's outer side lies at y = e + r = R, where it just touches the shell. There, at t =
   // 0, both curves have x = 0 and meet in (0, R, 0). Rounding may push R * R - y * y slightly
   // below zero at that place, so it is held at 0 before the root.
   return Scene{Cyl(X(P(0, e, 0)), r, -2 * R, 2 * R), Cyl({}, R, -R, 2 * R), w}; }},
 {"knot-half-cyclone-inlet", [](Rng& g) { double R = Size(g) + 10, r = R * g.of({.2, .25, .4, .5}), e = R - r; Want w; w.bend = .5; Poly q; for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400, y = e + r * cos(t); q.push_back(P(sqrt(std::max(0., R * R - y * y)), y, r * sin(t))); } w.cross.push_back(q);
   // The inlet starts at x = 0, so just the curve with positive x remains. Its double point is
   // gone, but at (0, R, 0) it still reaches the inlet's end rim.
   return Scene{Cyl(X(P(0, e, 0)), r, 0, 2 * R), Cyl({}, R, -R, 2 * R), w}; }},
 {"knot-drill-in-ball", [](Rng& g) { double R = Size(g) + 10, r = R * g.of({.25, .5, .75}), e = R - r; Want w; w.bend = .5; for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400, x = e + r * cos(t), y = r * sin(t); q.push_back(P(x, y, s * sqrt(std::max(0., R * R - x * x - y * y)))); } w.cross.push_back(q); }
   // The drill's far side reaches x = e + r = R and touches the ball at (R, 0, 0). The upper and
   // the lower curve both pass through that point at t = 0, where z is zero.
   return Scene{Ball({}, R), Cyl({P(e, 0, 0)}, r, -2 * R, 2 * R), w}; }},
 {"knot-ring-cut-at-its-hole", [](Rng& g) { double R = Size(g) + 10, r = R * g.of({.25, .4}), c = R - r; Want w; w.bend = .5; for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400, a = R + r * cos(t + pi); q.push_back(P(c, s * sqrt(std::max(0., a * a - c * c)), r * sin(t + pi))); } w.cross.push_back(q); }
   // The plane x = R - r grazes the ring at the edge of its hole. The tube angle is shifted by pi
   // so that both loops start there: at t = 0 a equals c, y is zero, and the loops share the point
   // (c, 0, 0).
   double e = 3 * R; return Scene{Ring({}, R, r), Plane(FZ(P(c, 0, 0), V(1, 0, 0), V(0, 1, 0)), -e, -e, e, e), w}; }},
 {"knot-ring-cut-aslant", [](Rng& g) { double R = Size(g) + 10, r = R * g.of({.25, .4, .5}), a = asin(r / R); Want w; w.bend = .5; Frame f = FZ(P(), V(-sin(a), 0, cos(a)), V(cos(a), 0, sin(a))); for (int s : {-1, 1}) { Frame h = f; h.o = f.at(0, s * r, 0); w.cross.push_back(Arc(h, R, 0, 2 * pi, 400)); }
   // Tilted by asin(r / R), the plane through the ring's centre touches the tube on two opposite
   // sides and cuts out two full circles of radius R, their centres r to either side. They cross
   // where the plane touches: for R = 60 and r = 15 that is 58.1 from the middle.
   double e = 3 * R; return Scene{Ring({}, R, r), Plane(f, -e, -e, e, e), w}; }},
 {"knot-equal-pipes-at-an-angle", [](Rng& g) { double r = Size(g), a = g.of({pi / 2, pi / 3, pi / 4}); Want w; w.bend = .5; // in the plane of the axes the ellipses run along both bisectors
   // m is the half length of an ellipse in the plane of the axes: r / sin(a / 2) along the
   // bisector of a, r / cos(a / 2) along the other. For a = pi / 3 that is 2 r and 1.155 r. Both
   // ellipses pass through (0, 0, r) and (0, 0, -r), where they cross.
   for (int s = 0; s < 2; ++s) { double b = a / 2 + s * pi / 2, m = r / sin(s ? pi / 2 - a / 2 : a / 2); Poly q; for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400; q.push_back(P(m * cos(b) * cos(t), m * sin(b) * cos(t), r * sin(t))); } w.cross.push_back(q); }
   // The longest half length, at a = pi / 4, is 2.61 r. Pipes reaching 6 r to each side therefore
   // leave both ellipses whole.
   return Scene{Cyl(X(P()), r, -6 * r, 6 * r), Cyl(FZ(P(), V(cos(a), sin(a), 0), V(0, 0, 1)), r, -6 * r, 6 * r), w}; }},
 {"knot-elbow-runs-into-pipe", [](Rng& g) { double r = Size(g), R = r * g.of({3., 4., 5.}); Want w; w.bend = 5 * r; w.touch = {Arc({P(R, 0, 0), V(1, 0, 0), V(0, 0, 1), V(0, -1, 0)}, r, 0, 2 * pi, 300)}; for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 400; ++i) { double t = pi / 2 + pi * i / 400; q.push_back(P(R + r * cos(t), s * 2 * sqrt(std::max(0., -R * r * cos(t))), r * sin(t))); } w.cross.push_back(q); }
   // Besides the touch circle the elbow cuts the pipe where its distance from the ring's axis is R
   // - r cos(t), which gives y = +-2 sqrt(-R r cos(t)). Both curves start and end on the touch
   // circle. They reach y = 4.47 r for R = 5 r, inside the pipe's 6 r, and go furthest round the
   // elbow for R = 3 r, to 60 degrees of the 81 it has.
   return Scene{Ring({}, R, r, -pi * .45, pi * .45), Cyl(FZ(P(R, 0, 0), V(0, 1, 0), V(1, 0, 0)), r, -6 * r, 6 * r), w}; }},
 {"knot-cone-through-pipe-with-one-ball", [](Rng& g) { double r = Size(g), s = g.of({pi / 12, pi / 8}); // cone about x and pipe about z, both around one ball of radius r: two plane ellipses through the common tangent places (0, +-r, 0)
   // cone: distance from its axis = (x0 + x) sin/cos: radius at x: r / cos s + x tan s
   Want w; w.bend = .5; Poly q[2]; for (int k = 0; k < 2; ++k) for (int i = 0; i <= 400; ++i) { double t = 2 * pi * i / 400, x = r * cos(t), y = r * sin(t), c = r / cos(s) + x * tan(s), z = sqrt(std::max(0., c * c - y * y)); q[k].push_back(P(x, y, k ? -z : z)); } w.cross = {q[0], q[1]};
   // c * c - y * y is the square of r tan(s) + x / cos(s), so z falls to zero at x = -r sin(s) and
   // the two curves meet there on both sides of the pipe. The cone's small end keeps a radius
   // above zero: .50 r for s = pi / 12 and .25 r for pi / 8.
   double l = 2 * r; return Scene{Cone(X(P()), r / cos(s) - l * tan(s), -l, r / cos(s) + l * tan(s), l), Cyl({}, r, -4 * r, 4 * r), w}; }},
 // --- real crossings at small angles
 {"flat-taper-pin-in-hole", [](Rng& g) { double R = g.of({2., 3., 4., 5., 6., 8., 10., 20.}), k = g.of({1 / 50., 1 / 100., 1 / 20.}) / 2, L = 8 * R; Want w; w.bend = 40; w.cross = {Arc({P(0, 0, L * .4)}, R)}; return Scene{Cone({}, R - k * L * .4, 0, R + k * L * .6, L), Cyl({}, R, -L, 2 * L), w}; }},
 {"flat-wedge-key", [](Rng& g) { double L = g.of({40., 80., 100.}), k = 1 / g.of({100., 200., 50.}); Want w; w.bend = 40; w.cross = {Seg(P(L * .3, -5, 0), P(L * .3, 5, 0))}; return Scene{Plane(FZ(P(L * .3, 0, 0), V(-k, 0, 1), V(1, 0, 0)), -L * .3, -5, L * .7, 5), Plane({}, -L, -20, 2 * L, 20), w}; }},
 {"flat-cambered-table", [](Rng& g) { double R = g.of({5000., 10000., 20000.}), d = g.of({.01, .02, .05, .1}), a = sqrt(2 * R * d - d * d), L = 100, h = 2 * a / R; Want w; w.bend = 40; for (int s : {-1, 1}) w.cross.push_back(Seg(P(s * a, 0, 0), P(s * a, L, 0))); return Scene{Cyl(Y(P(0, 0, d - R)), R, 0, L, -pi / 2 - h, -pi / 2 + h), Plane({}, -2 * a, -L, 2 * a, 2 * L), w}; }},
 {"flat-lens-on-plate", [](Rng& g) { double R = g.of({500., 1000., 5000.}), d = g.of({.01, .02, .05, .1}), a = sqrt(2 * R * d - d * d); Want w; w.bend = 40; w.cross = {Arc({}, a)}; return Scene{Ball({P(0, 0, d - R)}, R, 0, 2 * pi, pi / 2 - 2 * a / R, pi / 2), Plane({}, -2 * a, -2 * a, 2 * a, 2 * a), w}; }},
 {"flat-shaft-out-of-line", [](Rng& g) { double r = g.of({5., 10., 12.5, 20., 25., 50.}), e = g.of({.02, .05, .1, .2}), L = 3 * r; Want w; w.bend = r * r * .3; double y = sqrt(r * r - e * e / 4); for (int s : {-1, 1}) w.cross.push_back(Seg(P(e / 2, s * y, 0), P(e / 2, s * y, L))); return Scene{Cyl({P(e, 0, 0)}, r, -L, 2 * L), Cyl({}, r, 0, L), w}; }},
 {"flat-balls-out-of-line", [](Rng& g) { double r = g.of({5., 10., 12.5, 20., 25., 50.}), e = g.of({.02, .05, .1, .2}); Want w; w.bend = r * r * .3; w.cross = {Arc({P(e / 2, 0, 0), V(0, 1, 0), V(0, 0, 1), V(1, 0, 0)}, sqrt(r * r - e * e / 4))}; return Scene{Ball({P(e, 0, 0)}, r), Ball({}, r), w}; }},
 {"flat-rings-out-of-line", [](Rng& g) { double R = g.of({20., 25., 50.}), r = R / 5, e = g.of({.05, .1, .2}); Want w; w.bend = r * r * .3; w.cross = {Arc({P(0, 0, e / 2)}, R + sqrt(r * r - e * e / 4)), Arc({P(0, 0, e / 2)}, R - sqrt(r * r - e * e / 4))}; return Scene{Ring({P(0, 0, e)}, R, r), Ring({}, R, r), w}; }},
 {"flat-draft-in-corner", [](Rng& g) { double r = g.of({10., 20., 40.}), k = tan(g.of({.5, 1., 2.}) * pi / 180), L = 4 * r; Want w; w.bend = 40; w.cross = {Arc({P(0, 0, L / 2)}, r, 0, pi / 2)}; return Scene{Cone({}, r - k * L / 2, 0, r + k * L / 2, L, 0, pi / 2), Cyl({}, r, -L, 2 * L, 0, pi / 2), w}; }},
 {"tilt-shaft-in-its-bore", [](Rng& g) { double r = g.of({5., 10., 12.5, 20., 25., 50.}), a = g.of({.2, .5, 1., 2.}) * pi / 180, H = 2 * r; Want w; w.bend = 1 / a; // bore along x, shaft tilted by a
   { double b = a / 2 + pi / 2, m = r / cos(a / 2); Poly q; for (int i = 0; i <= 200; ++i) { double t = 2 * pi * i / 200; q.push_back(P(m * cos(b) * cos(t), m * sin(b) * cos(t), r * sin(t))); } w.cross.push_back(q); }
   { double b = a / 2, m = r / sin(a / 2), c = H / (m * cos(b)); for (int s : {-1, 1}) { Poly q; for (int i = 0; i <= 100; ++i) { double k = c * (i / 50. - 1); q.push_back(P(m * cos(b) * k, m * sin(b) * k, s * r * sqrt(1 - k * k))); } w.cross.push_back(q); } }
   // The bore ends at +-H and cuts the long ellipse down to two nearly straight lines, while the
   // short ellipse stays whole. For r = 10 and a tilt of 1 degree m is 1146 and H is 20, so k runs
   // only to about .0175. The shaft is three times as long as the bore and has no end inside it.
   return Scene{Cyl(X(P()), r, -H, H), Cyl(FZ(P(), V(cos(a), sin(a), 0), V(0, 0, 1)), r, -3 * H, 3 * H), w}; }},
 {"clear-shaft-in-bore", [](Rng& g) { double r = Size(g), e = g.of({.01, .02, .05}) * g.of({-1., 1.}); return Scene{Cyl({}, r + e, -r, 3 * r), Cyl({}, r, 0, 2 * r), {}}; }},
 {"clear-ball-in-socket", [](Rng& g) { double r = Size(g), e = g.of({.01, .02, .05}) * g.of({-1., 1.}); return Scene{Ball({}, r + e), Ball({}, r, 0, 2 * pi, -pi / 2, 0), {}}; }},
 {"clear-ring-in-groove", [](Rng& g) { double R = Size(g), r = R / 5, e = g.of({.01, .02, .05}) * g.of({-1., 1.}); return Scene{Ring({}, R, r + e), Ring({}, R, r, 0, 2 * pi, pi / 2, 1.5 * pi), {}}; }},
 {"clear-taper-in-socket", [](Rng& g) { double r = g.of({6., 9., 12., 18.}), k = 1 / 40., L = 6 * r, e = g.of({.5, 1., 2.}) * g.of({-1., 1.}); return Scene{Cone({P(0, 0, e)}, r, 0, r + k * L, L), Cone({}, r, 0, r + k * L, L), {}}; }},
 {"clear-plate-on-plate", [](Rng& g) { double r = Size(g), e = g.of({.01, .02, .05}); return Scene{Plane({P(0, 0, e)}, 0, 0, 3 * r, 3 * r), Plane({}, -r, -r, 2 * r, 4 * r), {}}; }},
 {"clear-slot-and-key", [](Rng& g) { double b = g.of({5., 8., 10., 14.}), h = b * .6, e = g.of({.01, .02, .05}); const auto u = [](double b, double h, double r) { Profile p; p.line(-b / 2, h, -b / 2, r).arc(-b / 2 + r, r, r, pi, 1.5 * pi).to(b / 2 - r, 0).arc(b / 2 - r, r, r, 1.5 * pi, 2 * pi).to(b / 2, h); return p; }; Profile k = u(b - 2 * e, h, b / 10), s = u(b, h, b / 10); return Scene{Extrude({P(0, e, 0)}, k, 0, 4 * b), Extrude({}, s, -b, 5 * b), {}}; }},
};

// Levels a little beside the touching one: a real dip is two lines (or a loop), a real gap nothing. d FROM TO | d N
#include "scenes2.h"
// Moves the second surface slightly off its touching position and checks that the answer changes
// in kind. With a negative delta the surfaces are apart and anything found is an error. With a
// positive one they dip into each other, and a curve is expected on both sides of each former
// contact line, or near each former contact spot. The scene's expected contact is never compared
// directly; it only says where to look and how far away the new curves may be.
static const Make kDips[] = {hullOnSlip, hullOnItsLowest, bentCrest, slantValley, pleats, crater, summits, bottle, handle, corrugated, pot, gutter, vault, sail, panelOn, saddle, shellOnBall, collar, ballOnRing, pipesSideBySide, foldedRoof, chineAlong, dome, tent};
constexpr int kN = sizeof kDips / sizeof *kDips, kVariants = 4;
static const char* kNames[kVariants] = {"typed", "typed-turned", "exact", "exact-turned"};
static string one(int q, bool show) {
  const int base = q / kVariants, v = q % kVariants;
  Rng r(base + 77777);
  const double L = r.of({5.0, 20.0, 100.0, 350.0, 1200.0, 5000.0, 20000.0, 100000.0});
  const int d = r.of({3, 3, 4, 5});
  Scene s = kDips[base % kN](r, L);
  const double delta = r.of({0.002, 0.003, 0.005, 0.01, 0.03, 0.1}) * r.of({1, -1});  // > 0: into each other
  // The shift stays small against the scene, at most 0.2% of L: for L = 5 a delta of 0.005 is kept
  // and 0.03 skipped.
  if (std::fabs(delta) > 0.002 * L) return "";
  Motion m;
  if (v % 2) m = motion(r.of({0.3, 1.1, 2.0}), r.of({0.2, 0.9}), r.of({0.5, -0.7}), V3(L * r.of({0.0, 0.7}), L * r.of({0.3, -1.5}), L * 0.2));
  const int digits = v < 2 ? d : 99;
  if (v < 2 && rounding(s.a, m, digits) > 0.0009) return "";
  // The cutter moves along the normal at the contact: z for sheets; away from the first surface when delta < 0.
  const vector<P>* at = s.want.lines.empty() ? nullptr : &s.want.lines[0].p;
  const bool radial = s.name.find("collar") == 0 || s.name.find("tubes") == 0 || s.name.find("bowl") == 0;
  double mean = 0;
  // The mean height of the control points tells whether the first surface lies above or below the
  // contact.
  for (const P& p : s.a.c) mean += p[2];
  mean /= s.a.c.size();
  // Contact height from the first line or, for scenes without lines, from the first spot; a scene
  // must have one of them.
  const double z0 = at ? (*at)[0][2] : s.want.spots[0].p[2];
  double side = mean > z0 ? 1 : -1;  // where the first surface lies, seen from the cutter
  // For a cutter that is not a plane its own origin decides. With the origin at -5 and contact at
  // 0 the side is 1, so a delta of 0.01 lifts the cutter to -4.99 and into the first surface.
  if (s.b.kind != Sur::Plane && !radial) side = s.b.o[2] < z0 ? 1 : -1;
  // These scenes cannot be shifted along z: they change a dimension of the second surface instead,
  // or are skipped. All skips come before the container is created, so there is nothing to
  // release.
  if (radial || s.name == "pipe-in-vault" || s.name == "pipe-in-extruded-gutter" ) {
    if (s.name.find("collar") == 0) s.b.r += delta;
    else if (s.name.find("tubes") == 0) s.b.r += delta;
    else if (s.name.find("bowl") == 0) s.b.r2 += delta;
    else return "";
  } else s.b.o = s.b.o + V3(0, 0, side * delta);
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSurface *a = build(f, s.a, m, digits), *c = build(f, s.b, m, digits);
  Answer x = ask(f, rules, a, c);
  string j = x.error;
  char b[300];
  if (delta < 0) { if (!x.curves.empty() || !x.points.empty() || x.regions) { snprintf(b, 300, "TOLD %zu curves %zu places in a gap", x.curves.size(), x.points.size()); j = b; } }
  else {
    if (x.regions) j += "EXTRA region ";
    if (!x.points.empty()) j += "EXTRA place ";
    for (const Line& l : s.want.lines) {
      // The gap is taken to open as k times the squared distance from the line, with k derived
      // from the band, so the two curves lie about sqrt(delta / k) to either side.
      const double k = 0.0022 * 1.1025 / l.w / l.w;
      const bool slope = s.name.find("fold") != string::npos || s.name.find("chine") != string::npos || s.name.find("luff") == 0;
      // Creases open in proportion to the distance, hence the other formula. With band 1, delta
      // 0.01 and L = 100 the reach is 2.13 * 1.4 + 0.04 = 3.02 on a smooth contact and 5 * 1.4 +
      // 0.04 = 7.04 on a crease.
      const double reach = (slope ? l.w * (delta + 0.001) / 0.0022 : std::sqrt((delta + 0.001) / k)) * 1.4 + 3e-4 * L + 0.01;
      int lost = 0, n = 0;
      // Every fifth point is tested, leaving out five at each end, where the two curves may run
      // together or stop.
      for (size_t i = 5; i + 5 < l.p.size(); i += 5, ++n) {
        const P p = m(l.p[i]);
        V3 t = m(l.p[i + 1]) - m(l.p[i - 1]); t.Normalize();
        const V3 up = m.turn(V3(0, 0, 1));
        V3 side3 = radial ? up : up ^ t;  // across the line in the surface
        if (s.name.find("tubes-side") == 0) { const V3 nn = m(l.p[i]) - m(s.b.o); V3 q = nn - t * (nn * t); side3 = q ^ t; side3.Normalize(); }
        bool left = false, right = false;
        for (const Told& c2 : x.curves) for (size_t e = 1; e < c2.p.size(); ++e) {
          const double d0 = (c2.p[e - 1] - p) * t, d1 = (c2.p[e] - p) * t;
          // Only a segment that crosses the plane through p across the line matters. The signs
          // then differ, so d0 - d1 cannot be zero: d0 = 3 and d1 = -1 put the crossing at 0.75 of
          // the segment.
          if ((d0 > 0) == (d1 > 0)) continue;
          const P o = c2.p[e - 1] + (c2.p[e] - c2.p[e - 1]) * (d0 / (d0 - d1));
          if (o.DistanceTo(p) > reach) continue;
          ((o - p) * side3 > 0 ? left : right) = true;
        }
        // In these scenes one curve on either side is enough.
        const bool oneSided = s.name.find("half") == 0 || s.name.find("sail-leaves") == 0 || s.name.find("luff") == 0;
        if (oneSided ? !left && !right : !left || !right) ++lost;
      }
      // Up to 5% of the samples may fail: 2 of 40 pass, 3 do not. With no samples the test is
      // false, which also keeps the division from seeing n = 0.
      if (lost * 20 > n) { snprintf(b, 300, "MISSING %d%% of two lines ", 100 * lost / n); j += b; }
    }
    for (const Spot& p : s.want.spots) {
      bool near = false;
      // A spot opens into a small loop, so one curve point within a widened band will do. Saddles
      // are exempt.
      for (const Told& c2 : x.curves) for (const P& o : c2.p) near |= o.DistanceTo(m(p.p)) < p.w * std::sqrt((delta + 0.001) / 0.0022) * 3 + 3e-4 * L;
      if (!near && s.name.find("saddle") != 0) j += "MISSING loop ";
    }
  }
  snprintf(b, 300, "%d %s L%g %s%d off%g %.3fs | ", q, s.name.c_str(), L, kNames[v], v < 2 ? d : 0, delta, x.seconds);
  if (show) { printf("%s%s\n", b, j.c_str()), print(x); for (const Line& l : s.want.lines) printf("  contact would be: (%g %g %g) ... (%g %g %g) band %g\n", m(l.p[0])[0], m(l.p[0])[1], m(l.p[0])[2], m(l.p.back())[0], m(l.p.back())[1], m(l.p.back())[2], l.w); for (const Spot& l : s.want.spots) printf("  contact would be (%g %g %g) band %g\n", m(l.p)[0], m(l.p)[1], m(l.p)[2], l.w); }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
// The memory cap is set before any case runs. One argument prints a single case, two run a range.
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}

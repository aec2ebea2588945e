/*
 * Builds crests and valleys whose contact line is a curve running across the parameter grid. The
 * height is a factor times the square of a function that vanishes on that curve, so the sheet
 * touches the level there and stays on one side of it. The square is multiplied out into products
 * of u and v terms, and s.want samples the same curve.
 */
#pragma once
#include "scenes7.h"
inline Scene winding(Rng& r, double L) {  // a valley or crest that bends across the grid
  const double sg = r.of({1, -1});
  Scene s{sg > 0 ? "bent-valley-across-grid" : "bent-crest-across-grid", {}, {}, wants(L)};
  const double b = L * 0.5, k = sg * r.of({0.05, 0.3, 1.0}) / L, a = r.of({0.5, 1.0, 1.5}) / L, c = -a * L * L * r.of({0.05, 0.1}), t = r.of({0.0, 0.3});
  // f = a u² + t u + c
  const vector<Term> f{{0, 0, 2, a}, {0, 0, 1, t}, {0, 0, 0, c}}, ff{{0, 0, 4, a * a}, {0, 0, 3, 2 * a * t}, {0, 0, 2, t * t + 2 * a * c}, {0, 0, 1, 2 * t * c}, {0, 0, 0, c * c}};
  // k * (v - f)² becomes k * f² - 2 * k * f * v + k * v². As f² has power 4 in u, the sheet needs
  // degree 4 or more there.
  vector<Term> kf = f, kff = ff; for (Term& q : kf) q.c *= -2 * k; for (Term& q : kff) q.c *= k;
  s.a = heights(knots(r.n(4, 5), -b, b, some(r, -b, b, 3)), knots(r.n(2, 4), -b, b, some(r, -b, b, 3)), {{kff, kOne}, {kf, kT}, {kOne, mono(k, 2)}});
  s.b = level(0, 2 * L);
  Line l{{}, band(std::fabs(k)), false, true};
  // A run of points ends where the curve leaves the sheet, and runs of three points or fewer are
  // dropped. A cut falls on a sample, not on the border itself.
  for (int i = 0; i <= 400; ++i) { const double x = -b + L * i / 400, y = a * x * x + t * x + c; if (std::fabs(y) <= b) l.p.push_back(P(x, y, 0)); else if (!l.p.empty() && l.p.size() > 3) { s.want.lines.push_back(l); l.p.clear(); } else l.p.clear(); }
  if (l.p.size() > 3) s.want.lines.push_back(l);
  for (Line& q : s.want.lines) q.exactEnds = false;
  if (s.want.lines.empty()) s.ok = false;
  return s;
}
inline Scene ovalRim(Rng& r, double L) {  // an oval crest, whole or cut by the border
  Scene s{"oval-rim-reached", {}, {}, wants(L)};
  const double b = L * 0.5, a = b * r.of({0.5, 0.8, 1.3}), e = b * r.of({0.4, 0.7}), c = r.of({0.1, 0.5}) / L * a * a * 0.5;
  // -c (u²/a² + v²/e² - 1)²
  s.a = heights(knots(r.n(4, 5), -b, b, some(r, -b, b, 2)), knots(4, -b, b, some(r, -b, b, 2)),
                {{{{0, 0, 4, -c / a / a / a / a}, {0, 0, 2, 2 * c / a / a}, {0, 0, 0, -c}}, kOne}, {kOne, {{0, 0, 4, -c / e / e / e / e}, {0, 0, 2, 2 * c / e / e}}}, {mono(-2 * c / a / a / e / e, 2), mono(1, 2)}});
  s.b = level(0, 2 * L);
  // At a distance s from the rim along an axis a the height is about -4 * c * s² / a², so the
  // longer axis is the flattest.
  const double w = band(4 * c / std::max(a, e) / std::max(a, e));
  Line l{{}, w, a < b, false};
  // For a < b the oval is one closed loop. With a = 1.3 * b the border cuts it, leaving an upper
  // arc (side 0) and a lower one (side 1).
  for (int side = 0; side < (a < b ? 1 : 2); ++side) { l.p.clear(); for (int i = 0; i <= 400; ++i) { const double t = a < b ? 2 * PI * i / 400 : (side ? PI : 0) + PI * i / 400; const double x = a * cos(t), y = e * sin(t); if (std::fabs(x) <= b) l.p.push_back(P(x, y, 0)); } s.want.lines.push_back(l); }
  return s;
}
inline const vector<Make> kScenes8{winding, winding, ovalRim};

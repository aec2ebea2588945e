#pragma once
#include "scenes8.h"
// Free forms on free forms, each typed on its own.
inline Sur quad(Rng& r, double L, double a, double b, double c) {  // a x² + b x y + c y²
  return heights(knots(r.n(2, 4), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), knots(r.n(2, 4), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), {{mono(a, 2), kOne}, {mono(b, 1), kT}, {kOne, mono(c, 2)}});
}
inline Scene ridgeInValley(Rng& r, double L) {  // a crest in a wider valley, or a crest against a crest
  const double m = r.of({0.0, 0.0, 0.3, 1.0}), k1 = r.of({0.1, 0.5}) / L, k2 = -k1 * r.of({0.0, 0.5, 2.0, -0.5});
  Scene s{m ? "free-crest-on-free-valley-across" : "free-crest-on-free-valley", {}, {}, wants(L)};
  s.a = quad(r, L, k1 * m * m, -2 * k1 * m, k1), s.b = quad(r, L * r.of({1.0, 1.2}), k2 * m * m, -2 * k2 * m, k2);
  const double h = L / 2;
  s.want.lines.push_back(line(P(-h, -h * m, 0), P(h, h * m, 0), band((k1 - k2) * (1 + m * m))));
  return s;
}
inline Scene lensOnLens(Rng& r, double L) {
  const double k1 = r.of({0.1, 0.5}) / L, l1 = r.of({0.1, 0.3}) / L, k2 = r.of({0.3, -0.5, -1.0}) * k1, l2 = r.of({0.3, -0.5, -1.0}) * l1;
  Scene s{"free-lens-on-free-lens", {}, {}, wants(L)};
  s.a = quad(r, L, k1, 0, l1), s.b = quad(r, L * r.of({0.7, 1.2}), k2, 0, l2);
  s.want.spots.push_back({P(0, 0, 0), band(std::min(k1 - k2, l1 - l2))});
  return s;
}
inline Scene shellsInterlock(Rng& r, double L) {  // saddles of one shape but for a bend: touch along one line, pass nowhere
  const double k = r.of({0.2, 0.5}) / L, c = r.of({0.3, 1.0}) / L;
  Scene s{"saddle-on-saddle", {}, {}, wants(L)};
  s.a = quad(r, L, k, 0, c), s.b = quad(r, L, k, 0, -c * 0.5);
  Line l{{}, band(1.5 * c), false, true};
  for (int i = 0; i <= 200; ++i) { const double x = -L / 2 + L * i / 200; l.p.push_back(P(x, 0, k * x * x)); }
  s.want.lines = {l};
  return s;
}
inline Scene freeCross(Rng& r, double L) {  // they really cross: along y = 0, and touch nowhere
  const double t = r.of({0.05, 0.3, 1.0}), k = r.of({0.1, 0.5}) / L;
  Scene s{"free-sheets-cross", {}, {}, wants(L)};
  s.a = quad(r, L, k, 0, 0), s.b = heights(knots(r.n(2, 4), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), knots(r.n(1, 3), -L / 2, L / 2, some(r, -L / 2, L / 2, 3)), {{mono(k, 2), kOne}, {kOne, mono(t, 1)}});
  Line l{{}, 0.0022 / t, false, true};
  for (int i = 0; i <= 200; ++i) { const double x = -L / 2 + L * i / 200; l.p.push_back(P(x, 0, k * x * x)); }
  s.want.lines = {l};
  return s;
}
inline const vector<Make> kScenes9{ridgeInValley, lensOnLens, shellsInterlock, freeCross, ridgeInValley};

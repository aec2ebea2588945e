// Heights over [-1, 1] x [-1, 1] whose places of height 0 are known: lines, and single places.
#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

using Real = long double;
using Place = std::array<double, 2>;
enum Kind { kContact, kCrossing, kLevel };  // the latter: borders of level ground, and sides that lie in the cutter
constexpr const char* kKinds[] = {"contact", "crossing", "level sides"};

struct Line {
  Kind kind;
  std::vector<Place> way;   // a polyline
  bool isOptional = false;  // may be told or not
  bool isSoup = false;      // pairs of places, each a piece of its own
};
struct Knot {
  double at;
  int continuity;  // that of the heights there
};
struct Domain {
  Place low{-1, -1}, high{1, 1};
  bool Holds(const Place& p) const {
    constexpr double kSlack = 1e-9;
    return p[0] > low[0] - kSlack && p[0] < high[0] + kSlack && p[1] > low[1] - kSlack && p[1] < high[1] + kSlack;
  }
};
struct Form {
  std::string family, name;
  int degree[2];
  std::function<Real(Real, Real)> height;
  Real relief;  // how far the heights leave 0 clearly, everywhere beside its places
  std::vector<Line> lines;
  std::vector<Place> points;
  std::vector<Knot> knots[2];
  int decimals = 3;  // the fewest with which it can be typed, and still mean the same
  int regions = 0;
  bool isFlat = false;  // so that it has no room for small patches: they would be level ground
  double vague = 0;     // by how much more lines may be shorter or longer with three decimals, in sizes
  double loose = 0;     // by how much lines may be shorter or longer, as typing moves where they end
};

inline std::string Text(const char* format, auto... x) {
  char text[200];
  std::snprintf(text, sizeof text, format, x...);
  return text;
}

// Adds the parts of a way that lie in the domain.
inline void Trace(std::vector<Line>& lines, Kind kind, const std::function<Place(double)>& way, double from, double to,
                  bool isOptional = false, const Domain& domain = {}) {
  constexpr int kSteps = 300;
  Line line{kind, {}, isOptional};
  const auto end = [&] {
    if (line.way.size() > 1) lines.push_back(line);
    line.way.clear();
  };
  const auto getEnd = [&](double in, double out) {
    for (int i = 0; i < 40; ++i) (domain.Holds(way((in + out) / 2)) ? in : out) = (in + out) / 2;
    return way(in);
  };
  double last = from;
  for (int i = 0; i <= kSteps; ++i) {
    const double x = from + (to - from) * i / kSteps;
    const bool isIn = domain.Holds(way(x));
    if (isIn && line.way.empty() && i > 0) line.way.push_back(getEnd(x, last));
    if (isIn) line.way.push_back(way(x));
    if (!isIn && !line.way.empty()) line.way.push_back(getEnd(last, x)), end();
    last = x;
  }
  end();
}
inline void Straight(std::vector<Line>& lines, Kind kind, double a, double k) {  // s = a + k t
  Trace(lines, kind, [=](double t) { return Place{a + k * t, t}; }, -1, 1);
}
inline void Across(std::vector<Line>& lines, Kind kind, double a, double k) {  // t = a + k s
  Trace(lines, kind, [=](double s) { return Place{s, a + k * s}; }, -1, 1);
}

inline Real Square(Real x) { return x * x; }
inline Real Above(Real x) { return x > 0 ? x : 0; }

// Ground of cells with whole heights in their corners, bent in each cell as a hypar. All that lies at height 0.
inline Form MakeTerrain(int seed, bool isLevel) {
  unsigned state = 12345u + 977u * static_cast<unsigned>(seed);
  const auto draw = [&](int n) { return static_cast<int>((state = state * 1103515245u + 12345u) >> 16) % n; };
  const int n = 3 + draw(3), m = 3 + draw(3);
  std::vector<std::vector<int>> z(n + 1, std::vector<int>(m + 1));
  for (auto& row : z)
    for (int& height : row) height = isLevel ? std::max(0, draw(6) - 2) * (draw(2) ? 1 : -1) : draw(5) - 2;
  if (isLevel) {  // a plot
    const int i = draw(n), j = draw(m);
    z[i][j] = z[i + 1][j] = z[i][j + 1] = z[i + 1][j + 1] = 0;
  }
  Form form{isLevel ? "terraces" : "terrain", Text("%d", seed), {1, 1}};
  form.relief = 0.5;
  form.height = [=](Real s, Real t) {
    const Real x = (s + 1) / 2 * n, y = (t + 1) / 2 * m;
    const int i = std::clamp(static_cast<int>(x), 0, n - 1), j = std::clamp(static_cast<int>(y), 0, m - 1);
    const Real u = x - i, v = y - j;
    return (z[i][j] * (1 - u) + z[i + 1][j] * u) * (1 - v) + (z[i][j + 1] * (1 - u) + z[i + 1][j + 1] * u) * v;
  };
  for (int i = 1; i < n; ++i) form.knots[0].push_back({2. * i / n - 1, 0});
  for (int j = 1; j < m; ++j) form.knots[1].push_back({2. * j / m - 1, 0});
  const auto at = [&](double x, double y) { return Place{2 * x / n - 1, 2 * y / m - 1}; };
  const auto isFlat = [&](int i, int j) {
    return i >= 0 && j >= 0 && i < n && j < m && z[i][j] == 0 && z[i + 1][j] == 0 && z[i][j + 1] == 0 &&
           z[i + 1][j + 1] == 0;
  };
  Line sides{kLevel, {}, false, true}, arcs{kCrossing, {}, false, true};
  const auto addSide = [&](int i, int j, int k, int l, bool isFlatBefore, bool isFlatBehind) {
    constexpr int kPieces = 16;  // they bend with what the land lies on
    if (z[i][j] == 0 && z[k][l] == 0 && !(isFlatBefore && isFlatBehind))
      for (int piece = 0; piece < 2 * kPieces; ++piece) {
        const double share = (piece + 1) / 2 / double{kPieces};
        sides.way.push_back(at(i + share * (k - i), j + share * (l - j)));
      }
  };
  for (int i = 0; i <= n; ++i)
    for (int j = 0; j <= m; ++j) {
      if (i < n) addSide(i, j, i + 1, j, isFlat(i, j - 1), isFlat(i, j));
      if (j < m) addSide(i, j, i, j + 1, isFlat(i - 1, j), isFlat(i, j));
      // A corner that no line passes.
      if (z[i][j] != 0) continue;
      int signs = 0;
      for (const auto& [k, l] : {std::array{i - 1, j}, {i + 1, j}, {i, j - 1}, {i, j + 1}})
        if (k >= 0 && l >= 0 && k <= n && l <= m) signs |= z[k][l] > 0 ? 1 : z[k][l] < 0 ? 2 : 4;
      if (signs == 1 || signs == 2) form.points.push_back(at(i, j));
    }
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < m; ++j) {
      if (isFlat(i, j)) {
        form.regions += !isFlat(i - 1, j) && !isFlat(i, j - 1);  // at least as many as there are
        continue;
      }
      const double a = z[i][j], b = z[i + 1][j] - a, c = z[i][j + 1] - a, d = a - z[i + 1][j] - z[i][j + 1] + z[i + 1][j + 1];
      const auto add = [&](double u0, double v0, double u1, double v1) {
        const double u = (u0 + u1) / 2, v = (v0 + v1) / 2;
        if (u > 0 && v > 0 && u < 1 && v < 1) arcs.way.push_back(at(i + u0, j + v0)), arcs.way.push_back(at(i + u1, j + v1));
      };
      constexpr int kSteps = 200;
      const bool isProduct = d != 0 && a * d == b * c;
      for (int k = 0; k < kSteps; ++k) {
        const double x0 = 1. * k / kSteps, x1 = (k + 1.) / kSteps, x = (x0 + x1) / 2;
        if (isProduct) {
          add(-c / d, x0, -c / d, x1), add(x0, -b / d, x1, -b / d);
          continue;
        }
        const double denominators[] = {c + d * x, b + d * x};
        const double y[] = {denominators[0] == 0 ? 9 : -(a + b * x) / denominators[0],
                            denominators[1] == 0 ? 9 : -(a + c * x) / denominators[1]};
        const double slopes[] = {-(b + d * y[0]) / denominators[0], -(c + d * y[1]) / denominators[1]};
        if (std::abs(y[0]) < 2 && std::abs(slopes[0]) <= 1)
          add(x0, y[0] - slopes[0] * 0.5 / kSteps, x1, y[0] + slopes[0] * 0.5 / kSteps);
        if (std::abs(y[1]) < 2 && std::abs(slopes[1]) < 1)
          add(y[1] - slopes[1] * 0.5 / kSteps, x0, y[1] + slopes[1] * 0.5 / kSteps, x1);
      }
    }
  form.loose = 0.01;
  if (!sides.way.empty()) form.lines.push_back(sides);
  if (!arcs.way.empty()) form.lines.push_back(arcs);
  return form;
}

// The value of a uniform spline, whose patches end at whole numbers.
inline Real EvalUniform(int degree, const std::function<Real(int)>& pole, Real x, int patches) {
  const int i = std::clamp(static_cast<int>(x), 0, patches - 1);
  const Real u = x - i, v = 1 - u;
  if (degree == 2) return (pole(i) * v * v + pole(i + 1) * (1 + 2 * u * v) + pole(i + 2) * u * u) / 2;
  return (pole(i) * v * v * v + pole(i + 1) * (4 - 6 * u * u + 3 * u * u * u) +
          pole(i + 2) * (4 - 6 * v * v + 3 * v * v * v) + pole(i + 3) * u * u * u) /
         6;
}

// Smooth hills of whole heights at a height where no line forks. Unit: how far the lines may be moved.
inline bool MakeHills(int seed, double unit, Form& form) {
  unsigned state = 4321u + 613u * static_cast<unsigned>(seed);
  const auto draw = [&](int n) { return static_cast<int>((state = state * 1103515245u + 12345u) >> 16) % n; };
  const int degree = 2 + seed % 2, n = 2 + draw(5), m = 2 + draw(5);
  std::vector<std::vector<int>> z(n + degree, std::vector<int>(m + degree));
  for (auto& row : z)
    for (int& height : row) height = draw(5) - 2;
  const Real level = 0.1L + 0.3L * draw(3);
  form = {"hills", Text("%d", seed), {degree, degree}};
  form.relief = 0.5, form.loose = 0.02;
  form.height = [=](Real s, Real t) {
    return EvalUniform(
               degree,
               [&](int i) {
                 return EvalUniform(degree, [&](int j) { return static_cast<Real>(z[i][j]); }, (t + 1) / 2 * m, m);
               },
               (s + 1) / 2 * n, n) -
           level;
  };
  for (int i = 1; i < n; ++i) form.knots[0].push_back({2. * i / n - 1, degree - 1});
  for (int j = 1; j < m; ++j) form.knots[1].push_back({2. * j / m - 1, degree - 1});
  constexpr int kSteps = 150;
  static std::vector<std::vector<double>> grid(kSteps + 1, std::vector<double>(kSteps + 1));
  const auto at = [](double i) { return 2 * i / kSteps - 1; };
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) grid[i][j] = static_cast<double>(form.height(at(i), at(j)));
  double lengths[3] = {};
  Line line{kCrossing, {}, false, true};
  for (const int k : {0, 1, 2}) {
    const double away = (k - 1) * 4 * unit;
    for (int i = 0; i < kSteps; ++i)
      for (int j = 0; j < kSteps; ++j) {
        const int corners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
        std::vector<Place> ends;
        for (int c = 0; c < 4; ++c) {
          const int a = corners[c][0], b = corners[c][1], p = corners[c + 1][0], q = corners[c + 1][1];
          const double x = grid[i + a][j + b] - away, y = grid[i + p][j + q] - away;
          if ((x > 0) == (y > 0)) continue;
          const double share = x / (x - y);
          ends.push_back({at(i + a + share * (p - a)), at(j + b + share * (q - b))});
        }
        for (size_t e = 0; e + 1 < ends.size(); e += 2) {
          lengths[k] += std::hypot(ends[e][0] - ends[e + 1][0], ends[e][1] - ends[e + 1][1]);
          if (k == 1) line.way.push_back(ends[e]), line.way.push_back(ends[e + 1]);
        }
      }
  }
  if (!line.way.empty()) form.lines.push_back(line);
  for (int i = 0; i <= kSteps; ++i)  // tops that nearly reach it
    for (int j = 0; j <= kSteps; ++j) {
      int signs = 0;
      for (int k = std::max(i - 1, 0); k <= std::min(i + 1, kSteps); ++k)
        for (int l = std::max(j - 1, 0); l <= std::min(j + 1, kSteps); ++l)
          if (k != i || l != j) signs |= grid[k][l] > grid[i][j] ? 1 : 2;
      if (signs < 3 && std::abs(grid[i][j]) < 8 * unit) return false;
    }
  return lengths[1] > 0.3 && std::abs(lengths[0] - lengths[1]) + std::abs(lengths[2] - lengths[1]) < 0.1 * lengths[1];
}

// `unit`: the resolution, in units of the heights.
inline std::vector<Form> MakeForms(double unit) {
  std::vector<Form> forms;
  const auto add = [&](const char* family, const std::string& name, int p, int q, Real relief,
                       std::function<Real(Real, Real)> height) -> Form& {
    return forms.emplace_back(Form{family, name, {p, q}, std::move(height), relief});
  };
  for (const auto& [a, k] : {Place{0, 0}, {0.3, 0}, {0, 0.1}, {0.2, 0.7}, {-0.1, 1.3}}) {
    Form& f = add("valleys", Text("a%g,k%g", a, k), 2, k == 0 ? 1 : 2, 0.4, [=](Real s, Real t) { return Square(s - a - k * t); });
    Straight(f.lines, kContact, a, k);
  }
  for (const double a : {0., 0.25}) {
    Form& f = add("flat valleys", Text("a%g", a), 4, 1, 0.3, [=](Real s, Real) { return Square(Square(s - a)); });
    f.isFlat = true, Straight(f.lines, kContact, a, 0);
  }
  for (const double bend : {0.2, 0.6}) {
    Form& f = add("bent contacts", Text("bend%g", bend), 4, 2, 0.1, [=](Real s, Real t) { return Square(t - bend * s * s + 0.3); });
    Trace(f.lines, kContact, [=](double s) { return Place{s, bend * s * s - 0.3}; }, -1, 1);
  }
  for (const auto& [a, b] : {Place{0.6, 0.6}, {0.7, 0.45}}) {
    Form& f = add("closed contacts", Text("a%g,b%g", a, b), 4, 4, 0.05, [=](Real s, Real t) { return 0.05L * Square(Square(s / a) + Square(t / b) - 1); });
    Trace(f.lines, kContact, [=](double x) { return Place{a * std::cos(x), b * std::sin(x)}; }, 0, 2 * M_PI);
  }
  for (const double k : {0., 0.15}) {
    Form& f = add("two contacts", Text("k%g", k), 4, k == 0 ? 1 : 2, 0.05, [=](Real s, Real t) { return Square((s - 0.5L - k * t) * (s + 0.5L)); });
    Straight(f.lines, kContact, 0.5, k), Straight(f.lines, kContact, -0.5, 0);
  }
  for (const auto& [k, m] : {Place{0, 0}, {0, 0.4}, {0.5, 0}, {1, 0.2}, {-2, 0.1}}) {
    Form& f = add("crossed contacts", Text("k%g,m%g", k, m), 3, 1, 0.3, [=](Real s, Real t) { return s * s * (t - k * s - m); });
    Straight(f.lines, kContact, 0, 0), Across(f.lines, kCrossing, m, k);
  }
  for (const double k : {0.5, 0.25}) {
    Form& f = add("flatly crossed contacts", Text("k%g", k), 3, 1, 4. / 27 * k * k * k, [=](Real s, Real t) { return s * s * (s - k * t); });
    Straight(f.lines, kContact, 0, 0), Straight(f.lines, kCrossing, 0, k);
    f.vague = 2 * std::cbrt(unit * 27 / 4) / k;
  }
  for (const double k : {0., 0.5}) {
    Form& f = add("contacts crossed twice", Text("k%g", k), 3, 2, 0.1, [=](Real s, Real t) { return s * s * (t - 0.5L) * (t + 0.4L - k * s); });
    Straight(f.lines, kContact, 0, 0), Across(f.lines, kCrossing, 0.5, 0), Across(f.lines, kCrossing, -0.4, k);
  }
  for (const double k : {0., 0.6}) {
    Form& f = add("contacts that cross", Text("k%g", k), k == 0 ? 2 : 4, 2, 0.15, [=](Real s, Real t) { return Square(s * (t - k * s)); });
    Straight(f.lines, kContact, 0, 0), Across(f.lines, kContact, 0, k);
  }
  for (const auto& [a, k] : {Place{0.1, 0}, {0.2, 0.6}}) {
    Form& f = add("slopes", Text("a%g,k%g", a, k), 1, 1, 0.5, [=](Real s, Real t) { return s - a - k * t; });
    Straight(f.lines, kCrossing, a, k);
  }
  {
    Form& f = add("slopes", "bent", 3, 1, 0.5, [=](Real s, Real t) { return t - 0.8L * s * s * s + 0.3L * s; });
    Trace(f.lines, kCrossing, [=](double s) { return Place{s, 0.8 * s * s * s - 0.3 * s}; }, -1, 1);
  }
  for (const auto& [a, b] : {Place{0, 0}, {0.2, -0.3}}) {
    Form& f = add("hypars", Text("a%g,b%g", a, b), 1, 1, 0.5, [=](Real s, Real t) { return (s - a) * (t - b); });
    Straight(f.lines, kCrossing, a, 0), Across(f.lines, kCrossing, b, 0);
  }
  for (const double k : {1., 0.4, 0.1}) {
    Form& f = add("saddles", Text("k%g", k), 2, 2, k * k, [=](Real s, Real t) { return s * s - k * k * t * t; });
    Straight(f.lines, kCrossing, 0, k), Straight(f.lines, kCrossing, 0, -k);
    f.vague = 2 * std::sqrt(unit) / k;
  }
  {
    Form& f = add("monkey saddles", "", 3, 2, 0.3, [=](Real s, Real t) { return s * s * s - 3 * s * t * t; });
    Straight(f.lines, kCrossing, 0, 0), Straight(f.lines, kCrossing, 0, std::sqrt(3)), Straight(f.lines, kCrossing, 0, -std::sqrt(3));
  }
  {
    Form& f = add("loops", "eight", 4, 2, 0.12, [=](Real s, Real t) { return t * t - 1.2L * s * s * (0.64L - s * s); });
    for (const double start : {-0.5, 0.5})
      Trace(f.lines, kCrossing, [=](double x) { return Place{0.8 * std::sin(x), std::sqrt(1.2) * 0.64 * std::sin(x) * std::cos(x)}; }, start * M_PI, (start + 1) * M_PI);
  }
  {
    Form& f = add("loops", "round", 2, 2, 0.36, [=](Real s, Real t) { return s * s + t * t - 0.36L; });
    Trace(f.lines, kCrossing, [=](double x) { return Place{0.6 * std::cos(x), 0.6 * std::sin(x)}; }, 0, 2 * M_PI);
  }
  for (const auto& [a, b, bend, mixed] : {std::array{0., 0., 1., 0.}, {0.3, -0.2, 0.3, 0.}, {0.1, 0.4, 1., 1.2}, {-0.2, 0.1, 0.08, 0.}}) {
    Form& f = add("domes", Text("a%g,b%g,bend%g,mixed%g", a, b, bend, mixed), 2, 2, 0.3 * bend, [=](Real s, Real t) {
      return Square(s - a) + bend * Square(t - b) + mixed * (s - a) * (t - b);
    });
    f.points = {{a, b}};
  }
  for (const bool isFour : {false, true}) {
    Form& f = add("several domes", isFour ? "4" : "2", 4, isFour ? 4 : 2, 0.06, [=](Real s, Real t) {
      return Square(s * s - 0.25L) + (isFour ? Square(t * t - 0.25L) : t * t);
    });
    for (const double s : {-0.5, 0.5})
      for (const double t : {-0.5, 0.5})
        if (isFour || t > 0) f.points.push_back({s, isFour ? t : 0});
  }
  for (const bool isRidge : {false, true}) {
    const auto wave = [](Real x) {
      return 2 - EvalUniform(3, [](int i) { return static_cast<Real>(i % 4 == 3 ? 3 : i % 4 == 1 ? -3 : 0); }, 4 * (x + 1), 8);
    };
    Form& f = add("egg boxes", isRidge ? "ridges" : "tops", 3, isRidge ? 1 : 3, 2, [=](Real s, Real t) { return wave(s) + (isRidge ? 0 : wave(t)); });
    for (int i = 1; i < 8; ++i)
      for (const int d : {0, 1})
        if (d == 0 || !isRidge) f.knots[d].push_back({i / 4. - 1, 2});
    // The highest poles, 3 and 7, lie over the knots 2 and 6.
    for (const double s : {-0.5, 0.5}) {
      if (isRidge) Straight(f.lines, kContact, s, 0);
      for (const double t : {-0.5, 0.5})
        if (!isRidge) f.points.push_back({s, t});
    }
  }
  {
    Form& f = add("places on borders", "side", 2, 1, 0.4, [=](Real s, Real t) { return Square(s - 0.2L) + 0.5L * (t + 1); });
    f.points = {{0.2, -1}};
  }
  {
    Form& f = add("places on borders", "corner", 1, 1, 0.4, [=](Real s, Real t) { return s + 1 + 0.5L * (t + 1); });
    f.points = {{-1, -1}};
  }
  {
    Form& f = add("places beside lines", "contact", 4, 2, 0.06, [=](Real s, Real t) { return Square(s - 0.5L) * (Square(s + 0.5L) + t * t); });
    f.points = {{-0.5, 0}}, Straight(f.lines, kContact, 0.5, 0);
  }
  {
    Form& f = add("places beside lines", "crossing", 3, 2, 0.1, [=](Real s, Real t) { return (s - 0.5L) * (Square(s + 0.5L) + t * t); });
    f.points = {{-0.5, 0}}, Straight(f.lines, kCrossing, 0.5, 0);
  }
  {
    Form& f = add("level borders", "slope", 1, 1, 0.5, [=](Real s, Real t) { return (t + 1) * (1 + 0.3L * s); });
    Across(f.lines, kLevel, -1, 0);
  }
  {
    Form& f = add("level borders", "round", 1, 2, 0.5, [=](Real, Real t) { return Square(t + 1); });
    Across(f.lines, kLevel, -1, 0);
  }
  {
    Form& f = add("level borders", "crossed", 1, 1, 0.5, [=](Real s, Real t) { return (t + 1) * (s - 0.2L); });
    Across(f.lines, kLevel, -1, 0), Straight(f.lines, kCrossing, 0.2, 0);
  }
  {
    Form& f = add("level borders", "and a contact", 2, 1, 0.5, [=](Real s, Real t) { return (t + 1) * Square(s - 0.2L); });
    Across(f.lines, kLevel, -1, 0), Straight(f.lines, kContact, 0.2, 0);
  }
  {
    Form& f = add("level borders", "two", 1, 1, 0.5, [=](Real s, Real t) { return (t + 1) * (s + 1); });
    Across(f.lines, kLevel, -1, 0), Straight(f.lines, kLevel, -1, 0);
  }
  for (const bool isBoth : {false, true}) {
    Form& f = add("contacts that end", isBoth ? "both" : "one", 2, 3, 0.2, [=](Real s, Real t) {
      const Real a = Above(t - 0.3L), b = isBoth ? Above(-0.4L - t) : 0;
      return s * s + a * a * a + b * b * b;
    });
    f.knots[1].push_back({0.3, 2});
    if (isBoth) f.knots[1].push_back({-0.4, 2});
    const double more = std::cbrt(2 * unit);
    Trace(f.lines, kContact, [=](double t) { return Place{0, t}; }, isBoth ? -0.4 : -1, 0.3);
    Trace(f.lines, kContact, [=](double t) { return Place{0, t}; }, 0.3, 0.3 + more, true);
    if (isBoth) Trace(f.lines, kContact, [=](double t) { return Place{0, t}; }, -0.4 - more, -0.4, true);
    f.loose = 0.1;
  }
  {
    Form& f = add("contacts that end", "crease", 2, 1, 0.3, [=](Real s, Real t) { return s * s + Above(t - 0.3L); });
    f.knots[1].push_back({0.3, 0});
    Trace(f.lines, kContact, [=](double t) { return Place{0, t}; }, -1, 0.3);
    f.loose = 0.1;
  }
  for (const double k : {0.5, 1.}) {
    Form& f = add("forks", Text("k%g", k), 2, 2, 0.4 * k * k, [=](Real s, Real t) { return s * s - k * k * Square(Above(t - 0.2L)); });
    f.knots[1].push_back({0.2, 1});
    Trace(f.lines, kContact, [=](double t) { return Place{0, t}; }, -1, 0.2);
    for (const double side : {-k, k}) Trace(f.lines, kCrossing, [=](double t) { return Place{side * (t - 0.2), t}; }, 0.2, 1);
  }
  for (const double a : {0., 0.3}) {
    Form& f = add("creases", Text("rest,a%g", a), 1, 1, 0.3, [=](Real s, Real) { return s < a ? a - s : 0.4L * (s - a); });
    f.knots[0].push_back({a, 0}), Straight(f.lines, kLevel, a, 0);
  }
  {
    Form& f = add("creases", "cross", 1, 1, 0.3, [=](Real s, Real) { return s < 0 ? s : 0.3L * s; });
    f.knots[0].push_back({0, 0}), Straight(f.lines, kLevel, 0, 0);
  }
  {
    Form& f = add("creases", "round on one side", 2, 1, 0.5, [=](Real s, Real) { return s < 0 ? s * s : s; });
    f.knots[0].push_back({0, 0}), Straight(f.lines, kLevel, 0, 0);
  }
  {
    Form& f = add("creases", "across", 2, 1, 0.5, [=](Real s, Real t) { return s * s * (1 + std::abs(t - 0.2L)); });
    f.knots[1].push_back({0.2, 0}), Straight(f.lines, kContact, 0, 0);
  }
  {
    Form& f = add("creases", "crossed along one", 2, 1, 0.3, [=](Real s, Real t) { return s * s * (t < 0.2L ? t - 0.2L : 3 * (t - 0.2L)); });
    f.knots[1].push_back({0.2, 0}), Straight(f.lines, kContact, 0, 0), Across(f.lines, kLevel, 0.2, 0);
  }
  {
    Form& f = add("valleys", "between patches", 2, 1, 0.5, [=](Real s, Real) { return s < 0 ? s * s : 4 * s * s; });
    f.knots[0].push_back({0, 1}), Straight(f.lines, kContact, 0, 0);
  }
  {  // ground up to a slope, and terraces
    Form& f = add("level ground", "slope", 1, 1, 0.5, [=](Real s, Real) { return Above(s - 0.1L); });
    f.knots[0].push_back({0.1, 0}), f.regions = 1;
    Straight(f.lines, kLevel, -1, 0), Straight(f.lines, kLevel, 0.1, 0);
    for (const double t : {-1, 1}) Trace(f.lines, kLevel, [=](double s) { return Place{s, t}; }, -1, 0.1);
  }
  {
    Form& f = add("level ground", "terrace", 1, 1, 0.5, [=](Real s, Real) { return Above(s - 0.3L) - Above(-0.4L - s); });
    f.knots[0] = {{-0.4, 0}, {0.3, 0}}, f.regions = 1;
    Straight(f.lines, kLevel, -0.4, 0), Straight(f.lines, kLevel, 0.3, 0);
    for (const double t : {-1, 1}) Trace(f.lines, kLevel, [=](double s) { return Place{s, t}; }, -0.4, 0.3);
  }
  {
    Form& f = add("level ground", "round", 2, 1, 0.5, [=](Real s, Real) { return Square(Above(s - 0.1L)); });
    f.knots[0].push_back({0.1, 1}), f.regions = 1;
    const double more = std::sqrt(2 * unit);
    Straight(f.lines, kLevel, -1, 0), Straight(f.lines, kLevel, 0.1, 0);
    for (const double t : {-1, 1}) {
      Trace(f.lines, kLevel, [=](double s) { return Place{s, t}; }, -1, 0.1);
      Trace(f.lines, kLevel, [=](double s) { return Place{s, t}; }, 0.1, 0.1 + more, true);
    }
  }
  {
    Form& f = add("level ground", "corner", 1, 1, 0.5, [=](Real s, Real t) { return Above(s) * Above(t); });
    f.knots[0].push_back({0, 0}), f.knots[1].push_back({0, 0}), f.regions = 1;
    const Place corners[] = {{-1, -1}, {1, -1}, {1, 0}, {0, 0}, {0, 1}, {-1, 1}, {-1, -1}};
    for (int i = 0; i < 6; ++i)
      Trace(f.lines, kLevel, [a = corners[i], b = corners[i + 1]](double x) { return Place{std::lerp(a[0], b[0], x), std::lerp(a[1], b[1], x)}; }, 0, 1);
  }
  for (const double lift : {0.3, -0.08, -20., 4.})
    for (const bool isDome : {false, true}) {
      Form& f = add("lifted", Text("%s%g", isDome ? "dome" : "valley", lift), 2, isDome ? 2 : 1, 0.6, [=](Real s, Real t) {
        return s * s + (isDome ? t * t : 0) + lift * unit;
      });
      const double away = std::sqrt(std::max(0., -lift * unit));
      if (std::abs(lift) < 1) f.decimals = 5;
      if (isDome && std::abs(lift) < 1) f.points = {{0, 0}};
      if (!isDome && std::abs(lift) < 1) Straight(f.lines, kContact, 0, 0);
      if (lift > -1) continue;
      if (isDome)
        Trace(f.lines, kCrossing, [=](double x) { return Place{away * std::cos(x), away * std::sin(x)}; }, 0, 2 * M_PI);
      else
        Straight(f.lines, kCrossing, away, 0), Straight(f.lines, kCrossing, -away, 0);
    }
  for (int seed = 0; seed < 24; ++seed) forms.push_back(MakeTerrain(seed, seed % 3 == 0));
  for (int seed = 0; seed < 24; ++seed) {
    Form form;
    if (MakeHills(seed, unit, form)) forms.push_back(form);
  }
  return forms;
}

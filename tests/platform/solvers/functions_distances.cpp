// Crossings, touchings and nearest points of curves and surfaces, against brute force and built from their answers.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>
#include <vector>

#include "MinimizeFunctionXY.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathTrigonometricX.h"
#include "VekTolerance.h"
#include "functions_formula.h"
#include "functions_sides.h"

namespace {

// Parameters, not coordinates: x belongs to the first curve and y to the second.
struct Pair {
  double x, y;
};

// Takes each curve as a list of its coordinate functions and returns the parameter pairs where the
// distance is stationary and within the tolerance. Both lists need the same length, since the size
// of the first is used for both.
std::vector<Pair> Crossings(const std::vector<VekMathPolynomX>& a, const std::vector<VekMathPolynomX>& b,
                            double tolerance, const VekMathInterval& u = {0.0, 1.0},
                            const VekMathInterval& v = {0.0, 1.0}, VekMathDiagnostic* diagnostic = nullptr) {
  std::vector<const VekMathFunctionX*> f, g;
  for (const auto& c : a) f.push_back(&c);
  for (const auto& c : b) g.push_back(&c);
  const VekMathSquareDistXYs distance(static_cast<int>(f.size()), f.data(), g.data(), nullptr);
  // The function being minimised is the square of the distance, so its limit is the square of the
  // tolerance: 1e-3 becomes 1e-6.
  VekMathAttrDoubleValue limit("LimitValue", tolerance * tolerance);
  VekMathAttrString interior("InteriorExtremum");  // a common end is stationary too
  VekMathAttrList attributes(&limit);
  attributes.AddAttribute(interior);
  VekMathSetOfPointsND found(2);
  const VekMathDiagnostic answer = MinimizeFunctionXY(distance, VekMathInterval2D(u, v), found, &attributes);
  if (diagnostic) *diagnostic = answer;
  std::vector<Pair> result;
  for (int i = 0; i < found.GetNumberOfPoints(); ++i) result.push_back({found[i][0], found[i][1]});
  return result;
}

// Every crossing of two plane curves that their polylines show, once.
TEST(CurvePairs, FindAllCrossingsThatPolylinesShow) {
  // The variable replaces the 150 cases by its own number and turns on the summary at the end.
  // Text that is no number gives 0 cases, and then the check that some crossings were seen fails.
  const char* many = std::getenv("PELMORA_LONG_RUN");
  const int cases = many ? std::atoi(many) : 150;
  // The fixed seed makes a reported case number lead to the same curves on the next run.
  std::mt19937 random(3);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(-1.0, 1.0)(random); };
  int crossings = 0, failures = 0;
  for (int i = 0; i < cases; ++i) {
    // The remainders by 3 and by 4 together give 12 kinds of case: two degrees, each plain, far
    // from the origin, large and small. Shift and size are not combined.
    const int degree = i % 3 == 0 ? 5 : 3;
    const double shift = i % 4 == 1 ? 1e5 : 0.0, size = i % 4 == 2 ? 1e3 : i % 4 == 3 ? 1e-3 : 1.0;
    std::vector<VekMathPolynomX> a, b;
    for (int k = 0; k < 4; ++k) {
      std::vector<double> c(degree + 1);
      // The shift enters the constant term alone, so it moves a curve without changing its shape.
      for (int m = 0; m <= degree; ++m) c[m] = uniform() * size * std::pow(2.0, m) + (m == 0 ? shift : 0.0);
      (k < 2 ? a : b).emplace_back(degree, c.data(), 0.5);
    }
    constexpr int n = 500;
    std::vector<double> p[4];
    // Entries 0 and 1 hold the coordinates of the first curve, 2 and 3 those of the second, at 501
    // even parameters.
    for (int k = 0; k < 4; ++k)
      for (int m = 0; m <= n; ++m) p[k].push_back((k < 2 ? a : b)[k % 2].Eval(m / double(n)));
    std::vector<Pair> truth;
    bool isClear = true;  // no crossing so flat, or so near an end, that polylines may err
    for (int r = 0; r < n; ++r)
      for (int s = 0; s < n; ++s) {
        // Segments whose x ranges are apart cannot cross, which spares most of the arithmetic for
        // the 250000 pairs of a case.
        if (std::max(p[0][r], p[0][r + 1]) < std::min(p[2][s], p[2][s + 1]) ||
            std::max(p[2][s], p[2][s + 1]) < std::min(p[0][r], p[0][r + 1]))
          continue;
        const double ux = p[0][r + 1] - p[0][r], uy = p[1][r + 1] - p[1][r], vx = p[2][s + 1] - p[2][s];
        const double vy = p[3][s + 1] - p[3][s], wx = p[2][s] - p[0][r], wy = p[3][s] - p[1][r];
        // Solves for the place where the two segments' lines meet, t along the first and q along
        // the second. Parallel segments divide by zero, and the infinite or undefined results fail
        // the comparisons below.
        const double cross = ux * vy - uy * vx, t = (wx * vy - wy * vx) / cross, q = (wx * uy - wy * ux) / cross;
        // The window reaches one segment length beyond either end, so that near misses count too:
        // at t = 1.5 the polylines miss each other where the curves may still meet.
        if (t > -1.0 && t < 2.0 && q > -1.0 && q < 2.0) {
          // The sine of the angle between the segments; 0.05 is a little under 3 degrees.
          const double sine = std::fabs(cross) / (std::hypot(ux, uy) * std::hypot(vx, vy));
          isClear = isClear && sine > 0.05 && r > 1 && r < n - 2 && s > 1 && s < n - 2;
        }
        // The upper bounds are excluded, so a crossing at a shared vertex is counted once, by the
        // segment that begins there. With r = 250 and t = 0.5 the parameter is 0.501.
        if (t >= 0.0 && t < 1.0 && q >= 0.0 && q < 1.0) truth.push_back({(r + t) / n, (s + q) / n});
      }
    if (!isClear) continue;
    const std::vector<Pair> found = Crossings(a, b, 1e-7 * size);
    crossings += static_cast<int>(truth.size());
    // Equal counts rule out extra or repeated answers, and the loop then asks for an answer within
    // half a step of each crossing. The curves must also meet there to within rounding: at a shift
    // of 1e5 the bound is about 4e-10.
    bool same = found.size() == truth.size();
    for (const Pair& t : truth)
      same = same && std::any_of(found.begin(), found.end(), [&](const Pair& q) {
               return std::fabs(q.x - t.x) < 1e-3 && std::fabs(q.y - t.y) < 1e-3 &&
                      std::hypot(a[0].Eval(q.x) - b[0].Eval(q.y), a[1].Eval(q.x) - b[1].Eval(q.y)) <
                          1e-11 * size + 1e-15 * shift * 4;
             });
    // Counts each failing case but prints just the first four.
    if (!same && ++failures < 5) {
      ADD_FAILURE() << "case " << i << ": " << truth.size() << " crossings, found " << found.size();
      for (const Pair& t : truth) std::printf("truth %g %g\n", t.x, t.y);
      for (const Pair& t : found)
        std::printf("found %.12g %.12g %g\n", t.x, t.y,
                    std::hypot(a[0].Eval(t.x) - b[0].Eval(t.y), a[1].Eval(t.x) - b[1].Eval(t.y)));
    }
  }
  EXPECT_EQ(failures, 0);
  // Unclear cases are skipped, so without this the test could pass after comparing hardly
  // anything. For 150 cases it asks for more than 37 crossings.
  EXPECT_GT(crossings, cases / 4);
  if (many) std::printf("%d crossings, %d failures\n", crossings, failures);
}

// The nearest places of two arcs in space: the best of all, and those that only an end of an arc holds back, however
// shallow they are.
TEST(CurvePairs, FindTheNearestPlacesOfRandomArcs) {
  std::mt19937 random(5);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(-1.0, 1.0)(random); };
  VekMathAttrString absolute("AbsoluteExtremum");
  VekMathAttrList best(&absolute);
  const VekMathInterval2D box(VekMathInterval(0.0, 1.0), VekMathInterval(0.0, 1.0));
  int onSides = 0;
  for (int i = 0; i < 300; ++i) {
    std::vector<VekMathPolynomX> a, b;
    for (int k = 0; k < 6; ++k) {
      double c[4];
      for (int m = 0; m < 4; ++m) c[m] = uniform() * std::pow(1.7, m);
      (k < 3 ? a : b).emplace_back(3, c, 0.5);
    }
    const VekMathFunctionX *f[3] = {&a[0], &a[1], &a[2]}, *g[3] = {&b[0], &b[1], &b[2]};
    const VekMathSquareDistXYs distance(3, f, g, nullptr);
    VekMathSetOfPointsND one(2), all(2);
    ASSERT_EQ(MinimizeFunctionXY(distance, box, one, &best), VekMathOK);
    ASSERT_EQ(MinimizeFunctionXY(distance, box, all), VekMathOK);
    ASSERT_EQ(one.GetNumberOfPoints(), 1);
    constexpr int n = 60;
    double least = HUGE_VAL;
    for (int x = 0; x <= n; ++x)
      for (int y = 0; y <= n; ++y) least = std::min(least, distance.Eval(x / double(n), y / double(n)));
    // The smallest value on a grid of 61 by 61 points can never lie below the true minimum, so the
    // answer may not exceed it by more than rounding.
    EXPECT_LE(distance.Eval(one[0][0], one[0][1]), least * (1 + 1e-12)) << i;
    for (const auto& place : SideMinima(distance, n)) {
      bool isFound = false;
      // An answer counts as this place when it lies less than one grid step, 1/60, away.
      for (int m = 0; m < all.GetNumberOfPoints(); ++m)
        isFound = isFound || std::hypot(all[m][0] - place[0], all[m][1] - place[1]) * n < 1.0;
      EXPECT_TRUE(isFound) << "case " << i << " at " << place[0] << " " << place[1];
      ++onSides;
    }
  }
  EXPECT_GT(onSides, 50);
}

// Coefficients run from the constant upwards: {0.09, -0.6, 1.0} is 0.09 - 0.6t + t * t, the square
// of t - 0.3. The list may not be empty, as the degree is its size less one.
VekMathPolynomX Polynomial(std::initializer_list<double> c) {
  return VekMathPolynomX(static_cast<int>(c.size()) - 1, c.begin());
}

TEST(CurvePairs, TellTouchingCrossingAndCoincidence) {
  const VekMathPolynomX x = Polynomial({0.0, 1.0}), zero = Polynomial({0.0});
  // List the expected pairs by rising x, because the answers are sorted that way and compared by
  // index. The accuracy applies to parameters; a touching gets a loose one, since moving by 1e-4
  // there changes the height by just 1e-8.
  struct Row {
    const char* name;
    std::vector<VekMathPolynomX> a, b;
    double tolerance;
    std::vector<Pair> expected;
    double accuracy;
  };
  const double h = 1e-3;
  // Lowered by 1e-8, the square of t - 0.3 is zero at 0.3 plus and minus 1e-4. Where curves stay
  // together for a stretch, its two ends are expected. In the shared half the second curve is the
  // first with t + 0.5 put in for t, so they coincide from (0.5, 0) to (1, 0.5). In the last row
  // 0.3 + 0.02 * 0.7 + 2 * 0.343 = 1, which gives the end at 0.7.
  const Row rows[] = {
      {"parabola touching a line", {x, Polynomial({0.09, -0.6, 1.0})}, {x, zero}, 1e-6, {{0.3, 0.3}}, 1e-4},
      {"the same lowered by 1e-8: two crossings",
       {x, Polynomial({0.09 - 1e-8, -0.6, 1.0})},
       {x, zero},
       1e-6,
       {{0.2999, 0.2999}, {0.3001, 0.3001}},
       1e-6},
      {"the same raised beyond the tolerance", {x, Polynomial({0.09 + 2e-6, -0.6, 1.0})}, {x, zero}, 1e-6, {}, 0.0},
      {"a common end", {x, Polynomial({0.0, 1.0, 1.0})}, {x, Polynomial({0.0, -1.0})}, 1e-6, {{0.0, 0.0}}, 1e-9},
      {"touching at an end", {x, Polynomial({0.0, 0.0, 0.01})}, {x, zero}, h, {{0.0, 0.0}}, 1e-9},
      {"parallel at 0.9 of the tolerance", {x, Polynomial({0.9 * h})}, {x, zero}, h, {{0.0, 0.0}, {1.0, 1.0}}, 1e-9},
      {"parallel at 1.1 of the tolerance", {x, Polynomial({1.1 * h})}, {x, zero}, h, {}, 0.0},
      {"one curve, half of it shared",
       {x, Polynomial({0.0, 0.0, 1.0, 0.5})},
       {Polynomial({0.5, 1.0}), Polynomial({0.3125, 1.375, 1.75, 0.5})},
       1e-6,
       {{0.5, 0.0}, {1.0, 0.5}},
       1e-7},
      {"one line, passed at unlike speeds",
       {x, zero},
       {Polynomial({0.3, 0.02, 0.0, 2.0}), zero},
       1e-6,
       {{0.3, 0.0}, {1.0, 0.7}},
       1e-9},
  };
  for (const double shift : {0.0, 1e5})
    for (const Row& row : rows) {
      // Takes the curve by value, so the rows stay unmoved for the next round. Both curves get the
      // same shift in both coordinates, which leaves the expected parameters as they are.
      auto moved = [shift](std::vector<VekMathPolynomX> curve) {
        for (auto& c : curve) c.AddConstant(shift);
        return curve;
      };
      VekMathDiagnostic diagnostic;
      std::vector<Pair> found =
          Crossings(moved(row.a), moved(row.b), row.tolerance, {0.0, 1.0}, {0.0, 1.0}, &diagnostic);
      std::sort(found.begin(), found.end(), [](const Pair& a, const Pair& b) { return a.x < b.x; });
      EXPECT_EQ(diagnostic, VekMathOK) << row.name;
      // Has to stop the test here, because the loop below uses the index of found for expected as
      // well.
      ASSERT_EQ(found.size(), row.expected.size()) << row.name << " at " << shift;
      for (size_t i = 0; i < found.size(); ++i) {
        const double accuracy = row.accuracy + (shift != 0.0 ? 1e-5 : 0.0);  // coordinates end at 1e-11 there
        EXPECT_NEAR(found[i].x, row.expected[i].x, accuracy) << row.name << " at " << shift;
        EXPECT_NEAR(found[i].y, row.expected[i].y, accuracy) << row.name << " at " << shift;
      }
    }
}

// Two springs of a thousand turns, wound in opposite senses, cross twice a turn.
TEST(CurvePairs, FindAllCrossingsOfLongCurves) {
  constexpr int kTurns = 1000;
  // A coordinate radius * cos(t + phase) with its first and second derivatives; the second is the
  // value with its sign turned.
  const auto turning = [](double radius, double phase) {
    return Formula(
        [=](double t, double* j) {
          j[0] = radius * std::cos(t + phase), j[1] = -radius * std::sin(t + phase), j[2] = -j[0];
        },
        Formula::Slopes);
  };
  // A phase of minus a quarter turn makes the cosine a sine, so x and y go round a circle of
  // radius 20.
  const Formula x = turning(20, 0), y = turning(20, -VekPIBY2);
  const double rise[] = {0, 0.5}, fall[] = {kTurns * VekPI, -0.5};
  const VekMathPolynomX up(1, rise, 0.0), down(1, fall, 0.0);
  const VekMathFunctionX *first[3] = {&x, &y, &up}, *second[3] = {&x, &y, &down};
  const VekMathSquareDistXYs distance(3, first, second, nullptr);
  VekMathAttrDoubleValue limit("LimitValue", 1e-6);
  VekMathAttrList attributes(&limit);
  VekMathSetOfPointsND found(2);
  const VekMathInterval whole(0, kTurns * Vek2PI);
  EXPECT_EQ(distance.Minimize(VekMathInterval2D(whole, whole), found, &attributes, nullptr), VekMathOK);
  // Equal heights need t + s = 2000 pi, and equal places on the circle need t - s to be a multiple
  // of 2 pi. So t = 1000 pi + k * pi with k from -1000 to 1000, which makes 2001 crossings, both
  // ends included.
  EXPECT_EQ(found.GetNumberOfPoints(), 2 * kTurns + 1);
}

// Far from the origin coordinates have few digits left: neither answers nor time may suffer.
// The track of a cam with 8 lobes: even steps along its middle line find it there each time.
TEST(CurvePairs, FindAllCrossingsOfAWaveWithItsMiddleLine) {
  const double around[] = {0, 50}, along[] = {0, 1}, height = 10;
  const VekMathPolynomX x(1, around), lineX(1, along), lineY(0, &height);
  for (const int lobes : {7, 8, 16}) {
    const VekMathTrigonometricX y(0, 0.1, height, lobes, VekGetDefaultTolerance());
    const VekMathFunctionX *const wave[] = {&x, &y}, *const line[] = {&lineX, &lineY};
    const VekMathSquareDistXYs distance(2, wave, line, nullptr);
    VekMathSetOfPointsND places(2);
    distance.Minimize({{0, 2 * M_PI}, {0, 100 * M_PI}}, places, nullptr, nullptr);
    // The wave meets its middle line twice for each lobe and once more at the closing end: 17
    // places for 8 lobes.
    EXPECT_EQ(places.GetNumberOfPoints(), 2 * lobes + 1);
  }
}

TEST(CurvePairs, FindCrossingsOfSmallCurvesFarAway) {
  // Neighbouring doubles are about 1.2e-10 apart at this distance, while the curves themselves
  // measure less than 1.
  constexpr double kAway = 6e5;
  const auto at = [](double a, double b, double c) {  // a conic's coordinate
    return Formula(
        [=](double t, double* j) {
          // The coordinate is n / w, and j[1] is its slope by the quotient rule. The first curve,
          // with n = 0.5 - 0.5 * t * t and n = t, is a quarter of a circle of radius 0.5.
          const double w = 1 + t * t, n = a + b * t + c * t * t;
          j[0] = kAway + n / w, j[1] = (b + 2 * c * t - 2 * t * n / w) / w, j[2] = 0;
        },
        Formula::ValueOnly);
  };
  const Formula x = at(0.5, 0, -0.5), y = at(0, 1, 0), u = at(0, 1, 0.2), v = at(0.3, 0, 0.1);
  const VekMathFunctionX *first[2] = {&x, &y}, *second[2] = {&u, &v};
  const VekMathSquareDistXYs distance(2, first, second, nullptr);
  VekMathAttrDoubleValue limit("LimitValue", 1e-6);
  VekMathAttrList attributes(&limit);
  VekMathSetOfPointsND found(2);
  const VekMathInterval unit(0, 1);
  EXPECT_EQ(distance.Minimize(VekMathInterval2D(unit, unit), found, &attributes, nullptr), VekMathOK);
  int crossings = 0;  // of the same curves at the origin, by their polylines
  constexpr int kSteps = 400;
  for (int i = 0; i < kSteps; ++i)
    for (int k = 0; k < kSteps; ++k) {
      // Taking kAway off again leaves rounding of about 1e-10, which hardly matters beside
      // segments some 1e-3 long.
      const auto p = [&](const Formula& f, int n) { return f.Eval(double(n) / kSteps) - kAway; };
      const double ax = p(x, i), ay = p(y, i), bx = p(x, i + 1) - ax, by = p(y, i + 1) - ay;
      const double cx = p(u, k) - ax, cy = p(v, k) - ay, dx = p(u, k + 1) - p(u, k), dy = p(v, k + 1) - p(v, k);
      const double det = bx * dy - by * dx, s = (cx * dy - cy * dx) / det, t = (cx * by - cy * bx) / det;
      // Adds 1 when the segments cross. The upper bounds are excluded, so a crossing at a shared
      // vertex is not counted twice.
      crossings += s >= 0 && s < 1 && t >= 0 && t < 1;
    }
  EXPECT_EQ(found.GetNumberOfPoints(), crossings);
  // Keeps the comparison above from passing as zero equal to zero.
  EXPECT_GE(crossings, 1);
}

// In drawings, the control points of a corner often coincide: both curves stand still there, and differ less and less.
TEST(CurvePairs, MeetWhereBothStandStill) {
  const auto drawn = [](double x, double y) {
    // Both curves start at (20, 20) and leave it with the cube of the parameter, so slope and
    // second derivative vanish there. For y = 12 they differ by 3 * t * t * t at equal parameters
    // and stay within 1e-3 up to about t = 0.07, yet one answer is expected.
    const double alongX[] = {20, 0, 0, x}, alongY[] = {20, 0, 0, y};
    return std::vector{VekMathPolynomX(3, alongX), VekMathPolynomX(3, alongY)};
  };
  for (const double y : {-15.0, 5.0, 12.0}) {
    VekMathDiagnostic diagnostic;
    const std::vector<Pair> found = Crossings(drawn(30, 15), drawn(30, y), 1e-3, {0, 1}, {0, 1}, &diagnostic);
    EXPECT_EQ(diagnostic, VekMathOK) << y;
    ASSERT_EQ(found.size(), 1u) << y;
    // Parameters are not negative here, so a small sum means that both are near 0.
    EXPECT_NEAR(found[0].x + found[0].y, 0, 1e-3) << y;
  }
}

// No halving parts curves that run side by side, far apart and all but in parallel.
TEST(CurvePairs, FindTheNearestPlaceOfParallelsWithoutHalving) {
  // The second arc's centre is moved by 0.02 against the direction at this parameter. The gap
  // between radii 20 and 23 thus narrows from 3 to 2.98 here and is a mere 1e-5 or so wider at the
  // end of the range.
  constexpr double kNearest = 0.02;
  const auto arc = [](double radius, double shift, double phase) {  // a coordinate
    return Formula(
        [=](double t, double* j) {
          j[0] = radius * std::sin(t + phase) - shift * std::sin(kNearest + phase);
          j[1] = radius * std::cos(t + phase), j[2] = -radius * std::sin(t + phase);
        },
        Formula::Slopes);
  };
  const Formula x = arc(20, 0, 0), y = arc(20, 0, VekPIBY2), u = arc(23, 0.02, 0), v = arc(23, 0.02, VekPIBY2);
  const VekMathFunctionX *first[2] = {&x, &y}, *second[2] = {&u, &v};
  const VekMathSquareDistXYs distance(2, first, second, nullptr);
  // The square of the gap is about 8.88 along the whole run, so this limit does not single out the
  // nearest place.
  VekMathAttrDoubleValue limit("LimitValue", 9.1);
  VekMathAttrList attributes(&limit);
  VekMathSetOfPointsND found(2);
  static int questions;  // one in many steps
  // A static variable would carry its count over if the test were repeated in one process.
  questions = 0;
  // The comma expression counts the question and answers 0, so nothing is interrupted. The bound
  // on the count below limits the work done without measuring time.
  const VekMathInterruption counting([](int, int) -> unsigned char { return ++questions, 0; });
  EXPECT_EQ(distance.Minimize(VekMathInterval2D({0, 0.05}, {0, 0.05}), found, &attributes, nullptr), VekMathOK);
  ASSERT_EQ(found.GetNumberOfPoints(), 1);
  EXPECT_NEAR(found[0][0], kNearest, 1e-4);
  EXPECT_LE(questions, 1);
}

}  // namespace

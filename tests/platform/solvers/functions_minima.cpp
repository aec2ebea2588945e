// Extrema and images of functions of one variable, Newton's solvers, and minima of functions of two and more.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>
#include <vector>

#include "MinimizeFunctionX.h"
#include "MinimizeFunctionXY.h"
#include "SolveFunctionX.h"
#include "VekEquationDistancePtSur.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrString.h"
#include "VekMathAttrTolObject.h"
#include "VekMathCombinationX.h"
#include "VekMathConstants.h"
#include "VekMathFunctionRN.h"
#include "VekMathFunctionXY.h"
#include "VekMathGAOptimizer.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekMathMinimizeXY.h"
#include "VekMathPolynomX.h"
#include "VekMathPolynomXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSolveX.h"
#include "VekMathSumSquareX.h"
#include "VekTolerance.h"
#include "functions_formula.h"
#include "functions_sides.h"

namespace {

// Checks searches for extrema and Newton solvers, in one, two and many variables, against dense
// tables, closed forms and points known by construction. One function is often offered in several
// ways, with its derivatives, by values alone or with its type hidden, and the answers must agree.
// Attribute lists select the method, the limits or the kind of extremum, and the results come back
// in sets of points whose dimension must match the number of variables. Counters of evaluations
// bound the work where waves are many or endless. Random cases use fixed seeds, so a failing case
// number can be repeated.
std::vector<double> Points(const VekMathSetOfPointsND& set) {
  return std::vector<double>(set.GetData(), set.GetData() + set.GetNumberOfPoints() * set.GetDimension());
}

// The local minima of |C(t) - P|^2 over [0, 1], ends included, from a dense table and nothing else.
std::vector<double> BruteMinima(const VekMathFunctionX& f, bool& isClear) {
  constexpr int n = 4000;
  // The flag isClear is only ever cleared here, so the caller has to set it to true first.
  // Neighbouring table entries are 2.5e-4 apart.
  std::vector<double> v(n + 1), result;
  for (int i = 0; i <= n; ++i) v[i] = f.Eval(i / double(n));
  const double most = *std::max_element(v.begin(), v.end());
  for (int i = 0; i <= n; ++i) {
    // An end counts as a minimum when its single neighbour is not lower. Equal neighbours both
    // pass, so a plateau gives several entries.
    const bool left = i == 0 || v[i] <= v[i - 1], right = i == n || v[i] <= v[i + 1];
    if (left && right) result.push_back(i / double(n));
    // Where the table hardly changes it cannot tell one minimum from none.
    if (i > 0 && i < n && std::fabs(v[i + 1] - v[i - 1]) < 1e-6 * most &&
        std::fabs(v[i + 1] - 2 * v[i] + v[i - 1]) < 1e-8 * most)
      isClear = false;
  }
  // Where the first or last step is almost flat, the table cannot tell a minimum on the end from
  // one just inside.
  if (std::fabs(v[1] - v[0]) < 1e-6 * most || std::fabs(v[n] - v[n - 1]) < 1e-6 * most) isClear = false;
  return result;
}

TEST(FunctionMinima, FindAllNearestPointsOfRandomArcs) {
  const char* many = std::getenv("PELMORA_LONG_RUN");
  // The variable PELMORA_LONG_RUN gives the number of random cases; without it there are 400. When
  // set, it also prints the summary at the end.
  const int cases = many ? std::atoi(many) : 400;
  std::mt19937 random(11);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(-1.0, 1.0)(random); };
  int failures = 0, minima = 0;
  long evaluations = 0, solves = 0;
  for (int i = 0; i < cases; ++i) {
    const int degree = i % 3 == 0 ? 5 : 3;
    // The cases cycle through ordinary, large and small curves and one far from the origin, so
    // that tolerances tied to one scale would show.
    const double size = i % 4 == 1 ? 1e3 : i % 4 == 2 ? 1e-3 : 1.0, shift = i % 4 == 3 ? 1e5 : 0.0;
    std::vector<VekMathPolynomX> coordinates;
    for (int k = 0; k < 3; ++k) {
      std::vector<double> c(degree + 1);
      // The factor 2^m balances the powers of a half that a distance of 0.5 brings: for m = 3, 8 *
      // 0.5^3 = 1. High terms thus weigh as much as low ones.
      for (int m = 0; m <= degree; ++m) c[m] = size * uniform() * std::pow(2.0, m) + (m == 0 ? shift : 0.0);
      // The shift of 1e5 goes in above and out here. It leaves the shape alone but costs the
      // constant term its last digits, as for a curve far from the origin.
      c[0] -= size * uniform() + shift;  // less the point
      coordinates.emplace_back(degree, c.data(), 0.5);
    }
    // The addresses are taken only once all three coordinates are in the vector, since growing it
    // may move its elements.
    const VekMathFunctionX* parts[3] = {&coordinates[0], &coordinates[1], &coordinates[2]};
    const VekMathSumSquareX distance(3, parts);
    bool isClear = true;
    const std::vector<double> truth = BruteMinima(distance, isClear);
    if (!isClear) continue;
    // Option 7 asks for value, slope and second derivative together, the bits 1, 2 and 4. Both
    // formulas pass on the same distance and differ only in what they offer.
    const auto jet = [&](double t, double* j) { distance.Eval(t, 7, j, j + 1, j + 2); };
    const Formula slopes(jet, Formula::Slopes), values(jet, Formula::ValueOnly);
    for (const VekMathFunctionX* f :
         {static_cast<const VekMathFunctionX*>(&distance), static_cast<const VekMathFunctionX*>(&slopes),
          static_cast<const VekMathFunctionX*>(&values)}) {
      VekMathSetOfPointsND found(1);
      const VekMathDiagnostic diagnostic = MinimizeFunctionX(*f, VekMathInterval(0, 1), found);
      // The number must match exactly, so a minimum that is missed or reported twice fails as well
      // as a wrong place.
      bool same = diagnostic == VekMathOK && found.GetNumberOfPoints() == static_cast<int>(truth.size());
      for (size_t k = 0; same && k < truth.size(); ++k) {
        const double t = found[static_cast<int>(k)][0];
        double first, second;
        distance.Eval(t, 6, nullptr, &first, &second);
        // The quotient of slope and second derivative is the Newton step still left, an estimate
        // of the distance to the true place. Values alone change only with the square of that
        // distance, so about half the digits of the place can be had from them.
        const double accuracy = f == &values ? 1e-8 : 1e-11;
        // The table places a minimum only to within its steps, hence the coarse 1e-3. At an end
        // the slope need not vanish, so the Newton step is not asked for there.
        same = std::fabs(t - truth[k]) < 1e-3 && (t == 0.0 || t == 1.0 || std::fabs(first / second) < accuracy);
      }
      // Every failure is counted, but only the first four are described.
      if (!same && ++failures < 5) {
        ADD_FAILURE() << "case " << i << " " << f->IsA() << (f == &values ? " (values)" : "") << " diagnostic "
                      << diagnostic << " expected " << testing::PrintToString(truth) << " found "
                      << testing::PrintToString(Points(found));
      }
    }
    minima += static_cast<int>(truth.size());
    evaluations += slopes.count, ++solves;
  }
  EXPECT_EQ(failures, 0);
  if (many)
    std::printf("%d minima, %d failures, %.1f evaluations a search\n", minima, failures, double(evaluations) / solves);
}

// Polygons have their minima at corners, wherever these fall between the samples.
TEST(FunctionMinima, LieAtKinks) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> uniform(0.0, 1.0);
  for (int i = 0; i < 400; ++i) {
    double x[6], y[6];
    // The corners sit at k / 5, moved by at most 0.08, while the first and last stay at 0 and 1.
    // Neighbours remain at least about 0.04 apart, so the order holds and the slopes below never
    // divide by zero.
    for (int k = 0; k < 6; ++k) x[k] = (k + (k % 5 ? 0.8 * uniform(random) - 0.4 : 0.0)) / 5.0, y[k] = uniform(random);
    const auto jet = [&](double t, double* jets) {
      int k = 1;
      while (k < 5 && t > x[k]) ++k;
      // A parameter exactly on a corner belongs to the segment on its left, so the slope there is
      // one-sided and does not vanish at a minimum.
      jets[1] = (y[k] - y[k - 1]) / (x[k] - x[k - 1]), jets[0] = y[k - 1] + jets[1] * (t - x[k - 1]), jets[2] = 0.0;
    };
    // The truth needs no search: a corner is a minimum when it is lower than its neighbours, and
    // an end has just one to compare with.
    std::vector<double> truth;
    for (int k = 0; k < 6; ++k)
      if ((k == 0 || y[k] < y[k - 1]) && (k == 5 || y[k] < y[k + 1])) truth.push_back(x[k]);
    for (const Formula::Offer offer : {Formula::ValueOnly, Formula::Slopes}) {
      VekMathSetOfPointsND minima(1);
      EXPECT_EQ(MinimizeFunctionX(Formula(jet, offer), VekMathInterval(0.0, 1.0), minima), VekMathOK);
      const std::vector<double> found = Points(minima);
      ASSERT_EQ(found.size(), truth.size()) << "case " << i << " offer " << offer;
      for (size_t k = 0; k < truth.size(); ++k) EXPECT_NEAR(found[k], truth[k], 1e-8) << "case " << i;
    }
  }
}

// Whatever rounding does to the place: on the end, a little before or beyond it.
TEST(FunctionMinima, AreNotLostRightBesideAnEnd) {
  for (const double place : {-3e-12, 0.0, 1e-15, 3e-12, 1 - 3e-12, 1.0, 1 + 3e-12}) {
    const Formula f([&](double t, double* j) { j[0] = (t - place) * (t - place), j[1] = 2 * (t - place), j[2] = 2; },
                    Formula::Slopes);
    VekMathSetOfPointsND found(1);
    EXPECT_EQ(MinimizeFunctionX(f, VekMathInterval(0, 1), found), VekMathOK);
    // Exactly one is expected: the end and a stationary point 3e-12 away must not be reported as
    // two. For places outside the interval the end itself is within the 1e-11 allowed.
    ASSERT_EQ(found.GetNumberOfPoints(), 1) << place;
    EXPECT_NEAR(found[0][0], place, 1e-11);
  }
}

// Values beyond VekMathInfinite are real in a model of scale 1000; that one itself still means that there is none.
TEST(FunctionMinima, OfSquaredDistancesInALargeModel) {
  const VekTolerance large(1e3);
  VekMathAttrScaleOption squares(2, 1);
  VekMathAttrTolObject tolerance(large);
  VekMathAttrList attributes(&squares);
  attributes.AddAttribute(tolerance);
  const Formula f(
      [](double t, double* j) {
        // Near 1e18 neighbouring doubles are 128 apart, so the value does not change within about
        // 0.08 of the minimum. Only the slope can give the place to the 1e-6 asked for below.
        j[0] = 1e18 + (t - 4e4) * (t - 4e4) * 1e4, j[1] = 2e4 * (t - 4e4), j[2] = 2e4;
        // From here on the value is exactly VekMathInfinite, the mark for no value, and it must
        // not be taken for an extremum or a constant stretch.
        if (t > 9e4) j[0] = VekMathInfinite, j[1] = j[2] = 0;
      },
      Formula::Slopes);
  VekMathSetOfPointsND found(1);
  EXPECT_EQ(MinimizeFunctionX(f, VekMathInterval(0, 1e5), found, &attributes), VekMathOK);
  ASSERT_EQ(found.GetNumberOfPoints(), 1);
  EXPECT_NEAR(found[0][0], 4e4, 1e-6);

  // The same in two variables, by enclosures, by a grid and by one descent.
  const double c[] = {2e18, 0, 1e4, 0, 0, 0, 1e4, 0, 0};
  const VekMathPolynomXY bowl(2, 2, c, 0, 0);
  // The box is not centred on the minimum at (0, 0), so a search that merely returned the middle
  // would answer (5e4, -5e4).
  const VekMathInterval2D box({-1e5, 2e5}, {-2e5, 1e5});
  VekMathAttrString direct("DirectMethod");
  VekMathSetOfPointsND places(2);
  for (const bool isDirect : {false, true}) {
    // The attribute stays in the list that already holds the scale option and the tolerance, so
    // the second pass changes the method and nothing else.
    if (isDirect) attributes.AddAttribute(direct);
    EXPECT_EQ(MinimizeFunctionXY(bowl, box, places, &attributes), VekMathOK);
    ASSERT_EQ(places.GetNumberOfPoints(), 1) << isDirect;
    EXPECT_NEAR(std::hypot(places[0][0], places[0][1]), 0, 1);  // values have 16 digits
  }
  double x = 5e4, y = 5e4;
  // The start is overwritten with the result. The slopes of the bowl are exact near zero, which
  // allows 1e-6 where comparing values allowed only 1.
  EXPECT_TRUE(MinimizeNewtonFunctionXY(bowl, x, y, -1e5, 1e5, -1e5, 1e5, large, &squares, nullptr));
  EXPECT_NEAR(std::hypot(x, y), 0, 1e-6);
}

// The nearest place on a spring of 10000 turns: a thousand valleys, hardly deeper than their neighbours.
TEST(FunctionMinima, OnALongSpring) {
  for (const double turn : {103.25, 4711.5, 7180.3, 9884.8}) {
    const Formula distance(
        [turn](double t, double* j) {
          const double rise = 3 * (t - turn);
          // At the right turn the value is 1025 - 1000 = 25; one turn away it is about 34, while
          // it swings by 2000 within each turn. A search has to tell valleys apart that differ by
          // less than half a percent of their depth.
          j[0] = 1025 - 1000 * std::cos(Vek2PI * (t - turn)) + rise * rise;
          j[1] = Vek2PI * 1000 * std::sin(Vek2PI * (t - turn)) + 6 * rise, j[2] = 0;
        },
        Formula::Slopes);
    VekMathAttrString best("AbsoluteExtremum");
    VekMathAttrList attributes(&best);
    VekMathSetOfPointsND found(1);
    EXPECT_EQ(MinimizeFunctionX(distance, VekMathInterval(0, 1e4), found, &attributes), VekMathOK);
    ASSERT_EQ(found.GetNumberOfPoints(), 1);
    EXPECT_NEAR(found[0][0], turn, 1e-9);
    // This allows about 40 evaluations for each of the 10000 turns.
    EXPECT_LT(distance.count, 400000);
  }
}

TEST(FunctionMinima, RespectTheSelections) {
  // -cos(2 pi t) on [0.1, 2.2]: minima at 1 and 2, and at the low end none; maxima at 0.5 and 1.5, and at the high end.
  const auto wave = [](double t, double* j) {
    // The added 0.1 t makes each minimum 0.1 higher than the one before, so that the absolute one
    // is unique.
    j[0] = -std::cos(2 * M_PI * t) + 0.1 * t, j[1] = 2 * M_PI * std::sin(2 * M_PI * t) + 0.1;
    j[2] = 4 * M_PI * M_PI * std::cos(2 * M_PI * t);
  };
  const Formula f(wave, Formula::Slopes);
  // The slope vanishes where sin(2 pi t) = -0.1 / (2 pi), which moves each minimum to the left by
  // about 0.0025.
  const double offset = -std::asin(0.1 / (2 * M_PI)) / (2 * M_PI);
  double jet[3];
  wave(2 + offset, jet);
  const double second = jet[0];
  VekMathAttrString best("AbsoluteExtremum"), interior("InteriorExtremum"), off("InteriorExtremum", 0);
  // The limits lie just above and just below the value at the second minimum, so one keeps it and
  // the other drops it while the first remains. They also go by two different attribute names.
  VekMathAttrDoubleValue above("LimitValue", second + 1e-9), below("AttrFunctionXLimitValue", second - 1e-9);
  // Each row gives the attributes, the interval and the minima expected. On [0.1, 0.4] the
  // function only rises, so its minimum is the low end: it disappears when interior extrema are
  // asked for and returns when a later attribute of the same name carries 0.
  struct Row {
    std::vector<VekMathAttribute*> attributes;
    double low, high;
    std::vector<double> minima;
  } rows[] = {{{}, 0.6, 2.2, {1 + offset, 2 + offset}},
              {{}, 0.1, 0.4, {0.1}},
              {{&interior}, 0.1, 0.4, {}},
              {{&interior, &off}, 0.1, 0.4, {0.1}},
              {{&interior}, 1 + offset, 1.4, {1 + offset}},  // stationary exactly at the end
              {{&best}, 0.6, 2.2, {1 + offset}},
              {{&above}, 0.6, 2.2, {1 + offset, 2 + offset}},
              {{&below}, 0.6, 2.2, {1 + offset}}};
  for (const Row& row : rows) {
    VekMathAttrList attributes;
    // The order is kept, because the row with the same name twice expects the later value to
    // count.
    for (VekMathAttribute* attribute : row.attributes) attributes.AddAttribute(attribute);
    VekMathSetOfPointsND found(1);
    EXPECT_EQ(MinimizeFunctionX(f, VekMathInterval(row.low, row.high), found, &attributes), VekMathOK);
    ASSERT_EQ(found.GetNumberOfPoints(), static_cast<int>(row.minima.size())) << row.low;
    for (size_t i = 0; i < row.minima.size(); ++i) EXPECT_NEAR(found[static_cast<int>(i)][0], row.minima[i], 1e-12);
  }
  // Derivatives that are no good can be left alone.
  const Formula poor([&](double t, double* j) { wave(t, j), j[1] = 1, j[2] = 0; }, Formula::Slopes);
  // The false slope of 1 says that the function rises everywhere, which would put the minimum at
  // the low end 0.6. By values alone the true place near 1 is found, with the lower accuracy that
  // values permit.
  VekMathAttrString brent("BrentMethod");
  VekMathAttrList byValues(&brent);
  VekMathSetOfPointsND byValue(1);
  EXPECT_EQ(MinimizeFunctionX(poor, VekMathInterval(0.6, 1.4), byValue, &byValues), VekMathOK);
  ASSERT_EQ(byValue.GetNumberOfPoints(), 1);
  EXPECT_NEAR(byValue[0][0], 1 + offset, 1e-8);

  VekMathSetOfPointsND maxima(1);
  EXPECT_EQ(MaximizeFunctionX(f, VekMathInterval(0.1, 2.2), maxima), VekMathOK);
  EXPECT_EQ(maxima.GetNumberOfPoints(), 3);

  // A constant within rounding: the start, when it respects the limit.
  const Formula circle(
      [](double t, double* j) { j[0] = std::cos(t) * std::cos(t) + std::sin(t) * std::sin(t), j[1] = j[2] = 0; },
      Formula::Slopes);
  VekMathSetOfPointsND start(1);
  // The rounding noise of cos^2 + sin^2 must not be reported as a crowd of minima. The diagnostic
  // names the constant, and the start of the interval stands for all of it.
  EXPECT_EQ(MinimizeFunctionX(circle, VekMathInterval(0.5, 2), start), VekMathConstantFunction);
  EXPECT_EQ(Points(start), std::vector<double>{0.5});
  VekMathAttrDoubleValue lower("LimitValue", 0.5);
  VekMathAttrList limited(&lower);
  // The constant value 1 lies above the limit of 0.5, so no point qualifies. The set held one
  // point from the call before and has to come back empty.
  EXPECT_EQ(MinimizeFunctionX(circle, VekMathInterval(0.5, 2), start, &limited), VekMathConstantFunction);
  EXPECT_EQ(start.GetNumberOfPoints(), 0);

  const VekMathInterval image = ComputeOptimalImageFunctionX(f, VekMathInterval(0.1, 2.2), VekGetDefaultTolerance());
  wave(1 + offset, jet);
  EXPECT_NEAR(image.GetMin(), jet[0], 1e-12);
  // Near t = 1.5 the function is about 1 + 0.15 + 0.1 d - 2 pi^2 d^2, with d the distance from
  // 1.5. Its peak adds 0.1^2 / (8 pi^2), about 0.00013.
  EXPECT_NEAR(image.GetMax(), 1 + 0.15 + 0.1 * 0.1 / (8 * M_PI * M_PI), 1e-5);
}

TEST(NewtonSolvers, AnswerAsPromised) {
  const auto cubic = [](double t, double* j) { j[0] = t * t * t - 2, j[1] = 3 * t * t, j[2] = 6 * t; };
  const auto hill = [](double t, double* j) { j[0] = 1 + t * t, j[1] = 2 * t, j[2] = 2; };
  // The root of this one is -5, outside the domain [0, 10]. The hill before it has no root at all,
  // and its slope is zero at the start.
  const auto slope = [](double t, double* j) { j[0] = t + 5, j[1] = 1, j[2] = 0; };
  struct Row {
    Formula::Jet jet;
    VekMathInterval domain;
    double start;
    VekMathDiagnostic diagnostic;
    double root = 0;
  } rows[] = {{cubic, {0, 10}, 1, VekMathOK, std::cbrt(2.0)},
              {cubic, {1e15, 0}, 5, VekMathOK, std::cbrt(2.0)},  // reversed and without end
              {slope, {0, 10}, 5, VekMathOutOfDomain},
              {hill, {-1, 1}, 0, VekMathSingularSystem}};
  for (const Row& row : rows)
    for (const Formula::Offer offer : {Formula::Slopes, Formula::ValueOnly}) {
      const Formula f(row.jet, offer);
      // No domain below contains -7, so the check of Contains fails if the solver leaves the root
      // unwritten.
      double root = -7;
      EXPECT_EQ(VekMathSolveX(f, VekGetDefaultTolerance()).SolveNewtonWithInit(row.domain, row.start, root),
                row.diagnostic);
      if (row.diagnostic == VekMathOK) {
        EXPECT_NEAR(root, row.root, 1e-12);
      }
      EXPECT_TRUE(row.domain.Contains(root) || row.domain.GetMin() > row.domain.GetMax());
      // The other solver gives a point of the domain in any case, whatever it is told about the ends.
      double t = row.start;
      // The second solver gets a reversed domain too, but with 100 in place of the huge bound.
      const VekMathInterval domain(row.domain.GetMin() > 100 ? 100 : row.domain.GetMin(), row.domain.GetMax());
      const VekMathDiagnostic diagnostic = SolveNewtonFunctionX(f, domain, VekMathInterval(-1e-3, 1e-3), 0, t,
                                                                VekGetDefaultTolerance(), nullptr, nullptr);
      // The two solvers only have to agree on success or failure; the kind of failure may differ.
      EXPECT_EQ(diagnostic == VekMathOK, row.diagnostic == VekMathOK);
      EXPECT_TRUE(t >= std::min(domain.GetMin(), domain.GetMax()) && t <= std::max(domain.GetMin(), domain.GetMax()));
      if (diagnostic == VekMathOK) {
        EXPECT_NEAR(t, row.root, 1e-12);
      }
      // The count covers both solvers, since they share the formula.
      EXPECT_LT(f.count, 300);
    }
}

// A function of two variables that keeps its polynomial form to itself.
class Hidden : public VekMathFunctionXY {
 public:
  // Keeps a reference, so the wrapped function must outlive this object and its duplicates. Since
  // IsA answers another name, the search cannot recognise the polynomial behind it and has to work
  // from what Eval returns.
  explicit Hidden(const VekMathFunctionXY& f) : f_(f) {}
  const char* IsA() const override { return "Hidden"; }
  bool IsOption(int o) const override { return (o & ~7) == 0; }
  VekMathFunctionXY* Duplicate() const override { return new Hidden(f_); }
  using VekMathFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override { return f_.Eval(x, y); }
  void Eval(const double& x, const double& y, int o, double* f, double* fx, double* fy, double* fxx, double* fxy,
            double* fyy) const override {
    f_.Eval(x, y, o, f, fx, fy, fxx, fxy, fyy);
  }

 private:
  const VekMathFunctionXY& f_;
};

// All nearest points on a bicubic patch, against a dense grid.
TEST(SurfaceMinima, FindTheNearestPointOfRandomPatches) {
  const char* many = std::getenv("PELMORA_LONG_RUN");
  const int cases = many ? std::atoi(many) / 10 : 60;
  std::mt19937 random(5);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(-1.0, 1.0)(random); };
  VekMathAttrString absolute("AbsoluteExtremum");
  VekMathAttrList best(&absolute);
  int better = 0;
  for (int i = 0; i < cases; ++i) {
    const double size = i % 3 == 1 ? 1e3 : i % 3 == 2 ? 1e-3 : 1.0;
    std::vector<VekMathPolynomXY> s;
    for (int k = 0; k < 3; ++k) {
      double c[16];
      // The two degrees of coefficient m are m / 4 and m % 4, and the factor grows with their sum:
      // m = 7 has degrees 1 and 3 and gets 1.6^4. This keeps the high terms from fading inside the
      // patch.
      for (int m = 0; m < 16; ++m) c[m] = size * uniform() * std::pow(1.6, m / 4 + m % 4);
      s.emplace_back(3, 3, c, 0.5, 0.5);
    }
    const double P[3] = {size * uniform(), size * uniform(), size * uniform()};
    // The equation is given the addresses of the three coordinate patches, so it is built after
    // the vector is complete.
    const VekEquationDistancePtSur distance(nullptr, P, &s[0], &s[1], &s[2], VekGetDefaultTolerance());
    double least = HUGE_VAL;
    constexpr int n = 120;
    for (int a = 0; a <= n; ++a)
      for (int b = 0; b <= n; ++b) least = std::min(least, distance.Eval(a / double(n), b / double(n)));
    const VekMathInterval2D box(VekMathInterval(0, 1), VekMathInterval(0, 1));
    VekMathSetOfPointsND found(2), all(2);
    ASSERT_EQ(MinimizeFunctionXY(distance, box, found, &best), VekMathOK);
    ASSERT_EQ(found.GetNumberOfPoints(), 1);
    const double value = distance.Eval(found[0][0], found[0][1]);
    // The grid gives an upper bound for the least value, so a result above it would mean that a
    // better valley was missed.
    EXPECT_LE(value, least * (1 + 1e-12)) << "case " << i;
    better += value < least;
    // Every other minimum is one: nothing near it is lower. From samples alone the same ones are found.
    ASSERT_EQ(MinimizeFunctionXY(distance, box, all), VekMathOK);
    if (size == 1.0)
      for (const auto& place : SideMinima(distance, 60)) {
        bool isFound = false;
        for (int m = 0; m < all.GetNumberOfPoints(); ++m)
          isFound = isFound || std::hypot(all[m][0] - place[0], all[m][1] - place[1]) * 60 < 1.0;
        EXPECT_TRUE(isFound) << "case " << i << " at " << place[0] << " " << place[1];
      }
    VekMathSetOfPointsND sampled(2);
    // Hiding the form must not change how many minima are found.
    ASSERT_EQ(MinimizeFunctionXY(Hidden(distance), box, sampled), VekMathOK);
    EXPECT_EQ(sampled.GetNumberOfPoints(), all.GetNumberOfPoints()) << "case " << i;
    // The first of all minima has to be the one that the search for the absolute minimum returned.
    EXPECT_NEAR(all[0][0], found[0][0], 1e-8);
    for (int k = 0; k < all.GetNumberOfPoints(); ++k) {
      const double at = distance.Eval(all[k][0], all[k][1]);
      for (int a = 0; a < 8; ++a) {
        // Eight neighbours at a distance of 1e-4 are tested. Clamping keeps them on the patch, so
        // a minimum on its edge is compared only with places that belong to the domain.
        const double x = std::clamp(all[k][0] + 1e-4 * std::cos(a * M_PI / 4), 0.0, 1.0);
        const double y = std::clamp(all[k][1] + 1e-4 * std::sin(a * M_PI / 4), 0.0, 1.0);
        EXPECT_GE(distance.Eval(x, y), at * (1 - 1e-12)) << "case " << i << " minimum " << k;
      }
    }
  }
  // A search that returned grid points would at best equal the least one. Being strictly lower in
  // more than half of the cases shows that the places are refined.
  EXPECT_GT(better, cases / 2);
}

class Torus : public VekMathFunctionXY {  // one coordinate: (R + r cos v) cos u, (R + r cos v) sin u, r sin v
 public:
  explicit Torus(int k) : k_(k) {}
  const char* IsA() const override { return "Torus"; }
  bool IsOption(int o) const override { return (o & ~7) == 0; }
  VekMathFunctionXY* Duplicate() const override { return new Torus(*this); }
  using VekMathFunctionXY::Eval;
  double Eval(const double& u, const double& v) const override {
    double f;
    return Eval(u, v, 1, &f, nullptr, nullptr, nullptr, nullptr, nullptr), f;
  }
  void Eval(const double& u, const double& v, int o, double* f, double* fu, double* fv, double* fuu, double* fuv,
            double* fvv) const override {
    // One formula, rho * c, serves all three coordinates. For k = 1 the quarter turn makes cos(u -
    // pi / 2) = sin u; for k = 2 the ring radius is 0, c is 1 and w is sin v, so r sin v is left
    // and nothing depends on u.
    const double R = k_ == 2 ? 0 : 3, r = 1, c = k_ == 2 ? 1 : std::cos(u - k_ * M_PI / 2);
    const double s = k_ == 2 ? 0 : -std::sin(u - k_ * M_PI / 2), w = k_ == 2 ? std::sin(v) : std::cos(v);
    const double dw = k_ == 2 ? std::cos(v) : -std::sin(v), rho = R + r * w;
    if (o & 1 && f) *f = rho * c;
    if (o & 2 && fu) *fu = rho * s;
    if (o & 2 && fv) *fv = r * dw * c;
    if (o & 4 && fuu) *fuu = k_ == 2 ? 0 : -rho * c;
    if (o & 4 && fuv) *fuv = r * dw * s;
    // Sine and cosine both return with opposite sign after two derivatives, so this line holds for
    // each coordinate.
    if (o & 4 && fvv) *fvv = -r * w * c;
  }

 private:
  int k_;
};

TEST(SurfaceMinima, MeetClosedForms) {
  const Torus x(0), y(1), z(2);
  const VekMathInterval2D box(VekMathInterval(0, 2 * M_PI), VekMathInterval(-M_PI, M_PI));
  // The point is 5 from the axis, so it lies 2 outside the ring of radius 3 and 1.5 above it. That
  // is 2.5 from the centre of the tube and, less its radius 1, a distance of 1.5 at u = 1 and v =
  // atan2(1.5, 2).
  const double outside[3] = {5 * std::cos(1), 5 * std::sin(1), 1.5}, axis[3] = {0, 0, 0};
  VekEquationDistancePtSur distance(nullptr, outside, &x, &y, &z, VekGetDefaultTolerance());
  VekMathAttrString grid("GridGlobalOptimum"), direct("DirectMethod");
  for (VekMathAttrString* method : {&grid, &direct}) {
    VekMathAttrList attributes(method);
    VekMathSetOfPointsND found(2);
    ASSERT_EQ(MinimizeFunctionXY(distance, box, found, &attributes), VekMathOK);
    ASSERT_EQ(found.GetNumberOfPoints(), 1);
    EXPECT_NEAR(found[0][0], 1, 1e-7);
    EXPECT_NEAR(found[0][1], std::atan2(1.5, 2), 1e-7);
    EXPECT_NEAR(std::sqrt(distance.Eval(found[0][0], found[0][1])), 1.5, 1e-12);
  }
  // The centre: a whole circle is nearest, any point of it is right, and the search ends.
  distance.SetPoint(axis);
  VekMathAttrList attributes(&grid);
  VekMathSetOfPointsND found(2);
  ASSERT_EQ(MinimizeFunctionXY(distance, box, found, &attributes), VekMathOK);
  // The inner equator has radius 3 - 1 = 2, so the squared distance is 4 wherever on that circle
  // the search ends. Only the value can be checked, not the place.
  EXPECT_NEAR(distance.Eval(found[0][0], found[0][1]), 4, 1e-12);

  // From a start: never up, and to the same point.
  distance.SetPoint(outside);
  double u = 1.4, v = 0;
  EXPECT_EQ(VekMathMinimizeXY(distance, VekGetDefaultTolerance()).LocalMinimization(0, 6, -3, 3, u, v), VekMathOK);
  EXPECT_NEAR(u, 1, 1e-12);
  double p = 1.4, q = 0;
  // The range for u starts at 1.2 and so excludes the minimum at u = 1. The call must fail and
  // leave the start as it was.
  EXPECT_FALSE(MinimizeNewtonFunctionXY(distance, p, q, 1.2, 2, -3, 3, VekGetDefaultTolerance(), nullptr, nullptr));
  EXPECT_EQ(p, 1.4);
  const double low[2] = {std::nan(""), 0};
  EXPECT_EQ(MinimizeFunctionXY(distance, VekMathInterval2D(VekMathInterval(low[0], 1), VekMathInterval(0, 1)), found),
            VekMathInvalidDomain);
}

// Offers values alone, without derivatives or a closed form. Its minima are where both cosines are
// -1, at odd multiples of pi, and the value there is -2.
class EggBox : public VekMathFunctionXY {
 public:
  const char* IsA() const override { return "EggBox"; }
  VekMathFunctionXY* Duplicate() const override { return new EggBox; }
  using VekMathFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override { return std::cos(x) + std::cos(y); }
};

TEST(SurfaceMinima, AreAllFoundHoweverManyThereAre) {
  const EggBox eggs;
  for (const int n : {1, 2, 3, 5, 12, 40}) {
    const VekMathInterval side(0, 2 * M_PI * n);
    VekMathSetOfPointsND found(2);
    EXPECT_EQ(MinimizeFunctionXY(eggs, VekMathInterval2D(side, side), found), VekMathOK);
    // Each side spans n periods with one minimum in each, so there are n * n of them; n = 40 gives
    // 1600.
    EXPECT_EQ(found.GetNumberOfPoints(), n * n);
    for (int i = 0; i < found.GetNumberOfPoints(); ++i) EXPECT_NEAR(eggs.Eval(found[i][0], found[i][1]), -2, 1e-12);
  }
  // Waves too fine to be followed are told.
  const VekMathInterval endless(0, 1e5);
  VekMathSetOfPointsND found(2);
  // A side of 1e5 holds almost 16000 periods, and the square about 250 million minima. The search
  // has to stop and say that it is incomplete.
  EXPECT_EQ(MinimizeFunctionXY(eggs, VekMathInterval2D(endless, endless), found), VekMathMaxIteration);
}

class Valley : public VekMathFunctionRN {  // sum of 100 (x[i+1] - x[i]^2)^2 + (1 - x[i])^2
 public:
  Valley(int n, int offer) : VekMathFunctionRN(n), offer_(offer) {}
  const char* IsA() const override { return "Valley"; }
  // The offer is a mask of the bits 1, 2 and 4. With 3, a request for second derivatives is
  // refused, so Minimize has to manage with values and slopes.
  bool IsOption(int o) const override { return (o & ~offer_) == 0; }
  VekMathFunctionRN* Duplicate() const override { return new Valley(*this); }
  using VekMathFunctionRN::Eval;
  double Eval(const double* x) const override {
    double sum = 0;
    for (int i = 0; i + 1 < _NbVariables; ++i) sum += 100 * std::pow(x[i + 1] - x[i] * x[i], 2) + std::pow(1 - x[i], 2);
    return sum;
  }
  void Eval(const double* x, int o, double* f, double* g, double* h) const override {
    const int n = _NbVariables;
    if (o & 1 && f) *f = Eval(x);
    // Both arrays are cleared first because the terms are added up: an inner variable appears in
    // two neighbouring terms of the sum and gets a share from each.
    if (o & 2 && g) std::fill_n(g, n, 0.0);
    if (o & 4 && h) std::fill_n(h, n * n, 0.0);
    for (int i = 0; i + 1 < n; ++i) {
      const double d = x[i + 1] - x[i] * x[i];
      if (o & 2 && g) g[i] += -400 * x[i] * d - 2 * (1 - x[i]), g[i + 1] += 200 * d;
      if (o & 4 && h) {
        // Derivatives of the slope above: the term in x[i] * d gives -400 d + 800 x[i]^2. The
        // mixed entry is written on both sides of the diagonal, so the matrix stays symmetric.
        h[i * n + i] += -400 * d + 800 * x[i] * x[i] + 2, h[(i + 1) * n + i + 1] += 200;
        h[i * n + i + 1] -= 400 * x[i], h[(i + 1) * n + i] -= 400 * x[i];
      }
    }
  }

 private:
  int offer_;
};

TEST(FunctionMinima, InManyVariables) {
  for (const int offer : {1, 3, 7}) {
    const Valley f(4, offer);
    VekMathIntervalND box(4);
    for (int i = 0; i < 4; ++i) box.SetInterval(i, VekMathInterval(-2, 2));
    VekMathSetOfPointsND points(4);
    const double starts[2][4] = {{-1.2, 1, -1.2, 1}, {0.5, 0.5, 0.5, 0.5}};
    points.AddPoint(starts[0]), points.AddPoint(starts[1]);
    EXPECT_EQ(f.Minimize(box, points, nullptr, nullptr), VekMathOK) << offer;
    ASSERT_GE(points.GetNumberOfPoints(), 1);
    // The set enters with the starts and leaves with the result, which is read from its last
    // point.
    const double* last = points[points.GetNumberOfPoints() - 1];
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(last[i], 1, offer == 1 ? 1e-4 : 1e-7) << offer;
    box.SetInterval(1, VekMathInterval(-2, 0.25));  // the minimum now lies on a bound
    points.Reset();
    f.Minimize(box, points, nullptr, nullptr);
    // The bound of 0.25 shuts out the free minimum at 1. The answer has to lie on the bound
    // exactly, not merely near it, and this time no start is given.
    EXPECT_EQ(points[0][1], 0.25) << offer;
    VekMathIntervalND wrong(3);
    EXPECT_EQ(f.Minimize(wrong, points, nullptr, nullptr), VekMathInvalidDomain);
  }
}

TEST(FunctionMinima, OfManyPitsByEvolution) {
  class Pits : public VekMathGAOptimizer {
   public:
    using VekMathGAOptimizer::EvalFitness;
    double EvalFitness(int n, double* x) override {
      double sum = 0;
      // Each coordinate has pits about 2 pi / 20 = 0.314 apart, and only the one at 0.7 reaches
      // zero. The next ones bottom out just under 0.1, so an optimum below 1e-10 cannot come from
      // a neighbouring pit.
      for (int i = 0; i < n; ++i) sum += std::pow(x[i] - 0.7, 2) + 0.1 * (1 - std::cos(20 * (x[i] - 0.7)));
      return sum;
    }
  } pits;
  const double bounds[6] = {-2, 3, -2, 3, -2, 3};
  pits.SetParameters(3, VekMathIntervalND(3, bounds));
  pits.SetPopulation(28);
  ASSERT_EQ(pits.Run(), 0);
  double x[3];
  EXPECT_LT(pits.GetOptimum(x), 1e-10);
  for (const double value : x) EXPECT_NEAR(value, 0.7, 1e-5);
}

TEST(FunctionSolvers, RefuseWhatMakesNoSense) {
  const Formula f([](double t, double* j) { j[0] = t - 0.5, j[1] = 1, j[2] = 0; }, Formula::Slopes);
  // Typed null pointers pick the overloads that take a pointer.
  const VekMathFunctionX* none = nullptr;
  const VekMathFunctionXY* noneXY = nullptr;
  const VekMathInterval unit(0, 1), wrong(0, std::nan(""));
  VekMathSetOfPointsND set(1), pairs(2);
  EXPECT_EQ(SolveFunctionX(none, unit, set), VekMathNullFunction);
  EXPECT_EQ(MinimizeFunctionX(none, unit, set), VekMathNullFunction);
  EXPECT_EQ(MinimizeFunctionXY(noneXY, VekMathInterval2D(unit, unit), pairs), VekMathNullFunction);
  // A set of pairs cannot hold the results of a search in one variable, so the wrong dimension is
  // refused like a bad interval.
  EXPECT_EQ(SolveFunctionX(f, unit, pairs), VekMathInvalidDomain);
  EXPECT_EQ(MinimizeFunctionX(f, unit, pairs), VekMathInvalidDomain);
  EXPECT_EQ(SolveFunctionX(f, wrong, set), VekMathInvalidDomain);
  EXPECT_EQ(MinimizeFunctionX(f, wrong, set), VekMathInvalidDomain);
  double t = std::nan("");
  EXPECT_EQ(SolveNewtonFunctionX(none, unit, unit, 0, t, VekGetDefaultTolerance(), nullptr, nullptr),
            VekMathNullFunction);
  // Even without a function the parameter does not stay NaN but comes back as a number.
  EXPECT_EQ(t, 0);
  t = std::nan("");
  EXPECT_EQ(SolveNewtonFunctionX(f, unit, unit, 0, t, VekGetDefaultTolerance(), nullptr, nullptr), VekMathOK);
  // A start that is NaN is no obstacle: with a real function the solver still reaches the root.
  EXPECT_EQ(t, 0.5);
  // Endless wiggles: the work is bounded, and the answer says that it was not enough.
  const Formula wild(
      [](double x, double* j) {
        j[0] = std::sin(1 / (x + 1e-9)), j[1] = -std::cos(1 / (x + 1e-9)) / std::pow(x + 1e-9, 2), j[2] = 0;
      },
      Formula::Slopes);
  // The argument 1 / (x + 1e-9) runs from 1000 up to 1e9, so the sine has about 300 million zeros
  // on this short interval.
  EXPECT_EQ(SolveFunctionX(wild, VekMathInterval(0, 1e-3), set), VekMathMaxIteration);
  EXPECT_LT(wild.count, 200000);
}

}  // namespace

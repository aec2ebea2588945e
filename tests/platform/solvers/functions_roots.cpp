// Roots of functions of one variable, built from their answers.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <memory>
#include <random>
#include <vector>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"
#include "functions_formula.h"

namespace {

// Reads one double per point, so it suits only sets of dimension one, as every set passed to it
// here is.
std::vector<double> Values(const VekMathSetOfPointsND& set) {
  return std::vector<double>(set.GetData(), set.GetData() + set.GetNumberOfPoints());
}

// The order is the multiplicity: an odd order changes the sign at x, an even one only touches zero
// there.
struct Root {
  double x;
  int order;
};

// The product of (t - x)^order, with its derivatives, times a scale.
std::vector<double> Jets(const std::vector<Root>& roots, double scale, double t) {
  // Starts from the constant scale, whose derivatives are zero, and multiplies in one linear
  // factor per pass.
  double f = scale, d = 0.0, s = 0.0;
  for (const Root& root : roots)
    for (int k = 0; k < root.order; ++k) {
      const double u = t - root.x;
      // The product rule for a factor u with slope 1. The order of the three lines matters, since
      // s needs the old d and d the old f. For a double root at 0 and t = 3 the passes give f, d,
      // s = 3, 1, 0 and then 9, 6, 2, as t^2 has.
      s = s * u + 2.0 * d;
      d = d * u + f;
      f = f * u;
    }
  return {f, d, s};
}

// Random roots on [0, 1] mapped to [shift, shift + size]: simple, double, triple, close together, at the ends.
TEST(FunctionRoots, FindsAllRootsThatItWasBuiltFrom) {
  // The variable's value replaces the number of cases, and its mere presence turns on the summary
  // printed at the end.
  const char* many = std::getenv("PELMORA_LONG_RUN");
  const int cases = many ? std::atoi(many) : 1500;
  // The fixed seed lets a case number in a failure message stand for the same roots when the same
  // build runs again.
  std::mt19937 random(7);
  const auto uniform = [&] { return std::uniform_real_distribution<double>(0.0, 1.0)(random); };
  int failures = 0;
  long evaluations = 0, solves = 0;
  for (int i = 0; i < cases; ++i) {
    std::vector<Root> roots;
    int degree = 0;
    const int most = 1 + static_cast<int>(uniform() * 5);
    // The degree is tested before a root is added, so a triple root on top of degree 6 still gets
    // in and makes 9. One to five distinct roots are aimed at.
    while (static_cast<int>(roots.size()) < most && degree < 7) {
      double x = uniform();
      // Gives 0 for x below one half and 1 from there on.
      if (uniform() < 0.1) x = std::floor(2.0 * x);                                  // at an end
      // May replace an end chosen just above, and may pass 1, in which case the candidate is
      // rejected below.
      if (!roots.empty() && uniform() < 0.3) x = roots.back().x + 1e-3 * uniform();  // close to another
      // The second draw is made only if the first fails: 70 % of the candidates are simple, 0.3 *
      // 0.6 = 18 % double and 12 % triple.
      const int order = uniform() < 0.7 ? 1 : uniform() < 0.6 ? 2 : 3;
      const bool apart = std::all_of(roots.begin(), roots.end(), [&](const Root& r) {
        // Two simple roots may be as close as 1e-4, but as soon as one of the two is multiple they
        // need 0.05. A candidate within 1e-3 of its neighbour therefore survives only if both are
        // simple.
        return std::fabs(r.x - x) > (order + r.order == 2 ? 1e-4 : 0.05);
      });
      if (x < 0.0 || x > 1.0 || !apart) {
        // Rejections could go on for long, so each one has a chance of 5 % to end the choice with
        // fewer roots. The first candidate has nothing to be near to and lies on [0, 1], so the
        // list never stays empty.
        if (uniform() < 0.05) break;
        continue;
      }
      roots.push_back({x, order}), degree += order;
    }
    // The answers are compared index by index in ascending order, and the peaks below are taken
    // between neighbours.
    std::sort(roots.begin(), roots.end(), [](const Root& a, const Root& b) { return a.x < b.x; });
    // Where the function is null over a whole stretch, the stretch's ends are the roots instead.
    int null = 0, longest = 0;
    double largest = 0.0, leastPeak = 1.0;
    // null is the length of the current run of samples near zero and starts again at each larger
    // value. With samples 1e-3 apart, a run above 60 is a stretch of at least 0.06 that cannot be
    // told from zero.
    for (int k = 0; k <= 1000; ++k) {
      const double value = std::fabs(Jets(roots, 1.0, k / 1000.0)[0]);
      null = value <= 1e-10 ? null + 1 : 0;
      longest = std::max(longest, null), largest = std::max(largest, value);
    }
    // The midpoint between neighbours stands in for the peak between them. With a single root
    // leastPeak remains 1, and as largest cannot exceed 1 on this interval, such a case is not
    // dropped for its peak.
    for (size_t k = 0; k + 1 < roots.size(); ++k)
      leastPeak = std::min(leastPeak, std::fabs(Jets(roots, 1.0, 0.5 * (roots[k].x + roots[k + 1].x))[0]));
    if (longest > 60 || leastPeak < 1.5e-13 * largest) continue;  // the latter drown in rounding
    for (const double size : {1.0, 1e-3, 1e3})
      for (const double shift : {0.0, 1e5}) {
        // Leaves four pairs of size and shift: the three sizes unshifted, and size 1 at 1e5.
        if (shift != 0.0 && size != 1.0) continue;
        // Values and argument both grow with size, so slopes stay the same in every size. The
        // derivatives are formed in x and divided by size once for each order, by the chain rule.
        const auto jet = [&](double t, double* jets) {
          // A factor without roots, so that no polynomial is the function itself.
          const double x = (t - shift) / size, g = std::exp(2.0 * x - 1.0);
          const std::vector<double> j = Jets(roots, size, x);
          // Since g' = 2g and g'' = 4g, the product rule leaves g as a common factor.
          jets[0] = j[0] * g, jets[1] = (j[1] + 2.0 * j[0]) * g / size;
          jets[2] = (j[2] + 4.0 * j[1] + 4.0 * j[0]) * g / (size * size);
        };
        // As a polynomial, by values and slopes, by values alone.
        std::vector<double> c{size};
        // Multiplies the polynomial in y = x - 0.5 by (y - (r.x - 0.5)) for each root.
        for (const Root& r : roots)
          for (int k = 0; k < r.order; ++k) {
            c.push_back(0.0);
            // Runs downwards so that c[m - 1] still holds its old value when c[m] is formed. From
            // {1} and a root at 0.75 come c[1] = 1 and then c[0] = -0.25, which is y - 0.25.
            for (int m = static_cast<int>(c.size()) - 1; m >= 0; --m) c[m] = (m ? c[m - 1] : 0.0) - (r.x - 0.5) * c[m];
          }
        // Turns powers of y into powers of t minus the middle of the interval, as y is that
        // distance divided by size.
        for (size_t m = 0; m < c.size(); ++m) c[m] /= std::pow(size, static_cast<double>(m));
        // The expansion is about the middle of the interval. About zero, a shift of 1e5 would make
        // huge coefficients that cancel and take the roots with them.
        const VekMathPolynomX polynomial(static_cast<int>(c.size()) - 1, c.data(), shift + 0.5 * size);
        const Formula slopes(jet, Formula::Slopes), values(jet, Formula::ValueOnly);
        const VekTolerance tolerance(size);
        VekMathAttrTolObject object(tolerance);
        VekMathAttrScaleOption option(1, 1);
        VekMathAttrList attributes(&object);
        attributes.AddAttribute(option);
        for (const VekMathFunctionX* f :
             {static_cast<const VekMathFunctionX*>(&polynomial), static_cast<const VekMathFunctionX*>(&slopes),
              static_cast<const VekMathFunctionX*>(&values)}) {
          VekMathSetOfPointsND found(1);
          const VekMathDiagnostic diagnostic =
              SolveFunctionX(*f, VekMathInterval(shift, shift + size), found, &attributes);
          ++solves;
          // The number of points is compared first, and the loop runs only while same holds, so no
          // index passes the end of found.
          bool same = diagnostic == VekMathOK && found.GetNumberOfPoints() == static_cast<int>(roots.size());
          for (size_t k = 0; same && k < roots.size(); ++k) {
            // A root is no better defined than the function's rounding allows, here 1e-14.
            double rest = 1.0;
            // Near root k the function is about rest * (x - root)^order, so an error e in the
            // value moves the root by (e / rest)^(1 / order). A double root with rest 0.25 is thus
            // known only to sqrt(4e-14) = 2e-7.
            for (size_t m = 0; m < roots.size(); ++m)
              if (m != k) rest *= std::pow(std::fabs(roots[k].x - roots[m].x), roots[m].order);
            // The floor is ten times higher with a shift, because neighbouring doubles near 1e5
            // are already 1.5e-11 apart.
            const double accuracy =
                std::max(shift != 0.0 ? 2e-10 : 2e-11, std::pow(1e-14 / rest, 1.0 / roots[k].order));
            same = std::fabs((found[static_cast<int>(k)][0] - shift) / size - roots[k].x) <= accuracy;
          }
          // Every failure is counted, but only the first five are described.
          if (!same && ++failures <= 5) {
            std::string text;
            for (const Root& r : roots) text += " " + std::to_string(r.x) + "^" + std::to_string(r.order);
            text += " found";
            for (const double x : Values(found)) text += " " + testing::PrintToString((x - shift) / size);
            ADD_FAILURE() << "case " << i << " size " << size << " shift " << shift << " as " << f->IsA()
                          << (f == &values ? " (values)" : "") << " diagnostic " << diagnostic << ":" << text;
          }
        }
        // Both counters have gathered the solve just made for this size and shift; the polynomial
        // has none.
        evaluations += slopes.count + values.count;
      }
  }
  EXPECT_EQ(failures, 0) << "of " << solves;
  // Only two of every three solves are counted, the polynomial's being left out, hence the factor
  // 1.5.
  RecordProperty("EvaluationsPerSolve", static_cast<int>(1.5 * evaluations / solves));
  if (many)
    std::printf("%ld solves, %d failures, %.1f evaluations a solve\n", solves, failures, 1.5 * evaluations / solves);
}

// Roots of higher order beside each other, and several simple ones closer together than samples ever are, times a
// factor without roots.
TEST(FunctionRoots, TellCloseRootsApart) {
  // The factors write value, slope and second derivative. The wave is at least 0.5 and the other
  // two are positive everywhere, so the products have just the listed roots.
  const auto wave = [](double t, double* g) {
    const double w = 11.769034170884906, a = w * t + 0.083373015297302108;
    g[0] = 1.5 + std::sin(a), g[1] = w * std::cos(a), g[2] = -w * w * std::sin(a);
  };
  const auto bell = [](double t, double* g) {
    // From q' = -2dq^2 the second derivative follows as -2q^2 + 8d^2q^3, written below with 2q^2
    // taken out.
    const double d = t - 0.4, q = 1 / (0.1 + d * d);
    g[0] = q, g[1] = -2 * d * q * q, g[2] = 2 * q * q * (4 * d * d * q - 1);
  };
  const auto growth = [](double t, double* g) {
    g[0] = std::exp(2.9746 * t), g[1] = 2.9746 * g[0], g[2] = 2.9746 * g[1];
  };
  // The simple roots lie about 4.4e-4 apart in the third row and 3.4e-3 in the fourth; the first
  // two rows put a double root about 0.1 from a triple one.
  struct Row {
    std::function<void(double, double*)> factor;
    std::vector<Root> roots;
  } rows[] = {
      {wave, {{0.42506536487409669, 3}, {0.52437466345169048, 2}}},
      {bell, {{0.41269795995426123, 3}, {0.51820606125250668, 2}, {0.66832920856059519, 1}}},
      {growth, {{0.0304239448, 1}, {0.0308686479, 1}, {0.031313351, 1}}},
      {bell, {{0.5020001603, 1}, {0.5054037576, 1}, {0.5088073548, 1}, {0.512210952, 1}}},
  };
  for (const Row& row : rows)
    for (const Formula::Offer offer : {Formula::Slopes, Formula::ValueOnly}) {
      const Formula f(
          [&](double t, double* jet) {
            double g[3];
            row.factor(t, g);
            const std::vector<double> j = Jets(row.roots, 1.0, t);
            // The product rule again, now for a factor whose derivatives are separate values.
            jet[0] = j[0] * g[0], jet[1] = j[1] * g[0] + j[0] * g[1];
            jet[2] = j[2] * g[0] + 2 * j[1] * g[1] + j[0] * g[2];
          },
          offer);
      VekMathSetOfPointsND found(1);
      EXPECT_EQ(SolveFunctionX(f, VekMathInterval(0, 1), found), VekMathOK);
      // A wrong count ends the test here, before the loop could index past the points found.
      ASSERT_EQ(found.GetNumberOfPoints(), static_cast<int>(row.roots.size())) << row.roots[0].x << " " << offer;
      // The bound widens with the order: about 3e-8 for a simple root, 1e-5 for a double and
      // 1.8e-4 for a triple one.
      for (size_t i = 0; i < row.roots.size(); ++i)
        EXPECT_NEAR(found[static_cast<int>(i)][0], row.roots[i].x, std::pow(1e-15, 1.0 / (1 + row.roots[i].order)))
            << offer;
    }
}

// Where a value is null but for rounding, its sign says nothing about the side on which the root lies.
TEST(FunctionRoots, TouchingPlacesAreFoundAtSimpleFractions) {
  for (const double root : {0.25, 0.5, 0.75})
    for (int a = -6; a <= 6; ++a)
      for (int b = -3; b <= 3; ++b) {
        // Coefficients of the cofactor a + bt + ct^2. The sign of c is opposite to that of b,
        // which puts the vertex at |b| / 4, so at 0, 0.25, 0.5 or 0.75 and often on the root
        // itself. As c is never null, the square keeps degree 6.
        const double rest[] = {static_cast<double>(a), static_cast<double>(b), b < 0 ? 2. : -2.};
        double line[4] = {}, square[7] = {};  // (t - root) * rest, and its square
        // Each coefficient goes once times -root to its own power and once to the next. With root
        // 0.5 and rest 1, 0, -2 the line becomes -0.5, 1, 1, -2.
        for (int i = 0; i < 3; ++i) line[i] -= root * rest[i], line[i + 1] += rest[i];
        for (int i = 0; i < 4; ++i)
          for (int j = 0; j < 4; ++j) square[i + j] += 1e4 * line[i] * line[j];
        VekMathSetOfPointsND found(1);
        SolveFunctionX(VekMathPolynomX(6, square), VekMathInterval(0, 1), found);
        const std::vector<double> roots = Values(found);
        // The cofactor may have roots of its own on the interval, so further answers are allowed
        // and only the built-in place is required.
        EXPECT_TRUE(std::any_of(roots.begin(), roots.end(), [&](double x) { return std::fabs(x - root) < 1e-4; }))
            << root << " " << a << " " << b;
      }
}

// The distance from the centre of an arc has a slope of nothing but rounding errors: to tell costs no more than a root.
TEST(FunctionRoots, AreNotSoughtInRoundingErrors) {
  // The slope is deliberately not the derivative of the value: both are unrelated waves of height
  // 1e-12, as rounding would leave them.
  const auto noise = [](double t, double* jet) {
    jet[0] = 1e-12 * std::sin(1e7 * t), jet[1] = 1e-12 * std::cos(3e7 * t), jet[2] = 0.0;
  };
  for (const Formula::Offer offer : {Formula::Slopes, Formula::ValueOnly}) {
    // Made anew for each offer, so that the bound on count applies to a single solve.
    const Formula f(noise, offer);
    VekMathSetOfPointsND roots(1);
    EXPECT_EQ(SolveFunctionX(f, VekMathInterval(0, 100), roots), VekMathNullFunction);
    EXPECT_LT(f.count, 300);
  }
}

// One table of functions with known roots; each is solved by values and slopes, by values alone, and by a class that
// answers IsOption the other way round, in three sizes.
TEST(FunctionRoots, MeetTheKnownSets) {
  // All entries are for size 1 and are scaled in the loop below. A tolerance of 0 means that the
  // attribute is not passed at all.
  struct Row {
    const char* name;
    std::function<double(double)> f, df;
    double low, high;
    std::vector<double> roots;
    VekMathDiagnostic diagnostic = VekMathOK;
    double tolerance = 0.0;  // "AbsoluteTolerance"
    double accuracy = 1e-9;
  };
  std::vector<double> chebyshev, sine;
  // The cosine falls as its angle grows, so k runs downwards to give ascending roots, from -0.985
  // to 0.985.
  for (int k = 8; k >= 0; --k) chebyshev.push_back(std::cos(M_PI * (k + 0.5) / 9));
  // Ends with k = 47, at 2.953, because the next multiple is 3.016: 48 roots in all.
  for (int k = 0; k * M_PI / 50 <= 3.0; ++k) sine.push_back(k * M_PI / 50);
  // The roots are 0.3 -+ sqrt(c), so 1e-6 gives 0.299 and 0.301, while a negative c lifts the
  // parabola clear of zero. The constant drops out of the slope, which all these rows share.
  const auto square = [](double c) { return [c](double t) { return (t - 0.3) * (t - 0.3) - c; }; };
  const auto slope = [](double t) { return 2.0 * (t - 0.3); };
  // A few expectations need their numbers. A least value of 1e-6 counts as touching under a
  // tolerance of 1e-5. The small crossing is within its tolerance from 0.3 to 0.7, yet only the
  // crossing at 0.5 is wanted. The sign changes of the pole at 0.2 and the jump at 0.8 are no
  // roots.
  const Row rows[] = {
      {"T9", [](double t) { return std::cos(9 * std::acos(std::clamp(t, -1.0, 1.0))); },
       [](double t) { return std::fabs(t) < 1 ? 9 * std::sin(9 * std::acos(t)) / std::sqrt(1 - t * t) : 81.0; }, -1, 1,
       chebyshev},
      {"pair 2e-3 apart", square(1e-6), slope, 0, 1, {0.299, 0.301}},
      {"pair 2e-6 apart", square(1e-12), slope, 0, 1, {0.299999, 0.300001}},
      {"touching", square(0), slope, 0, 1, {0.3}},
      {"just above", square(-1e-6), slope, 0, 1, {}},
      {"just above, within the tolerance", square(-1e-6), slope, 0, 1, {0.3}, VekMathOK, 1e-5},
      {"null stretches",
       [](double t) { return std::max(0.0, t - 0.4) * std::max(0.0, 0.7 - t); },
       [](double t) { return t > 0.4 && t < 0.7 ? 1.1 - 2 * t : 0.0; },
       0,
       1,
       {0, 0.4, 0.7, 1}},
      {"a root at each end",
       [](double t) { return t * (t - 1) * std::exp(t); },
       [](double t) { return (t * t + t - 1) * std::exp(t); },
       0,
       1,
       {0, 1}},
      {"fast sine", [](double t) { return std::sin(50 * t); }, [](double t) { return 50 * std::cos(50 * t); }, 0, 3,
       sine},
      {"kink that dips",
       [](double t) { return std::fabs(t - 0.3) - 1e-6; },
       [](double t) { return t < 0.3 ? -1.0 : 1.0; },
       0,
       1,
       {0.299999, 0.300001}},
      {"kinks that touch", [](double t) { return std::fabs(std::sin(50 * t)); },
       [](double t) { return (std::sin(50 * t) < 0 ? -50 : 50) * std::cos(50 * t); }, 0, 3, sine},
      {"pole and jump",
       [](double t) { return t < 0.5 ? 1 / (t - 0.2) : 3.0 - 4.0 * (t > 0.8); },
       [](double t) { return t < 0.5 ? -1 / ((t - 0.2) * (t - 0.2)) : 0.0; },
       0,
       1,
       {}},
      {"zero", [](double) { return 0.0; }, [](double) { return 0.0; }, 0, 1, {}, VekMathNullFunction},
      {"five", [](double) { return 5.0; }, [](double) { return 0.0; }, 0, 1, {}},
      {"small crossing in a large tolerance",
       [](double t) { return 5e-3 * (t - 0.5); },
       [](double) { return 5e-3; },
       0,
       1,
       {0.5},
       VekMathOK,
       1e-3},
      {"undefined everywhere", [](double) { return 1e19; }, [](double) { return 0.0; }, 0, 1, {}, VekMathNoConvergence},
      {"not a number", [](double) { return std::nan(""); }, [](double) { return 0.0; }, 0, 1, {}, VekMathNoConvergence},
      {"infinite domain", square(0), slope, 0, HUGE_VAL, {}, VekMathInvalidDomain},
      {"reversed ends", square(0.01), slope, 1, 0, {0.2, 0.4}},
      {"one point", square(0), slope, 0.3, 0.3, {0.3}},
  };
  for (const Row& row : rows)
    for (const double size : {1.0, 1e3, 1e-3})
      for (const Formula::Offer offer : {Formula::Slopes, Formula::ValueOnly, Formula::SupersetRule}) {
        const Formula f(
            [&](double t, double* jet) {
              // Stretches the graph equally in both directions, which moves the roots to size *
              // root and leaves the slope as it was.
              jet[0] = size * row.f(t / size);
              jet[1] = row.df(t / size);
              // A central difference of the slope, since the rows give no second derivative; the
              // step is 1e-6 in the unscaled argument, hence the size in the divisor.
              jet[2] = (row.df(t / size + 1e-6) - row.df(t / size - 1e-6)) / (2e-6 * size);
            },
            offer);
        const VekTolerance tolerance(size);
        VekMathAttrTolObject object(tolerance);
        VekMathAttrScaleOption option(1, 1);
        VekMathAttrDoubleValue absolute("AbsoluteTolerance", row.tolerance * size);
        VekMathAttrList attributes(&object);
        attributes.AddAttribute(option);
        if (row.tolerance > 0.0) attributes.AddAttribute(absolute);
        VekMathSetOfPointsND roots(1);
        roots.AddPoint(&size);  // what a set held before is gone
        const VekMathDiagnostic diagnostic =
            SolveFunctionX(f, VekMathInterval(row.low * size, row.high * size), roots, &attributes);
        const std::string what =
            std::string(row.name) + ", size " + std::to_string(size) + ", offer " + std::to_string(offer);
        // Rows that expect another diagnostic than VekMathOK list no roots, so the count below
        // also demands an empty set from them.
        EXPECT_EQ(diagnostic, row.diagnostic) << what;
        ASSERT_EQ(roots.GetNumberOfPoints(), static_cast<int>(row.roots.size())) << what;
        for (size_t i = 0; i < row.roots.size(); ++i)
          EXPECT_NEAR(roots[i][0] / size, row.roots[i], row.accuracy) << what;
      }
}

// Curvatures and quotients have poles, and one may lie just outside.
TEST(FunctionRoots, APoleBesideTheIntervalHidesNoRoot) {
  const double away = 5e-15;  // the value there is -1e14
  const Formula f(
      [=](double t, double* jet) {
        // As u' = u^2, the derivatives of 1 - 0.5u are -0.5u^2 and -u^3. The root is where u = 2,
        // at 0.5 but for the tiny offset.
        const double u = 1 / (1 - t + away);
        jet[0] = 1 - 0.5 * u, jet[1] = -0.5 * u * u, jet[2] = -u * u * u;
      },
      Formula::ValueOnly);
  VekMathSetOfPointsND found(1);
  EXPECT_EQ(SolveFunctionX(f, VekMathInterval(0, 1), found), VekMathOK);
  ASSERT_EQ(found.GetNumberOfPoints(), 1);
  EXPECT_NEAR(found[0][0], 0.5, 1e-9);
}

// A function without any order ends the search, and the answer says so.
TEST(FunctionRoots, WorkIsBounded) {
  const auto noise = [](double t, double* jet) {
    // The value is computed from the bit pattern of t, so equal arguments give equal values while
    // neighbouring ones have nothing in common.
    std::uint64_t bits;
    std::memcpy(&bits, &t, sizeof t);
    // The unsigned product wraps around, the shift keeps its upper 53 bits, which a double holds
    // exactly, and the scaling brings them to [-0.5, 0.5).
    jet[0] = static_cast<double>(bits * 0x9E3779B97F4A7C15u >> 11) * 0x1p-53 - 0.5, jet[1] = jet[2] = 0;
  };
  for (const Formula::Offer offer : {Formula::Slopes, Formula::ValueOnly}) {
    const Formula f(noise, offer);
    VekMathSetOfPointsND found(1);
    EXPECT_EQ(SolveFunctionX(f, VekMathInterval(0, 1), found), VekMathMaxIteration);
    EXPECT_EQ(MinimizeFunctionX(f, VekMathInterval(0, 1), found), VekMathMaxIteration);
    // The same object served both calls, so the bound covers the search for roots and for minima
    // together.
    EXPECT_LT(f.count, 200000);
  }
  // Rounding errors of large summands, up to where a parabola begins: both ends of a null stretch, found at once.
  const Formula rest(
      [&](double t, double* jet) {
        noise(t, jet);
        // The noise is at most 5e-13, which the parabola passes about 2e-6 beyond 0.2; at 1e-4
        // beyond, it has reached 1e-9.
        jet[0] = 1e-12 * jet[0] + 0.1 * std::pow(std::max(0., t - 0.2), 2);
      },
      Formula::ValueOnly);
  VekMathSetOfPointsND found(1);
  EXPECT_EQ(SolveFunctionX(rest, VekMathInterval(0, 1), found), VekMathOK);
  ASSERT_EQ(found.GetNumberOfPoints(), 2);
  // The stretch begins at the end of the interval, so that end is expected exactly.
  EXPECT_EQ(found[0][0], 0);
  EXPECT_NEAR(found[1][0], 0.2, 1e-4);
  EXPECT_LT(rest.count, 10000);
}

// A pit far narrower than any distance between samples: only enclosures can show it.
TEST(FunctionRoots, EnclosuresShowWhatSamplesMiss) {
  // The value falls from nearly 1 to -0.5 at 0.337 and is null where Square(t) = 0.5, about 7e-5
  // to either side.
  class Pit : public VekMathFunctionX {
   public:
    explicit Pit(int offer) : offer_(offer) {}
    const char* IsA() const override { return "Pit"; }
    // True only if every requested bit is on offer: with 1, 2, 16 and 32 offered, 3 is granted,
    // but 5 is not because of the 4.
    bool IsOption(int o) const override { return (o & ~offer_) == 0; }
    VekMathFunctionX* Duplicate() const override { return new Pit(*this); }
    double Eval(const double& t) const override { return 1 - 1.5 / (1 + Square(t)); }
    void Eval(const double& t, int o, double* f, double* d, double* s) const override {
      // Any request that includes the second derivative goes to the base class as a whole.
      if (o & 4) return VekMathFunctionX::Eval(t, o, f, d, s);
      if (o & 1 && f) *f = Eval(t);
      if (o & 2 && d) *d = 3 * (t - 0.337) * 1e8 / std::pow(1 + Square(t), 2);
    }
    void Eval(const VekMathInterval& t, int o, VekMathInterval* f, VekMathInterval* d,
              VekMathInterval*) const override {
      // The square of an interval across zero starts at zero, so the denominator stays at 1 or
      // more. The product u * u would take its factors as independent and could go below zero.
      const VekMathInterval u = 1e4 * (t - 0.337), w = reciprocal(square(u) + 1.0);
      if (o & 16 && f) *f = 1.0 - 1.5 * w;
      // The derivative of 1 - 1.5w with u' = 1e4: 1.5 * 2u * 1e4 * w^2.
      if (o & 32 && d) *d = 3e4 * (u * square(w));
    }
    using VekMathFunctionX::Eval;

   private:
    static double Square(double t) { return (t - 0.337) * (t - 0.337) * 1e8; }
    int offer_;
  };
  VekMathSetOfPointsND roots(1);
  ASSERT_EQ(SolveFunctionX(Pit(1 | 2 | 16 | 32), VekMathInterval(0, 1), roots), VekMathOK);
  ASSERT_EQ(roots.GetNumberOfPoints(), 2);
  EXPECT_NEAR(roots[0][0], 0.337 - 1e-4 * std::sqrt(0.5), 1e-12);
  EXPECT_NEAR(roots[1][0], 0.337 + 1e-4 * std::sqrt(0.5), 1e-12);
}

}  // namespace

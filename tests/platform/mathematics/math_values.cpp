// Tolerances, vectors and angles, intervals, polynomial roots.
#include <gtest/gtest.h>

#include <random>

#include "VekAdvMathTools.h"
#include "VekBoundTree.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathInputError.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekMathTools.h"
#include "VekTolerance.h"

namespace {

VekMathVector RandomVector(std::mt19937& random) {
  std::uniform_real_distribution<double> d(-1, 1);
  // Braces fix the order of the three draws from left to right; as arguments in parentheses they
  // could be evaluated in any order, and the sequence would depend on the compiler.
  return {d(random), d(random), d(random)};
}

TEST(MathTolerance, CategoriesKeepTheExactScaleAndABadScaleRaises) {
  EXPECT_EQ(VekTolerance::ConvertScaleToScaleCategory(1.0), 3);
  EXPECT_EQ(VekTolerance::ConvertScaleToScaleCategory(1e4), 5);
  // 25.4 is no power of ten, so a category has to remember the scale it was made from and not a
  // rounded one. Asking again for the same scale must give the same category.
  for (const double scale : {1e-4, 1e-3, 25.4, 1e3}) {
    const VekOzmScaleCategory category = VekTolerance::ConvertScaleToScaleCategory(scale);
    EXPECT_EQ(GetIsolatedScaledVekTolerance(category)->Scale(), scale);
    EXPECT_EQ(VekTolerance::ConvertScaleToScaleCategory(scale), category);
  }
  EXPECT_EQ(GetIsolatedScaledVekTolerance(0)->Scale(), 1);
  // The constructor itself does not throw on a negative scale but counts an error; the exception
  // comes when a value is read.
  const VekTolerance bad(-1);
  EXPECT_GT(bad.GetErrorCount(), 0);
  EXPECT_THROW(bad.Resolution(), VekMathInputError::ThrowSmartPtr);
}

TEST(MathVector, SmallAnglesKeepTheirPrecision) {
  for (const double angle : {1e-9, 1e-5, 0.7, VekPI - 1e-9}) {
    const VekMathVector a(3, 0, 0), b(2 * std::cos(angle), 2 * std::sin(angle), 0);
    // Without an axis either the angle or its supplement is accepted, so both sides are folded to
    // the smaller one. The bound is relative: the cosine of 1e-9 rounds to 1, so an arc cosine
    // would return 0 and fail.
    const double exact = std::min(angle, VekPI - angle), found = a.GetAngleTo(b);
    EXPECT_NEAR(std::min(found, VekPI - found), exact, 1e-6 * exact);
    EXPECT_NEAR(a.AngleTo(b), angle * 180 / VekPI, 1e-12);
    // The length of the axis must not matter, only its side; the opposite axis turns the angle
    // into the rest of a full turn.
    EXPECT_NEAR(a.GetAngleTo(b, VekMathK * 5), angle, 1e-15);
    EXPECT_NEAR(a.GetAngleTo(b, -VekMathK), Vek2PI - angle, 2e-15);
  }
}

TEST(MathVector, ParallelVectorsNeverMakeAFullTurn) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> factor(1e-3, 1e3);
  for (int i = 0; i < 10000; ++i) {
    const VekMathVector a = RandomVector(random), about = RandomVector(random), b = RandomVector(random);
    // Rounding can put the scaled vector slightly on the wrong side, and a tiny negative angle
    // would wrap to almost a full turn. The result must be exactly 0.
    EXPECT_EQ(a.GetAngleTo(a * factor(random), about), 0);
    // The two angles about one axis complete a full turn, whichever of them is the larger.
    const double there = a.GetAngleTo(b, about), back = b.GetAngleTo(a, about);
    EXPECT_NEAR(there + back, Vek2PI, 1e-14);
  }
}

TEST(MathVector, OppositeVectorsInAPlaneAreHalfATurnApart) {
  // Negating an axis vector also yields a component -0, whose sign can lead an arctangent to -pi;
  // the result has to be +pi.
  for (const VekMathVector2D& a : {VekMathI2D, -VekMathI2D, VekMathJ2D, -VekMathJ2D, VekMathVector2D(-0.1, 0.3)})
    EXPECT_EQ(a.GetAngleTo(-a), VekPI) << a[0] << ' ' << a[1];
}

TEST(MathVector, NormalisesByOneRule) {
  // A zero vector has no direction, and the X axis is taken instead.
  EXPECT_EQ(VekMathDirection(0, 0, 0).GetX(), 1);
  EXPECT_NEAR(VekMathVector(3e-150, 4e-150, 0).Norm(), 5e-150, 1e-164);
  EXPECT_NEAR(VekMathVector(3e150, 0, 4e150).Norm() / 5e150, 1, 1e-15);
  // The squares are near 1e-320, where a double keeps only a few digits, so the vector has to be
  // enlarged before it is normalised.
  const VekMathVector tiny(1e-160, 1e-160, 0);
  EXPECT_NEAR(VekMathDirection(tiny).GetY(), std::sqrt(0.5), 1e-15);
}

// The true values come from more precise arithmetic, at the ends too: there every rounding counts.
TEST(MathInterval, EnclosesTheValuesOfRandomExpressions) {
  std::mt19937 random(2);
  std::uniform_real_distribution<double> ends(-3, 3), unit(0, 1);
  // Generic, so the same formula runs on intervals and on long double. Each variable occurs more
  // than once, which widens the interval but may never lose the true value.
  const auto evaluate = [](auto x, auto y, auto z) { return (x * y - 2.0 * z) * x + y * y * (z - x) + x * z; };
  const auto holds = [](const VekMathInterval& range, long double x) {
    return range.GetMin() <= x && x <= range.GetMax();
  };
  for (int i = 0; i < 20000; ++i) {
    VekMathInterval in[3];
    long double at[3];
    for (int k = 0; k < 3; ++k) {
      // Every other run uses intervals no wider than 1e-15, where the rounding of the bounds
      // decides whether the value is still inside.
      const double low = ends(random), high = low + (i % 2 ? 1e-15 : 1) * unit(random);
      in[k] = VekMathInterval(low, high);
      // About a third of the values lie at the lower end and a third at the upper. The minimum
      // keeps the others from passing the upper end through rounding.
      at[k] = random() % 3 == 0 ? low : random() % 2 == 0 ? high : std::min(high, low + unit(random) * (high - low));
    }
    EXPECT_TRUE(holds(evaluate(in[0], in[1], in[2]), evaluate(at[0], at[1], at[2])));
    EXPECT_TRUE(holds(sqrt(square(in[0])), std::fabs(at[0])));
    // The quotient has no finite bounds if the divisor may be 0.
    if (!in[1].Contains(0)) {
      EXPECT_TRUE(holds(in[0] * reciprocal(in[1]), at[0] / at[1]));
    }
  }
}

TEST(MathInterval, ProductAndSquareDifferAndNothingBecomesNaN) {
  // The product takes its factors as independent, so -1 * 2 = -2 is possible. The square knows
  // they are the same number and gives 0 to 4.
  const VekMathInterval a(-1, 2), product = a * a, squared = square(a);
  EXPECT_NEAR(product.GetMin(), -2, 1e-15);
  EXPECT_EQ(squared.GetMin(), 0);
  EXPECT_NEAR(squared.GetMax(), 4, 2e-15);
  EXPECT_EQ(reciprocal(a).GetMax(), VekMathInfinite);
  VekMathInterval huge(-VekMathInfinite, VekMathInfinite);
  // Without a cap, repeated squaring would overflow to infinity, and infinity minus infinity is
  // NaN.
  for (int i = 0; i < 40; ++i) huge = huge * huge - huge;
  EXPECT_TRUE(std::isfinite(huge.GetMin()) && std::isfinite(huge.GetMax()));
  const VekMathInterval zero = VekMathInterval() * huge, reversed(5, 2);
  EXPECT_TRUE(zero.GetMin() == 0 && zero.GetMax() == 0);
  // The ends are kept as given, not put in order.
  EXPECT_TRUE(reversed.GetMin() == 5 && reversed.GetMax() == 2);
  EXPECT_EQ(VekMathInterval2D({0, 1}, {0, 3}).DistanceTo(1, 0.5), 0);
}

TEST(MathDomain, FindsWhereASegmentLeaves) {
  VekMathIntervalND box(8);
  for (int i = 0; i < 8; ++i) box.SetInterval(i, {0, 1.0 + i});
  double a[8], b[8], t;
  int face;
  box.Center(a);
  std::copy(a, a + 8, b);
  // Coordinate 5 runs from 3 to 9 and passes its upper bound 6 half way, just as coordinate 2,
  // from 1.5 to -1.5, passes 0. Face 4 is 2 * 2, the lower face of coordinate 2.
  b[5] = 6 + (6 - a[5]);
  b[2] = 0 - a[2];  // both faces at half way: the lower coordinate counts
  EXPECT_EQ(box.Intersection(a, b, t, face), 1);
  EXPECT_DOUBLE_EQ(t, 0.5);
  EXPECT_EQ(face, 4);

  // Starting on a face does not count as leaving if the segment goes inwards. Turned outwards
  // below, the same start leaves at once, at t = 0 through face 6.
  a[3] = 0, b[2] = a[2], b[5] = a[5], b[3] = 2;  // from a face inwards
  EXPECT_EQ(box.Intersection(a, b, t, face), 0);
  b[3] = -1e-3;
  EXPECT_EQ(box.Intersection(a, b, t, face), 1);
  EXPECT_EQ(t, 0);
  EXPECT_EQ(face, 6);

  const double bounds[4] = {0, 1, 0, 3}, from[2] = {-1, 0}, along[2] = {1, 1};
  const VekMathIntervalND flat(2, bounds);
  double cross[2], x[2] = {2, -4};
  int faces[2];
  EXPECT_EQ(flat.Width(), 4);
  // The line (-1, 0) + t (1, 1) enters at x = 0 for t = 1 and leaves at x = 1 for t = 2, through
  // faces 0 and 1.
  EXPECT_EQ(flat.Intersection(from, along, cross, faces), 2);
  EXPECT_TRUE(cross[0] == 1 && cross[1] == 2 && faces[0] == 0 && faces[1] == 1);
  // x is both the input and the closest point returned. From (2, -4) that is (1, 0), at the square
  // distance 1 + 16.
  EXPECT_EQ(flat.MinSquareDistance(x, x), 17);
  EXPECT_TRUE(x[0] == 1 && x[1] == 0 && flat.ContainsPoint(x));
}

// Polynomials made from their roots, those that count twice once.
TEST(MathSolver, FindsAllRealRoots) {
  struct Case {
    double factor;
    std::vector<double> roots, distinct;
  };
  // Repeated roots must merge, but -1000 and -1000.01 must stay apart. Roots of very different
  // size, such as 1 and 1e10, show cancellation.
  const Case cases[] = {
      {2, {1, 2, 3}, {1, 2, 3}},
      {-1, {-1e3, 1e-3, 5}, {-1e3, 1e-3, 5}},
      {1e-6, {0.1, 0.1, 7}, {0.1, 7}},
      {1, {0.3, 0.3, 0.3}, {0.3}},
      {1, {1, 2, 1e10}, {1, 2, 1e10}},
      {1, {10001, 20000, 30000}, {10001, 20000, 30000}},
      {-2, {-1e8, 2e8, 3e8}, {-1e8, 2e8, 3e8}},
      {1, {-1e7, 1e7}, {-1e7, 1e7}},
      {1, {-1000, -1000.01, 4}, {-1000.01, -1000, 4}},
      {3, {0.1, 0.1}, {0.1}},
      {3, {1e-9, 1e9}, {1e-9, 1e9}},
      {5, {-4}, {-4}},
  };
  for (const Case& test : cases) {
    double c[4] = {test.factor, 0, 0, 0}, found[3];  // from the constant up
    // Multiplies the polynomial by (x - root). Going down from the top keeps c[i - 1] unchanged
    // until it is used: factor 2 with roots 1 and 2 gives 4, -6, 2. With fewer than three roots
    // the leading coefficients stay 0, and Solver gets a lower degree.
    for (const double root : test.roots)
      for (int i = 3; i >= 0; --i) c[i] = (i ? c[i - 1] : 0) - root * c[i];
    int n = -1;
    Solver(c[3], c[2], c[1], c[0], n, found);
    ASSERT_EQ(n, static_cast<int>(test.distinct.size())) << test.distinct[0];
    for (int i = 0; i < n; ++i) EXPECT_NEAR(found[i], test.distinct[i], 1e-9 * std::fabs(test.distinct[i]));
  }
  int n;
  double found[3];
  Solver(1, 0, 1, -2, n, found);  // (x - 1) (x^2 + x + 2)
  ASSERT_EQ(n, 1);
  EXPECT_NEAR(found[0], 1, 1e-15);
  // Taken literally, this cubic also has roots near -1e10 and 1e10. Only the root of x - 3 is
  // wanted.
  Solver(-1e-20, 1e-20, 1, -3, n, found);  // rounding errors above a linear equation
  ASSERT_EQ(n, 1);
  EXPECT_NEAR(found[0], 3, 1e-15);
}

TEST(MathTools, AnglesFollowTheMiddle) {
  const auto at = [](double angle) { return VekMathVector2D(std::cos(angle), std::sin(angle)); };
  double start, end;
  int sense;
  // The arguments are start, middle and end. Passing 6 on the way from 5 to 1 means
  // counter-clockwise, so the end continues past a full turn; with the middle at 3 the way is
  // clockwise and the end stays 1.
  VekMathVectorsToAngles(at(5), at(6), at(1), start, end, sense);
  EXPECT_EQ(sense, 1);
  EXPECT_NEAR(start, 5, 1e-15);
  EXPECT_NEAR(end, 1 + Vek2PI, 4e-15);
  VekMathVectorsToAngles(at(5), at(3), at(1), start, end, sense);
  EXPECT_EQ(sense, -1);
  EXPECT_NEAR(end, 1, 1e-15);

  const double keys[4] = {3, 1, 2, 1};
  int order[4];
  VekAdvMathTools::ShellSort2(4, keys, order);
  // The result lists indices and not keys. The equal keys at 1 and 3 keep their order.
  EXPECT_TRUE(order[0] == 1 && order[1] == 3 && order[2] == 2 && order[3] == 0);
}

}  // namespace

// Each of them is 0 at both ends, and most are so at the quarters, too.
TEST(PlacesBetween, ShowEveryWave) {
  // The condition holds for only about a fifth of the shares, but evenly spaced samples can all
  // hit zeros: quarters do so whenever the number of waves is a multiple of 4.
  for (int waves = 1; waves <= 10000; ++waves)
    ASSERT_FALSE(VekHoldsBetween([&](double share) { return std::fabs(std::sin(VekPI * waves * share)) < 0.3; }))
        << waves;
  for (int u = 0; u <= 60; ++u)
    for (int v = u == 0 ? 1 : -60; v <= 60; ++v)
      ASSERT_FALSE(VekHoldsAllOver([&](double s, double t) {
        return std::fabs(std::sin(VekPI * (u * s + v * t))) < 0.3;
      })) << u
          << " " << v;
}

TEST(BoundTree, FindsTheSameAsItGrowsAndChanges) {
  struct Range {
    double low, high;
    // Widens the range to cover both. Whatever value a part contains the joined range contains
    // too, so a search can drop a branch whose joined range fails the test.
    void Join(const Range& other) { low = std::min(low, other.low), high = std::max(high, other.high); }
  };
  std::mt19937 random(3);
  std::uniform_real_distribution<double> values(0, 100);
  std::vector<Range> ranges;
  VekBoundTree<Range> tree;
  for (int step = 0; step < 2000; ++step) {
    const double low = values(random), at = values(random);
    // May equal the size, in which case the range is appended; otherwise it replaces one that is
    // already in the tree.
    const size_t i = random() % (ranges.size() + 1);
    if (step % 5 == 4) {
      // There is something to remove here: any five steps in a row include one that appends below,
      // and only one of them removes.
      ranges.pop_back(), tree.RemoveLast();
    } else {
      if (i == ranges.size()) ranges.emplace_back();
      ranges[i] = {low, low + 3}, tree.Set(i, ranges[i]);
    }
    if (step % 3 == 0) ranges.push_back({low, low + 1}), tree.Set(tree.GetSize(), ranges.back());
    std::vector<size_t> found, expected;
    const auto holds = [at](const Range& range) { return range.low <= at && at <= range.high; };
    tree.VisitWhere(holds, [&](size_t k) { found.push_back(k); });
    for (size_t k = 0; k < ranges.size(); ++k)
      if (holds(ranges[k])) expected.push_back(k);
    // Compared as sequences, so the tree has to visit its matches in ascending order of index,
    // each one once.
    ASSERT_EQ(found, expected) << step;
  }
}

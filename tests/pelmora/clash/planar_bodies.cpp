// Flat bodies against each other, compared with a polygon computation of another kind.
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "PolygonOverlay.h"
#include "RegionArea.h"

namespace {

// A star with wobbling rays.
Polygon MakeStar(std::mt19937& random, int corners, double x, double y, double size) {
  std::uniform_real_distribution<double> ray(0.4 * size, size), turn(0, 1);
  const double start = turn(random);
  Polygon star;
  for (int i = 0; i < corners; ++i) {
    // The angles only grow and stay within one turn, so the outline runs counterclockwise and
    // can't cross itself, whatever the rays are.
    const double angle = 2 * std::numbers::pi * (i + start) / corners, r = ray(random);
    star.emplace_back(x + r * std::cos(angle), y + r * std::sin(angle));
  }
  return star;
}

// Bars side by side on a grid: two of them share many corners and stretches.
Polygon MakeBars(std::mt19937& random) {
  std::uniform_int_distribution<int> place(0, 6), count(1, 5), height(1, 5);
  const int x = place(random), y = place(random), bars = count(random);
  // The base goes from left to right and the tops follow from right to left, which makes the
  // outline counterclockwise.
  Polygon outline{VekMathPoint2D(x, y), VekMathPoint2D(x + bars, y)};
  int last = 0;
  for (int i = bars; i > 0; --i) {
    const int h = height(random);
    // Bars of equal height share one top, so the corner between them goes. Two bars of height 3
    // from (0, 0) give (2, 3), (1, 3); then (1, 3) is replaced by (0, 3). `last` starts at 0,
    // below the lowest bar, so the base corners stay.
    if (h == last) {
      outline.pop_back();
    } else {
      outline.emplace_back(x + i, y + h);
    }
    outline.emplace_back(x + i - 1, y + h);
    last = h;
  }
  return outline;
}

// A body wholly inside another counts as ContainedAbutting here, whether or not the outlines
// touch. Areas are compared without sign, since the sign depends on the direction of the outline.
VekClash2D::VekClash2DClassification GetExpected(const Polygon& a, const Polygon& b, const PolygonOverlay& common) {
  if (!common.touches) return VekClash2D::Unknown;
  if (common.area < 1e-6) return VekClash2D::ClashAbutting;
  const double smaller = std::min(std::fabs(PolygonOverlay::GetArea(a)), std::fabs(PolygonOverlay::GetArea(b)));
  return common.area > smaller - 1e-6 ? VekClash2D::ContainedAbutting : VekClash2D::Clash;
}

// A corner about a resolution from the other outline: whether a neck or a tip there is one point is left open.
bool IsDoubtful(const Polygon& a, const Polygon& b) {
  // Looks only at corners of `a`. Callers ask both ways, since a tip of `b` may lie close to a
  // side of `a` far from its corners.
  return std::any_of(a.begin(), a.end(), [&](const auto& p) { return PolygonOverlay::GetDistance(p, b) < 4e-3; });
}

// `shift` moves the second one by less than counts.
void Compare(const Polygon& a, const Polygon& b, int orientation, double shift = 0) {
  ClashBodies model;
  auto clash = model.Make();
  ASSERT_TRUE(clash->AddBody(model.MakeBody(a), 1, nullptr, 1, true));
  Polygon second = b;
  // The part that grows with y tilts upright sides slightly, so they are not just moved in
  // parallel.
  for (VekMathPoint2D& p : second) p += VekMathVector2D(shift * (1 + 0.01 * p[1]), -shift);
  // Turning the order round and passing -1 cancel out: the matter stays inside the loop.
  if (orientation == -1) std::reverse(second.begin(), second.end());
  ASSERT_TRUE(clash->AddBody(model.MakeBody(second), 2, nullptr, static_cast<short>(orientation), true));
  clash->Run();
  // Computed from `b` as it was, so a shift below the resolution must not change the
  // classification or the number of areas. Only the tolerance for the area grows with it.
  const PolygonOverlay common(a, b, 1e-3);
  EXPECT_EQ(clash->GetPairClassification(1, 2), GetExpected(a, b, common)) << common.area;
  if (!common.touches) return;
  int areas;
  EXPECT_NEAR(GetRegionArea(*clash, areas), common.area, 1e-6 + 1e-3 * common.area + 20 * shift);
  EXPECT_EQ(areas, common.areas);
}

}  // namespace

TEST(PlanarClash, StarsLikePolygons) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> place(0, 40);
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const Polygon a = MakeStar(random, 3 + i % 60, 20, 20, 15);
    const Polygon b = MakeStar(random, 3 + i % 47, place(random), place(random), 1 + i % 20);
    // Both stars are drawn before the test, so a skipped pair doesn't change the later ones.
    if (!IsDoubtful(a, b) && !IsDoubtful(b, a)) Compare(a, b, i % 3 - 1);
  }
}

TEST(PlanarClash, BarsOnAGridLikePolygons) {
  std::mt19937 random(2);
  for (int i = 0; i < 3000 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const Polygon a = MakeBars(random), b = MakeBars(random);
    // From 1e-17, which is lost in rounding, to about 3e-4. Only odd runs use it; even ones
    // compare exact grids.
    const double noise = std::pow(10.0, std::uniform_real_distribution<double>(-17, -3.5)(random));
    Compare(a, b, i % 3 - 1, i % 2 * noise);
  }
}

// Needle teeth that nearly coincide run together along one flank and cross the next one close to the tip.
TEST(PlanarClash, SawsOnTheirMovedCopies) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> shift(-0.05, 0.05), turn(-0.005, 0.005);
  for (int i = 0; i < 200 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    constexpr int kTeeth = 12;
    constexpr double kPitch = 0.2, kDepth = 2;
    Polygon saw{{0, -1}, {kTeeth * kPitch, -1}};
    // Goes back from x = 2.4 to 0 in steps of 0.1, with odd points as tips at height 2 and even
    // ones at 0.
    for (int k = 2 * kTeeth; k >= 0; --k) saw.emplace_back(k * kPitch / 2, k % 2 * kDepth);
    const double x = shift(random), y = shift(random), angle = turn(random);
    Polygon copy;
    for (const VekMathPoint2D& p : saw)
      copy.emplace_back(p[0] * std::cos(angle) - p[1] * std::sin(angle) + x,
                        p[0] * std::sin(angle) + p[1] * std::cos(angle) + y);
    ClashBodies model;
    auto clash = model.Make();
    ASSERT_TRUE(clash->AddBody(model.MakeBody(saw), 1, nullptr, 0, true));
    ASSERT_TRUE(clash->AddBody(model.MakeBody(copy), 2, nullptr, 0, true));
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), VekClash2D::Clash);
    int areas;
    // Two saws with 24 flanks of about 2 each have 96 of length. An error of 1e-3 along all of it
    // gives 0.096.
    EXPECT_NEAR(GetRegionArea(*clash, areas), PolygonOverlay(saw, copy, 1e-3).area, 1e-3 * 4 * kTeeth * kDepth);
  }
}

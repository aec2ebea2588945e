// Elements that grow so that a march on both can go on.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"
#include "pelmora/curve_tools/VekContextExtrapol.h"

namespace {

// Parameters run from 0 to 10; a curve is four times as long.
struct Model : TestModel {
  // Two poles 40 apart over a parameter range of 10 make one parameter step 4 units long. Steps in
  // parameters and lengths in the model therefore differ, and mixing them up shows in the reaches.
  VekCurve* Curve() {
    VekMathSetOfPoints poles(2);
    poles[0] = VekMathPoint(0, 0, 0), poles[1] = VekMathPoint(40, 0, 0);
    return factory->CreateNurbsCurve(MakeKnots(1, {0, 10}), 0, poles, nullptr);
  }
  // A flat square of 10 by 10 whose parameters equal its x and y.
  VekSurface* Surface() {
    VekMathGridOfPoints poles(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1}) poles(i, j) = VekMathPoint(10 * i, 10 * j, 0);
    return factory->CreateNurbsSurface(MakeKnots(1, {0, 10}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  }
};

// The order is low u, low v, high u, high v. Lows fill the first half, as they do for a curve
// below, and ExpectReach relies on that for both kinds.
std::vector<double> Range(const VekSurface* s) {
  std::vector<double> range(4);
  s->GetMaxLimits().GetExtremities(range[0], range[1], range[2], range[3]);
  return range;
}
std::vector<double> Range(const VekCurve* c) {
  return {c->GetMaxLimits().GetLowParam(), c->GetMaxLimits().GetHighParam()};
}

// What grew must reach at least as far as `reach`, the other elements stay.
template <class Element>
void ExpectReach(const Element* element, const std::vector<double>& reach) {
  const std::vector<double> found = Range(element);
  for (size_t i = 0; i < reach.size(); ++i) {
    const bool isLow = i < reach.size() / 2;
    // A reach of 0 at a low end or 10 at a high end is the original border, so that side must not
    // have moved. Other values are lower bounds for the growth; going further is accepted.
    if (reach[i] == (isLow ? 0 : 10))
      EXPECT_NEAR(found[i], reach[i], 1e-9) << i;
    else
      EXPECT_TRUE(isLow ? found[i] < reach[i] + 1e-6 : found[i] > reach[i] - 1e-6) << i << ": " << found[i];
  }
}

}  // namespace

TEST(ContextExtrapolation, CurveAndCurve) {
  // Here w holds the parameters where the march stands and d its direction on both curves. The
  // reaches are 1.2 times the way the other curve still allows. In the fourth row the reversed
  // direction is (1, -2): the second curve gets from 7 down to 0 in 3.5 steps, so the first grows
  // by 3.5 * 1.2 = 4.2 to 14.2. Nothing is done when both curves stand on their border or when a
  // parameter lies outside.
  const struct {
    double w[2], d[2], limits[2];  // the second curve is limited to these
    int answer;
    double reach[2][2];
    bool isReversed;
  } cases[] = {
      {{5, 5}, {1, 1}, {0, 10}, ContextExtrapol_NotNeeded, {{0, 10}, {0, 10}}, false},
      {{10, 5}, {1, 1}, {0, 10}, ContextExtrapol_FirstCurve, {{0, 16}, {0, 10}}, false},
      {{10, 5}, {-1, -1}, {0, 10}, ContextExtrapol_FirstCurve, {{0, 16}, {0, 10}}, true},
      {{10, 7}, {-1, 2}, {0, 10}, ContextExtrapol_FirstCurve, {{0, 14.2}, {0, 10}}, true},
      {{9, 0}, {3, -1}, {0, 10}, ContextExtrapol_SecondCurve, {{0, 10}, {-1, 10}}, false},
      {{10, 10}, {1, 1}, {0, 10}, ContextExtrapol_NotDone, {{0, 10}, {0, 10}}, false},
      {{12, 5}, {-1, 1}, {0, 10}, ContextExtrapol_NotDone, {{0, 10}, {0, 10}}, false},
      {{10, 6}, {1, 1}, {2, 6.5}, ContextExtrapol_FirstCurve, {{0, 11}, {0, 10}}, false},  // a tenth at least
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Model m;
    VekCurve *const c1 = m.Curve(), *const c2 = m.Curve();
    // A copy is passed, since the call turns the direction round in place when the march has to go
    // the other way.
    double direction[] = {c.d[0], c.d[1]};
    // Only the second curve gets limits narrower than its full range. In the last row they leave
    // 0.5 of the way, and 0.5 * 1.2 = 0.6 is less than the minimum growth of 1, a tenth of the
    // range.
    const VekCrvLimits part(c2->CreateParam(c.limits[0]), c2->CreateParam(c.limits[1]));
    EXPECT_EQ(VekContextExtrapol(m.factory, c1, c1->GetMaxLimits(), c1->GetMaxLimits(), c2, part, c2->GetMaxLimits(),
                                 c.w, direction, m.newest),
              c.answer);
    ExpectReach(c1, {c.reach[0][0], c.reach[0][1]});
    ExpectReach(c2, {c.reach[1][0], c.reach[1][1]});
    // Growth has an upper bound too: the first curve may at most double its range.
    EXPECT_LE(Range(c1)[1], 20 + 1e-6);
    EXPECT_EQ(VekIsDirectionReversed(c.d, direction, 2), c.isReversed);
    // A reversal must change the sign on both curves together, or they would march apart.
    for (const int i : {0, 1}) EXPECT_EQ(direction[i], c.isReversed ? -c.d[i] : c.d[i]);
  }
}

TEST(ContextExtrapolation, SurfaceAndSurfaceOrCurve) {
  // The march has stopped on a border of the first surface; the other element has 6 parameters left on its way.
  const struct {
    // The position and direction belong to the surface that grows. For (0, 1) and (-3, -4) the
    // speed is 5, so 6 parameters last 1.2 steps, and with the factor 1.2 that makes 1.44. This
    // leads to u = -4.32 and v = -4.76, just beyond the reach listed.
    double uv[2], d[2], reach[4];
    bool isReversed;
  } cases[] = {
      {{10, 5}, {1, 0}, {0, 0, 17.2, 10}, false},   {{10, 5}, {-1, 0}, {0, 0, 17.2, 10}, true},
      {{0, 5}, {-1, 0}, {-7.2, 0, 10, 10}, false},  {{5, 0}, {0, -1}, {0, -7.2, 10, 10}, false},
      {{5, 10}, {0, 1}, {0, 0, 10, 17.2}, false},   {{0, 1}, {-3, -4}, {-4.3, -4.7, 10, 10}, false},
      {{0, 9}, {3, -4}, {-4.3, 0, 10, 14.7}, true}, {{1, 0}, {4, 3}, {-4.7, -4.3, 10, 10}, true},
      {{9, 10}, {4, 3}, {0, 0, 14.7, 14.3}, false},
  };
  for (const auto& c : cases)
    for (const bool withCurve : {false, true}) {
      SCOPED_TRACE(testing::Message() << &c - cases << (withCurve ? " and a curve" : " and a surface"));
      Model m;
      VekSurface* const grown = m.Surface();
      const double speed = std::hypot(c.d[0], c.d[1]);
      const VekSurLimits own = grown->GetMaxLimits();
      double direction[4];
      int answer;
      if (withCurve) {
        VekCurve* const other = m.Curve();
        // The parameter of the curve comes first, although the surface is passed first. Starting
        // at 4 leaves 6 up to 10, and starting at 6 leaves 6 down to 0 once the direction is
        // reversed.
        const double place[] = {c.isReversed ? 6. : 4., c.uv[0], c.uv[1]};
        direction[0] = speed, direction[1] = c.d[0], direction[2] = c.d[1];
        answer = VekContextExtrapol(m.factory, grown, own, own, other, other->GetMaxLimits(), other->GetMaxLimits(),
                                    place, direction, m.newest);
        EXPECT_EQ(answer, ContextExtrapol_Surface);
      } else {
        VekSurface* const other = m.Surface();
        const double place[] = {c.uv[0], c.uv[1], 5, c.isReversed ? 6. : 4.};
        // The other surface is crossed along v only, at the same speed as the first, so just its v
        // range limits the march.
        direction[0] = c.d[0], direction[1] = c.d[1], direction[2] = 0, direction[3] = speed;
        answer = VekContextExtrapol(m.factory, grown, own, own, other, other->GetMaxLimits(), other->GetMaxLimits(),
                                    place, direction, m.newest);
        EXPECT_EQ(answer, ContextExtrapol_First);
        ExpectReach(other, {0, 0, 10, 10});
      }
      ExpectReach(grown, {c.reach[0], c.reach[1], c.reach[2], c.reach[3]});
      // The flag serves as an index: with a curve, entry 0 is its own speed and the u component of
      // the surface moves to entry 1.
      EXPECT_EQ(direction[withCurve], c.isReversed ? -c.d[0] : c.d[0]);
    }

  Model m;
  VekSurface* const surface = m.Surface();
  VekCurve* const curve = m.Curve();
  // Now the curve stands on its border at 10 while the surface is at (5, 5). It has 5 left along
  // v, so the curve must grow by 5 * 1.2 = 6.
  const double place[] = {10, 5, 5};
  double direction[] = {1, 0, 1};
  EXPECT_EQ(VekContextExtrapol(m.factory, surface, surface->GetMaxLimits(), surface->GetMaxLimits(), curve,
                               curve->GetMaxLimits(), curve->GetMaxLimits(), place, direction, m.newest),
            ContextExtrapol_Curve);
  ExpectReach(curve, {0, 16});
  const int faults = VekOzmGetFaultCount();
  // Without a position the call must change nothing, answer NotDone and raise one fault.
  EXPECT_EQ(VekContextExtrapol(m.factory, surface, surface->GetMaxLimits(), surface->GetMaxLimits(), curve,
                               curve->GetMaxLimits(), curve->GetMaxLimits(), nullptr, direction, m.newest),
            ContextExtrapol_NotDone);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
}

TEST(ContextExtrapolation, ThreeSurfaces) {
  const struct {
    double u[3];  // 10: on the border
    int answer;
  } cases[] = {{{5, 5, 5}, ContextExtrapol_NotDone},       {{10, 5, 5}, ContextExtrapol_First},
               {{5, 10, 5}, ContextExtrapol_Second},       {{5, 5, 10}, ContextExtrapol_Third},
               {{10, 5, 10}, ContextExtrapol_FirstThird},  {{5, 10, 10}, ContextExtrapol_SecondThird},
               {{10, 10, 5}, ContextExtrapol_FirstSecond}, {{10, 10, 10}, ContextExtrapol_NotDone}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Model m;
    VekSurface* s[3];
    VekSurLimits l[3];
    for (int i = 0; i < 3; ++i) s[i] = m.Surface(), l[i] = s[i]->GetMaxLimits();
    const double place[] = {c.u[0], 5, c.u[1], 5, c.u[2], 5};
    // Each surface is entered inwards from its border at u = 10, so the march can only need more
    // room after a reversal. The seventh entry goes with the six components and must change its
    // sign along with them.
    double direction[] = {-1, 0, -1, 0, -1, 0, 3};
    EXPECT_EQ(
        VekContextExtrapol(m.factory, s[0], l[0], l[0], s[1], l[1], l[1], s[2], l[2], l[2], place, direction, m.newest),
        c.answer);
    // Up to two surfaces can grow at once, namely those on their border. If all three stand there
    // none has any way left to measure the growth by, and all must stay as they are.
    for (int i = 0; i < 3; ++i)
      EXPECT_EQ(Range(s[i])[2] > 10.5, c.answer != ContextExtrapol_NotDone && c.u[i] == 10) << "surface " << i;
    EXPECT_EQ(direction[6], c.answer == ContextExtrapol_NotDone ? 3 : -3);
  }
}

TEST(ContextExtrapolation, DistanceToTheBorder) {
  // The distance to the border of the unit square is measured along the direction, whose length
  // has no effect. From (0.5, 0.25) along (3, -4), the lower border comes first, at 0.25 / 0.8 =
  // 0.3125, before the right one at 0.5 / 0.6. Outside the square the value is negative.
  const struct {
    double x, y, dx, dy, distance;
  } cases[] = {
      {0.5, 0.5, 1, 1, std::sqrt(0.5)},      {0.5, 0.5, 1, 0, 0.5},      {0.2, 0.5, -3, 0, 0.2}, {0.5, 0.3, 0, -2, 0.3},
      {0.2, 0.5, -1, 1, 0.2 * std::sqrt(2)}, {0.5, 0.25, 3, -4, 0.3125}, {1.5, 0.5, 1, 0, -0.5}};
  for (const auto& c : cases)
    EXPECT_NEAR(DistancePointDomain(c.x, c.y, c.dx, c.dy, 0, 0, 1, 1, VekGetDefaultTolerance()), c.distance, 1e-15);
}

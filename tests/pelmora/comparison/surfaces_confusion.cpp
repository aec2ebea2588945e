// Whether two surfaces are one inside a loop of edges.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "pelmora/comparison/VekConfusionSurSur.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

// A surface with the rectangle of its parameters that covers the common region. An extent may be negative.
struct Patch {
  VekSurface* surface;
  double u, v, du, dv;
  // Ratios from 0 to 1 cover the patch. On Cylinder() the ratios (0.5, 1) give the parameters (15,
  // 15), and a negative extent simply runs backwards from its start.
  VekSurParam At(double ratioU, double ratioV) const { return surface->CreateParam(u + ratioU * du, v + ratioV * dv); }
};

// Each patch covers the same region of one cylinder under other parameters, so equal ratios on two
// patches name the same point in space, apart from a bump. Compare relies on this when it draws
// one loop on both surfaces.
struct Model : TestModel {
  static constexpr double kRadius = 10;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  // The region: angles from 1 to 2, heights from 5 to 15.
  Patch Cylinder() {
    // The first parameter is an arc length: with radius 10 the angles 1 and 2 become 10 and 20.
    return {factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), kRadius, -50, 50, 0, Vek2PI), 10, 5, 10, 10};
  }
  Patch Shifted() {
    // The axis system is turned by 0.5 and raised by 7. Angle 1 is therefore 0.5 here, or 5 as a
    // length, and height 5 becomes -2.
    const VekMathVector first = x * std::cos(0.5) + y * std::sin(0.5);
    return {
        factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 7), first, z ^ first, z), kRadius, -50, 50, 0, Vek2PI),
        5, -2, 10, 10};
  }
  Patch TurnedRound() {
    // With y and z reversed, angles and heights change sign. Angle 1 becomes 2 * pi - 1 and angle
    // 2 lies 10 before it, hence the negative extents.
    return {factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, -y, -z), kRadius, -50, 50, 0, Vek2PI),
            kRadius * (Vek2PI - 1), -5, -10, -10};
  }
  // Free form with knots from 0 to 1, and a bump about the middle that reaches over 0.15 of the region.
  Patch Spline(double bump) {
    const auto shape = [bump](double u, double v) {
      const double distance = std::hypot(u - 0.4, v - 0.6) / 0.15;
      // The squared cosine is 1 in the middle of the bump and reaches 0 with no slope at its rim,
      // so the bump joins the cylinder without a crease.
      const double radius = kRadius + (distance < 1 ? bump * std::pow(std::cos(distance * VekPI / 2), 2) : 0);
      return VekMathPoint(radius * std::cos(1 + u), radius * std::sin(1 + u), 5 + 10 * v);
    };
    return {MakeSplineSurface(factory, shape, 1, 1, 60, 60), 0, 0, 1, 1};
  }

  // `size` is the part of the region that the loop goes round, `open` the part that its last edge lacks.
  std::unique_ptr<VekConfusionSurSur> Compare(const Patch& a, const Patch& b, double size = 1, double open = 0,
                                              VekSkillValue skill = VekSkillRunNow, int numLoops = 1) {
    // The first corner is repeated at the end, so that side i can run from corner i to corner i +
    // 1 without wrapping round.
    const double corners[5][2] = {{0, 0}, {size, 0}, {size, size}, {0, size}, {0, 0}};
    VekListPtrVekPCurve pcurves[2];
    VekListPtrVekEdgeCurve edges;
    std::vector<VekCrvLimits> limits;
    for (int i = 0; i < 4; ++i) {
      // Sides 1 and 3 are swapped: side 1 goes from corner 2 to corner 1, side 3 from corner 4 to
      // corner 3. Both surfaces get the same direction.
      const int from = i % 2 ? i + 1 : i, to = i % 2 ? i : i + 1;  // every other edge runs against the loop
      for (const int side : {0, 1}) {
        const Patch& patch = side ? b : a;
        pcurves[side].Append(factory->CreatePLine(patch.At(corners[from][0], corners[from][1]),
                                                  patch.At(corners[to][0], corners[to][1]), patch.surface));
      }
      // These lists count from 1, the loop from 0.
      VekPCurve *const first = pcurves[0][i + 1], *const second = pcurves[1][i + 1];
      edges.Append(VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
          first, first->GetLimits(), second, second->GetLimits()));
      limits.push_back(first->GetLimits());
    }
    const double low = limits[3].GetLowParam(), high = limits[3].GetHighParam();
    // Side 3 runs against the loop, so its high end is the corner (0, size). With open = 0.1 the
    // last tenth is cut off there, which on a patch 10 wide leaves a gap of 1.
    limits[3].SetExtremities(low, high - open * (high - low), limits[3].GetReference());
    VekListPtrVekCrvLimits all;
    // The list takes addresses of elements, so the vector has to be complete by now: another
    // push_back could move them.
    for (VekCrvLimits& one : limits) all.Append(&one);
    VekRawCollint sizes;
    if (numLoops == 1) sizes.Append(4);
    // The same four edges are declared as two loops of two edges. Neither of these closes, which
    // makes the input invalid.
    if (numLoops == 2) sizes.Append(2), sizes.Append(2);
    return std::unique_ptr<VekConfusionSurSur>(
        VekCreateConfusion(factory, newest, a.surface, b.surface, sizes, pcurves[0], pcurves[1], edges, all, 0, skill));
  }
};

}  // namespace

TEST(ConfusionOfSurfaces, DoesNotDependOnTheirParameters) {
  Model m;
  const Patch cylinder = m.Cylinder(), shifted = m.Shifted(), round = m.TurnedRound(), spline = m.Spline(0);
  const struct {
    const char* name;
    const Patch &a, &b;
    bool canonicals;
    int state;
  } cases[] = {
      {"one object", cylinder, cylinder, true, VekConfusionSurSur::kConfused},
      {"turned round, by definition", cylinder, round, true, VekConfusionSurSur::kConfusedCanonicals},
      {"turned round, sampled", cylinder, round, false, VekConfusionSurSur::kConfused},
      {"shifted", shifted, cylinder, false, VekConfusionSurSur::kConfused},
      {"free form and canonical", spline, cylinder, true, VekConfusionSurSur::kConfused},
      {"canonical turned round and free form", round, spline, true, VekConfusionSurSur::kConfused},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Created without running, because the check for canonicals has to be set before Run. By
    // definition the turned cylinder gives kConfusedCanonicals, by samples kConfused.
    const auto op = m.Compare(c.a, c.b, 1, 0, VekSkillUnrun);
    op->SetCheckForIdenticalCanonicals(c.canonicals);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetConfusionState(), c.state);
    EXPECT_NEAR(op->GetConfidenceLevel(), 100, 1e-9);
    EXPECT_LT(op->GetMaxDistance(), 1e-5);
  }
  // Samples keep their distance in space, however short the parameters are.
  EXPECT_NEAR(m.Compare(cylinder, spline, 0.01)->GetConfidenceLevel(), 100, 1e-9);
}

TEST(ConfusionOfSurfaces, TellsWhereTheyAreApart) {
  Model m;
  const Patch cylinder = m.Cylinder(), bumped = m.Spline(0.01);
  for (const bool swapped : {false, true}) {
    const auto op = swapped ? m.Compare(bumped, cylinder) : m.Compare(cylinder, bumped);
    ASSERT_TRUE(op->IsNotConfused());
    VekSurParam places[2];
    // Puts the place on the cylinder into places[0] and the one on the bumped surface into
    // places[1], whichever was given first.
    op->GetSurParamOnSurface1(places[swapped]), op->GetSurParamOnSurface2(places[!swapped]);
    // The spline has parameters from 0 to 1, so a place under the bump lies within 0.15 of (0.4,
    // 0.6).
    EXPECT_LT(std::hypot(places[1].GetParamU() - 0.4, places[1].GetParamV() - 0.6), 0.15);
    const double distance = cylinder.surface->EvalPoint(places[0]).DistanceTo(bumped.surface->EvalPoint(places[1]));
    EXPECT_GT(distance, 1e-3);
    EXPECT_NEAR(op->GetMaxDistance(), distance, 1e-9);
    // The bump is 0.01 high. A tolerance of 0.02 swallows it, but the answer changes only with the
    // next Run.
    op->SetConfusionTolerance(0.02);
    op->Run();
    EXPECT_TRUE(op->IsConfused());
    EXPECT_GT(op->GetMaxDistance(), 0.005) << "a sample stands near the top of the bump";
    EXPECT_LT(op->GetMaxDistance(), 0.01 + 1e-6);
  }
}

// Two layers of a coil pass each other beside a pipe. From the one that was nearest before, a search stays on it.
TEST(ConfusionOfSurfaces, MeasuresToTheNearerLayerOfACoil) {
  Model m;
  const auto wind = [](double turns) {
    return [turns](double u, double v) {
      // Splits the way into whole turns and the share of the current one. For 1.99 turns, u = 0.75
      // gives 1.4925 turns: the second layer at share 0.4925.
      const double all = turns * u, share = all - std::floor(all), angle = Vek2PI * all;
      const double way = all < 1 ? share : 1 - share;  // along a layer: how far it is away, of the most
      // Only the coil departs from radius 10. At share s of a turn its layers are 0.08 * s and
      // 0.08 * (1 - s) away, times the sines, so the nearer one changes halfway, where both are at
      // 0.04. Following the first layer to its end would give up to about 0.046.
      const double radius = 10 + (turns > 1 ? 0.08 * way * std::sin(VekPI * share) * std::sin(VekPI * v) : 0);
      return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 10 * v);
    };
  };
  // The first parameter counts turns on both surfaces. The patches stop at 0.99, so the loop lies
  // on the first layer of the coil while the second passes beside it.
  const Patch pipe{MakeSplineSurface(m.factory, wind(0.99), 0.99, 1, 60, 60), 0, 0, 0.99, 1},
      coil{MakeSplineSurface(m.factory, wind(1.99), 1.99, 1, 120, 60), 0, 0, 0.99, 1};
  const auto op = m.Compare(pipe, coil, 1, 0, VekSkillUnrun);
  // Wide enough for either layer, so the state alone would not tell them apart; the greatest
  // distance does.
  op->SetConfusionTolerance(0.1);
  op->Run();
  EXPECT_TRUE(op->IsConfused());
  EXPECT_NEAR(op->GetMaxDistance(), 0.038, 2e-3);  // 0.04 halfway round, less at samples
}

TEST(ConfusionOfSurfaces, SaysWhyItCanNotDecide) {
  Model m;
  const Patch cylinder = m.Cylinder(), shifted = m.Spline(0);
  // The region is 10 by 10 in space, so this loop has sides of 0.001.
  EXPECT_EQ(m.Compare(cylinder, shifted, 1e-4)->GetConfusionState(), VekConfusionSurSur::kLoopTooSmall);
  EXPECT_EQ(m.Compare(cylinder, shifted, 1, 0.1)->GetConfusionState(), VekConfusionSurSur::kGapsTooLarge);
  const auto two = m.Compare(cylinder, shifted, 1, 0, VekSkillUnrun, 2);
  // Run returns 1 when the input can not be used, and the state is then neither confused nor
  // apart.
  EXPECT_EQ(two->Run(), 1);
  EXPECT_EQ(two->GetConfusionState(), VekConfusionSurSur::kError);
  EXPECT_TRUE(two->IsUndetermined());
}

TEST(ConfusionOfSurfaces, IsRecorded) {
  CheckReplay("VekConfusionSurSur", [](bool first) {
    Model m;
    // Compare runs the operator on creation by default, so the result can be dropped at once.
    m.Compare(m.Cylinder(), m.Spline(first ? 0 : 0.01));
  });
  CheckReplay("VekConfusionSurSur", [](bool isLimited) {
    Model m;
    const Patch cylinder = m.Cylinder();
    const auto op = m.Compare(cylinder, m.Spline(0), 1, 0, VekSkillUnrun);
    const VekSurLimits half(cylinder.At(0, 0), cylinder.At(0.5, 1));
    // Only the first surface is limited, to half of the region, while the loop still goes round
    // all of it. With the limits the surfaces no longer count as confused.
    if (isLimited) op->SetSurfaceLimits(&half, nullptr);
    op->Run();
    EXPECT_EQ(op->IsConfused(), !isLimited);
  });
}

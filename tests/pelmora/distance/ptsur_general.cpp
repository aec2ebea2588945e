// The solver for surfaces without a closed form: what its options let pass, places that are not alone, and its cost.
// That it misses nothing is tested on random surfaces of all kinds.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPtSurSearch.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekAnalysisPtSurGen.h"
#include "pelmora/distance/VekProjPtSurGen.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Holds the container and the configuration of one test. The tests do not delete the surfaces they
// create. Operators are declared after the model, so they are destroyed before the container is
// closed; keep that order in new tests.
struct Model {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* newest = VekCreateSoftwareConfiguration();
  ~Model() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }
};

VekKnotVector MakeKnots(int degree, int arcs, double span) {
  std::vector<double> knots;
  std::vector<int> multiplicities(size_t(arcs) + 1, 1);
  for (int k = 0; k <= arcs; ++k) knots.push_back(span * k);
  // Full multiplicity at both ends makes a surface start and end at its outer poles. A direction
  // then needs arcs + degree poles: MakeKnots(1, 2, 10) has the knots 0, 10, 20 with
  // multiplicities 2, 1, 2 and takes three.
  multiplicities.front() = multiplicities.back() = degree + 1;
  VekKnotVector vector(degree);
  vector.SetNonUniformKnotVector(degree, arcs + 1, knots.data(), multiplicities.data());
  return vector;
}

// Two slopes of 45 degrees that meet in a ridge along y at height 0.
VekSurface* MakeRoof(VekGeoFactory* factory) {
  VekMathGridOfPoints poles(3, 2);
  // The height is -|x|, and the parameters follow from the poles: u = x + 10 and v = y, both from
  // 0 to 20. So the ridge is at u = 10. A step of 1 in u is sqrt(2) long on a slope.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * (i - 1), 20 * j, i == 1 ? 0 : -10);
  return factory->CreateNurbsSurface(MakeKnots(1, 2, 10), MakeKnots(1, 1, 20), 0, poles, nullptr);
}

// About n x n patches of waves, 100 wide.
VekSurface* MakeWaves(VekGeoFactory* factory, int n) {
  // The poles sample the same waves for each n, so a larger n gives more patches but nearly the
  // same shape. Degree 3 needs n + 3 poles each way.
  VekMathGridOfPoints poles(n + 3, n + 3);
  for (int i = 0; i < n + 3; ++i)
    for (int j = 0; j < n + 3; ++j) {
      const double x = 100. * i / (n + 2), y = 100. * j / (n + 2);
      poles(i, j) = VekMathPoint(x, y, 10 * std::sin(x / 12) * std::cos(y / 15));
    }
  return factory->CreateNurbsSurface(MakeKnots(3, n, 100. / n), MakeKnots(3, n, 100. / n), 0, poles, nullptr);
}

}  // namespace

TEST(GeneralPointSurface, HonoursItsOptions) {
  Model model;
  const VekSurface* roof = MakeRoof(model.factory);
  using Solver = VekAnalysisPtSurGen;
  const auto best = [](Solver& op) { op.BestSolution = true; };
  const auto bestInside = [](Solver& op) { op.BestSolution = op.InteriorSol = true; };
  // Sets the point again together with a start. The v of 3 is not that of the feet at 5, so the
  // search has to move in both parameters.
  const auto startAt = [roof](Solver& op, const VekMathPoint& point, double u) {
    op.SetPoint(point, roof->CreateParam(u, 3));
  };
  // On the left slope z = x, the foot of aside is (-2, 5, -2), at u = 8 and a distance of 8 /
  // sqrt(2). The point below has a foot on either slope, at u = 8 and 12. The foot of outside on
  // the extended slope would be at x = -11, past the end at -10, which is 2 away.
  const VekMathPoint above(0, 5, 3), aside(-6, 5, 2), below(0, 5, -4), outside(-12, 5, -10);
  const double half = std::sqrt(0.5);
  const struct {
    const char* name;
    VekMathPoint point;
    bool isNew;  // the newest rules, else the oldest
    std::function<void(Solver&)> options;
    int count;
    // A distance of -1 stands for no result. Where two places are equally near, u is -1 too, as
    // either may come first.
    double distance, u;  // of the first place, if u is not negative
    bool isInterior;
  } cases[] = {
      {"nearest to a ridge", above, true, best, 1, 3, 10, true},
      {"nearest to a slope", aside, true, best, 1, 8 * half, 8, true},
      {"a ridge is no border", above, true, bestInside, 1, 3, 10, true},
      {"but its end is one", VekMathPoint(0, -2, 3), true, bestInside, 0, -1, -1, false},
      {"cut off by a limit", outside, true, bestInside, 0, -1, -1, false},
      {"under a ridge: both slopes", below, true, nullptr, 2, 4 * half, -1, true},
      {"one of both", below, true, [](Solver& op) { op.FastMode = true; }, 1, 4 * half, -1, true},
      {"that where the search starts", below, true, [&](Solver& op) { startAt(op, below, 15); }, 1, 4 * half, 12, true},
      {"and on the other side", below, true, [&](Solver& op) { startAt(op, below, 4); }, 1, 4 * half, 8, true},
      {"even where the other one is nearer", VekMathPoint(-1, 5, -4), true,
       [&](Solver& op) { startAt(op, VekMathPoint(-1, 5, -4), 15); }, 1, 5 * half, 11.5, true},
      {"a start far off misses nothing", aside, true, [&](Solver& op) { startAt(op, aside, 20); }, 1, 8 * half, 8,
       true},
      {"beyond the bound", aside, true, [](Solver& op) { op.SetMaxDistanceBound(5.65); }, 0, -1, -1, true},
      {"within the bound", aside, true, [](Solver& op) { op.SetMaxDistanceBound(5.66); }, 1, 8 * half, 8, true},
      {"far from the box", aside, true,
       [](Solver& op) {
         // The box given here does not hold the roof; it starts 56 from the point in x. With a
         // bound of 10 the solver must find nothing, although the roof itself is 5.66 away. So the
         // box decides, and a caller has to keep it true to the surface.
         op.SetMaxDistanceBound(10);
         op.SetSurfaceBox(VekMathBox(VekMathPoint(50, 0, 0), VekMathPoint(60, 1, 1)));
       },
       0, -1, -1, true},
      {"a started search used to keep what a limit cut off", outside, false,
       [&](Solver& op) { op.InteriorSol = true, startAt(op, outside, 2); }, 1, 2, 0, true},
      {"and no longer does", outside, true, [&](Solver& op) { op.InteriorSol = true, startAt(op, outside, 2); }, 0, -1,
       -1, false},
  };
  for (const auto& c : cases) {
    // Without a configuration the solver follows its oldest rules. The last two cases differ in
    // nothing else: the old rules keep the border place at u = 0 though InteriorSol is set, the
    // newest drop it.
    Solver op(model.factory, c.isNew ? model.newest : nullptr, c.point, roof);
    if (c.options) c.options(op);
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), c.count) << c.name;
    EXPECT_NEAR(op.GetDistance(), c.distance, 1e-9) << c.name;
    EXPECT_EQ(op.IsAnInteriorSolution(), c.isInterior) << c.name;
    if (c.u >= 0) {
      EXPECT_NEAR(op.GetSurParam().GetParamU(), c.u, 1e-9) << c.name;
    }
  }
}

// A square tube whose seam is one of its edges, and one that stays open there.
TEST(GeneralPointSurface, TakesASeamForABorderOnlyWhereItIsOpen) {
  Model model;
  for (const double gap : {0., 1.}) {
    // The last pole closes the square at (10, 0) when the gap is 0 and ends at (10, -1) when it is
    // 1. In both cases the nearest place to (15, 0) is the edge at (10, 0), on the first column of
    // poles. What differs is whether that is a border, which InteriorSol refuses.
    const double x[] = {10, 0, -10, 0, 10}, y[] = {0, 10, 0, -10, -gap};
    VekMathGridOfPoints poles(5, 2);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], y[i], 50 * j);
    const VekSurface* const tube =
        model.factory->CreateNurbsSurface(MakeKnots(1, 4, 10), MakeKnots(1, 1, 50), 0, poles, nullptr);
    VekAnalysisPtSurGen op(model.factory, model.newest, VekMathPoint(15, 0, 20), tube);
    op.BestSolution = op.InteriorSol = true;
    op.Run();
    EXPECT_EQ(op.GetNumberOfPoints(), gap == 0 ? 1 : 0);
  }
}

// The way down from a start goes on across a seam and over a pole.
TEST(GeneralPointSurface, FollowsClosedSurfacesFromAStart) {
  Model model;
  const VekSurface* const tube = model.factory->CreateCylinder(VekMathAxis(), 10, -20, 30, 0, Vek2PI);
  const VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(), 10);
  const struct {
    const char* name;
    const VekSurface* surface;
    // The parameters are lengths: a turn of the tube is 20 pi long, and the pole of the ball is at
    // v = 5 pi, about 15.7. From u = 1 to 20 pi - 6 it is 7 back across the seam but some 56 the
    // other way. Over the pole, u jumps by half a turn.
    double from[2], to[2];
  } cases[] = {
      {"over the end of the turn", tube, {1, 3}, {20 * VekPI - 6, 5}},
      {"over its beginning", tube, {20 * VekPI - 1, 3}, {6, -5}},
      {"over the pole", ball, {10, 15}, {10 + 10 * VekPI, 11}},
      {"to the pole", ball, {10, 12}, {20, 5 * VekPI}},
  };
  for (const auto& c : cases) {
    const VekMathPoint foot = c.surface->EvalPoint(c.surface->CreateParam(c.to[0], c.to[1]));
    VekMathVector normal;
    c.surface->EvalNormal(c.surface->CreateParam(c.to[0], c.to[1]), normal);
    // A point 2 inside or outside a radius of 10 keeps the same foot, as it does not reach the
    // centre. The normal changes sides, so the search must work from both.
    for (const double height : {2., -2.}) {
      VekAnalysisPtSurGen op(model.factory, model.newest, foot, c.surface);
      // The operator was made with the foot itself as its point, which would give a distance of 0.
      // This call replaces the point and adds the start.
      op.SetPoint(foot + normal * height, c.surface->CreateParam(c.from[0], c.from[1]));
      op.Run();
      EXPECT_NEAR(op.GetDistance(), 2, 1e-9) << c.name;
    }
  }
}

// The way down from a start can end at a border, on the wrong side of a surface that bends back. Then its other side is
// searched.
TEST(GeneralPointSurface, LooksOnTheOtherSideWhenAStartLeadsNowhere) {
  Model model;
  const VekSurface* const arch = model.factory->CreateCylinder(VekMathAxis(), 10, -20, 30, 0, 200 * VekPI / 180);
  // The foot is at 10 degrees and the arch ends at 200. The start at 0.985 of the end is at 197
  // degrees, past the farthest place at 190, so the distance falls towards the border and is still
  // about 23.9 there. The right answer of 14 - 10 = 4 lies beyond a rise.
  const double foot = 10 * VekPI / 180, end = 10 * 200 * VekPI / 180;
  const VekMathPoint point(14 * std::cos(foot), 14 * std::sin(foot), 5);
  VekAnalysisPtSurGen op(model.factory, model.newest, point, arch);
  op.BestSolution = op.InteriorSol = true;
  op.SetPoint(point, arch->CreateParam(0.985 * end, 5));
  op.Run();
  ASSERT_EQ(op.GetNumberOfPoints(), 1);
  EXPECT_NEAR(op.GetDistance(), 4, 1e-9);
}

// An offset by its radius of curvature makes a line of a cylinder: one parameter moves nothing any more.
TEST(GeneralPointSurface, IsQuickOnOffsetsByARadiusOfCurvature) {
  Model model;
  // Three poles with the weights 1, sqrt(0.5), 1 make an exact quarter circle of radius 10; a
  // second row at height 20 repeats them. In this array u runs fastest.
  const double weights[] = {1, std::sqrt(0.5), 1, 1, std::sqrt(0.5), 1}, x[] = {10, 10, 0}, y[] = {0, 10, 10};
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], y[i], 20 * j);
  VekSurface* const quarter =
      model.factory->CreateNurbsSurface(MakeKnots(2, 1, 15), MakeKnots(1, 1, 20), 1, poles, weights);
  // An offset of -10 draws the wall of radius 10 onto its axis. The point (3, 4, 7) is then
  // hypot(3, 4) = 5 away for each u, so distances cannot tell pieces along u apart.
  const VekSurface* const line = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                     ->CreateOffsetSurface(-10, quarter, quarter->GetLimits());
  VekPtSurSearch search(*line->GetBasicSurface(), line->GetLimits());
  VekPtSurPlace nearest;
  ASSERT_TRUE(search.FindNearest(VekMathPoint(3, 4, 7), nearest));
  EXPECT_NEAR(std::sqrt(nearest.squareDistance), 5, 1e-6);
  // The limit on visits is the point here: a search that goes on dividing u, where nothing gets
  // nearer, could still find the right distance but would exceed it.
  EXPECT_LT(search.GetNumberOfVisits(), 5000);
}

// Two walls at a right angle, 50 wide, whose offset is torn at their corner: there the first one ends at (50, -5).
TEST(GeneralPointSurface, FindsBothSidesOfATornCorner) {
  Model model;
  const double x[] = {0, 50, 50}, y[] = {0, 0, 50};
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x[i], y[i], 30 * j);
  VekSurface* const walls =
      model.factory->CreateNurbsSurface(MakeKnots(1, 2, 50), MakeKnots(1, 1, 30), 0, poles, nullptr);
  const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                       ->CreateOffsetSurface(5, walls, walls->GetLimits());
  VekPtSurSearch search(*offset->GetBasicSurface(), offset->GetLimits());
  for (int i = 1; i < 12; ++i)
    for (int j = 1; j < 12; ++j) {
      VekPtSurPlace nearest;
      ASSERT_TRUE(search.FindNearest(VekMathPoint(50 + 5 * i, -5 - 5 * j, 10), nearest));
      // The second wall moves to x = 55 and starts at (55, 0), so the tear leaves two ends to
      // compare. For i = 3, j = 1 the first end is 15.8 away and the second 14.1; for i = j the
      // first is nearer. A search that takes the surface for connected could miss one.
      const double first = std::hypot(5 * i, 5 * j), second = std::hypot(5 * i - 5, 5 * j + 5);
      EXPECT_NEAR(std::sqrt(nearest.squareDistance), std::min(first, second), 1e-6) << i << " " << j;
    }
}

// Far from the origin the distance says little about the place of a foot; the tangents do.
TEST(GeneralPointSurface, FindsTheFootFarFromTheOrigin) {
  Model model;
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(8e5 + 33e3 * i, 33e3 * j, 9e3 * std::sin(2 * i + 3 * j));
  VekSurface* const wave =
      model.factory->CreateNurbsSurface(MakeKnots(3, 1, 1e5), MakeKnots(3, 1, 1e5), 0, poles, nullptr);
  for (int k = 0; k < 200; ++k) {
    // The fractional parts spread 200 feet over the whole patch without a regular grid, the same
    // ones in each run.
    const VekSurParam foot =
        wave->CreateParam(1e5 * std::fmod(0.1 + 0.618 * k, 1), 1e5 * std::fmod(0.3 + 0.414 * k, 1));
    VekMathVector normal;
    wave->EvalNormal(foot, normal);
    VekPtSurSearch search(*wave, wave->GetLimits());
    VekPtSurPlace found;
    ASSERT_TRUE(search.FindNearest(wave->EvalPoint(foot) + normal * 2e4, found));
    const VekMathPoint at = wave->EvalPoint(wave->CreateParam(found.at[0], found.at[1]));
    // A point 2e4 along the normal can have another place that is nearer than its foot; then there
    // is nothing to compare. The threshold is just below 2e4 squared, so what passes it is as far
    // as the foot. On flat ground, an error of 1e-3 in the place changes the distance by about
    // 2.5e-11, less than the rounding of coordinates near 8e5.
    if (found.squareDistance > 3.999999e8) {
      EXPECT_LT(at.DistanceTo(wave->EvalPoint(foot)), 1e-3) << k;
    }
  }
}

// There rounding of the parameters alone turns the normals by more than what is asked of a foot.
TEST(GeneralPointSurface, FindsTheFeetOfADistantPointOnDistantWaves) {
  // Seen from high above, the normals of the waves need to turn little to meet the point, so the
  // tops and bottoms have feet: one more than there are patches. At height 10 just 3 remain. In
  // the last case the point is seen at slopes from 0.1 to 0.13, which the waves, with up to 0.3,
  // still reach.
  const struct {
    double from;
    int waves, feet;
    double height, aside = 0;  // of the point, from their middle
  } cases[] = {{30000, 10, 3, 10},
               {30000, 10, 11, 150000},
               {30000, 10, 11, 600000},
               {0, 6000, 6001, 120000},
               {24000, 600, 601, 200000, 23000}};
  for (const auto& c : cases) {
    Model model;
    // Unlike MakeKnots, this one can start away from zero. The first knot is the value of from, so
    // that the parameters themselves are large and carry the rounding that is tested.
    const auto makeKnots = [](double from, int patches) {
      std::vector<double> knots;
      for (int i = 0; i <= patches; ++i) knots.push_back(from + 10 * i);
      std::vector<int> multiplicities(knots.size(), 1);
      multiplicities.front() = multiplicities.back() = 4;
      VekKnotVector vector(3);
      vector.SetNonUniformKnotVector(3, patches + 1, knots.data(), multiplicities.data());
      return vector;
    };
    VekMathGridOfPoints poles(c.waves + 3, 5);
    // A pole is placed at the mean of its three knots, which makes a cubic reproduce its parameter
    // exactly. For two patches the places are 0, 3.33, 10, 16.67 and 20. Evenly spaced poles would
    // bend this relation near the ends.
    const auto getPlace = [](int i, int patches) {  // x and y are the parameters
      return 10. / 3 * (std::clamp(i - 2, 0, patches) + std::clamp(i - 1, 0, patches) + std::min(i, patches));
    };
    for (int i = 0; i < c.waves + 3; ++i)
      for (int j = 0; j < 5; ++j)
        poles(i, j) = VekMathPoint(c.from + getPlace(i, c.waves), getPlace(j, 2), i % 2 ? 3 : -3);
    VekSurface* const waves =
        model.factory->CreateNurbsSurface(makeKnots(c.from, c.waves), makeKnots(0, 2), 0, poles, nullptr);
    VekCartesianPoint* const point = model.factory->CreateCartesianPoint(c.from + 5 * c.waves + c.aside, 10, c.height);
    const std::unique_ptr<VekProjectionPtSur> feet(
        VekCreateProjection(model.factory, model.newest, point, waves, nullptr, VekSkillUnrun));
    // Border places would add to the count of feet, so they are left out. The projection was
    // created unrun, since the mode has to be set before Run.
    feet->SetInteriorSolMode(true);
    feet->Run();
    EXPECT_EQ(feet->GetNumberOfPoints(), c.feet) << c.waves << " " << c.height;
  }
}

// About a centre of curvature whole curves and surfaces are equally near.
TEST(GeneralPointSurface, NamesOnePlaceForARing) {
  Model model;
  const VekMathAxis axis(VekMathPoint(1, 2, 3), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const VekSurface* const tube = model.factory->CreateCylinder(axis, 10, -20, 30, 0, Vek2PI);
  const VekSurface* const ball = model.factory->CreateSphere(axis, 10);
  for (const VekSurface* surface : {tube, ball})
    for (const bool isBest : {false, true}) {
      // The point is the centre of both surfaces. The tube has a whole ring of places 10 away and
      // the ball is equally near everywhere, yet one place has to stand for them, with and without
      // BestSolution.
      VekAnalysisPtSurGen op(model.factory, model.newest, VekMathPoint(1, 2, 3), surface);
      op.BestSolution = isBest;
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), 1) << surface->IsA();
      EXPECT_NEAR(op.GetDistance(), 10, 1e-6) << surface->IsA();
      EXPECT_EQ(op.GetDiagnostic(), 0) << surface->IsA();
    }
}

// Askew to the parameters runs a valley of radius 10 whose floor hardly rises or falls as seen from near its centre.
TEST(GeneralPointSurface, NamesThePitsOfAFlatValleyAndNothingElse) {
  Model model;
  VekMathGridOfPoints poles(3, 2);
  // With x = u - 1 the height is 0.05 x squared, a floor of radius 10. The term 0.2 * (i - 1)
  // shears the rows, so the way of least change runs across both parameters.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(i - 1, 0.2 * (i - 1) + 2 * j - 1, i == 1 ? -0.05 : 0.05);
  const VekSurface* const valley =
      model.factory->CreateNurbsSurface(MakeKnots(2, 1, 2), MakeKnots(1, 1, 2), 0, poles, nullptr);
  const struct {
    const char* name;
    // For a point 10 + above over the middle, the pits are where x squared = 20 * above: at ±0.77
    // for 0.03, within the patch. Moved aside by 0.001 at 0.01, one pit near x = 0.7 is left. In
    // the last case the pit near -0.86 is cut off at x = -0.2, and the border place counts
    // instead.
    double x, above, from;
    size_t count;
  } cases[] = {
      {"a pit on either side", 0, 0.03, 0, 2},
      {"a pit and a slope", 0.001, 0.01, 0, 1},
      {"cut off on the slope", -0.003, 0.002, 0.8, 1},
  };
  for (const auto& c : cases) {
    VekPtSurSearch search(*valley, valley->GetLimits());
    const double low[] = {c.from, 0}, high[] = {2, 2};
    search.SetLimits(low, high);
    EXPECT_EQ(search.FindAll(VekMathPoint(c.x, 0.1, 10 + c.above)).size(), c.count) << c.name;
  }
}

// Near the centre of a sphere that is a NURBS surface the distance hardly varies, yet there is one nearest place.
TEST(GeneralPointSurface, IsExactAndQuickNearACentre) {
  Model model;
  const double radius = 100, quarter = radius * VekPIBY2, root = std::sqrt(0.5);
  const double angles[] = {0, quarter, 2 * quarter, 3 * quarter, 4 * quarter};
  const int multiplicities[] = {3, 2, 2, 2, 3}, ofArc[] = {3, 2, 3};
  VekKnotVector along(2), around(2);
  along.SetNonUniformKnotVector(2, 3, angles, ofArc), around.SetNonUniformKnotVector(2, 5, angles, multiplicities);
  VekMathGridOfPoints poles(5, 9);
  std::vector<double> weights(45);
  const double x[] = {1, 1, 0, -1, -1, -1, 0, 1, 1}, z[] = {-1, -1, 0, 1, 1};
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 9; ++j) {
      // The first and last rows have radius 0, so their nine poles fall together into one pole of
      // the ball.
      const double r = i % 4 ? radius : 0;
      // The table x holds the cosines of the eight-step turn. Read six steps further, modulo 8, it
      // gives the sines: j = 0 takes x[6] = 0 and j = 2 takes x[0] = 1.
      poles(i, j) = VekMathPoint(r * x[j], r * x[(j + 6) % 8], radius * z[i]);
      weights[size_t(5 * j + i)] = (i % 2 ? root : 1) * (j % 2 ? root : 1);
    }
  const VekSurface* const ball = model.factory->CreateNurbsSurface(along, around, 1, poles, weights.data());
  for (const double off : {0., 1e-6, 1e-4, 1e-2, 1.}) {
    // The factors form a unit vector, as 0.36 + 0.4096 + 0.2304 = 1. So the point is off from the
    // centre by just this much, and the nearest place is radius - off away.
    const VekMathPoint point(0.6 * off, 0.64 * off, 0.48 * off);
    VekPtSurSearch search(*ball, ball->GetLimits());
    VekPtSurPlace nearest;
    ASSERT_TRUE(search.FindNearest(point, nearest));
    EXPECT_NEAR(std::sqrt(nearest.squareDistance), radius - off, 1e-8) << off;
    EXPECT_LT(search.GetNumberOfVisits(), 500) << off;
    const std::vector<VekPtSurPlace>& all = search.FindAll(point);
    // The opposite place is perpendicular too, but it is the farthest one and not listed. For off
    // = 0 the whole ball is equally near and must still give one place.
    ASSERT_EQ(all.size(), 1u) << off;
    EXPECT_NEAR(std::sqrt(all[0].squareDistance), radius - off, 1e-8) << off;
    EXPECT_LT(search.GetNumberOfVisits(), 2000) << off;
  }
  // At a pole all parameters across are one place.
  VekPtSurSearch search(*ball, ball->GetLimits());
  // The point is the pole itself. The bound keeps the search to what lies within 1e-3 of it, where
  // the whole range of u leads to the same place.
  search.SetMaxDistance(1e-3);
  EXPECT_EQ(search.FindAll(VekMathPoint(0, 0, radius)).size(), 1u);
  EXPECT_LT(search.GetNumberOfVisits(), 4000);
}

// One solver is kept while limits reach beyond the definition and while the surface itself changes.
TEST(GeneralPointSurface, FollowsItsLimitsAndItsSurface) {
  Model model;
  VekSurface* const roof = MakeRoof(model.factory);
  VekAnalysisPtSurGen op(model.factory, model.newest, VekMathPoint(-20, 5, -20), roof);
  op.BestSolution = true;
  const auto ask = [&](double lowU, double highU) {
    op.SetLimits(VekSurLimits(lowU, 0, highU, 20, roof->GetParamReference()));
    op.Run();
    return op.GetDistance();
  };
  // The point lies 10 left of and 10 below the end of the roof. Limits from u = 5 cut the slope at
  // x = -5, 15 away in both; limits from -8 extend it straight to (-18, -18), which leaves 2 and
  // 2.
  EXPECT_NEAR(ask(0, 20), std::hypot(10, 10), 1e-9);
  EXPECT_NEAR(ask(5, 20), std::hypot(15, 15), 1e-9);
  EXPECT_NEAR(ask(-8, 20), std::hypot(2, 2), 1e-9);
  VekNurbsBiparData raised = static_cast<VekNurbsSurface*>(roof)->GetDefinition();
  // The coordinates lie in one array as x, y, z in turn, so every third one from index 2 is a
  // height. Raising them by 10 puts the end at (-10, 0), and the same solver must then give
  // hypot(10, 20) without being told.
  for (size_t k = 2; k < raised.points.size(); k += 3) raised.points[k] += 10;
  static_cast<VekNurbsSurface*>(roof)->SetDefinition(std::move(raised));
  EXPECT_NEAR(ask(0, 20), std::hypot(10, 20), 1e-9);
}

TEST(GeneralPointSurface, LooksOnlyAtWhatLiesNear) {
  Model model;
  for (const int n : {10, 100}) {
    const VekSurface* waves = MakeWaves(model.factory, n);
    VekPtSurSearch search(*waves, waves->GetLimits());
    VekPtSurPlace place;
    const auto ask = [&](double u, double v) {
      const VekSurParam param = waves->CreateParam(u, v);
      VekMathVector normal;
      waves->EvalNormal(param, normal);
      // The point is one unit along the normal, far less than the radii of the waves, so the place
      // asked for is its nearest and the square distance is 1.
      ASSERT_TRUE(search.FindNearest(waves->EvalPoint(param) + normal, place));
      EXPECT_NEAR(place.squareDistance, 1, 1e-9);
    };
    for (int k = 0; k < 40; ++k) ask(50 + 0.1 * k, 40);
    // The evaluations are a running total, so the count of one question is a difference. It is
    // taken after 40 questions nearby; 52.03 lies between two of them. The bound is the same for
    // 100 and for 10000 patches, so the cost must not grow with the surface.
    const long before = search.GetNumberOfEvaluations();
    ask(52.03, 40);
    EXPECT_LT(search.GetNumberOfEvaluations() - before, 15) << n;
    EXPECT_LT(search.GetNumberOfVisits(), 150) << n;
  }
}

// Where a surface does not bend at all, rounding looked like a sharp bend: a hundred pieces around each place.
TEST(GeneralPointSurface, FindsPlacesOfFlatSheetsAtOnce) {
  Model model;
  // At 3e5 the coordinates are rounded far more coarsely than near zero, which is what could pass
  // for bending on a flat sheet.
  for (const double away : {0., 3e5}) {
    const VekMathPoint corner(away, -away, away);
    const VekSurface* const sheet = MakeSplineSurface(
        model.factory, [&](double u, double v) { return corner + VekMathVector(300 * u, 200 * v, 100 * u); }, 300, 200);
    VekPtSurSearch search(*sheet, sheet->GetLimits());
    // The sheet rises by 100 over 300 in x, so its normal is along (-1, 0, 3), of length sqrt(10).
    // Points 7 along it have a square distance of 49.
    const VekMathVector up = VekMathVector(-1, 0, 3) / std::sqrt(10);
    for (const double share : {0.213, 0.5, 0.871}) {
      VekPtSurPlace place;
      ASSERT_TRUE(search.FindNearest(corner + VekMathVector(300 * share, 100, 100 * share) + 7 * up, place));
      EXPECT_NEAR(place.squareDistance, 49, 1e-6);
      EXPECT_LT(search.GetNumberOfVisits(), 60) << away;
    }
  }
}

// A border takes what passes it by less than the resolution; a pole is perpendicular below the axis; and where all
// places are feet, one stands for them.
TEST(GeneralPointSurface, ProjectsOnBordersPolesAndAboutCentres) {
  Model model;
  const double x[] = {10, 10, 0}, y[] = {0, 10, 10}, w[] = {1, std::sqrt(0.5), 1};
  VekMathGridOfPoints poles(3, 3);
  double weights[9];
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      // Both tables hold the radius 10, so their product needs the factor 0.1. For j = 2 the
      // radius is 0 and the three poles fall together in (0, 0, 10).
      poles(i, j) = VekMathPoint(0.1 * x[i] * x[j], 0.1 * y[i] * x[j], y[j]);
      weights[3 * i + j] = w[i] * w[j];
    }
  const VekSurface* const octant =
      model.factory->CreateNurbsSurface(MakeKnots(2, 1, 15), MakeKnots(2, 1, 15), 1, poles, weights);
  const VekSurface* const roof = MakeRoof(model.factory);
  const double r = model.factory->GetResolution(), half = std::sqrt(0.5);
  const struct {
    const char* name;
    const VekSurface* surface;
    VekMathPoint point;
    // The counts with and without InteriorSol. They differ where a border takes a point just
    // beyond it. The pole counts as inside, although it lies on the edge of the parameters.
    int inside, all;
    double distance;
  } cases[] = {
      {"nothing is perpendicular below a ridge", roof, VekMathPoint(0, 5, 3), 0, 0, -1},
      {"both slopes are", roof, VekMathPoint(0, 5, -4), 2, 2, 4 * half},
      {"just beyond a border", roof, VekMathPoint(-6, -0.5 * r, 2), 0, 1, 8 * half},
      {"too far beyond it", roof, VekMathPoint(-6, -2 * r, 2), 0, 0, -1},
      {"a place like others", octant, VekMathPoint(3, 4, 12), 1, 1, 3},
      {"the pole", octant, VekMathPoint(0, 0, 14), 1, 1, 4},
      {"the centre", octant, VekMathPoint(0, 0, 0), 1, 1, 10},
  };
  for (const auto& c : cases)
    for (const bool isInside : {true, false}) {
      VekProjPtSurGen op(model.factory, model.newest, c.point, c.surface);
      op.InteriorSol = isInside;
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), isInside ? c.inside : c.all) << c.name;
      EXPECT_EQ(op.GetDiagnostic(), 0) << c.name;
      // The table has one distance for both modes, so it is compared where a place was found. Just
      // beyond the border that is the mode that takes borders.
      if (op.GetNumberOfPoints() > 0) {
        EXPECT_NEAR(op.GetDistance(), c.distance, 1e-6) << c.name;
      }
    }
}

TEST(GeneralPointSurface, ReplaysProjections) {
  CheckReplay("VekProjPtSurGen", [](bool first) {
    Model model;
    VekProjPtSurGen op(model.factory, model.newest, VekMathPoint(first ? 0 : 1, 5, -4), MakeRoof(model.factory));
    op.Run();
  });
}

// The normals about the apex of a cone form a fan: each leads to points whose foot is there, or a little beside it.
TEST(GeneralPointSurface, FindsFeetAboutAnApex) {
  Model model;
  const double quarter = 10 * VekPIBY2, root = std::sqrt(0.5), length = 10 / root;
  const double angles[] = {0, quarter, 2 * quarter, 3 * quarter, 4 * quarter};
  const int multiplicities[] = {3, 2, 2, 2, 3};
  VekKnotVector around(2);
  around.SetNonUniformKnotVector(2, 5, angles, multiplicities);
  VekMathGridOfPoints poles(2, 9);
  std::vector<double> weights(18);
  const double x[] = {1, 1, 0, -1, -1, -1, 0, 1, 1};
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 9; ++j) {
      // For i = 0 the poles fall together in the apex at the origin; for i = 1 they surround a
      // circle of radius 10 at height -10. A ruling is thus sqrt(200) long, which is the span of
      // its knots.
      poles(i, j) = VekMathPoint(10 * i * x[j], 10 * i * x[(j + 6) % 8], -10 * i);
      weights[size_t(2 * j + i)] = j % 2 ? root : 1;
    }
  const VekSurface* const cone =
      model.factory->CreateNurbsSurface(MakeKnots(1, 1, length), around, 1, poles, weights.data());
  const struct {
    // A positive value moves the foot down the ruling. A negative one moves the point past the
    // apex, where there is no ruling left: -5e-4 is within the resolution and still gets the apex,
    // -3e-3 gets nothing.
    double along;  // where the foot is, from the apex
    int count;
  } cases[] = {{0, 1}, {1e-4, 1}, {2e-3, 1}, {0.03, 1}, {-5e-4, 1}, {-3e-3, 0}};
  for (const double angle : {0.3, 2., 4.})
    for (const auto& [along, count] : cases) {
      // The normal and the ruling are unit vectors, perpendicular since 0.5 - 0.5 = 0. So the step
      // of 5 off the cone does not move the foot, and along alone decides where it is.
      const VekMathVector normal(root * std::cos(angle), root * std::sin(angle), root);
      const VekMathVector ruling(normal[0], normal[1], -root);
      VekProjPtSurGen op(model.factory, model.newest, VekMathPoint() + normal * 5 + ruling * along, cone);
      op.Run();
      ASSERT_EQ(op.GetNumberOfPoints(), count) << angle << " " << along;
      // Without a place there is no parameter to evaluate.
      if (count == 0) continue;
      const VekMathPoint foot = cone->EvalPoint(op.GetSurParam());
      EXPECT_LT(foot.DistanceTo(VekMathPoint() + ruling * std::max(0., along)), 1e-6) << angle << " " << along;
      EXPECT_EQ(op.GetSignature(), 1);
    }
}

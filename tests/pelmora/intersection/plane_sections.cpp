// Sections of free-form ground by planes at heights at which it is level.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurLimits.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// Where the curves and the borders of shared ground pass lines of constant y.
class Passages {
 public:
  // Walks through the curves and the shared surfaces of the operator, whose cursors stand at their
  // ends afterwards. Borders of shared ground count as well: where the ground reaches the plane,
  // lies in it for a while and leaves it on the other side, there may be no curve but only such a
  // border.
  explicit Passages(VekIntersectionSurSur& op) {
    while (op.NextCurve()) Add(op.GetEdgeCurve());
    while (op.NextSurface()) {
      short *sides, first, second;
      const VekListPtrVekEdgeCurve edges = op.GetSurfaceBoundaries(&sides, &first, &second);
      for (int i = 1; i <= edges.Size(); ++i) Add(edges[i]);
    }
  }
  // Looks for a chord whose ends lie on different sides of the line at y and interpolates its x
  // there. From (10, 4) to (14, 8) with y = 5 the share is 0.25 and x is 11. The caller must give
  // from below to, as both are widened outwards by kNear.
  bool IsPassedBetween(double y, double from, double to) const {
    for (const auto& curve : curves_)
      for (size_t i = 1; i < curve.size(); ++i) {
        const VekMathPoint &a = curve[i - 1], &b = curve[i];
        // An end exactly on the line counts as above it, so two chords that meet there and go on
        // upwards give one passage and not two or none.
        if (a[1] == b[1] || (a[1] < y) == (b[1] < y)) continue;
        const double x = std::lerp(a[0], b[0], (y - a[1]) / (b[1] - a[1]));
        if (x > from - kNear && x < to + kNear) return true;
      }
    return false;
  }

 private:
  static constexpr double kNear = 0.1;  // more than the chords leave the curves
  // This is a void function of its own because ASSERT_NE returns, which a constructor does not
  // allow. After a null edge nothing is added, and the test has failed already.
  void Add(const VekEdgeCurve* edge) {
    ASSERT_NE(edge, nullptr);
    constexpr int kMostArcs = 2000;  // of a line that leads through some hundred patches
    EXPECT_LT(edge->GetNumberOfArcs(), kMostArcs);
    const VekCrvLimits limits = edge->GetLimits();
    constexpr int kSteps = 2000;
    // The samples are even in the parameter and not in length, 2001 of them for an edge of any
    // length. This is why the passages are compared with some slack.
    auto& curve = curves_.emplace_back();
    for (int i = 0; i <= kSteps; ++i)
      curve.push_back(edge->EvalPoint(
          edge->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), static_cast<double>(i) / kSteps))));
  }
  std::vector<std::vector<VekMathPoint>> curves_;
};

// A surface turned from a profile around an axis, as other systems write it. The profile: radius, height and weight of
// its control points.
VekSurface* MakeTurned(VekGeoFactory* factory, const VekMathAxis& axis,
                       const std::vector<std::array<double, 3>>& profile) {
  // Directions of the nine control points of a full circle: the corners and the middles of the
  // sides of a square around it. The last repeats the first, which puts the seam at the axis' x
  // direction.
  constexpr double kAround[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  // Two profile points give a straight line of degree 1. More are read as quadratic pieces that
  // share their end points, so their number must be odd: five points give the knots 0, 2, 4 with
  // the inner one doubled, which is two arcs. A profile of one point would make the degree 0, by
  // which the loop below divides.
  const int count = static_cast<int>(profile.size()), degree = std::min(count - 1, 2);
  VekMathGridOfPoints poles(9, count);
  std::vector<double> weights, knots;
  for (int j = 0; j < count; ++j) {
    if (j % degree == 0) knots.push_back(j);
    for (int i = 0; i < 9; ++i) {
      const auto& [radius, height, weight] = profile[static_cast<size_t>(j)];
      poles(i, j) = axis.GetOrigin() + radius * (kAround[i][0] * x + kAround[i][1] * y) + height * z;
      // A quarter circle needs the weight cos 45 degrees = sqrt(0.5) at its corner point; it
      // multiplies the weight of the profile. The weights are stored ring by ring, with i running
      // fastest, so the loop over i must stay the inner one.
      weights.push_back(weight * (i % 2 == 0 ? 1 : std::sqrt(0.5)));
    }
  }
  return factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                     MakeKnots(degree, knots, std::vector<int>(knots.size() - 2, degree)), 1, poles,
                                     weights.data());
}

}  // namespace

// Gentle ground whose poles stand at whole metres, as surveys are typed: at these heights it is level in many places,
// where a march would stray. Wherever the ground passes the plane clearly, a curve must go through.
TEST(PlaneSections, OfGroundAtWholeHeightsAreWhole) {
  constexpr double kPatch = 30;
  for (const double resolution : {1e-3, 1e-5})
    for (int seed = 0; seed < 6; ++seed) {
      // The argument is 1 for a resolution of 1e-3 and 0.01 for 1e-5. The ground itself keeps its
      // size in metres, so the finer model sees the same shape with a smaller tolerance.
      const TestModel m(1e3 * resolution);
      // The grids go from 16 by 26 for seed 0 to 31 by 16 for seed 5, so that the ground is longer
      // now in one direction, now in the other.
      const int n[2] = {16 + 3 * seed, 26 - 2 * seed};
      VekMathGridOfPoints poles(n[0], n[1]);
      for (int i = 0; i < n[0]; ++i)
        for (int j = 0; j < n[1]; ++j) {
          // The sum stays within 2.9, so rounding gives whole heights from -3 to 3. Neighbouring
          // poles often get the same one, and where enough of them do the ground is exactly level.
          const double height = 1.6 * std::sin(0.31 * i + 0.17 * j + seed) + 1.3 * std::cos(0.23 * j - 0.12 * i * seed);
          poles(i, j) = VekMathPoint(kPatch * i, kPatch * j, std::round(height));
        }
      std::vector<double> knots[2];
      for (const int d : {0, 1})
        for (int i = 0; i <= n[d] - 3; ++i) knots[d].push_back(kPatch * i);
      VekSurface* const ground =
          m.factory->CreateNurbsSurface(MakeKnots(3, knots[0]), MakeKnots(3, knots[1]), 0, poles, nullptr);
      for (const double height : {-1., 0., 1., 2.}) {
        SCOPED_TRACE(testing::Message() << resolution << ", " << seed << " at " << height);
        VekPlane* const level = m.factory->CreatePlane(
            VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
        // The plane is larger than the widest ground, which ends at 900, so curves are ended by
        // the ground and not by the plane.
        level->SetLimits(VekSurLimits(-100, -100, 2000, 2000, level->GetParamReference()));
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(m.factory, m.newest, ground, level, VekSkillRunNow));
        const Passages passages(*op);
        int missed = 0, clear = 0;
        // From 7.3 in steps of 11 the lines have a fraction of 0.3 and miss the knots, which are
        // multiples of 30. The y of the poles depends on j alone, so a line of constant v is also
        // one of constant y, as Passages needs it.
        for (double v = 7.3; v < knots[1].back(); v += 11) {
          VekMathPoint last;
          int side = 0;
          for (double u = 0; u <= knots[0].back(); u += 2) {
            const VekMathPoint place = ground->EvalPoint(ground->CreateParam(u, v));
            const double away = place[2] - height;
            // Places nearer than two resolutions decide nothing. They are skipped without touching
            // side and last, so a passage over level ground is looked for between the last clear
            // place before it and the first clear one behind it.
            if (std::fabs(away) < 2 * resolution) continue;
            const int here = away > 0 ? 1 : -1;
            // At the start side is 0 and matches neither 1 nor -1, so last is not read before it
            // is set. With heights of 0.5, 0 and -0.4 above the plane the middle one is skipped,
            // and one passage is expected between the outer two.
            if (here == -side) ++clear, missed += !passages.IsPassedBetween(place[1], last[0], place[0]);
            side = here, last = place;
          }
        }
        EXPECT_EQ(missed, 0) << "of " << clear;
      }
    }
}

// Where the ground just comes near the plane again, what is told lies in it, and all of it is told.
TEST(PlaneSections, OfGroundAreWhereItComesNearThePlane) {
  // One piece of ground, the height of the plane and the number of points and curves to be told. A
  // row of heights has constant y and its entries follow x. Scenes that leave out the last three
  // members are cubic, with poles 30 m apart and a resolution of 1e-3.
  struct Scene {
    const char* what;
    std::vector<std::vector<double>> heights;
    double level;
    int points, curves, degree = 3;
    double size = 30, resolution = 1e-3;
  };
  // Each scene is a small grid in which one peculiarity can be seen alone. The level of
  // -0.9999685237 is about 3.1e-5 above -1, much less than the resolution of 1e-3 there, so ground
  // at -1 counts as lying in the plane although it does not have the same height.
  const std::vector<Scene> scenes = {{"a top 40 m beside a crest",
                                      {{0, 0, 0, 1, 1, 0, 0, 0},
                                       {0, 0, 1, 1, 1, 0, 0, 0},
                                       {0, 0, 1, 1, 1, 0, 0, 0},
                                       {0, 0, 1, 1, 1, 1, 0, 0},
                                       {0, 0, 1, 1, 1, 1, 0, 0},
                                       {0, 0, 0, 1, 1, 1, 0, 0},
                                       {0, 0, 0, 1, 1, 0, 0, 0},
                                       {0, 0, 0, 0, 1, 0, 0, 0}},
                                      1,
                                      1,
                                      1},
                                     {"a crest that dips farther than it may, and comes back",
                                      {{-1, -1, -1, -1, 0, 0, 1, 1, 1, 1, 1},
                                       {-1, -1, 0, 0, 0, 1, 1, 1, 1, 1, 0},
                                       {-1, 0, 0, 0, 1, 1, 1, 1, 1, 0, 0},
                                       {0, 0, 0, 1, 1, 1, 1, 1, 0, 0, -1},
                                       {0, 0, 1, 1, 1, 1, 1, 0, 0, -1, -1},
                                       {1, 1, 1, 1, 1, 1, 0, 0, -1, -1, -2},
                                       {1, 1, 1, 1, 1, 0, 0, -1, -1, -2, -2},
                                       {1, 1, 1, 1, 0, 0, 0, -1, -2, -2, -2},
                                       {1, 1, 1, 0, 0, 0, -1, -1, -2, -2, -2},
                                       {1, 1, 0, 0, 0, -1, -1, -2, -2, -2, -2},
                                       {1, 0, 0, 0, -1, -1, -1, -2, -2, -2, -2},
                                       {0, 0, 0, -1, -1, -1, -1, -1, -2, -2, -2},
                                       {0, 0, -1, -1, -1, -1, -1, -1, -1, -1, -1}},
                                      1,
                                      1,
                                      4},
                                     {"a line that goes on along a level side",
                                      {{0, 0, 0, 0, -1, -2, -2, -2, -2, -1},
                                       {0, 1, 1, 0, -1, -2, -3, -3, -2, -2},
                                       {0, 1, 1, 0, -1, -2, -3, -3, -3, -2},
                                       {0, 0, 0, 0, -1, -2, -2, -3, -2, -2},
                                       {0, 0, 0, 0, 0, -1, -2, -2, -2, -1},
                                       {-1, 0, 0, 0, 0, 0, -1, -1, -1, -1},
                                       {-1, 0, 0, 0, 1, 1, 0, 0, 0, 0},
                                       {0, 0, 0, 1, 1, 1, 1, 1, 0, 0}},
                                      -0.9999685237,
                                      1,
                                      1},
                                     {"lines that meet in a corner, so flatly that nothing can be seen between them",
                                      {{-1, -1, -1, 1, -1, 0},
                                       {-1, 1, 0, -1, 1, -1},
                                       {-1, -1, -1, 0, 0, -1},
                                       {1, -1, 0, 0, 0, 0},
                                       {-1, 1, 0, 0, 0, 1},
                                       {-1, -1, 1, 1, 1, 1}},
                                      0,
                                      1,
                                      12,
                                      2,
                                      30,
                                      1e-5},
                                     {"a line that bulges over the side of a patch",
                                      {{-1, 0, -1, 0, 0, 0, 1},
                                       {1, 0, 1, 0, 0, 0, 0},
                                       {0, -1, 0, -1, 0, 0, 0},
                                       {1, -1, 0, 0, 1, 1, -1},
                                       {1, 1, -1, 1, -1, 0, 0},
                                       {-1, 1, -1, 0, 0, 0, -1},
                                       {-1, 0, 1, 0, 0, 0, 0}},
                                      0,
                                      0,
                                      4,
                                      3,
                                      1}};
  for (const Scene& scene : scenes) {
    SCOPED_TRACE(scene.what);
    const TestModel m(1e3 * scene.resolution);
    // The columns give the poles along u and the rows those along v, hence heights[j][i] below.
    // Swapped indices would pass unnoticed in a square scene and read beyond the rows in the
    // others.
    const int n[2] = {static_cast<int>(scene.heights[0].size()), static_cast<int>(scene.heights.size())};
    VekMathGridOfPoints poles(n[0], n[1]);
    std::vector<double> knots[2];
    for (int i = 0; i < n[0]; ++i)
      for (int j = 0; j < n[1]; ++j)
        poles(i, j) =
            VekMathPoint(scene.size * i, scene.size * j, scene.heights[static_cast<size_t>(j)][static_cast<size_t>(i)]);
    for (const int d : {0, 1})
      for (int i = 0; i <= n[d] - scene.degree; ++i) knots[d].push_back(scene.size * i);
    VekPlane* const level = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, scene.level), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    level->SetLimits(VekSurLimits(-100, -100, 500, 500, level->GetParamReference()));
    VekSurface* const ground = m.factory->CreateNurbsSurface(MakeKnots(scene.degree, knots[0]),
                                                             MakeKnots(scene.degree, knots[1]), 0, poles, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ground, level, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), scene.points);
    EXPECT_EQ(op->GetNumberOfCurves(), scene.curves);
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const VekPCurve* const onGround = edge->GetCurveOn(ground);
      double away = 0;
      for (int i = 0; i <= 500; ++i) {
        // A parameter of the edge is not one of its curve on the ground, so it is translated
        // first. The place then lies on the ground by construction, and its height above the plane
        // is the whole error. The limit leaves a hundredth of the resolution for rounding.
        VekCrvParam at, there;
        at.SetParam(i / 500., edge->GetLimits());
        edge->GetEquivalentParam(at, edge, onGround, there);
        away = std::max(away, std::fabs(onGround->EvalPoint(there)[2] - scene.level));
      }
      EXPECT_LT(away, 1.01 * scene.resolution);
    }
  }
}

// Ground that lies within the resolution of the plane is in it: all that is told is the same as at its own height.
TEST(PlaneSections, OfLevelGroundAreTheSameWithinTheResolution) {
  const TestModel m(1);
  int areas = 0;
  for (int seed = 0; seed < 4; ++seed) {
    VekMathGridOfPoints poles(24, 20);
    for (int i = 0; i < 24; ++i)
      for (int j = 0; j < 20; ++j)
        poles(i, j) = VekMathPoint(30 * i, 30 * j, std::round(1.4 * std::sin(0.3 * i + seed) * std::cos(0.25 * j)));
    std::vector<double> knots[2];
    for (int i = 0; i <= 21; ++i) knots[0].push_back(30 * i);
    for (int i = 0; i <= 17; ++i) knots[1].push_back(30 * i);
    VekSurface* const ground =
        m.factory->CreateNurbsSurface(MakeKnots(3, knots[0]), MakeKnots(3, knots[1]), 0, poles, nullptr);
    std::array<int, 3> told{};
    // The height 0 must come first, as it fills told for the two others. Both of these are less
    // than the resolution of 1e-3 away, one above the ground and one below.
    for (const double away : {0., 4e-4, -7e-4}) {
      VekPlane* const level = m.factory->CreatePlane(
          VekMathPlane(VekMathPoint(0, 0, away), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
      level->SetLimits(VekSurLimits(-100, -100, 2000, 2000, level->GetParamReference()));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, ground, level, VekSkillRunNow));
      const std::array<int, 3> here{op->GetNumberOfPoints(), op->GetNumberOfCurves(), op->GetNumberOfSurfaces()};
      if (away == 0) told = here, areas += here[2];
      EXPECT_EQ(here, told) << seed << " at " << away;
    }
  }
  // Equal counts would also be found if no ground lay in the plane anywhere. More than four areas
  // over the four seeds make sure that there was something to compare.
  EXPECT_GT(areas, 4);
}

// The ground is level from the corner (40, 19.17) on, and passes the plane beside it so flatly that lines lead along
// it.
TEST(PlaneSections, OfGroundEndWhereItIsLevel) {
  // The rows follow y and the columns x. A cubic patch is level if its 4 by 4 poles are equal,
  // which the zeros in columns 3 to 7 and rows 1 to 6 give for u from 3 and v from 1 to 4. There x
  // = (30 + 4 * 40 + 50) / 6 = 40 and y = 10 / 4 + 20 * 7 / 12 + 30 / 6 = 19.17; at v = 4 y is 50.
  constexpr int kHeights[10][8] = {{-3, -1, 3, 0, 3, -4, 5, 3},  {-5, -1, 1, 0, 0, 0, 0, 0},
                                   {3, 5, -1, 0, 0, 0, 0, 0},    {5, -3, -4, 0, 0, 0, 0, 0},
                                   {1, -5, -2, 0, 0, 0, 0, 0},   {-4, -3, -2, 0, 0, 0, 0, 0},
                                   {-5, -4, -5, 0, 0, 0, 0, 0},  {-1, 5, 4, -5, -4, -3, -3, -1},
                                   {-5, 0, -2, 1, 1, -2, -2, 2}, {-2, 0, 0, 2, 5, 3, 3, 2}};
  const TestModel m(1);
  VekMathGridOfPoints poles(8, 10);
  for (int i = 0; i < 8; ++i)
    for (int j = 0; j < 10; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, kHeights[j][i]);
  VekSurface* const ground = m.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3, 4, 5}),
                                                           MakeKnots(3, {0, 1, 2, 3, 4, 5, 6, 7}), 0, poles, nullptr);
  VekPlane* const level =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  level->SetLimits(VekSurLimits(-200, -200, 200, 200, level->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ground, level, VekSkillRunNow));
  // The level patches are told as one surface, and the lines beside it must stop at its border.
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 6);
  while (op->NextCurve()) {
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    // An end may lie on the border of the level part, with 0.01 to spare, but not within it. The
    // bound of 60 also covers a strip beyond the upper border at 50.
    for (const VekMathPoint& end : {edge->EvalPoint(edge->GetStartLimit()), edge->EvalPoint(edge->GetEndLimit())})
      EXPECT_FALSE(end[0] > 40.01 && end[1] > 19.18 && end[1] < 60) << end[0] << ", " << end[1];
  }
}

// Beside level ground the surface leaves the plane by the cube of the way, so that for some metres nothing can be seen.
// The line across the slope still ends on the ground's border, where the slope turns over.
TEST(PlaneSections, OfASlopeEndOnTheBorderOfLevelGround) {
  const TestModel m(1);
  constexpr double kTurn = 43;
  VekMathGridOfPoints poles(8, 9);
  // Poles up to i = 3 have the height 0, so the patches with u from 0 to 1 are level. Beyond them
  // the height is a function of u times (y - 43) / 10, and a spline reproduces such a linear
  // factor exactly: the line sought is y = 43, straight, although 43 is no knot.
  for (int i = 0; i < 8; ++i)
    for (int j = 0; j < 9; ++j) poles(i, j) = VekMathPoint(30 * i, 10 * j, std::max(i - 3, 0) * (10 * j - kTurn) / 10);
  VekSurface* const ground = m.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3, 4, 5}),
                                                           MakeKnots(3, {0, 1, 2, 3, 4, 5, 6}), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(-50, -50, 300, 100, plane->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, plane, ground, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  const VekEdgeCurve* const edge = op->GetEdgeCurve();
  const VekMathPoint a = edge->EvalPoint(edge->GetStartLimit()), b = edge->EvalPoint(edge->GetEndLimit());
  // The x of the poles depends on i alone, so the 3 given for v is arbitrary. At u = 1 x is 30 / 4
  // + 60 * 7 / 12 + 90 / 6 = 57.5, where the level patches end. The minimum is taken because the
  // curve may run either way.
  EXPECT_NEAR(std::min(a[0], b[0]), ground->EvalPoint(ground->CreateParam(1, 3))[0], 1e-6);
  EXPECT_NEAR(a[1], kTurn, 1e-5);
  EXPECT_NEAR(b[1], kTurn, 1e-5);
}

// Heights are products of two rows of whole numbers. Where one of these splines is 0 the surface meets the plane in a
// straight line, and passes it or only touches it there; lines are cut where they cross.
TEST(PlaneSections, OfProductsAreStraightLines) {
  const TestModel m(1);
  // The u and v splines have the degrees degree and onV. If they are 0 at a and b places inside,
  // and nothing else cuts the lines, there are a (b + 1) + b (a + 1) curves. In the third case u
  // is 0 at x = 5, and v crosses 0 at y = 15 and touches it at y = 17.5: 3 + 4 = 7 curves with a
  // length of 30 + 2 * 10 = 50.
  const struct {
    std::vector<int> u, v;
    int degree, onV, points, curves;
    double length;
  } cases[] = {{{1, -1, 1}, {1, 1, 1}, 2, 2, 0, 1, 20},
               {{1, -1, 1}, {1, -2, 0, 1}, 2, 1, 0, 8, 70},  // the contact crosses a line and two creases
               {{1, -1}, {-147, 119, -95, 75}, 1, 3, 0, 7, 50},
               {{1, 0, -2, 0}, {0, 0, 1, 0, 0}, 3, 3, 0, 6, 140},
               {{2, 0, -1, 0, 1, 2, -1}, {1, -2, -1, 2}, 3, 3, 0, 17, 210}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.curves);
    VekMathGridOfPoints poles(static_cast<int>(c.u.size()), static_cast<int>(c.v.size()));
    std::vector<double> knots[2];
    for (int i = 0; i < static_cast<int>(c.u.size()); ++i)
      for (int j = 0; j < static_cast<int>(c.v.size()); ++j)
        poles(i, j) = VekMathPoint(10 * i, 10 * j, c.u[static_cast<size_t>(i)] * c.v[static_cast<size_t>(j)]);
    for (int i = 0; i <= static_cast<int>(c.u.size()) - c.degree; ++i) knots[0].push_back(i);
    for (int i = 0; i <= static_cast<int>(c.v.size()) - c.onV; ++i) knots[1].push_back(i);
    VekSurface* const surface =
        m.factory->CreateNurbsSurface(MakeKnots(c.degree, knots[0]), MakeKnots(c.onV, knots[1]), 0, poles, nullptr);
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(-50, -50, 100, 100, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, surface, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    // The count alone would accept a line that is cut too early or told twice in part. The sum of
    // the lengths, known from the straight lines, does not.
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, c.length, 2e-3);
  }
}

// Patches of unequal length are no reason for a curve to sway. The ground is x x (1 + x / 60) - y y, and touches the
// plane where both lines cross.
TEST(PlaneSections, OfASaddleAreSmoothAcrossUnevenPatches) {
  const TestModel m(0.01);
  const std::vector<double> knots[2] = {{-20, -14, 3, 5, 20}, {-20, -1, 19, 20}};
  // The control points are calculated and not sampled, so that the cubic spline is the polynomial
  // itself, whatever the knots are. Sampled heights would give another surface that no longer has
  // its saddle at the origin.
  std::vector<VekMathPoint> blossoms[2];  // of t, t t and t t t
  for (const int d : {0, 1}) {
    std::vector<double> flat = knots[d];
    // The ends are repeated to three, so that any three neighbours belong to one control point of
    // a cubic. Five knots become nine values and seven control points.
    flat.insert(flat.begin(), 2, flat.front()), flat.insert(flat.end(), 2, flat.back());
    for (size_t i = 2; i < flat.size(); ++i) {
      const double a = flat[i - 2], b = flat[i - 1], c = flat[i];
      // The mean values of one, two and three factors. For the knots -20, -20, -14 they are -18,
      // (400 + 280 + 280) / 3 = 320 and -5600.
      blossoms[d].emplace_back((a + b + c) / 3, (a * b + b * c + c * a) / 3, a * b * c);
    }
  }
  VekMathGridOfPoints poles(static_cast<int>(blossoms[0].size()), static_cast<int>(blossoms[1].size()));
  for (size_t i = 0; i < blossoms[0].size(); ++i)
    for (size_t j = 0; j < blossoms[1].size(); ++j) {
      const VekMathPoint &u = blossoms[0][i], &v = blossoms[1][j];
      poles(static_cast<int>(i), static_cast<int>(j)) = VekMathPoint(u[0], v[0], u[1] + u[2] / 60 - v[1]);
    }
  VekSurface* const saddle =
      m.factory->CreateNurbsSurface(MakeKnots(3, knots[0]), MakeKnots(3, knots[1]), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, saddle, plane, VekSkillRunNow));
  // The two lines y = x sqrt(1 + x / 60) and y = -x sqrt(1 + x / 60) are cut where they cross, at
  // the origin, and make four curves.
  EXPECT_EQ(op->GetNumberOfCurves(), 4);
  while (op->NextCurve()) {
    // The curve on the saddle is evaluated, so its places are exactly on the saddle and their
    // height shows how far it sways out of the plane. Steps of 0.002 also look between the ends of
    // its arcs.
    const VekPCurve* const curve = op->GetPCurve(saddle);
    for (double share = 0; share <= 1; share += 0.002) {
      VekCrvParam at;
      at.SetParam(share, curve->GetLimits());
      const VekMathPoint place = curve->EvalPoint(at);
      EXPECT_NEAR(place[2], 0, 1e-5) << place[0];
    }
  }
}

// Where lines and corners join, a wall changes the speed of its parameters within a slim patch. That is no way back.
TEST(PlaneSections, RunForwardsOverSlimPatches) {
  const TestModel m;
  for (const double slim : {0.002, 0.004, 0.006, 0.01})
    for (const double speed : {0.2, 0.5, 3., 8.}) {
      SCOPED_TRACE(testing::Message() << slim << ", " << speed);
      const std::vector<double> knots = {0, 10, 10 + slim, 20};
      const double middle = 10 + 0.5 * slim, end = middle + speed * (20 - middle);
      // Up to the middle of the slim patch the poles stand where x equals the parameter; behind it
      // their distances are multiplied by speed. So x grows at rate 1 in the first patch and at
      // rate speed in the last, and the whole change falls within slim. For slim 0.01 and speed
      // 0.5 middle is 10.005 and end 15.0025.
      const double places[] = {0, 5, middle, middle + speed * (0.5 * (knots[2] + 20) - middle), end};
      VekMathGridOfPoints poles(5, 2);
      for (int i = 0; i < 5; ++i)
        for (const int j : {0, 1}) poles(i, j) = VekMathPoint(places[i], 0, j * end);
      VekSurface* const wall =
          m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(1, {0, end}), 0, poles, nullptr);
      // The plane holds the directions (3, 0, 1) and y and cuts the flat wall in z = x / 3, from
      // its corner to (end, 0, end / 3).
      VekPlane* const plane =
          m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(3, 0, 1), VekMathVector(0, 1, 0)));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, wall, plane, VekSkillRunNow));
      ASSERT_EQ(op->GetNumberOfCurves(), 1);
      op->NextCurve();
      // A curve that turned back within the slim patch would cover a part twice, which shows as
      // extra length.
      EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
                  std::hypot(end, end / 3), 1e-4);
    }
}

// A contour is closed, and has no end of its own inside the limits of the plane.
TEST(PlaneSections, OfAHillEndAtTheLimitsOfThePlane) {
  const TestModel m(1);
  VekMathGridOfPoints poles(9, 9);
  for (int i = 0; i < 9; ++i)
    for (int j = 0; j < 9; ++j) {
      const double x = 10 * (i - 4), y = 10 * (j - 4);
      poles(i, j) = VekMathPoint(x, y, 20 - 0.05 * x * x - 0.06 * y * y);
    }
  const VekKnotVector knots = MakeKnots(3, {0, 1, 2, 3, 4, 5, 6});
  VekSurface* const hill = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  // The contour goes once around the origin. Half of the plane, such as x from 0 to 50, leaves one
  // open piece of it; a strip such as x from 7 to 7.2 meets it above and below, which makes two; a
  // strip that is cut off at x = 0 as well meets it once. An additional end within the limits
  // would raise the count.
  const struct {
    double lowX, lowY, highX, highY;
    int curves;
  } cases[] = {{0, -50, 50, 50, 1},    {-50, -50, 50, 0, 1}, {-50, 3, 50, 50, 1},
               {-50, -10, 7, 10, 1},   {7, -50, 7.2, 50, 2},  // a strip that is narrower than the steps along a contour
               {-50, 11, 50, 11.1, 2}, {-50, 11, 0, 11.1, 1}};
  for (const auto& [lowX, lowY, highX, highY, curves] : cases) {
    SCOPED_TRACE(testing::Message() << lowX << ", " << lowY);
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(lowX, lowY, highX, highY, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, hill, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), curves);
  }
}

// A crest that runs across its patches touches planes in one line, also where it keeps off them or rises above them by
// less than can be seen. Farther down it is cut in two.
TEST(PlaneSections, OfACrestAcrossItsPatchesAreOneLine) {
  const TestModel m(1);
  // A uniform cubic spline lies off its poles: with poles at the squares of whole numbers it is
  // larger than the square by 1/3. For the two directions this adds kBend * kStep^2 * (1 +
  // kSlope^2) / 3 = 0.005 * 100 * 1.09 / 3 = 0.1817, by which the crest is below 0.
  constexpr double kStep = 10, kBend = 0.005, kSlope = 0.3, kTop = -kBend * kStep * kStep * (1 + kSlope * kSlope) / 3;
  VekMathGridOfPoints poles(13, 13);
  for (int i = 0; i < 13; ++i)
    for (int j = 0; j < 13; ++j) {
      const double across = kStep * (i - 6 + kSlope * (j - 6));
      poles(i, j) = VekMathPoint(kStep * i, kStep * j, -kBend * across * across);
    }
  const VekKnotVector knots = MakeKnots(3, {0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100});
  VekSurface* const ridge = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  // The limits leave out the two outer patches on each side. Only within them are the knots even
  // around each pole involved, as the formula of kTop needs it.
  ridge->SetLimits(VekSurLimits(20, 20, 80, 80, ridge->GetParamReference()));  // a parabola there
  // A plane that is lower by d cuts the parabola at across = sqrt(d / kBend) on both sides. For
  // 1e-4 this is 0.14 and the lines are still told as one, for 2e-4 it is 0.2 and there are two.
  // Positive values put the plane above the crest, but within the resolution.
  for (const auto& [above, curves] : {std::pair(0., 1), {1e-4, 1}, {5e-4, 1}, {-5e-6, 1}, {-1e-4, 1}, {-2e-4, 2}}) {
    SCOPED_TRACE(above);
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, kTop + above), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ridge, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    EXPECT_EQ(op->GetNumberOfCurves(), curves);
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> measured(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      // The crest follows across = 0, so x goes back by 0.3 for each metre of y. Over the 60 m
      // between the limits this makes 60 * 1.044 = 62.64. Where there are two lines, either must
      // have that length.
      EXPECT_NEAR(measured->GetLength(), 60 * std::hypot(1, kSlope), 0.01);
    }
  }
}

// A crest that runs diagonally across its patches has a hump at each corner, a few resolutions high. The plane on their
// tops touches each one in a single place.
TEST(PlaneSections, OfARippledCrestAreItsTops) {
  const TestModel m(1);
  constexpr int kPoles = 15;
  constexpr double kStep = 30;
  VekMathGridOfPoints poles(kPoles, kPoles);
  std::vector<double> breaks;
  // The height depends on i - j alone and is greatest for i = j, so the crest follows the diagonal
  // and passes the corners of the patches, while between them it sinks a little.
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j) poles(i, j) = VekMathPoint(kStep * i, kStep * j, 12 * std::cos(0.45 * (i - j)));
  for (int i = 0; i <= kPoles - 3; ++i) breaks.push_back(kStep * i);
  VekSurface* const ground =
      m.factory->CreateNurbsSurface(MakeKnots(3, breaks), MakeKnots(3, breaks), 0, poles, nullptr);
  ground->SetLimits(VekSurLimits(80, 80, 280, 280, ground->GetParamReference()));  // away from the borders
  // Parameter (180, 180) is a corner of four patches in the middle of the limits, so one of the
  // humps is there and its height is that of the others.
  const double top = ground->EvalPoint(ground->CreateParam(180, 180))[2];
  for (const double above : {0., 3e-4}) {
    SCOPED_TRACE(above);
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(0, 0, top + above), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ground, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    // The knots are multiples of 30. Between 80 and 280 there are 90, 120, 150, 180, 210, 240 and
    // 270, which gives seven corners on the diagonal.
    EXPECT_EQ(op->GetNumberOfPoints(), 7);
    // Away from the borders x is u + 30, so the corners of the patches have whole multiples of
    // kStep as x and y. The remainder is the signed distance to the nearest one; a point that had
    // slid along the flat crest would be found here.
    for (op->BeginningPoint(); op->NextPoint();) {
      VekSurParam own, other;
      op->GetSurParam(own, other);
      const VekMathPoint place = ground->EvalPoint(own);
      for (const int k : {0, 1}) EXPECT_NEAR(std::remainder(place[k], kStep), 0, 0.01);
    }
  }
}

// A groove that reaches the plane just where its patches meet: nowhere does a patch have both sides of the plane.
TEST(PlaneSections, OfAGrooveRunAlongItsPatches) {
  const TestModel m(1);
  VekMathGridOfPoints poles(7, 2);
  // The heights are 6, 4, 2, 0, 2, 4, 6. Where two quadratic patches meet, the surface has the
  // mean of two neighbouring poles, so it has the height 1 at the knots 2 and 3. The patch between
  // them sinks to 0.5 and the others stay above 1: a search for changes of sign within a patch
  // finds nothing, yet there are two lines.
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, std::abs(2 * i - 6));
  VekSurface* const groove =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4, 5}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(-50, -50, 100, 50, plane->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, groove, plane, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 2);
}

// A twisted sheet lies in the plane along two straight lines that cross. Four curves end there, also where it is the
// middle of the patch: each of its quarters then has one side of the plane only.
TEST(PlaneSections, OfATwistedSheetEndWhereTheyCross) {
  const TestModel m(1);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
  // The height is 0.1 (x - crossing) (y - crossing), and both factors are 0 at the crossing. In a
  // patch of 16 by 16, 8 is its middle, where halving the patch puts both lines on the borders of
  // the quarters; 4 and 5 are off the middle.
  for (const double crossing : {8., 4., 5.}) {
    SCOPED_TRACE(crossing);
    VekMathGridOfPoints poles(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1})
        poles(i, j) = VekMathPoint(16 * i, 16 * j, 0.1 * (16 * i - crossing) * (16 * j - crossing));
    VekSurface* const sheet =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, sheet, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 4);
  }
}

// Roofs over whole metres, with creases at all ridges and valleys. Curves end where they cross one, but run on along
// it; a ridge in the plane is one curve, and the top of a round one a point.
TEST(PlaneSections, OfRoofsEndAtTheirCreases) {
  const TestModel m(1);
  // The surface has the height along(x) * across(y). Across it is of degree 1 with a knot at each
  // pole, so there is a crease at each inner one; along it a degree of 2 makes it round. The
  // factory belongs to m, which must outlive what is built.
  const auto build = [&](int degree, const std::vector<double>& along, const std::vector<double>& across) {
    const int n[2] = {static_cast<int>(along.size()), static_cast<int>(across.size())};
    VekMathGridOfPoints poles(n[0], n[1]);
    std::vector<double> knots[2];
    for (int i = 0; i < n[0]; ++i)
      for (int j = 0; j < n[1]; ++j)
        poles(i, j) = VekMathPoint(10 * i, 10 * j, along[static_cast<size_t>(i)] * across[static_cast<size_t>(j)]);
    for (int i = 0; i <= n[0] - degree; ++i) knots[0].push_back(10 * i);
    for (int j = 0; j < n[1]; ++j) knots[1].push_back(10 * j);
    return m.factory->CreateNurbsSurface(MakeKnots(degree, knots[0]), MakeKnots(1, knots[1]), 0, poles, nullptr);
  };
  VekSurface *const roofs = build(1, {1, 1, 1, 1}, {0, 4, 0, 4, 0}), *const dome = build(2, {0, 4, 0}, {0, 1, 0}),
                    *const tent = build(1, {0, 4, 0}, {0, 1, 0});
  // The length follows from the drawing. The roofs are 30 long with ridges at y = 10 and 30: the
  // height 2 is met on four slopes, 4 * 30 = 120, and the height 4 on two ridges, 60. The upright
  // plane climbs four slopes of hypot(10, 4) each, cut at the creases between them. The dome rises
  // to half of its pole, 4 * 0.5 = 2.
  const struct {
    const char* name;
    VekSurface* surface;
    VekMathPoint place;
    VekMathVector normal;
    int points, curves;
    double length;
  } cases[] = {
      {"through the slopes", roofs, {0, 0, 2}, {0, 0, 1}, 0, 4, 120},
      {"along the ridges", roofs, {0, 0, 4}, {0, 0, 1}, 0, 2, 60},
      {"upright across the ridges", roofs, {15, 0, 0}, {1, 0, 0}, 0, 4, 4 * std::hypot(10, 4)},
      {"on the dome", dome, {0, 0, 2}, {0, 0, 1}, 1, 0, 0},
      {"on the tip of a tent", tent, {0, 0, 4}, {0, 0, 1}, 1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(c.place, c.normal));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.surface, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, c.length, 2e-3);
  }
}

// Surfaces turned from a profile, as other systems write them: planes through their axis, their seams and their poles,
// and beside them. Each curve is told once, whole, and with no point beside it.
TEST(PlaneSections, OfTurnedFreeFormsMeetTheirSeamsOnce) {
  const double h = std::sqrt(0.5), pi = std::acos(-1.);
  // Profiles of a half circle of radius 10 that begins and ends on the axis, and of a full circle
  // of radius 10 around radius 20. The first closes to a ball with two poles, the second to a ring
  // with a waist of radius 10 and an outer radius of 30.
  const std::vector<std::array<double, 3>> half = {{0, -10, 1}, {10, -10, h}, {10, 0, 1}, {10, 10, h}, {0, 10, 1}},
                                           circle = {{30, 0, 1},   {30, 10, h},  {20, 10, 1},  {10, 10, h}, {10, 0, 1},
                                                     {10, -10, h}, {20, -10, 1}, {30, -10, h}, {30, 0, 1}};
  const TestModel m(1);
  VekSurface *const ball = MakeTurned(m.factory, VekMathAxis(), half), *const ring =
                                                                           MakeTurned(m.factory, VekMathAxis(), circle);
  struct Case {
    VekSurface* surface;
    double angle, away;  // of an upright plane
    int points, curves;
    double length;
  };
  // The plane 10 away from the axis touches the ring at its waist and cuts it as well; the one 30
  // away just touches the outside, in one point.
  std::vector<Case> cases = {{ring, 0, 10, 0, 4, 148.3235}, {ring, 90, 10, 0, 4, 148.3235}, {ring, 180, 30, 1, 0, 0}};
  for (int angle = 0; angle < 360; angle += 45)
    cases.push_back({ball, 1. * angle, 0, 0, 2, 20 * pi}), cases.push_back({ring, 1. * angle, 0, 0, 2, 40 * pi});
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << (c.surface == ball ? "ball at " : "ring at ") << c.angle << ", " << c.away);
    const VekMathVector normal(std::cos(c.angle * pi / 180), std::sin(c.angle * pi / 180), 0);
    // The origin is the foot point on the axis' normal and the directions are level and upright,
    // so the limits reach 50 to all four sides of it. This is beyond the outer radius of 30.
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint() + c.away * normal, normal ^ VekMathVector(0, 0, 1), VekMathVector(0, 0, 1)));
    plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.surface, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, c.length, 1e-2);
  }
}

// Measures the curvature, the norm of way ^ bend divided by the third power of the speed. This
// does not depend on how fast the parameter runs, so arcs of different speed can be compared. For
// a radius of 20 it must be 0.05 within a tenth of that.
static void ExpectCircle(const VekEdgeCurve* edge, double radius) {
  // Arcs are counted from 1. The shares 0 and 1 matter most: the second derivative is taken from
  // inside either arc where two of them join, and a bend that was forced there shows at once.
  for (int arc = 1; arc <= edge->GetNumberOfArcs(); ++arc)
    for (const double share : {0., 0.3, 0.6, 1.}) {
      VekCrvLimits limits;
      edge->GetArcLimits(arc, limits);
      VekCrvParam at;
      at.SetParam(share, limits);
      VekMathVector way, bend;
      edge->Eval(at, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &way, &bend);
      EXPECT_NEAR((way ^ bend).Norm() / std::pow(way.Norm(), 3), 1 / radius, 0.1 / radius) << arc;
    }
}

// Upright, of four arcs with these angles in degrees.
static VekSurface* MakeImportedPipe(VekGeoFactory* factory, const std::vector<double>& angles, double radius) {
  // Needs four angles below 180 degrees that add up to 360; otherwise the last place misses the
  // first and the pipe stays open. The four arcs have parameter ranges of the same length, so arcs
  // of unequal angle are passed at unequal speed.
  VekMathGridOfPoints poles(9, 2);
  std::vector<double> weights;
  for (const int j : {0, 1}) {
    double angle = 0;
    for (int i = 0; i < 9; ++i) {
      // Places with even i lie on the circle. Those between them are where the tangents meet,
      // farther out by 1 / cos(half) and with the weight cos(half): for an arc of 60 degrees and
      // radius 20 this is 23.09 with 0.866. The minimum keeps i = 8, the end of the fourth arc,
      // within angles.
      const double half = 0.5 * angles[static_cast<size_t>(std::min(i / 2, 3))] * VekDegreeToRadian,
                   weight = i % 2 ? std::cos(half) : 1;
      poles(i, j) = VekMathPoint(radius / weight * std::cos(angle), radius / weight * std::sin(angle), 40 * j);
      weights.push_back(weight), angle += half;
    }
  }
  return factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}), MakeKnots(1, {0, 1}), 1, poles,
                                     weights.data());
}

// The arcs of an imported pipe go on at another speed, or at another acceleration at least.
TEST(PlaneSections, AlongAnImportedRimBendEvenly) {
  const TestModel m;
  constexpr double kRadius = 20;
  constexpr int kMostArcs = 44;
  // The pipe begins at z = 0, so the plane meets it along its lower border. The whole curve is
  // thus a border of the surface and not a line through its patches.
  VekPlane* const floor =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // In the first pipe the joints differ from the rest only in how the speed changes; in the second
  // the arcs of 90 and 120 degrees also have different speeds.
  for (const std::vector<double>& angles : {std::vector<double>{90, 90, 90, 90}, {60, 90, 90, 120}}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, floor, MakeImportedPipe(m.factory, angles, kRadius), VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    EXPECT_LE(op->GetEdgeCurve()->GetNumberOfArcs(), kMostArcs);
    ExpectCircle(op->GetEdgeCurve(), kRadius);
  }
}

// The seam of a cone cuts the rim where one of its arcs ends.
TEST(PlaneSections, AlongAnImportedRimMayEndAtAKnot) {
  const TestModel m;
  constexpr double kRadius = 20;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Its radius at z = 0 is that of the pipe, so the two meet along the lower rim. The axis system
  // is turned so that its first direction is y: the seam of the cone is at 90 degrees, where the
  // first arc of the rim ends.
  VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(), y, -x, z), kRadius, 0.5, 0, Vek2PI, -10, 10);
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, cone, MakeImportedPipe(m.factory, {90, 90, 90, 90}, kRadius), VekSkillRunNow));
  // Into how many curves the seam cuts the rim is left open. What counts is that each of them
  // bends like the circle up to its ends.
  EXPECT_GE(op->GetNumberOfCurves(), 1);
  while (op->NextCurve()) ExpectCircle(op->GetEdgeCurve(), kRadius);
}

TEST(PlaneSections, BesideAnImportedPipeHaveOneArc) {
  const TestModel m;
  constexpr double kRadius = 20;
  // The wall touches the pipe along the upright line at 270 degrees. The arcs of the pipe end at
  // 60, 150, 240 and 360 degrees, so this line lies inside the last one and no knot gives a reason
  // to cut it. It is straight, and one arc is enough.
  VekPlane* const wall = m.factory->CreatePlane(
      VekMathPlane(VekMathPoint(0, -kRadius, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, wall, MakeImportedPipe(m.factory, {60, 90, 90, 120}, kRadius), VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  EXPECT_EQ(op->GetEdgeCurve()->GetNumberOfArcs(), 1);
}

// In a pole a line arrives in the direction that it has beside it.
TEST(PlaneSections, BendEvenlyInThePolesOfAnImportedBall) {
  const TestModel m;
  constexpr double kRadius = 25;
  const double corner = std::sqrt(0.5);
  // A half circle from pole to pole, turned around the axis. In a pole the whole row of control
  // points falls into one place, so the derivative around the axis is 0 there and the surface
  // gives no direction for a line that arrives.
  VekSurface* const ball = MakeTurned(
      m.factory, VekMathAxis(),
      {{0, -kRadius, 1}, {kRadius, -kRadius, corner}, {kRadius, 0, 1}, {kRadius, kRadius, corner}, {0, kRadius, 1}});
  for (const double longitude : {0., 0.5, 1., 2.}) {
    const VekMathVector out(std::cos(longitude), std::sin(longitude), 0), up(0, 0, 1);
    // The plane goes through the upper pole at 45 degrees. Its distance from the centre is kRadius
    // * sqrt(0.5) = 17.68, and so is the radius of the circle that it cuts out, which is kRadius *
    // corner below.
    VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, kRadius), up ^ out, out + up));
    // Either surface may be given first; the curve has to bend evenly in both orders.
    for (const bool isSwapped : {false, true}) {
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? plane : ball, isSwapped ? ball : plane, VekSkillRunNow));
      while (op->NextCurve()) ExpectCircle(op->GetEdgeCurve(), kRadius * corner);
    }
  }
}

// The highest degree that a surface may have is too high for its own coefficients.
TEST(PlaneSections, OfTheHighestDegreeAreCut) {
  const TestModel m;
  constexpr int kDegree = 30;
  VekMathGridOfPoints poles(kDegree + 1, 2);
  for (int i = 0; i <= kDegree; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(i, 10 * j, 0.5 * i + j - 7);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(kDegree, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, plane, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
              std::hypot(2, 10), 1e-3);
}

// The side of a slot along a limit of the plane is a line; a post that leans on the limit touches it in one place, also
// where its seam is there.
TEST(PlaneSections, BesideALimitAreLinesOrPlaces) {
  const TestModel m;
  VekMathGridOfPoints poles(7, 2);
  for (const int j : {0, 1}) {
    const double x[] = {-30, -20, -10, 0, 10, 20, 30};
    // Three quadratic pieces with poles at y = 0 but for the first and the last, which are at -20.
    // The middle piece is straight, along y = 0 from x = -10 to 10. The outer ones bend away from
    // there into negative y.
    for (int i = 0; i < 7; ++i) poles(i, j) = VekMathPoint(x[i], i % 6 == 0 ? -20 : 0, 40 * j - 20);
  }
  VekSurface* const slot =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 20, 40, 60}, {2, 2}), MakeKnots(1, {0, 40}), 0, poles, nullptr);
  // The axis is at y = -10 and the radius is 10, so the post touches y = 0 at the origin. The
  // first direction of its axis system is where the seam is: with (0, 1, 0) it falls on the place
  // of contact.
  const auto makePost = [&](const VekMathVector& seam) {
    return m.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(0, -10, 0), seam, VekMathVector(0, 0, 1) ^ seam, VekMathVector(0, 0, 1)), 10, -20, 20,
        0, Vek2PI);
  };
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // The plane begins at y = 0, so the slot and the post have nothing but their outermost line or
  // place in common with it.
  plane->SetLimits(VekSurLimits(-100, 0, 100, 100, plane->GetParamReference()));
  const struct {
    const char* name;
    VekSurface* surface;
    double length;
  } cases[] = {
      {"slot", slot, 20}, {"post", makePost({1, 0, 0}), 0}, {"post with its seam there", makePost({0, 1, 0}), 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.surface, plane, VekSkillRunNow));
    // A case without length expects a single point, one with length a single curve.
    EXPECT_EQ(op->GetNumberOfPoints(), c.length > 0 ? 0 : 1);
    EXPECT_EQ(op->GetNumberOfCurves(), c.length > 0 ? 1 : 0);
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    // Beyond x = 10 + 20 t the side is at y = -20 t^2. At 0.05 past the end it is just 1.25e-4
    // away from the limit, so where the line ends depends on the tolerance.
    constexpr double kRounded = 0.1;  // the ends of the slot leave the limit slowly
    EXPECT_NEAR(length, c.length, kRounded);
  }
}

// Near the top of a ring its tangent plane leaves it slowly along the ring, but still touches it in one place.
TEST(PlaneSections, OfARingByItsTangentPlaneAreSinglePlaces) {
  const TestModel m;
  constexpr double kRadius = 20, kTube = 5, kLongitude = 0.7;
  VekSurface* const ring = m.factory->CreateTorus(VekMathAxis(), kRadius, 0, Vek2PI, kTube, 0, Vek2PI);
  // At 90 and -90 degrees the plane would touch the ring along a whole circle, so the latitudes
  // stop 5 degrees before. At 85 degrees the curvature along the ring is cos 85 / (20 + 5 cos 85)
  // = 0.0043: after 1 unit the surface is only about 0.002 away from the plane.
  for (int latitude = -85; latitude <= 85; latitude += 5) {
    const double angle = latitude * VekPI / 180;
    const VekMathVector out(std::cos(kLongitude), std::sin(kLongitude), 0), up(0, 0, 1);
    const VekMathVector normal = out * std::cos(angle) + up * std::sin(angle), along = up ^ out;
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint() + kRadius * out + kTube * normal, along, normal ^ along));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ring, plane, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 1) << latitude;
    EXPECT_EQ(op->GetNumberOfCurves(), 0) << latitude;
  }
}

// Surfaces that are no free forms themselves are cut in the same way.
TEST(PlaneSections, OfDrawnAndTurnedProfilesAreWhole) {
  const TestModel m(1);
  // One polynomial piece through the x, z plane whose degree follows from the number of places:
  // three give a parabola, four a cubic. Its parameter goes from 0 to 20.
  const auto draw = [&](const std::vector<std::array<double, 2>>& places) {  // in x and z
    VekMathSetOfPoints poles(static_cast<int>(places.size()));
    for (size_t i = 0; i < places.size(); ++i)
      poles.Set(static_cast<int>(i), VekMathPoint(places[i][0], 0, places[i][1]));
    return m.factory->CreateNurbsCurve(MakeKnots(static_cast<int>(places.size()) - 1, {0, 20}), 0, poles, nullptr);
  };
  const auto turn = [&](VekCurve* profile) {
    return m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  };
  // The factor x crosses the ground at 0 and the square touches it at 10, without a change of
  // sign. Drawn out over 500 along y this makes two lines of 500 each, of which one is a mere
  // contact.
  VekCurve* const wave = draw({{-5, -22.5}, {5. / 3, 27.5}, {25. / 3, -95. / 6}, {15, 7.5}});  // x (x - 10)^2 / 50
  VekSurface* const rail =
      m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(VekMathVector(0, 1, 0)), 0, 500);
  // The bowl is z = x^2 / 40 out to a radius of 20. It is level on the axis, so the ground touches
  // it in one point, and its half section is 22.956 long, twice that being 45.9117. The funnel is
  // the same curve moved out by 10, so that it has a rim there instead of a pole.
  VekSurface *const bowl = turn(draw({{0, 0}, {10, 0}, {20, 10}})), *const funnel =
                                                                        turn(draw({{10, 0}, {20, 0}, {30, 10}}));
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Both ends of its profile are one pole.
  VekSurface* const bead =
      turn(m.factory->CreateCircle(10, VekMathPlane(VekMathPoint(10, 0, 0), -1 * x, z), 0, Vek2PI));
  const struct {
    const char* name;
    VekSurface* surface;
    VekMathPlane plane;
    int points, curves;
    double length;
  } cases[] = {
      {"bowl on the ground", bowl, {VekMathPoint(), x, y}, 1, 0, 0},
      {"bowl cut through its middle", bowl, {VekMathPoint(), x, z}, 0, 2, 45.9117},
      {"funnel cut where its rim begins", funnel, {VekMathPoint(0, 10, 0), x, z}, 0, 1, 61.9999},
      {"bead cut through its axis", bead, {VekMathPoint(), x + y, z}, 0, 2, 40 * VekPI},
      {"rail that touches and crosses the ground", rail, {VekMathPoint(), x, y}, 0, 2, 1000},
  };
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(c.name);
      VekSurface* const plane = m.factory->CreatePlane(c.plane);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? plane : c.surface, isSwapped ? c.surface : plane, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_NEAR(length, c.length, 1e-2);
    }
}

// A rack, imported as a free form, is cut on a slant. The curve turns at the edges of the teeth, which the import has
// rounded by a hair: there its places lie so close together that rounding makes some of them one.
TEST(PlaneSections, OfImportedRacksAreWhole) {
  const TestModel m(1);
  constexpr int kTeeth = 4;
  // The outline of one tooth takes 10: 3 on the floor, a flank up to 5 over a width of 1, 4 on the
  // top, a flank down and 1 on the floor, which the first corner of the next tooth closes. The
  // last corner closes the last tooth.
  std::vector<VekMathPoint> corners;
  for (int i = 0; i < kTeeth; ++i)
    for (const auto& [x, z] : {std::pair(0, 0), {3, 0}, {4, 5}, {8, 5}, {9, 0}}) corners.emplace_back(10 * i + x, 0, z);
  corners.emplace_back(10 * kTeeth, 0, 0);
  const int pieces = static_cast<int>(corners.size()) - 1;
  VekMathSetOfPoints poles(2 * pieces + 1);
  std::vector<double> knots = {0};
  poles.Set(0, corners[0]);
  for (int i = 0; i < pieces; ++i) {
    const VekMathVector side = corners[static_cast<size_t>(i) + 1] - corners[static_cast<size_t>(i)];
    // Each side is a quadratic piece with its middle pole halfway, which keeps it straight. The
    // inner knots are doubled, so the pieces share only their end points and the corners stay
    // sharp. The knots add up the lengths of the sides.
    poles.Set(2 * i + 1, corners[static_cast<size_t>(i)] + 0.5 * side),
        poles.Set(2 * i + 2, corners[static_cast<size_t>(i) + 1]);
    knots.push_back(knots.back() + side.Norm());
  }
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(2, knots, std::vector<int>(knots.size() - 2, 2)), 0, poles, nullptr);
  // The cut lies where y = 2.5 - z, between -2.5 and 2.5, well inside each of these widths. The
  // expected length is therefore the same for all of them; only the size of the imported surface
  // changes.
  for (const double half : {20., 30., 40., 50., 60., 70., 80.}) {
    const VekSurface* const rack = m.factory->CreateTabulatedCylinder(
        profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, 1, 0)), -half, half);
    const VekSurLimits limits = rack->GetLimits();
    VekSurface* const imported =
        VekMathNurbsBipar(rack, &limits, rack->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekSurface* const slope = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 2.5), VekMathVector(0, 1, 1)));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, imported, slope, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      VekEdgeCurve* const edge = op->GetEdgeCurve();
      ASSERT_NE(edge, nullptr);
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
    }
    // For one tooth the floor and the top give 3 + 4 + 1 = 8. On a flank x changes by 1, z by 5
    // and, along the slant, y by 5 as well, which makes sqrt(51). A piece that is lost at an edge
    // of a tooth would be missing here.
    EXPECT_NEAR(length, kTeeth * (8 + 2 * std::sqrt(51.)), 0.01) << half;
  }
}

// An imported solid has the sections of the solid that it really is: also where a plane passes a pole on a slant or
// misses it by a hair, touches a border, a ruling or the waist of a ring, and cuts a long pipe nearly along its axis.
TEST(PlaneSections, OfImportedSolidsAreThoseOfTheSolids) {
  const double h = std::sqrt(0.5), pi = std::acos(-1.);
  // With an angle of 1 the same scenes are turned around a line that is parallel to no axis, so
  // that coordinates that were 0 or whole are rounded. The answers must not change by it.
  for (const double angle : {0., 1.}) {
    const TestModel m(1);
    const VekMathTransformation turn(angle, VekMathLine(VekMathPoint(10, -30, 7), VekMathVector(3, -2, 1)));
    const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathAxis axis(turn * VekMathPoint(), x, y, z);
    const auto import = [&](const std::vector<std::array<double, 3>>& profile) {
      return MakeTurned(m.factory, axis, profile);
    };
    struct Cut {
      VekMathPoint place;
      VekMathVector normal;
    };
    struct Solid {
      VekSurface *own, *imported;
      std::vector<Cut> cuts;
    };
    // Each solid is built by its own constructor and once more as a turned free form; both must
    // describe the same surface with the same limits. A cone takes its limits along the slope: 10
    // / h on the slope of 45 degrees is a rise of 10, from radius 10 to 20, as in the profile
    // beside it.
    const std::vector<Solid> solids = {
        {m.factory->CreateSphere(axis, 10),
         import({{0, -10, 1}, {10, -10, h}, {10, 0, 1}, {10, 10, h}, {0, 10, 1}}),
         {{{0, 0, 10}, {1, 0, 1}}, {{0, 0, 10}, {1, 1, 1}}, {{0, 0, 10}, {0, 0, 1}}, {{0, 0, 0}, {3, 4, 0}}}},
        {m.factory->CreateCylinder(axis, 10, 0, 3000, 0, 2 * pi),
         import({{10, 0, 1}, {10, 3000, 1}}),
         {{{0, 0, 10}, {1, 1, 1}}, {{10, 0, 0}, {1, 0, 0}}, {{0, 0, 1500}, {1, 2, 0.02}}}},
        {m.factory->CreateCone(axis, 10, pi / 4, 0, 2 * pi, 0, 10 / h),
         import({{10, 0, 1}, {20, 10, 1}}),
         {{{0, 10, 0}, {0, 1, 0}}, {{0, 0, -10}, {1, 0, -1}}, {{0, 0, -10}, {1, 0, 0}}}},
        {m.factory->CreateCone(axis, 30, pi / 4, 0, 2 * pi, -30 / h, 0),  // with its tip
         import({{0, -30, 1}, {30, 0, 1}}),
         {{{0, 0, 0}, {1, 1, 0}}, {{2e-4, 0, 0}, {1, 0, 0}}, {{0, 0, -30}, {1, 1, -std::sqrt(2)}}}},
        {m.factory->CreateTorus(axis, 20, 0, 2 * pi, 10, 0, 2 * pi),
         import({{30, 0, 1},
                 {30, 10, h},
                 {20, 10, 1},
                 {10, 10, h},
                 {10, 0, 1},
                 {10, -10, h},
                 {20, -10, 1},
                 {30, -10, h},
                 {30, 0, 1}}),
         {{{6, 8, 0}, {3, 4, 0}}, {{0, 0, 10}, {0, 0, 1}}, {{0, 0, 10}, {0, 1, 1}}}}};
    for (size_t i = 0; i < solids.size(); ++i)
      for (size_t k = 0; k < solids[i].cuts.size(); ++k) {
        SCOPED_TRACE(testing::Message() << "solid " << i << ", cut " << k << ", turned by " << angle);
        const Cut& cut = solids[i].cuts[k];
        // The cuts are written in the coordinates of the solid before it is turned. Place and
        // normal go through the same transformation as the axis, so they keep their position to
        // it.
        VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(turn * cut.place, turn * cut.normal));
        // Returns the number of points, the number of curves and the total length. All are doubles
        // so that they fit into one array.
        const auto ask = [&](VekSurface* first, VekSurface* second) {
          const std::unique_ptr<VekIntersectionSurSur> op(
              VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
          double length = 0;
          while (op->NextCurve())
            length +=
                std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
          return std::array<double, 3>{1. * op->GetNumberOfPoints(), 1. * op->GetNumberOfCurves(), length};
        };
        // The answer for the solid itself is the standard, so none is written down with the cuts.
        // The free form is asked in both orders, as the operator may treat its first and its
        // second surface differently.
        const auto [points, curves, length] = ask(solids[i].own, plane);
        for (const auto& found : {ask(solids[i].imported, plane), ask(plane, solids[i].imported)}) {
          EXPECT_EQ(found[0], points);
          EXPECT_EQ(found[1], curves);
          EXPECT_NEAR(found[2], length, 2e-3);
        }
      }
  }
}

// A disc of one patch has no normal in its corners: where two sides meet there, they have one direction.
TEST(PlaneSections, MeetDiscsInTheirCornersAndBesideThem) {
  const TestModel m;
  struct Case {
    const char* name;
    double radius, behind;  // the angle from a corner of the disc to a place of its rim
    double pipe, slope;     // a pipe that touches it there from inside, or a wall that begins there, at an angle to it
    double moved;           // outwards
    int points, curves;
    double length;
  };
  // Some of the lengths traced: a wall at an angle of 0.02 to the rim cuts a chord of 2 * 1000 *
  // sin(0.02). One that is moved inwards by 1e-5 at radius 2000 begins in the middle of its chord,
  // which leaves sqrt(2 * 2000 * 1e-5) = 0.2. A pipe of 250 that looks out of a disc of 500 by
  // 1e-3 is outside for 1 on either side of the place, hence the - 2.
  const Case cases[] = {
      {"wall through the centre", 1709, 0, 0, VekPIBY2, 0, 0, 1, 2 * 1709.},
      {"wall through the centre of a large disc", 12000, 0, 0, VekPIBY2, 0, 0, 1, 2 * 12000.},
      {"wall along the rim", 1000, 0, 0, 0.02, 0, 0, 1, 2000 * std::sin(0.02)},
      {"wall that touches a corner", 3000, 0, 0, 0, 0, 1, 0, 0},
      {"wall that touches the rim beside a corner", 3000, 0.003, 0, 0, 0, 1, 0, 0},
      {"wall that cuts a corner off", 2000, 0, 0, 0, -1e-5, 0, 1, 0.2},
      {"wall that cuts less off", 4000, 0, 0, 0, -1e-5, 1, 0, 0},
      {"pipe in a corner", 2000, 0, 500, 0, 0, 0, 2, 500 * Vek2PI},  // and cut at its seam
      {"pipe at the rim", 5000, 0.5, 500, 0, 0, 0, 1, 500 * Vek2PI},
      {"pipe that looks out of the disc", 500, -0.2, 250, 0, 1e-3, 0, 2, 250 * Vek2PI - 2},
      {"pipe that looks out by a hair", 500, -0.2, 250, 0, 1e-5, 0, 1, 250 * Vek2PI},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    // The corners of the patch are at 45 degrees and the like on the rim, so angle is measured
    // from the one with i = j = 2. With behind = 0 the tool meets the disc right in that corner.
    const double h = std::sqrt(0.5), weights[] = {1, h, 1, h, 1, h, 1, h, 1}, angle = VekPI / 4 + c.behind;
    VekMathGridOfPoints poles(3, 3);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) {
        // The corners lie on the rim at (h, h) times the radius. The poles between them are where
        // the tangents at two corners meet, sqrt(2) times the radius from the centre. In the
        // middle the factors i - 1 and j - 1 are both 0, so far does not matter.
        const double far = (i == 1 || j == 1 ? 2 * h : h) * c.radius;
        poles(i, j) = VekMathPoint((i - 1) * far, (j - 1) * far, 0);
      }
    VekSurface* const disc =
        m.factory->CreateNurbsSurface(MakeKnots(2, {0, c.radius}), MakeKnots(2, {0, c.radius}), 1, poles, weights);
    constexpr double kRounding = 1e-8;
    // Tilts the tool by 1e-8, as rounding may do in a real model. The product of y and z stays 0,
    // so the axis system is still rectangular.
    const VekMathVector out(std::cos(angle), std::sin(angle), 0), x(1, 0, 0), y(0, 1, -kRounding), z(0, kRounding, 1);
    // For a wall, pipe is 0 and this is the place on the rim where it begins. For a pipe it is its
    // centre, so far inside that the pipe touches the rim there from within; moved then pushes it
    // outwards.
    const VekMathPoint place = VekMathPoint() + out * (c.radius + c.moved - c.pipe);
    VekSurface* tool = m.factory->CreatePlane(
        VekMathPlane(place, VekMathVector(-std::sin(angle + c.slope), std::cos(angle + c.slope), 0), z));
    // The wall begins at place and goes 3 radii one way, longer than any chord. With slope 0 it
    // runs along the rim's tangent, with a right angle towards the centre and through it.
    tool->SetLimits(VekSurLimits(0, -100, 3 * c.radius, 100, tool->GetParamReference()));
    if (c.pipe > 0) tool = m.factory->CreateCylinder(VekMathAxis(place, x, y, z), c.pipe, 0, 100, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, disc, tool, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      ASSERT_TRUE(edge);
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
    }
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    EXPECT_NEAR(length, c.length, 0.02);
  }
}

// A scanned pipe: its rings sway by half a resolution. Where a line comes to the seam, rounding does not turn it there.
TEST(PlaneSections, LeadStraightToTheSeamOfAScan) {
  const TestModel m;
  constexpr int kAround = 13;
  // These are the heights at which a cubic with the knots 0 to 4 rises evenly, by 10 for each unit
  // of v. Without the sway the plane at 20 would meet the pipe along v = 2, which is a knot.
  constexpr double kHeights[] = {0, 10. / 3, 10, 20, 30, 110. / 3, 40};
  std::vector<double> knots;
  for (int i = 0; i < kAround - 1; ++i) knots.push_back(i);
  VekSurface* const level =
      m.factory->CreatePlane(VekMathPoint(0, 0, 20), VekMathPoint(1, 0, 20), VekMathPoint(0, 1, 20));
  for (const int scan : {1065, 2019, 2858}) {
    VekMathGridOfPoints poles(kAround + 1, 7);
    for (int i = 0; i <= kAround; ++i)
      for (int j = 0; j < 7; ++j) {
        // The last column of poles repeats the first, sway included, so the pipe closes exactly at
        // its seam although it is not periodic. The first pole has the radius 20 because the
        // surface passes through it; the others stand at 20.3, as the surface stays inside them.
        const int k = i % kAround;
        const double angle = Vek2PI * k / kAround, radius = k == 0 ? 20 : 20.3,
                     sway = 0.0005 * std::sin(1.7 * scan + 12.9898 * k + 78.233 * j);
        poles(i, j) = VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), kHeights[j] + sway);
      }
    VekSurface* const pipe =
        m.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, {0, 1, 2, 3, 4}), 0, poles, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, level, pipe, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    const VekPCurve* const edge = op->GetPCurve(1);
    // The derivative must not shrink to nothing at an end. A curve that stops there or turns back
    // on its last bit would have almost no speed, even though its places are right.
    for (const VekCrvParam& end : {edge->GetStartLimit(), edge->GetEndLimit()})
      EXPECT_GT(edge->EvalFirstDeriv(end).Norm(), 0.1) << scan;
  }
}

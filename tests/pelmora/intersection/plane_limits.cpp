// Sections, and ground that lies in the plane, beyond the limits of both surfaces.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

using Place = std::array<double, 2>;

// Cuts surfaces with planes inside limits and compares points, curves, areas and lengths with
// answers worked out separately. MakeGround builds a sheet that is partly flat and tells which
// cells are; Ask runs an intersection and sums up its result, mostly once for each order of the
// two surfaces. Limits and requests to reach a boundary are set before Run, and results are read
// after it. Lengths of borders count along with those of curves, so a single number shows a piece
// that is lost or reported twice.
constexpr int kCells = 6;
constexpr double kStep = 10;

struct Block {  // of control points
  int low[2], high[2];
  // Both ends belong to the block. A high end beyond the last control point, such as 99, means up
  // to the border, and one below the low end makes the block empty.
  bool Holds(int i, int j) const { return i >= low[0] && i <= high[0] && j >= low[1] && j <= high[1]; }
};

// A sheet on the plane z = 0 that rises where some blocks of its control points do. `isGround`: receives which of its
// cells keep to the plane.
VekSurface* MakeGround(VekGeoFactory* factory, int degree, const std::vector<Block>& hills,
                       bool (&isGround)[kCells][kCells]) {
  // A spline with single inner knots has as many control points per direction as cells plus its
  // degree.
  const int n = kCells + degree;
  const auto isHill = [&](int i, int j) {
    return std::ranges::any_of(hills, [&](const Block& hill) { return hill.Holds(i, j); });
  };
  const auto locate = [&](int i) {  // where a sheet with even cells has its control points
    double sum = 0;
    // Averages the knots that belong to control point i, the clamp standing for the repeated knots
    // at the ends. For degree 2, point 1 gets 10 * (0 + 1) / 2 = 5. With these places the sheet's
    // parameters equal x and y, so its cells are squares of side 10.
    for (int k = 1; k <= degree; ++k) sum += std::clamp(i + k - degree, 0, kCells);
    return kStep * sum / degree;
  };
  VekMathGridOfPoints poles(n, n);
  for (auto& row : isGround) std::ranges::fill(row, true);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) {
      poles(i, j) = VekMathPoint(locate(i), locate(j), isHill(i, j) ? 3 : 0);
      // Control point i shapes the cells from i - degree to i. One raised point lifts the whole
      // inside of each of them, so a cell stays ground only if none of its control points is on a
      // hill. For degree 2, point 3 spoils the cells 1 to 3.
      for (int a = std::max(i - degree, 0); a <= std::min(i, kCells - 1); ++a)
        for (int b = std::max(j - degree, 0); b <= std::min(j, kCells - 1); ++b) isGround[a][b] &= !isHill(i, j);
    }
  std::vector<double> knots;
  for (int i = 0; i <= kCells; ++i) knots.push_back(kStep * i);
  return factory->CreateNurbsSurface(MakeKnots(degree, knots), MakeKnots(degree, knots), 0, poles, nullptr);
}

struct Answer {
  int points, curves, areas;
  double length = 0;  // of all curves and borders
};

// Runs the intersection of both surfaces and gathers counts and total length. The operation is
// created without running, as limits have to be known before Run.
Answer Ask(const TestModel& m, VekSurface* first, VekSurface* second, VekSurLimits* onFirst = nullptr) {
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillUnrun));
  op->SetLimits(onFirst, nullptr), op->Run();
  Answer answer{op->GetNumberOfPoints(), op->GetNumberOfCurves(), op->GetNumberOfSurfaces()};
  // ASSERT_NE returns from its function without a value, which Ask itself could not do. Here it
  // leaves just this lambda, before a null edge is used.
  const auto add = [&](const VekEdgeCurve* edge) {
    ASSERT_NE(edge, nullptr);
    answer.length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
  };
  while (op->NextCurve()) add(op->GetEdgeCurve());
  while (op->NextSurface()) {
    short *sides, onFirst, onSecond;
    const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&sides, &onFirst, &onSecond);
    for (int i = 1; i <= edges.Size(); ++i) add(edges[i]);
    // The start or end of edge i as one walks along the border. An edge whose side is not positive
    // is walked backwards, so its start is at its end limit. The list counts from 1, the sides
    // from 0.
    const auto end = [&](int i, bool isStart) {
      return edges[i]->EvalPoint(isStart == (sides[i - 1] > 0) ? edges[i]->GetStartLimit() : edges[i]->GetEndLimit());
    };
    // The end of each edge has to meet the start of the next one, and i % Size + 1 leads from the
    // last back to the first. A single edge is compared with itself and has to be closed.
    for (int i = 1; i <= edges.Size(); ++i)
      EXPECT_LT(end(i, false).DistanceTo(end(i % edges.Size() + 1, true)), 2e-3) << "the border is open";
  }
  return answer;
}

// The length of a straight line inside a rectangle.
double MeasureInside(const Place& a, const Place& b, const Place& low, const Place& high) {
  // Clips the line against one pair of sides after the other and keeps the share between from and
  // to. From (0, 0) to (10, 10) in the rectangle from (2, 4) to (8, 20), x leaves 0.2 to 0.8 and y
  // leaves 0.4 to 1, together 0.4 of the length 14.14. The line must not be parallel to a side, or
  // the division is by 0.
  double from = 0, to = 1;
  for (const size_t k : {0, 1}) {
    const auto [first, last] = std::minmax({(low[k] - a[k]) / (b[k] - a[k]), (high[k] - a[k]) / (b[k] - a[k])});
    from = std::max(from, first), to = std::min(to, last);
  }
  // A line that passes the rectangle by ends up with to below from, and counts 0.
  return std::max(to - from, 0.) * std::hypot(b[0] - a[0], b[1] - a[1]);
}

}  // namespace

// What lies in both has for its border what the ground's border has inside the limits, and the limits on the ground.
TEST(PlaneLimits, CutGround) {
  std::mt19937 random(1);
  // Scales the 32 bits of the generator to the range from low up to, but not including, high.
  const auto draw = [&](double low, double high) { return std::lerp(low, high, random() / 4294967296.); };
  const TestModel m(1);
  for (int round = 0; round < 150; ++round) {
    SCOPED_TRACE(round);
    // No strip between hills or beside the border is so slim that only a line of it keeps to the plane.
    const int degree = 1 + round % 3, shore = static_cast<int>(draw(0, 3));
    // Draws the first and last control point of a hill along one direction. A hill from a point up
    // to degree already spoils cell 0 and would leave just the line at the border flat, so it is
    // stretched to 0. Likewise one that reaches point kCells - 1 spoils the last cell and is
    // stretched to the far border.
    const auto drawRanks = [&](int least) {
      const int low = static_cast<int>(draw(least, kCells + degree)),
                high = static_cast<int>(draw(low, kCells + degree));
      return std::array{low > degree ? low : 0, high < kCells - 1 ? high : 99};
    };
    // The shore spoils the cells below shore. A hill from point shore + degree + 1 on spoils cells
    // from shore + 1 on, so at least one full row of cells stays flat between them.
    const auto [i, i2] = drawRanks(shore + degree + 1);
    const auto [j, j2] = drawRanks(0);
    bool isGround[kCells][kCells];
    VekSurface* const sheet = MakeGround(m.factory, degree, {{{0, 0}, {shore - 1, 99}}, {{i, j}, {i2, j2}}}, isGround);
    // The plane's own axes are turned.
    const double angle = draw(0.1, 1.4), c = std::cos(angle), s = std::sin(angle), side = round % 2 ? -1 : 1;
    VekPlane* const plane = m.factory->CreatePlane(
        VekMathPlane(VekMathPoint(), VekMathVector(c, s, 0), VekMathVector(-side * s, side * c, 0)));
    const Place low{draw(-20, 60), draw(-60, 40)}, high{low[0] + draw(2, 60), low[1] + draw(2, 60)};
    plane->SetLimits(VekSurLimits(low[0], low[1], high[0], high[1], plane->GetParamReference()));
    // Products with the plane's two axes; toSheet is the inverse. The limits are upright in the
    // plane's coordinates and the cells in the sheet's, so each line is clipped where its
    // rectangle is upright.
    const auto toPlane = [&](double x, double y) { return Place{c * x + s * y, side * (c * y - s * x)}; };
    const auto toSheet = [&](double x, double y) { return Place{c * x - side * s * y, s * x + side * c * y}; };
    const Place corners[] = {toSheet(low[0], low[1]), toSheet(high[0], low[1]), toSheet(high[0], high[1]),
                             toSheet(low[0], high[1])};
    // Cells off the sheet count as not ground, so that the sheet's own border becomes part of the
    // expected one.
    const auto holds = [&](int i, int j) { return i >= 0 && j >= 0 && i < kCells && j < kCells && isGround[i][j]; };
    double length = 0;
    for (int i = 0; i < kCells; ++i)
      for (int j = 0; j < kCells; ++j) {
        if (!isGround[i][j]) continue;
        const double x = kStep * i, y = kStep * j, x2 = x + kStep, y2 = y + kStep;
        const auto add = [&](const Place& a, const Place& b) { length += MeasureInside(a, b, low, high); };
        // A side between two ground cells lies inside the area; one next to anything else is
        // border, as far as it is within the limits.
        if (!holds(i - 1, j)) add(toPlane(x, y), toPlane(x, y2));
        if (!holds(i + 1, j)) add(toPlane(x2, y), toPlane(x2, y2));
        if (!holds(i, j - 1)) add(toPlane(x, y), toPlane(x2, y));
        if (!holds(i, j + 1)) add(toPlane(x, y2), toPlane(x2, y2));
        // The other part of the border: what each ground cell holds of the four sides of the
        // limits. Cells do not overlap, so no piece is counted twice.
        for (size_t k = 0; k < 4; ++k) length += MeasureInside(corners[k], corners[(k + 1) % 4], {x, y}, {x2, y2});
      }
    for (const Answer& answer : {Ask(m, sheet, plane), Ask(m, plane, sheet)}) EXPECT_NEAR(answer.length, length, 1e-2);
  }
}

// Whole numbers: the ground covers the square from (20, 20) to (60, 60), but for the notch over (40, 60) x (40, 60).
TEST(PlaneLimits, MayAdjoinGround) {
  const TestModel m(1);
  bool isGround[kCells][kCells];
  // With degree 1, control point i sits at 10 * i and spoils the cells on both sides of it. The
  // points 0 and 1 thus raise everything below 20, and the points from 5 on, in both directions,
  // raise what lies beyond 40.
  VekSurface* const sheet =
      MakeGround(m.factory, 1, {{{0, 0}, {1, 99}}, {{0, 0}, {99, 1}}, {{5, 5}, {99, 99}}}, isGround);
  const struct {
    const char* name;
    Place low, high;
    int points, curves, areas;
    // Border and curves together. From the notch on, the flat piece of 20 by 20 has a border of
    // 80, and the line y = 40 below the notch, where ground merely adjoins the limits, adds a
    // curve of 20: 100 in all.
    double length;
  } cases[] = {
      {"around all of it", {-9, -9}, {99, 99}, 0, 0, 1, 160},  {"just around it", {20, 20}, {60, 60}, 0, 0, 1, 160},
      {"on the ground", {22, 22}, {38, 33}, 0, 0, 1, 54},      {"beside it", {0, 30}, {20, 50}, 0, 1, 0, 20},
      {"beside its corner", {0, 0}, {20, 20}, 1, 0, 0, 0},     {"in the notch", {40, 40}, {60, 60}, 0, 2, 0, 40},
      {"around the notch", {30, 30}, {60, 60}, 0, 0, 1, 120},  {"over both ends", {30, 50}, {70, 70}, 0, 0, 1, 40},
      {"from the notch on", {20, 40}, {60, 60}, 0, 1, 1, 100},
  };
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(c.name);
      VekPlane* const plane =
          m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
      plane->SetLimits(VekSurLimits(c.low[0], c.low[1], c.high[0], c.high[1], plane->GetParamReference()));
      const Answer answer = isSwapped ? Ask(m, plane, sheet) : Ask(m, sheet, plane);
      EXPECT_EQ(answer.points, c.points);
      EXPECT_EQ(answer.curves, c.curves);
      EXPECT_EQ(answer.areas, c.areas);
      EXPECT_NEAR(answer.length, c.length, 1e-3);
    }
}

// The foot of a turned part lies in the plane between two circles, of the radii 5 and 10. They touch limits in one
// place.
TEST(PlaneLimits, AreTouchedByRoundGround) {
  const TestModel m(1);
  VekMathSetOfPoints poles(4);
  const std::array<double, 2> places[] = {{4, 4}, {5, 0}, {10, 0}, {13, 5}};
  // The profile's middle leg runs from radius 5 to 10 at height 0, and both others rise from it,
  // so just this ring lies in the plane.
  for (int i = 0; i < 4; ++i) poles.Set(i, VekMathPoint(places[i][0], 0, places[i][1]));
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 5, 10, 15}), 0, poles, nullptr);
  VekSurface* const part = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  // The limits of the fourth case touch the inner circle with their four corners, as 4^2 + 3^2 =
  // 5^2. In the last one the side x = 5 touches it at (5, 0), where two areas and no separate
  // point are expected.
  const struct {
    Place low, high;
    int points, areas;
  } cases[] = {{{-10, -10}, {10, 10}, 0, 1},
               {{10, -9}, {20, 9}, 1, 0},
               {{-9, -20}, {9, -10}, 1, 0},
               {{-4, -3}, {4, 3}, 4, 0},
               {{5, -12}, {12, 12}, 0, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
    plane->SetLimits(VekSurLimits(c.low[0], c.low[1], c.high[0], c.high[1], plane->GetParamReference()));
    for (const Answer& answer : {Ask(m, part, plane), Ask(m, plane, part)}) {
      EXPECT_EQ(answer.points, c.points);
      EXPECT_EQ(answer.areas, c.areas);
    }
  }
}

// Held to a window around one line, a section goes on behind the window: straight on over the saddles where others
// cross it, and nowhere else. Heights are 0 where x is 10 or 20, and where y is 15.
TEST(PlaneLimits, ArePassedWhereAskedFor) {
  const TestModel m(1);
  VekMathGridOfPoints poles(3, 2);
  // Bernstein coefficients: the ends are the values at 0 and 30, and the middle one yields 0.25 *
  // 200 - 0.5 * 250 + 0.25 * 200 = -25 at x = 15, which is 5 * -5. The height is thus 0.01 * (x -
  // 10) * (x - 20) * (y - 15).
  constexpr double kAcross[] = {200, -250, 200};  // (x - 10) (x - 20) from 0 to 30
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(15 * i, 30 * j, 0.01 * kAcross[i] * (30 * j - 15));
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 30}), MakeKnots(1, {0, 30}), 0, poles, nullptr);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const struct {
    std::array<double, 4> onSheet, onPlane;
    // Index of the surface whose boundary is to be reached, 0 for the sheet and 1 for the plane.
    // In the fourth case the line x = 10 is found in the sheet's window and goes on to the plane's
    // limits from y = 3 to 10, hence the length 7. In the fifth the window holds the saddle (10,
    // 15), so both lines through it are followed over the full 30.
    int reached;
    double length;
  } cases[] = {{{0, 0, 30, 30}, {9, 2, 11, 4}, 0, 30},       {{0, 0, 30, 30}, {1, 14, 2, 16}, 0, 30},
               {{9, 2, 11, 4}, {-9, -9, 99, 20}, 1, 20},     {{9, 2, 11, 14}, {-9, 3, 99, 10}, 1, 7},
               {{0, 0, 30, 30}, {9, 14, 11, 16}, 0, 2 * 30}, {{0, 0, 30, 30}, {12, 2, 18, 4}, 0, 0}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << (isSwapped ? ", exchanged" : ""));
      // Surfaces and limits are swapped by the same index, so each window stays with its surface.
      // ReachBoundaryOf names the surface itself and does not depend on the order.
      VekSurface* const surfaces[2] = {sheet, plane};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, surfaces[isSwapped], surfaces[!isSwapped], VekSkillUnrun));
      const auto& [u, v, u2, v2] = c.onSheet;
      const auto& [x, y, x2, y2] = c.onPlane;
      VekSurLimits limits[2] = {VekSurLimits(u, v, u2, v2, sheet->GetParamReference()),
                                VekSurLimits(x, y, x2, y2, plane->GetParamReference())};
      op->SetLimits(&limits[isSwapped], &limits[!isSwapped]);
      op->ReachBoundaryOf(surfaces[c.reached]);
      op->Run();
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_NEAR(length, c.length, 1e-3);
    }
}

// Far out an endless cone is nearly straight, and its sections turn within a tiny part of their way.
TEST(PlaneLimits, OfEndlessConesLeaveTheirSectionsAGeometry) {
  const TestModel m(1);
  // The radius is z + 30, so the tip is at z = -30. The plane x = -40 cuts the cone in the
  // hyperbola z = hypot(40, y) - 30, whose lowest place is (-40, 0, 10).
  VekLine* const slope = m.factory->CreateLine(VekMathPoint(30, 0, 0), VekMathPoint(70, 0, 40));
  VekSurface* const cone = m.factory->CreateRevolutionSurface(slope, slope->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(-40, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, cone, plane, VekSkillUnrun));
  // Lets the section run on past the end of the slope at z = 40; within the profile alone its ends
  // would be little more than 100 apart.
  op->ReachBoundaryOf(cone), op->ReachBoundaryOf(plane);
  op->Run();
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  const VekEdgeCurve* const edge = op->GetEdgeCurve();
  ASSERT_NE(edge, nullptr);
  const VekMathPoint a = edge->EvalPoint(edge->GetStartLimit()), b = edge->EvalPoint(edge->GetEndLimit());
  EXPECT_GT(a.DistanceTo(b), 1e6);
  EXPECT_NEAR(a[2], std::hypot(40, a[1]) - 30, 1e-3);
}

// A waisted part is cut through its axis: both sections lie on sides of its patches, and bend into the limits between
// their ends. The radius is 30 + (z - 30)^2 / 30.
TEST(PlaneLimits, CutLinesAlongTheSidesOfPatches) {
  const TestModel m(1);
  VekMathSetOfPoints poles(3);
  // The middle pole on the axis pulls the profile in to the radius 30 at z = 30, while both ends
  // are at 60.
  for (int i = 0; i < 3; ++i) poles.Set(i, VekMathPoint(i == 1 ? 0 : 60, 0, 30 * i));
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 60}), 0, poles, nullptr);
  VekSurface* const part = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  // The height at which the part is as wide as the limits: (z - 30)^2 / 30 = 10 for the radius 40
  // gives 17.32 above and below the waist.
  for (const auto& [radius, height] : {std::pair(40., std::sqrt(300.)), {31., std::sqrt(30.)}}) {
    SCOPED_TRACE(radius);
    plane->SetLimits(VekSurLimits(-radius, -9, radius, 99, plane->GetParamReference()));
    const double slope = height / 15;
    for (const Answer& answer : {Ask(m, part, plane), Ask(m, plane, part)}) {
      EXPECT_EQ(answer.curves, 2);
      // Arc length of a parabola. From the waist to one end it is 15 / 2 * (slope * hypot(1,
      // slope) + asinh(slope)); there are two such halves in each of the two sections. For the
      // radius 40 the total is about 82.5.
      EXPECT_NEAR(answer.length, 2 * 15 * (slope * std::hypot(1, slope) + std::asinh(slope)), 1e-3);
    }
  }
}

// A pipe of two half turns, with weights that were typed, leans over a flat face. A line on it may lead half around it
// between two places that lie inside the face, and yet leave that on the way.
TEST(PlaneLimits, CutLinesAroundPipesOfHalfTurns) {
  constexpr double kRadius = 19, kTyped = 0.3333333333;
  // Each half turn is a rational cubic with four poles and the weights 1, 1/3, 1/3, 1. The pole
  // (0, 1) ends the first and begins the second, so seven are enough. The typed weight is off by
  // some 3e-11, which leaves the pipe not quite round.
  constexpr int kCorners[][2] = {{0, -1}, {2, -1}, {2, 1}, {0, 1}, {-2, 1}, {-2, -1}, {0, -1}};
  const TestModel m;
  for (const double lean : {0., 45., 60.}) {
    VekMathGridOfPoints poles(7, 2), corners(2, 2);
    std::vector<double> weights;
    const double cosine = std::cos(lean * VekPI / 180), sine = std::sin(lean * VekPI / 180);
    for (int j = 0; j < 2; ++j)
      for (int i = 0; i < 7; ++i) {
        const double x = kRadius * kCorners[i][0], y = kRadius * kCorners[i][1], along = (j == 0 ? -1 : 1) * 90;
        // Turns the upright pipe about the y axis by the lean; its axis then points along (sine,
        // 0, cosine).
        poles(i, j) = VekMathPoint(x * cosine + along * sine, y, along * cosine - x * sine);
        weights.push_back(i % 3 == 0 ? 1 : kTyped);
      }
    VekSurface* const pipe =
        m.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2}, {3}), MakeKnots(1, {0, 1}), 1, poles, weights.data());
    for (const double border : {-7., 0., 5.}) {
      SCOPED_TRACE(testing::Message() << "lean " << lean << ", border " << border);
      // The face spans x from border to 60 and y from -30 to 30. The section reaches at most x =
      // 19 / cos 60° = 38, so it leaves the face at the border alone.
      for (int i = 0; i < 4; ++i) corners(i / 2, i % 2) = VekMathPoint(i < 2 ? border : 60, i % 2 == 0 ? -30 : 30, 0);
      VekSurface* const face =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, corners, nullptr);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, pipe, face, VekSkillRunNow));
      double length = 0, expected = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      constexpr int kSteps = 10000;  // of the part of the ellipse behind the border
      // The section is an ellipse with x = kRadius * cos(angle) / cosine and y = kRadius *
      // sin(angle). It lies on the face while x is at least border, thus for angles between -half
      // and half. Border 0 gives half of the ellipse.
      const double half = std::acos(border * cosine / kRadius), step = 2 * half / kSteps;
      for (int i = 0; i < kSteps; ++i) {
        const double angle = (i + 0.5) * step - half;
        // Midpoint rule over the speed along the ellipse. Without lean this is a plain arc, such
        // as 19 * pi for border 0.
        expected += step * kRadius * std::hypot(std::sin(angle) / cosine, std::cos(angle));
      }
      EXPECT_NEAR(length, expected, 1e-3);
    }
  }
}

// A straight section that leads past a corner of the limits: within the resolution it touches that in one place.
TEST(PlaneLimits, AreTouchedAtTheirCorners) {
  const TestModel m(1);
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(15 * i, 30 * j, i * i - 1);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 30}), MakeKnots(1, {0, 30}), 0, poles, nullptr);
  // Along x the heights -1, 0 and 3 of the poles give 2 * t^2 + 2 * t - 1 with t = x / 30, which
  // is 0 at t = (sqrt(3) - 1) / 2. The section is the line x = 10.98.
  const double x = 15 * (std::sqrt(3.) - 1);  // where the sheet is 0
  for (const double turn : {0.5, 0.1}) {
    const double c = std::cos(turn), s = std::sin(turn);
    VekPlane* const plane =
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(c, s, 0), VekMathVector(-s, c, 0)));
    // Distances of the corner from the section: on it, within the resolution of 1e-3, and beyond
    // that, where nothing may be found.
    for (const auto& [away, points] : {std::pair(0., 1), {7e-4, 1}, {3e-3, 0}})
      for (const int side : {-1, 1}) {  // of the section
        SCOPED_TRACE(testing::Message() << side * away << ", turned by " << turn);
        // Plane coordinates of the corner, which lies at y = 17 beside the section. The limits
        // extend from it to the side away from the section, so no other place of theirs is as
        // near.
        const double u = c * (x + side * away) + s * 17, v = c * 17 - s * (x + side * away);
        plane->SetLimits(side > 0 ? VekSurLimits(u, v - 3, u + 2, v, plane->GetParamReference())
                                  : VekSurLimits(u - 2, v, u, v + 3, plane->GetParamReference()));
        for (const Answer& answer : {Ask(m, sheet, plane), Ask(m, plane, sheet)}) {
          EXPECT_EQ(answer.points, points);
          EXPECT_EQ(answer.curves, 0);
        }
      }
  }
}

// So does a ruling on the seam of a cone, or on the border of a part of it.
TEST(PlaneLimits, AreTouchedAtTheirCornersByBorders) {
  const TestModel m;
  VekPlane* const plane =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  // The cone has the radius 20 at z = 0 and widens by 45 degrees, so its rulings in this plane
  // pass the lower corners (25, 5) and (-25, 5) and leave the limits at once.
  plane->SetLimits(VekSurLimits(-25, 5, 25, 50, plane->GetParamReference()));
  // A quarter of the cone has just the ruling at positive x in this plane, on its border. The full
  // cone has that one as its seam, and the opposite one too: two corners.
  for (const auto& [angle, points] : {std::pair(0.5 * VekPI, 1), {Vek2PI, 2}}) {
    VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 20, 0.25 * VekPI, 0, angle, 0, 60);
    for (const Answer& answer : {Ask(m, cone, plane), Ask(m, plane, cone)}) {
      EXPECT_EQ(answer.points, points);
      EXPECT_EQ(answer.curves, 0);
    }
  }
}

TEST(PlaneLimits, OfSeveralTurnsNameEachPlaceOnce) {
  const TestModel m(1);
  constexpr double kRadius = 30;
  VekSphere* const ball = m.factory->CreateSphere(VekMathAxis(), kRadius);
  VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 2, 3)));
  for (const double turns : {1.5, 3., 1e300}) {
    const double top = kRadius * VekPIBY2;
    // The ball's parameters are arc lengths, so one turn is kRadius * 2 * pi, and these limits
    // cover the same places several times. Even 1e300 turns remain a finite number.
    VekSurLimits limits(-turns * kRadius * Vek2PI, -top, 0, top, ball->GetParamReference());
    // The plane passes through the centre, so the answer is one great circle of about 188.5,
    // however many turns the limits span.
    EXPECT_NEAR(Ask(m, ball, plane, &limits).length, kRadius * Vek2PI, 1e-3) << turns;
  }
}

// Surfaces of any kinds that lie in one plane: what they share is known in closed form.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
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
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// In space, of the region that the operator stands at; its loop must be closed.
double ComputeArea(VekIntersectionSurSur& op, const VekMathVector& normal) {
  // Follows the borders one after the other and adds up signed triangles that share the first
  // point. Parts that are walked the other way round subtract, which is how a hole comes off. The
  // normal must have length one, or the area is scaled.
  short *sides, senses[2];
  const VekListPtrVekEdgeCurve borders = op.GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
  VekMathPoint first, last;
  double area = 0;
  for (int i = 1; i <= borders.Size(); ++i) {
    // A circle becomes a polygon of 400 sides, which loses about 0.00004 of its area: 0.0005 for a
    // radius of 2. The tolerances of the tests have to leave room for that.
    constexpr int kSteps = 400;
    const VekCrvLimits limits = borders[i]->GetLimits();
    for (int j = 0; j <= kSteps; ++j) {
      VekCrvParam at;
      // Borders are counted from 1, their sides from 0. A border whose side is not positive is
      // walked from its end to its start, so that the loop keeps one sense.
      at.SetParam((sides[i - 1] > 0 ? j : kSteps - j) / static_cast<double>(kSteps), limits);
      const VekMathPoint place = borders[i]->EvalPoint(at);
      if (i == 1 && j == 0) first = last = place;
      // Each border has to start where the one before it ended. EXPECT is needed here, since
      // ASSERT cannot be used in a function that returns a value.
      EXPECT_LT(j == 0 ? place.DistanceTo(last) : 0, 0.002);
      area += 0.5 * ((last - first) ^ (place - first)) * normal;
      last = place;
    }
  }
  EXPECT_LT(last.DistanceTo(first), 0.002);
  // The sense of the whole loop does not matter, only that its borders agree with each other.
  return std::fabs(area);
}

// Of what two discs share whose centres are apart.
double ComputeLens(double a, double b, double apart) {
  if (apart >= a + b) return 0;
  // One disc lies in the other. This also catches equal discs with one centre, where the next line
  // would divide by zero.
  if (apart <= std::fabs(a - b)) return VekPI * std::min(a, b) * std::min(a, b);
  // x is how far the common chord lies from the centre of the first disc, y is half its length.
  // The two sectors minus the kite between the centres give the lens: for radii 5 and 5 that are 2
  // apart, x = 1, y = 4.899 and the area is 58.67.
  const double x = (apart * apart + a * a - b * b) / (2 * apart), y = std::sqrt(a * a - x * x);
  return a * a * std::acos(x / a) + b * b * std::acos((apart - x) / b) - apart * y;
}

}  // namespace

TEST(FlatSurfaces, HoldWhatBothHold) {
  const TestModel m;
  // A tilted frame of unit vectors away from the origin, so that no result depends on surfaces
  // along the axes of space.
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  const VekMathPoint o(3, 4, 5);
  // The seam of a ring leaves its centre at an angle. On the side of the seam the ring may rise.
  const auto ring = [&](double away, double inner, double outer, double seam, double rise = 0) {
    const VekMathPoint centre = o + away * x;
    // The ray and the axis are tilted together and stay perpendicular. With rise = 0.0008 and
    // outer = 2 the slope is 0.0004: the rim is 0.0008 above the plane at the seam and as far
    // below it on the opposite side. Neither vector is brought back to length one, which changes a
    // radius by less than one part in a million.
    const double slope = rise / outer;
    const VekMathVector flat = std::cos(seam) * x + std::sin(seam) * y, ray = flat + slope * z, up = z - slope * flat;
    VekCurve* const radius = m.factory->CreateLine(centre + inner * ray, centre + outer * ray);
    return m.factory->CreateRevolutionSurface(radius, radius->GetLimits(), VekMathAxis(centre, ray, up ^ ray, up), 0,
                                              Vek2PI);
  };
  // Each ring is a disc less its hole, so the holes are taken off the overlap of the outer discs,
  // and what both holes share is added again.
  const double overlap =
      ComputeLens(1.5, 2, 1) - ComputeLens(0.75, 2, 1) - ComputeLens(1.5, 1, 1) + ComputeLens(0.75, 1, 1);
  // The cases stand on both sides of a limit. Radii 3 and 2 give a point at a distance of 5 and
  // still at 4.9995, an area at 4.995 and nothing at 5.002. A disc of radius 2.0005 in a hole of 2
  // still gives a curve, one of 1.998 gives nothing.
  const struct {
    const char* name;
    VekSurface *a, *b;
    double area;
    int curves = 0, points = 0;
  } cases[] = {
      {"rings that overlap", ring(0, 0.75, 1.5, VekPI / 4), ring(1, 1, 2, 0), overlap},
      {"discs that hold each other's centre", ring(0, 0, 5, 0), ring(2, 0, 5, 0), ComputeLens(5, 5, 2)},
      {"discs that cross within the resolution", ring(0, 0, 3, 0), ring(0, 0, 2, 1, 0.0008), 4 * VekPI},
      {"discs that touch", ring(0, 0, 3, 0), ring(5, 0, 2, 1), 0, 0, 1},
      {"discs that overlap by less than the resolution", ring(0, 0, 3, 0), ring(4.9995, 0, 2, 1), 0, 0, 1},
      {"discs that overlap by more", ring(0, 0, 3, 0), ring(4.995, 0, 2, 1), ComputeLens(3, 2, 4.995)},
      {"discs with a gap", ring(0, 0, 3, 0), ring(5.002, 0, 2, 1), 0},
      {"a disc in the hole of a ring", ring(0, 0, 2, 0), ring(0, 2, 3, 0), 0, 1},
      {"a disc that is too large for the hole by less than the resolution", ring(0, 0, 2.0005, 0), ring(0, 2, 3, 0), 0,
       1},
      {"a disc beside the middle of the hole", ring(0, 0, 2, 0), ring(0.0008, 2, 3, 0), 0, 1},
      {"a disc that is too small for the hole", ring(0, 0, 1.998, 0), ring(0, 2, 3, 0), 0},
  };
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", exchanged" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? c.b : c.a, isSwapped ? c.a : c.b, VekSkillRunNow));
      // Regions are summed, so the check does not depend on how many there are. NextSurface moves
      // the operator to the region that ComputeArea then reads.
      double area = 0;
      while (op->NextSurface()) area += ComputeArea(*op, z);
      EXPECT_NEAR(area, c.area, 1e-3);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    }
}

// A pit with a flat berm, narrow beside its radius.
TEST(FlatSurfaces, APlaneSharesANarrowRingInEitherOrder) {
  const TestModel m;
  // The level part goes from radius 62 to 70 at height 5, with a slope on either side. Both slopes
  // meet the plane just at the creases, and these must not be reported as curves of their own.
  const VekMathPoint places[] = {{60, 0, 0}, {62, 0, 5}, {70, 0, 5}, {72, 0, 10}};
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(1, {0, 5, 13, 18}), 0, VekMathSetOfPoints(places, 4), nullptr);
  VekSurface* const pit = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const level = m.factory->CreatePlane(VekMathPoint(0, 0, 5), VekMathPoint(1, 0, 5), VekMathPoint(0, 1, 5));
  for (const bool isPlaneFirst : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, isPlaneFirst ? level : pit, isPlaneFirst ? pit : level, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    ASSERT_EQ(op->GetNumberOfSurfaces(), 1);
    // ComputeArea reads the region that the operator stands at, so one step is needed first, even
    // for a single region.
    op->NextSurface();
    EXPECT_NEAR(ComputeArea(*op, {0, 0, 1}), VekPI * (70 * 70 - 62 * 62), 0.5);
  }
}

// Where an approximation rounds a crease, its patches are narrower than the resolution.
TEST(FlatSurfaces, ARingEndsInANarrowBend) {
  const TestModel m;
  std::vector<double> knots = {0, 10};
  // Eight spans of 0.0008 lie between the two wide ones, so the whole bend is 0.0064 wide.
  for (int i = 1; i <= 8; ++i) knots.push_back(10 + 0.0008 * i);
  knots.push_back(20);
  VekMathSetOfPoints poles(12);
  for (size_t i = 0; i < 12; ++i) {
    // Each pole stands at the mean of two neighbouring knots, with the first and the last knot
    // repeated at the ends. For degree 2 this makes the radius exactly 60 plus the parameter. The
    // index is limited to 10, the last knot, which pole 11 would otherwise pass.
    const double x = 0.5 * (knots[i == 0 ? 0 : i - 1] + knots[std::min<size_t>(i, 10)]);
    // The poles up to number 7, at 10.0044, are level; number 8, at 10.0052, is the first that
    // rises, by 0.0002. The slope therefore starts inside the narrow spans.
    poles[static_cast<int>(i)] = VekMathPoint(60 + x, 0, std::max(x - 10.005, 0.));
  }
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, knots), 0, poles, nullptr);
  VekSurface* const pit = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const level = m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, pit, level, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  ASSERT_EQ(op->GetNumberOfSurfaces(), 1);
  op->NextSurface();
  // At a radius of 70 an area of 3 is about 0.007 of radius, roughly the width of the bend: the
  // ring may end anywhere in it.
  EXPECT_NEAR(ComputeArea(*op, {0, 0, 1}), VekPI * (70 * 70 - 60 * 60), 3);
}

// A survey in whole steps: its terraces touch at corners, and edges of the same height lead from one to the other.
TEST(FlatSurfaces, TerracesAreToldApart) {
  const TestModel m;
  // A cell is level only if its four corners are at 20. That holds for two cells side by side in
  // the second row of cells, two above each other in the second column, and a single one near the
  // opposite corner. The two pairs share just the corner at (40, 40).
  constexpr int kHeights[7][7] = {{25, 25, 25, 25, 25, 25, 25}, {25, 25, 20, 20, 20, 25, 25},
                                  {25, 20, 20, 20, 20, 20, 25}, {25, 20, 20, 15, 15, 20, 25},
                                  {25, 20, 20, 15, 20, 20, 25}, {25, 25, 20, 20, 20, 20, 25},
                                  {25, 25, 25, 25, 25, 25, 25}};
  VekMathGridOfPoints poles(7, 7);
  // The table is written by rows of y, so its indices are exchanged here.
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 7; ++j) poles(i, j) = VekMathPoint(20 * i, 20 * j, kHeights[j][i]);
  const VekKnotVector knots = MakeKnots(1, {0, 20, 40, 60, 80, 100, 120});
  VekSurface* const ground = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level =
      m.factory->CreatePlane(VekMathPoint(0, 0, 20), VekMathPoint(1, 0, 20), VekMathPoint(0, 1, 20));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ground, level, VekSkillRunNow));
  std::vector<double> areas;
  while (op->NextSurface()) areas.push_back(std::round(ComputeArea(*op, {0, 0, 1})));
  // Sorted because the order in which the regions come is not part of what is tested.
  std::sort(areas.begin(), areas.end());
  // A cell measures 20 by 20, hence 400 for the single one and 800 for each pair. Terraces joined
  // over the corner would give 1600.
  EXPECT_EQ(areas, (std::vector<double>{400, 800, 800}));
}

TEST(FlatSurfaces, AYardWithABayIsOne) {
  const TestModel m;
  VekMathGridOfPoints poles(5, 5);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j) {
      // The whole first row of poles is raised, and of the last row those with j of 3 and 4. A
      // patch of degree 2 is level only if its 3 by 3 poles are, so the middle patches in x are
      // level over the full depth and the last ones only for the first span in y.
      const bool isLevel = i == 4 ? j < 3 : i > 0;
      poles(i, j) = VekMathPoint(10 * i, 10 * j, isLevel ? 0 : 5);
    }
  const VekKnotVector knots = MakeKnots(2, {0, 10, 20, 30});
  VekSurface* const land = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekPlane* const ground =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  ground->SetLimits(VekSurLimits(-50, -50, 50, 50, ground->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, land, ground, VekSkillRunNow));
  ASSERT_TRUE(op->NextSurface());
  // The inner knots lie halfway between poles, at 15 and 25. The middle strip is thus 10 wide and
  // 40 deep, and the part beside it is 15 by 15. Both must come as one region.
  EXPECT_NEAR(ComputeArea(*op, VekMathVector(0, 0, 1)), 10 * 40 + 15 * 15, 0.001);
  EXPECT_FALSE(op->NextSurface());
}

// A pit in smooth ground whose poles are evenly spread. Its edge stays level where the pit comes near it, so what is
// level around the pit ends in the middle of that edge.
TEST(FlatSurfaces, LevelGroundEndsBesideAPitWhereItsEdgeGoesOn) {
  const TestModel m;
  constexpr int kPoles = 8;
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j)
      poles(i, j) = VekMathPoint(10 * i, 10 * j, i >= 4 && j >= 4 && j < kPoles - 1 ? -5 : 0);
  const VekKnotVector knots = MakeKnots(3, {0, 1, 2, 3, 4, 5});
  VekSurface* const land = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekSurface* const level = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, land, level, VekSkillRunNow));
  ASSERT_TRUE(op->NextSurface());
  // Cubic patches in the first span of either direction use poles 0 to 3 and stay level; from
  // parameter 1 on they reach the lowered poles. That knot lies at 19.17, so a square of 50.83 is
  // taken off and about 2316 remains. The border at y = 70 is level over its whole length, yet
  // level ground ends on it at x = 19.17.
  const double pit = 70 - land->EvalPoint(land->CreateParam(1, 1))[0];
  EXPECT_NEAR(ComputeArea(*op, VekMathVector(0, 0, 1)), 70 * 70 - pit * pit, 0.01);
  EXPECT_FALSE(op->NextSurface());
}

// Borders and seams of one foot may run through the middle of the other one, and feet may touch from inside.
TEST(FlatSurfaces, FeetOfTurnedPartsAreSharedWhereverTheyStand) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // With a wall above the foot, or below it.
  const auto part = [&](double away, double inner, double outer, double wall) {
    const VekMathPoint places[] = {{away + inner, 0, 0}, {away + outer, 0, 0}, {away + outer, 0, wall}};
    VekCurve* const profile =
        m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, VekMathSetOfPoints(places, 3), nullptr);
    return m.factory->CreateRevolutionSurface(profile, profile->GetLimits(),
                                              VekMathAxis(VekMathPoint(away, 0, 0), x, y, z), 0, Vek2PI);
  };
  VekPlane* const plate = m.factory->CreatePlane(VekMathPlane({0, 0, 0}, x, y));
  // The corner is at 5.001 from the origin, just outside the rim of radius 5. The expected area
  // takes the corner as (3, 4), right on the rim: the caps beyond x = 3 and y = 4 then have 12.5
  // pi - 24 together, which leaves 12.5 pi + 24 of the disc.
  plate->SetLimits(VekSurLimits(-9, -9, 3.0006, 4.0008, plate->GetParamReference()));
  // The touching cases differ in their walls. Discs of 11 and 20 whose centres are 9 apart touch
  // at x = -11, but one wall goes up and the other down, so no curve arises. In the next case the
  // rims touch at x = -5 and both walls go up, so they share an upright line: one curve.
  const struct {
    const char* name;
    VekSurface *a, *b;
    double area;
    int curves = 0;
  } cases[] = {{"a seam through a pole", part(0, 0, 13, 5), part(3, 0, 13, -5), ComputeLens(13, 13, 3)},
               {"a circle through a pole", part(0, 0, 7, 5), part(21, 21, 24, -5),
                ComputeLens(7, 24, 21) - ComputeLens(7, 21, 21)},
               {"one touches the other's rim", part(0, 0, 11, 5), part(9, 0, 20, -5), VekPI * 11 * 11},
               {"and its wall", part(0, 0, 5, 7), part(7, 1, 12, 8), VekPI * 5 * 5, 1},
               {"a corner looks out by a hair", part(0, 0, 5, 7), plate, 12.5 * VekPI + 24}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(c.name + std::string(isSwapped ? ", swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? c.b : c.a, isSwapped ? c.a : c.b, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      double area = 0;
      while (op->NextSurface()) area += ComputeArea(*op, z);
      EXPECT_NEAR(area, c.area, 0.05);
    }
}

// A quarter of a ring whose angle was typed ends beside the centre of a disc, not in it.
TEST(FlatSurfaces, ABorderPassesAPoleByAHair) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint corner(210, 0, 0);
  const auto turn = [&](const VekMathPoint& from, const VekMathPoint& to, const VekMathAxis& axis, double angle) {
    VekCurve* const line = m.factory->CreateLine(from, to);
    return m.factory->CreateRevolutionSurface(line, line->GetLimits(), axis, 0, angle);
  };
  VekSurface* const disc = turn(corner, corner + 150 * x, VekMathAxis(corner, x, y, z), Vek2PI);
  // 1.5708 is about 0.0000037 more than a quarter turn, so at a radius of 210 the last border
  // passes the centre of the disc at a distance of 0.0008.
  VekSurface* const ring = turn({0, -40, 0}, {0, -210, 0}, VekMathAxis({0, 0, 0}, -1 * y, x, z), 1.5708);
  double areas[2] = {};
  for (const int first : {0, 1}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, first ? disc : ring, first ? ring : disc, VekSkillRunNow));
    while (op->NextSurface()) areas[first] += ComputeArea(*op, z);
  }
  // The ring's hole of radius 40 does not reach the disc, which starts at x = 60. So half the lens
  // of both discs is shared, the half below the x axis.
  EXPECT_NEAR(areas[0], 0.5 * ComputeLens(210, 150, 210), 1);
  EXPECT_NEAR(areas[1], areas[0], 1);
}

// The slope of a dish that stands on a disc passes the disc's wall where both rims touch.
TEST(FlatSurfaces, CurvesPassWhereFeetTouch) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto part = [&](double away, double foot, double rim, double height) {
    const VekMathPoint places[] = {{0, away, 0}, {foot, away, 0}, {rim, away, height}};
    VekCurve* const profile =
        m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, VekMathSetOfPoints(places, 3), nullptr);
    return m.factory->CreateRevolutionSurface(profile, profile->GetLimits(),
                                              VekMathAxis(VekMathPoint(0, away, 0), x, y, z), 0, Vek2PI);
  };
  // The disc reaches down to y = 9 - 16 = -7, just where the foot of the dish ends. The curve
  // comes down the slope from the top of the wall, touches the common plane there and climbs again
  // on the other side.
  VekSurface *const dish = part(0, 7, 11, 8), *const disc = part(9, 16, 16, 3);
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, isSwapped ? disc : dish, isSwapped ? dish : disc, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1) << isSwapped;
    op->NextCurve();
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    ASSERT_TRUE(edge) << isSwapped;
    VekCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    // By symmetry the middle of the whole curve is the place where the rims touch. A curve that
    // stopped there would have its middle up on the wall.
    EXPECT_LT(edge->EvalPoint(middle).DistanceTo(VekMathPoint(0, -7, 0)), 0.1) << isSwapped;
  }
}

// It hardly rises before it meets a plate just above its foot: there both are together still.
TEST(FlatSurfaces, TheSlopeOfADishLeavesItsFootWithoutACurve) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The slope climbs 2 over a width of 5, so it reaches a plate at 0.0008 after 0.002, at radius
  // 17.002.
  const VekMathPoint places[] = {{0, 0, 0}, {17, 0, 0}, {22, 0, 2}};
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, VekMathSetOfPoints(places, 3), nullptr);
  VekSurface* const dish = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(),
                                                              VekMathAxis(VekMathPoint(0, 0, 0), x, y, z), 0, Vek2PI);
  VekPlane* const plate = m.factory->CreatePlane(VekMathPlane({0, 0, 0.0008}, x, y));
  plate->SetLimits(VekSurLimits(-40, -40, 40, 40, plate->GetParamReference()));
  for (const bool isSwapped : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, isSwapped ? plate : dish, isSwapped ? dish : plate, VekSkillRunNow));
    // The foot counts as shared although the plate is not in its plane, and the crossing on the
    // slope belongs to that region instead of being a curve beside it.
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1) << isSwapped;
    EXPECT_EQ(op->GetNumberOfCurves(), 0) << isSwapped;
  }
}

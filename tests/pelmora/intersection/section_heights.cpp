// The distance from a cutting surface, as polynomials tell it, is the true one on every kind of surface.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <map>
#include <set>

#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekHeightPatches.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSectionBySigns.h"
#include "VekSmoothParts.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurLimits.h"
#include "VekSurSurPair.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

// From a curved cutting surface the distance differs by its square. `reach`: how far it is compared; that of a cone is
// a share of the way to its tip.
static void ExpectTrueDistance(RandomSurfaces& random, const VekSurface& surface, const VekCuttingSurface& cutter,
                               double reach) {
  const VekHeightPatches heights(surface, random.PartOf(&surface), cutter, 1e-3);
  // Nothing below can be evaluated unless the heights are known. The ASSERT leaves this helper
  // only, so the calling loop goes on to the next cutting surface.
  ASSERT_TRUE(heights.IsKnown()) << cutter.GetKind();
  for (int i = 0; i < 60; ++i) {
    // Places are counted in pieces: with three pieces in a direction the parameter runs from 0 to
    // 3, one unit for each.
    const double u = random.Number(0, static_cast<double>(heights.GetPieces(0).size())),
                 v = random.Number(0, static_cast<double>(heights.GetPieces(1).size()));
    const VekMathPoint place = heights.EvalPoint({u, v});
    const double distance = cutter.GetDistance(place), height = heights.Eval({u, v});
    // The side must be right at every sampled place, also far away, where the values themselves
    // are no longer compared.
    EXPECT_EQ(height > 0, distance > 0) << cutter.GetKind();
    // A cone has no single radius: its curvature grows towards the tip, so the range shrinks with
    // the distance from it.
    const double near = cutter.GetKind() == VekCuttingSurface::Cone
                            ? reach * place.DistanceTo(cutter.GetFrame()[0].GetOrigin())
                            : reach;
    // For a plane the reach is HUGE_VAL, so no place is skipped and the quadratic allowance below
    // becomes zero.
    if (std::abs(distance) > near) continue;
    // The allowance shrinks with the square of the distance: for a reach of 2 it is 0.5 at a
    // distance of 1, and 0.005 at 0.1.
    EXPECT_NEAR(height, distance, 1e-9 + 2 * heights.GetNoise() + distance * distance / near) << cutter.GetKind();
    // One step along the normal must add exactly 1, so the normal has unit length and points to
    // the positive side.
    EXPECT_NEAR(cutter.GetDistance(place + cutter.GetNormal(place)), distance + 1, 1e-9) << cutter.GetKind();
  }
}

TEST(SectionHeights, AreTheDistanceFromTheCuttingSurface) {
  const TestModel m(1);
  for (unsigned seed = 0; seed < 40; ++seed) {
    RandomSurfaces random(m.factory, seed);
    std::vector<VekSurface*> surfaces;
    for (const char* kind :
         {"cylinder", "cone", "sphere", "torus", "turned line", "turned circle", "turned ellipse", "turned NURBS",
          "extruded circle", "extruded NURBS", "ruled section", "rational NURBS", "offset NURBS", "fillet section"})
      surfaces.push_back(random.Make(kind));
    // The profile climbs 80 along the axis and keeps at least 5 away from it at its places. As y
    // varies too, it does not lie in a plane through the axis.
    VekMathSetOfPointsND places(3);
    for (int i = 0; i < 5; ++i) {
      const double place[] = {random.Number(5, 50), random.Number(-9, 9), 20. * i};
      places.AddPoint(place);
    }
    VekCurve* const profile = m.factory->CreateSpline(places);
    surfaces.push_back(m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0,
                                                          random.Number(0.1, Vek2PI)));
    for (VekSurface* const surface : surfaces) {
      SCOPED_TRACE(testing::Message() << surface->IsA() << ", " << seed);
      const VekMathPlane plane(random.Point(), random.Direction());
      // The curved cutting surfaces share the frame of the plane, so each round tries them all in
      // one random position.
      const VekMathAxis axis(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(),
                             plane.GetNormal());
      const double radius = random.Number(1, 50);
      // Below pi/2, so the cosine used for the reach of the cone stays positive: 0.19 at 0.3 and
      // 0.05 at 1.3.
      const double slope = random.Number(0.3, 1.3);
      ExpectTrueDistance(random, *surface, plane, HUGE_VAL);
      // Each surface goes with its reach, a fifth of its radius. For the cone it is a bare factor,
      // which ExpectTrueDistance multiplies by the distance from the tip. The ring of the torus is
      // twice as wide as its tube, so it does not cut itself.
      const std::pair<const VekSurface*, double> curved[] = {
          {m.factory->CreateSphere(axis, radius), 0.2 * radius},
          {m.factory->CreateCylinder(axis, radius, 0, 1, 0, 1), 0.2 * radius},
          {m.factory->CreateCone(axis, radius, slope, 0, 1, 0, 1), 0.2 * std::cos(slope)},
          {m.factory->CreateTorus(axis, 2 * radius, 0, 1, radius, 0, 1), 0.2 * radius}};
      for (const auto& [cutter, reach] : curved)
        ExpectTrueDistance(random, *surface, *VekCuttingSurface::Make(*cutter), reach);
    }
  }
}

// A converted pipe has degree 5 along its axis, too, where it is straight.
TEST(SectionHeights, HaveNoHigherDegreeThanTheyNeed) {
  const TestModel m;
  RandomSurfaces random(m.factory, 0);
  // A right-handed frame of exact unit vectors, slanting so that x, y and z all change along the
  // pipe.
  const VekMathAxis axis(VekMathPoint(13.1, -41.7, 8.3), VekMathVector(0.8, -0.6, 0), VekMathVector(-0.48, -0.64, 0.6),
                         VekMathVector(-0.36, -0.48, -0.8));
  const VekSurface* const pipe = m.factory->CreateCylinder(axis, 7.3, -20, 20, 0, Vek2PI);
  const VekSurLimits limits = pipe->GetLimits();
  const VekSurface* const copy =
      VekMathNurbsBipar(pipe, &limits, pipe->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  // Along a straight line the distance from a plane is of degree 1, the polynomial of a sphere of
  // degree 2 and that of a torus of degree 4. Taken from the converted surface without reduction
  // they would be 5, 10 and 20.
  const std::pair<VekCuttingSurface, int> cutters[] = {
      {VekMathPlane(), 1},
      {*VekCuttingSurface::Make(*m.factory->CreateSphere(axis, 11)), 2},
      {*VekCuttingSurface::Make(*m.factory->CreateTorus(axis, 11, 0, 1, 5, 0, 1)), 4}};
  for (const auto& [cutter, degree] : cutters) {
    // Direction 1 is the one along the axis; round the pipe the degree is not checked.
    EXPECT_EQ(VekHeightPatches(*copy, copy->GetLimits(), cutter, 1e-3).GetDegree(1), degree);
    ExpectTrueDistance(random, *copy, cutter, 2);
  }
}

// Each crossing, contact or shared region of canonical surfaces is told once.
TEST(SectionHeights, TellTheLinesOfCurvedCuttingSurfaces) {
  const TestModel m(1);
  // Gaps are given in units of the resolution, to lie clearly below or above it. The pipes reach
  // 1e4 both ways.
  const double unit = m.factory->GetResolution(), far = 1e4;
  // Builds a right-handed frame round the given z: y is perpendicular to z and x, and y ^ z
  // completes it. z must not be parallel to (1, 0, 0), or y would vanish.
  const auto makeAxis = [](const VekMathPoint& origin, const VekMathVector& z) {
    const VekMathVector x = VekMathVector(1, 0, 0), y = z ^ x;
    return VekMathAxis(origin, y ^ z, y, z);
  };
  // A slant of 1e-4 moves the axis by 1 at a height of 1e4, so the two nearly equal pipes differ
  // by far more than the resolution at their ends.
  const VekMathVector up(0, 0, 1), slanting(0, 1e-4, 1);
  VekSurface* const pipe = m.factory->CreateCylinder(makeAxis({}, up), 10, -far, far, 0, Vek2PI);
  // An angle of 0.01 raises the cone by just 0.5 over its length of 50, so it is almost a flat
  // disc with a hole of radius 10.
  VekSurface* const disc = m.factory->CreateCone(makeAxis({}, up), 10, 0.01, 0, Vek2PI, 0, 50);
  // With no gap the ball of radius 5 touches the pipe of radius 10 at x = 10. A gap of -0.1 units
  // still counts as touching, one of 3 units as apart.
  const auto makeBall = [&](double gap) { return m.factory->CreateSphere(makeAxis({15 + gap, 0, 0}, up), 5); };
  using Section = VekSectionBySigns;
  const struct {
    const char* name;
    const VekSurface *surface, *cutter;
    // How many lines of each kind are expected; an empty map means none. The ball of radius 20
    // gives circles at heights of -17.3 and 17.3. Pipes that touch at (10, 0) do so on the seam,
    // hence a border, while those touching at (6, 8) give a contact inside. The last ball has a
    // radius of sqrt(4 + 4 + 2.25), so it passes exactly through the tip of the cone.
    std::map<Section::Kind, int> lines;
  } cases[] = {
      {"a ball in a pipe", pipe, m.factory->CreateSphere(makeAxis({}, up), 20), {{Section::Crossing, 2}}},
      {"a ball that touches", pipe, makeBall(0), {{Section::Touch, 1}}},
      {"a ball that dips by a hair", pipe, makeBall(-0.1 * unit), {{Section::Touch, 1}}},
      {"a ball farther off", pipe, makeBall(3 * unit), {}},
      {"a pipe that is nearly the same",
       pipe,
       m.factory->CreateCylinder(makeAxis({}, slanting), 10, -far, far, 0, Vek2PI),
       {{Section::Crossing, 6}}},
      {"the same pipe", pipe, pipe, {{Section::RegionBorder, 1}}},
      {"a pipe that touches along the seam",
       pipe,
       m.factory->CreateCylinder(makeAxis({15, 0, 0}, up), 5, -far, far, 0, Vek2PI),
       {{Section::Border, 1}}},
      {"a pipe that touches elsewhere",
       pipe,
       m.factory->CreateCylinder(makeAxis({9, 12, 0}, up), 5, -far, far, 0, Vek2PI),
       {{Section::Contact, 1}}},
      {"a steep cone on a flat one",
       disc,
       m.factory->CreateCone(makeAxis({-20, 0, -9}, up), 1, 1.2, 0, Vek2PI, -1, 50),
       {{Section::Crossing, 1}}},
      {"a ring in a flat cone",
       disc,
       m.factory->CreateTorus(makeAxis({0, 0, 0.2}, up), 30, 0, Vek2PI, 5, 0, Vek2PI),
       {{Section::Crossing, 2}}},
      {"a cone whose tip lies on a pipe",
       pipe,
       m.factory->CreateCone(makeAxis({10, 0, 0}, up), 0, 1, 0, Vek2PI, 0, 50),
       {{Section::Crossing, 1}}},
      {"a ball through the tip of a long cone",
       m.factory->CreateCone(makeAxis({}, up), 0, 1, 0, Vek2PI, 0, 1000),
       m.factory->CreateSphere(makeAxis({-2, -2, -1.5}, up), std::sqrt(10.25)),
       {{Section::Crossing, 1}}},
  };
  for (const auto& [name, surface, cutter, lines] : cases) {
    SCOPED_TRACE(name);
    const Section section(*surface, surface->GetLimits(), *VekCuttingSurface::Make(*cutter), unit);
    ASSERT_TRUE(section.GetHeights().IsKnown());
    std::map<Section::Kind, int> found;
    for (const Section::Line& line : section.GetLines()) ++found[line.kind];
    // The maps are compared as a whole, so a line of an unexpected kind fails as well as a wrong
    // count.
    EXPECT_EQ(found, lines);
  }
}

// Places are moved to where a sheet passes the plane, or a level beside it, also just before its border.
TEST(SectionHeights, ArePassedJustBeforeABorder) {
  const TestModel m(1);
  // The sheet rises from -4 at one side to 3e-5 at the other, so it passes 0 at 0.9999925 of the
  // way, less than 0.001 before the border at 100.
  VekMathGridOfPoints poles(2, 2);
  constexpr double kLast = 3e-5;  // at the border
  for (const int i : {0, 1})
    for (const int j : {0, 1}) poles(i, j) = VekMathPoint(100 * i, 100 * j, i == 1 ? kLast : -4);
  const VekKnotVector knots = MakeKnots(1, {0, 1});
  const VekSurface& sheet = *m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const VekHeightPatches heights(sheet, sheet.GetLimits(), VekMathPlane(), 1e-3);
  // The levels lie at the plane, between it and the height of the border, and below it; the last
  // is passed at about 0.975.
  for (const double level : {0., 0.5 * kLast, -0.1}) {
    // The place is moved by the call, so each level starts from a fresh one, at a height of about
    // -0.4.
    VekHeightPatches::Place x{0.9, 0.5};
    EXPECT_TRUE(heights.MoveToPlane(x, {0, 1}, 300, level));
    EXPECT_NEAR(heights.Eval(x), level, 1e-9);
    // Twice the height of the border is never reached, so the search has to report failure instead
    // of stopping at the border.
    EXPECT_FALSE(heights.MoveToPlane(x, {0, 1}, 300, 2 * kLast));
  }
}

// A sheet that turns on the spot in the middle of an edge: there its offset is half a circle.
TEST(SectionHeights, AreKnownBesideAFold) {
  const TestModel m(1);
  // In the second direction the three middle rows all lie at height 50, between rows at 0 and 100.
  VekMathGridOfPoints poles(3, 5);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 5; ++j)
      poles(i, j) = VekMathPoint(50 * (i + j), i == 1 ? -12.5 : 12.5, j == 0 ? 0 : j < 4 ? 50 : 100);
  // In the second direction the inner knot is double at degree 2, so the sheet need not be smooth
  // there.
  VekSurface* const base =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(2, {0, 1, 2}, {2}), 0, poles, nullptr);
  const VekSurface& offset =
      *VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(5, base, base->GetLimits());
  // All three heights are within 5, the offset, of the fold at 50, so the planes pass through the
  // region of the half circle.
  for (const double height : {46., 49., 52.}) {
    const VekMathPlane plane(VekMathPoint(0, 0, height), VekMathVector(0, 0, 1));
    EXPECT_TRUE(VekHeightPatches(offset, offset.GetLimits(), plane, 1e-3).IsKnown()) << height;
  }
}

// An offset of a sheet that is creased beside a short patch only is torn there.
TEST(SectionHeights, EndAtTearsOfAnyLength) {
  const TestModel m(1);
  // One raised point at the end of the middle row. It bends just the patches from 0.4 to 0.5 in
  // the first direction and from 1 to 2 in the second, so the crease at 1 is a tenth of the sheet
  // wide.
  VekMathGridOfPoints poles(5, 3);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(25 * i, 50 * j, i == 2 && j == 2 ? 10 : 0);
  VekSurface* const base =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 0.4, 0.45, 0.5, 1}), MakeKnots(1, {0, 1, 2}), 0, poles, nullptr);
  // The smooth parts are asked of a pair; the plane is there to complete it, and the call below
  // looks at index 0, the offset.
  VekSurface* const surfaces[] = {
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(5, base, base->GetLimits()),
      m.factory->CreatePlane(VekMathPlane())};
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
  // Several parts may begin at the same value, and the set keeps it once.
  std::set<double> ends;
  for (const VekSurLimits& part : VekFindSmoothParts(pair, 0)) {
    double low[2], high[2];
    part.GetExtremities(low[0], low[1], high[0], high[1]);
    ends.insert(low[1]);
  }
  // The parts must begin at 0 and at 1. If the short tear were missed, the 1 would not appear.
  EXPECT_EQ(ends, std::set<double>({0, 1}));
}

// Some programs write each patch with control points of its own. Where these are one, its border is a knot like others.
TEST(SectionHeights, GoOnOverKnotsOfFullMultiplicity) {
  const TestModel m(1);
  // The value 10 comes twice: the first patch ends and the second begins with a point of its own
  // at the same place.
  constexpr double kAt[] = {0, 10, 10, 20};
  VekMathGridOfPoints poles(4, 4);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(kAt[i], kAt[j], kAt[i] - 7);
  // A double knot at degree 1 would allow a gap at 1; the equal points close it.
  const VekKnotVector knots = MakeKnots(1, {0, 1, 2}, {2});
  const VekSurface& sheet = *m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const VekHeightPatches heights(sheet, sheet.GetLimits(), VekMathPlane(), 1e-3);
  // The height rises evenly from -7 to 13 across both patches, so one piece must do in each
  // direction.
  for (const int d : {0, 1}) EXPECT_EQ(heights.GetPieces(d).size(), 1);
}

// An offset may have more patches than one gets that is hard to follow.
TEST(SectionHeights, AreKnownOfManyPatches) {
  const TestModel m(1);
  // That makes 130 * 130 = 16900 patches.
  constexpr int kCount = 130;
  VekMathGridOfPoints poles(kCount + 1, kCount + 1);
  std::vector<double> ends;
  for (int i = 0; i <= kCount; ++i) {
    ends.push_back(i);
    // Neighbouring points lie alternately 0.1 above and below, so every patch is twisted and its
    // offset is not a simple copy of it.
    for (int j = 0; j <= kCount; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, (i + j) % 2 ? 0.1 : -0.1);
  }
  const VekKnotVector knots = MakeKnots(1, ends);
  VekSurface* const base = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  const VekSurface& offset =
      *VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(5, base, base->GetLimits());
  // The base swings about height 0 and the offset is 5, so this plane runs through the midst of
  // the offset sheet.
  const VekMathPlane plane(VekMathPoint(0, 0, 5), VekMathVector(0, 0, 1));
  EXPECT_TRUE(VekHeightPatches(offset, offset.GetLimits(), plane, 1e-3).IsKnown());
}

// Rounding may leave limits that are all but one.
TEST(SectionHeights, BesideASlimPlaneNeedFewPatches) {
  const TestModel m(1);
  VekMathSetOfPointsND places(3);
  // The temporary array lives until the end of the statement, long enough for AddPoint to read it.
  // The places follow a sine of height 3 from x = 0 to 100.
  for (int i = 0; i <= 20; ++i) places.AddPoint(std::array{5. * i, 3 * std::sin(0.9 * i), 0.}.data());
  VekCurve* const wave = m.factory->CreateSpline(places);
  const VekSurface& wall =
      *m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(0, 0, 1), -50, 50);
  VekPlane& plane =
      *m.factory->CreatePlane(VekMathPlane(VekMathPoint(50, 0, 0), VekMathVector(0, 1, 0), VekMathVector(1, 0, 0)));
  // The first direction of the plane is y and the second x, so this is a strip from x = 5 to 95
  // that is only 1e-6 wide.
  plane.SetLimits(VekSurLimits(0, -45, 1e-6, 45, plane.GetParamReference()));
  VekCuttingSurface cutter = *VekCuttingSurface::Make(plane);
  // Make alone gives the cutting surface; this call ties it to the narrow limits.
  cutter.KeepTo(plane, plane.GetLimits());
  const VekHeightPatches heights(wall, wall.GetLimits(), cutter, 1e-3);
  EXPECT_TRUE(heights.IsKnown());
  // Pieces as narrow as the strip would number about 1e8 along the wall, so the width must not set
  // their size.
  EXPECT_LT(heights.GetPieces(0).size(), 1000);
}

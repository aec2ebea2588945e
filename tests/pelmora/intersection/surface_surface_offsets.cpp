// Surfaces that stay close to each other or lie partly on each other: offsets, borders, flat parts.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "DenseIntersection.h"
#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

struct Model : TestModel {
  VekSurface* Offset(VekSurface* base, double distance) const {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(distance, base,
                                                                                              base->GetLimits());
  }
  VekSurface* Plane(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v) const {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane(origin, u, v));
    plane->SetLimits(VekSurLimits(-200, -200, 200, 200, plane->GetParamReference()));
    return plane;
  }
  VekSurface* Bowl() const {
    return MakeSplineSurface(
        factory,
        [](double u, double v) {
          const double x = 60 * (u - 0.5), y = 60 * (v - 0.5);
          return VekMathPoint(x, y, (x * x + 2 * y * y) / 20);
        },
        60, 60, 8, 8);
  }
  // 12 x 12 cubic patches, which lie on the ground where their poles do.
  VekSurface* Sheet(const std::function<double(int, int)>& height, const VekMathVector& u = kX,
                    const VekMathVector& v = kY) const {
    constexpr int kPoles = 15;
    std::vector<double> knots;
    for (int i = 0; i <= kPoles - 3; ++i) knots.push_back(10 * i);
    VekMathGridOfPoints poles(kPoles, kPoles);
    for (int i = 0; i < kPoles; ++i)
      for (int j = 0; j < kPoles; ++j) poles(i, j) = VekMathPoint() + 10 * i * u + 10 * j * v + height(i, j) * (u ^ v);
    return factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, knots), 0, poles, nullptr);
  }
  // A sheet that is folded at the corners.
  VekSurface* Extrude(const std::vector<VekMathPoint>& corners, const VekMathVector& by) const {
    std::vector<double> knots = {0};
    VekMathGridOfPoints poles(static_cast<int>(corners.size()), 2);
    for (size_t i = 0; i < corners.size(); ++i) {
      if (i > 0) knots.push_back(knots.back() + corners[i].DistanceTo(corners[i - 1]));
      poles(static_cast<int>(i), 0) = corners[i], poles(static_cast<int>(i), 1) = corners[i] + by;
    }
    return factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, by.Norm()}), 0, poles, nullptr);
  }
  std::unique_ptr<VekIntersectionSurSur> Intersect(VekSurface* a, VekSurface* b) const {
    return std::unique_ptr<VekIntersectionSurSur>(VekCreateIntersection(factory, newest, a, b, VekSkillRunNow));
  }
};

}  // namespace

// A curve that turns sharply beside the apex of a cone is one curve, whichever of its places a march began at.
TEST(SurfaceSurface, ACurveBesideAnApexIsFoundOnce) {
  const Model m;
  VekSurface* const core = m.factory->CreateCylinder(VekMathAxis(), 15, -60, 60, 0, Vek2PI);
  VekSurface* const pipes[] = {m.factory->CreateCylinder(VekMathAxis(), 20, -60, 60, 0, Vek2PI), m.Offset(core, 5)};
  VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis(VekMathPoint(0, 18, 0), kX, kY, kZ), 2, VekPI / 4, 0, Vek2PI, 0, 56);
  double lengths[2] = {};
  for (const int i : {0, 1}) {
    const auto op = m.Intersect(pipes[i], cone);
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      lengths[i] += mass->GetLength();
    }
  }
  EXPECT_GT(lengths[0], 100);
  EXPECT_NEAR(lengths[0], lengths[1], 1e-3);
}

// A plane through the axis cuts the offset of a long double cone along two lines, whatever its slope.
TEST(SurfaceSurface, AxialSectionsOfLongConesAreLines) {
  const Model m;
  constexpr double kLength = 1e5;
  for (const double slope : {0.02, 0.5})
    for (const double offset : {2., -2.}) {
      VekSurface* const cone = m.factory->CreateCone(VekMathAxis(), 0, std::atan(slope), 0, Vek2PI, -kLength, kLength);
      const auto op = m.Intersect(m.Offset(cone, offset), m.factory->CreatePlane(VekMathPlane({}, kX, kZ)));
      double length = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        length += mass->GetLength();
      }
      EXPECT_NEAR(length, 4 * kLength, 1) << slope << " " << offset;
    }
}

// Where an offset ring just reaches its axis, all of a line between its patches is one place, and tells nothing of the
// rest.
TEST(SurfaceSurface, RingsThatReachTheirAxisAreCutByBalls) {
  const Model m;
  const auto makeRing = [&](double radius) {
    VekCircle* const circle = m.factory->CreateCircle(radius, VekMathPlane({15, 0, 0}, kX, kZ), 0, Vek2PI);
    return m.factory->CreateRevolutionSurface(circle, circle->GetLimits(), VekMathAxis(), 0, Vek2PI);
  };
  VekSurface* const rings[] = {makeRing(15), m.Offset(makeRing(10), -5)};
  for (const double y : {20., 25., 35.}) {
    VekSurface* const ball = m.factory->CreateSphere(VekMathAxis({0, y, 0}, kX, kY, kZ), 18);
    double lengths[2] = {};
    for (const int i : {0, 1}) {
      const auto op = m.Intersect(ball, rings[i]);
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        lengths[i] += mass->GetLength();
      }
    }
    EXPECT_GT(lengths[0], 90) << y;
    EXPECT_NEAR(lengths[0], lengths[1], 1e-3) << y;
  }
}

// A step into a corner that an offset has shrunk to a line has no length, whichever of the surfaces that is.
TEST(SurfaceSurface, StepsIntoAPoleHaveNoLength) {
  const Model m;
  VekSurface* const surfaces[2] = {m.Plane({}, kX, kY), m.Plane({}, kY, kZ)};
  const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
  for (int k = 0; k < 4; ++k) {
    double step[4] = {1, 1, 1, 1};
    step[k] = NAN;
    EXPECT_TRUE(std::isnan(pair.ComputeLength(step))) << k;
  }
}

// An offset beyond the radius of curvature turns back in cusps; the curves on it run through their edges.
TEST(SurfaceSurface, FoldedOffsetsLoseNothing) {
  const Model m;
  VekSurface* const bowl = m.Bowl();
  const struct {
    const char* name;
    VekSurface *a, *b;
    int fewest;  // places
  } cases[] = {
      {"near its base", bowl, m.Offset(bowl, 0.01), 0},
      {"folded, not yet through its base", bowl, m.Offset(bowl, 10), 0},
      {"through the bottom", bowl, m.Offset(bowl, 30), 1000},
      {"through the walls", bowl, m.Offset(bowl, 60), 1000},
      {"two offsets", m.Offset(bowl, 9), m.Offset(bowl, 40), 1000},
      {"cut lengthwise", m.Offset(bowl, 20), m.Plane(VekMathPoint(1, 0, 0), kY, kZ), 100},
      {"cut askew", m.Offset(bowl, 20), m.Plane(VekMathPoint(0, 2, 22), VekMathVector(1, 0.2, 0.1), kY + kZ * 0.2),
       100},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Intersect(c.a, c.b);
    VekSurface* const surfaces[2] = {c.a, c.b};
    const VekSurLimits limits[2] = {c.a->GetLimits(), c.b->GetLimits()};
    const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, 1e-3);
    EXPECT_EQ(faults.missed, 0) << "of " << faults.places << ", first at " << faults.first;
    EXPECT_GE(faults.places, c.fewest);
    EXPECT_EQ(faults.broken + faults.doubled, 0);
    EXPECT_LE(faults.gap, 1e-3);
    if (c.fewest == 0) {
      EXPECT_EQ(op->GetNumberOfCurves() + op->GetNumberOfPoints(), 0);
    }
  }
}

// Slanting lines that are turned about an axis which they cross. A plane touches one nappe along a ruling, far out
// where a turn is much longer than in the middle, and cuts the other one in a parabola. The base of the second offset
// ends at its tip, but the offset does not.
TEST(SurfaceSurface, EndlessOffsetsAreCutThroughTheirTips) {
  const Model m;
  const auto turn = [&](VekCurve* line) {
    return m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(VekMathPoint(), kX, kY, kZ), 0,
                                              Vek2PI);
  };
  const VekMathVector down(5, 0, -1);
  VekSurface* const whole = m.Offset(turn(m.factory->CreateLine(VekMathPoint(), VekMathDirection(down))), 9);
  const VekMathPoint tip(0, 0, 9 * down.Norm() / 5);
  const auto touching = m.Intersect(whole, m.factory->CreatePlane(VekMathPlane(tip, kX, VekMathVector(0, 5, 1))));
  EXPECT_EQ(touching->GetNumberOfCurves(), 3);
  VekSurface* const half = m.Offset(turn(m.factory->CreateLine(VekMathPoint(), VekMathPoint(50, 0, -20))), -12);
  half->SetLimits(half->GetMaxLimits());
  const auto through = m.Intersect(half, m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, -5), kX, kZ)));
  double length = 0;
  while (through->NextCurve())
    length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(through->GetEdgeCurve()))->GetLength();
  EXPECT_NEAR(length, 4 * m.factory->GetModelSize(), 0.01);
}

// A wall with a corner, whose offset is torn there: each curve ends on its own side of the gap.
TEST(SurfaceSurface, CurvesEndAtTheCornersOfOffsetWalls) {
  const Model m;
  const VekMathPoint corners[] = {VekMathPoint(), VekMathPoint(50, 0, 0), VekMathPoint(50, 40, 0)};
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(1, {0, 50, 90}), 0, VekMathSetOfPoints(corners, 3), nullptr);
  VekSurface* const wall =
      m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(kZ), 0, 30);
  VekSurface* const land = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        return VekMathPoint(200 * u - 50, 200 * v - 50, 10 + 3 * std::sin(5 * u) + 2 * std::cos(4 * v));
      },
      200, 200, 12, 12);
  for (const double offset : {-5., 5.}) {
    const auto op = m.Intersect(VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
                                    offset, wall, wall->GetLimits()),
                                land);
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    while (op->NextCurve()) EXPECT_NE(op->GetEdgeCurve(), nullptr) << offset;
    // A plane cuts it in straight lines, which are known without a march.
    const auto straight =
        m.Intersect(VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
                        offset, wall, wall->GetLimits()),
                    m.Plane(VekMathPoint(0, 0, 5), VekMathVector(20, 0, 1), VekMathVector(0, 30, 1)));
    EXPECT_EQ(straight->GetNumberOfCurves(), 2);
    while (straight->NextCurve()) EXPECT_NE(straight->GetEdgeCurve(), nullptr) << offset;
  }
}

// Corners and ends of a wall are often drawn by as many control points in one place as the degree says: there it stands
// still. A slanting plane cuts it along each side, and so it does with the offset of the wall, which leaps at each
// corner.
TEST(SurfaceSurface, WallsWithRepeatedControlPointsAreCutAsAWhole) {
  const Model m;
  VekSurface* const plane = m.Plane(VekMathPoint(0, 0, 5), VekMathVector(10, 0, 1), kY);
  const VekMathPoint corners[] = {{0, 0, 0}, {50, 0, 0}, {50, 32, 0}, {90, 32, 0}, {90, 64, 0}};
  const struct {
    int degree, corners;  // with two, the wall stands still at both ends only
  } cases[] = {{3, 2}, {3, 3}, {3, 5}, {4, 2}, {4, 3}, {5, 2}, {5, 5}};
  for (const auto& c : cases)
    for (const bool isExtruded : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.degree << " " << c.corners << isExtruded);
      const int points = c.degree * c.corners;
      VekMathGridOfPoints poles(points, 2);
      VekMathSetOfPoints foot(points);
      std::vector<double> knots;
      for (int i = 0; i < points; ++i)
        foot[i] = poles(i, 0) = corners[i / c.degree], poles(i, 1) = corners[i / c.degree] + kZ * 15;
      for (int i = 0; i <= points - c.degree; ++i) knots.push_back(i);
      const VekKnotVector along = MakeKnots(c.degree, knots);
      VekSurface* wall = m.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 15}), 0, poles, nullptr);
      if (isExtruded) {
        VekCurve* const profile = m.factory->CreateNurbsCurve(along, 0, foot, nullptr);
        wall = m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 15);
      }
      double want = 0;
      for (int i = 1; i < c.corners; ++i)
        want += i == 1 ? 50 * std::hypot(1, 0.1) : i == 3 ? 40 * std::hypot(1, 0.1) : 32;
      for (const double offset : {0., 2., -2.}) {
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, offset != 0 ? m.Offset(wall, offset) : wall, plane, VekSkillRunNow));
        double length = 0;
        while (op->NextCurve())
          length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
        EXPECT_EQ(op->GetNumberOfCurves(), offset != 0 ? c.corners - 1 : 1) << offset;
        EXPECT_NEAR(length, want, 2e-3) << offset;
      }
      // An upright plane through a corner meets the wall in the line there.
      if (c.corners == 2 || c.degree > 3) continue;
      const auto upright = m.Intersect(wall, m.Plane(corners[1], VekMathVector(1, -1, 0), kZ));
      EXPECT_EQ(upright->GetNumberOfCurves(), 1);
    }
}

// The top of a dome, made so, too: the plane through its axis cuts the offset in parallels of the profile.
TEST(SurfaceSurface, DomesWithRepeatedControlPointsAreCutThroughTheirPole) {
  const Model m;
  const VekMathPoint corners[] = {{12, 0, 0}, {12, 0, 10}, {7, 0, 16}, {0, 0, 16}, {0, 0, 16}, {0, 0, 16}};
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(3, {0, 10, 20, 30}), 0, VekMathSetOfPoints(corners, 6), nullptr);
  VekSurface* const dome = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  double lengths[2] = {};
  for (const double offset : {-1.5, 1.5}) {
    const auto op = m.Intersect(m.Offset(dome, offset), m.Plane(VekMathPoint(), kX, kZ));
    while (op->NextCurve())
      lengths[offset > 0] +=
          std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
  }
  EXPECT_NEAR(std::fabs(lengths[1] - lengths[0]), 3 * VekPI, 1e-2);  // two quarter turns, 3 apart
}

// A pipe that lies on the offset of such a wall touches it along the same line as that of a folded one: once, and
// straight up to the corner.
TEST(SurfaceSurface, PipesTouchOffsetsUpToTheirCorners) {
  const Model m;
  for (const bool isTurned : {false, true}) {
    const VekMathPoint corners[] = {
        {0, 0, 0}, {25, 0, 0}, isTurned ? VekMathPoint(25, 0, 16) : VekMathPoint(32.5, 13, 0)};
    double lengths[2] = {};
    for (const int degree : {1, 3}) {
      // The corner alone is repeated in the turned wall, the ends are in the other one, too.
      const int points = degree == 1 ? 3 : isTurned ? 5 : 9;
      VekMathSetOfPoints foot(points);
      VekMathGridOfPoints poles(points, 2);
      for (int i = 0; i < points; ++i) {
        foot[i] = poles(i, 0) = corners[degree == 1 ? i : isTurned ? (i + 2) / 3 : i / 3];
        poles(i, 1) = foot[i] + kZ * 15;
      }
      std::vector<double> knots;
      for (int i = 0; i <= points - degree; ++i) knots.push_back(i);
      const VekKnotVector along = MakeKnots(degree, knots);
      VekSurface* wall = m.factory->CreateNurbsSurface(along, MakeKnots(1, {0, 15}), 0, poles, nullptr);
      if (isTurned) {
        VekCurve* const profile = m.factory->CreateNurbsCurve(along, 0, foot, nullptr);
        const VekMathAxis axis(VekMathPoint(-10, 0, 0), kX, kY, kZ);
        wall = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Vek2PI);
      }
      const VekMathPoint centre = isTurned ? VekMathPoint(15, 0, 7) : VekMathPoint(26, 2, 10);
      const auto op = m.Intersect(m.Offset(wall, 3), m.factory->CreateCylinder(VekMathAxis(centre, kY, kZ, kX),
                                                                               isTurned ? 4 : 5, -60, 60, 0, Vek2PI));
      while (op->NextCurve())
        lengths[degree / 2] +=
            std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    }
    EXPECT_GT(lengths[0], 25) << isTurned;
    EXPECT_NEAR(lengths[0], lengths[1], 5e-3) << isTurned;
  }
}

// The wall of a cast elbow, split where its arcs meet. Rounded poles tear the offset there, by less than can be seen.
TEST(SurfaceSurface, OffsetPipesAreSplitAlongTheirArcs) {
  const double w = std::sqrt(0.5), bend[][3] = {{1, 0, 1}, {1, 1, w}, {0, 1, 1}};
  for (const double turn : {0.3, 0.5, 0.7, 0.9, 1.1}) {
    const Model m;
    const VekMathVector x(std::cos(turn), 0, std::sin(turn)), z = x ^ kY;
    const VekMathPoint centre(520, -310, 70);
    VekMathGridOfPoints poles(9, 3);
    std::vector<double> weights;
    for (int j = 0; j < 3; ++j)
      for (int i = 0; i < 9; ++i) {
        const double tube = i % 2 ? 20 / w : 20, angle = i * VekPI / 4, radius = 100 + tube * std::cos(angle);
        const VekMathPoint pole =
            centre + radius * bend[j][0] * x + radius * bend[j][1] * kY + tube * std::sin(angle) * z;
        poles(i, j) = VekMathPoint(std::round(pole[0] * 1e4) / 1e4, std::round(pole[1] * 1e4) / 1e4,
                                   std::round(pole[2] * 1e4) / 1e4);
        weights.push_back(bend[j][2] * (i % 2 ? w : 1));
      }
    VekSurface* const pipe = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                                           MakeKnots(2, {0, 1}), 1, poles, weights.data());
    for (const double wall : {-8., 8.}) {
      const auto op = m.Intersect(m.Offset(pipe, wall), m.Plane(centre, x, kY));
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_EQ(op->GetNumberOfCurves(), 2) << turn;
      EXPECT_NEAR(length, VekPI * 100, 1e-2) << turn;
    }
  }
}

// z = u (v - 50) / 500 meets the ground along its border u = 0 and along v = 50, which ends there.
TEST(SurfaceSurface, ABorderIsCutWhereACurveEndsOnIt) {
  const Model m;
  VekMathGridOfPoints poles(2, 2);
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(100 * i, 100 * j, 20 * i * (j - 0.5));
  VekSurface* const saddle =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  for (const bool isFirst : {true, false}) {
    VekSurface* const ground = m.Plane(VekMathPoint(), kX, kY);
    const auto op = isFirst ? m.Intersect(saddle, ground) : m.Intersect(ground, saddle);
    EXPECT_EQ(op->GetNumberOfCurves(), 3);
    std::vector<int> ends(4);  // curves at each place
    while (op->NextCurve()) {
      int start = 0, end = 0;
      op->GetStartingPointsIndex(start, end);
      ASSERT_LT(std::max(start, end), 4);
      ++ends[static_cast<size_t>(start)], ++ends[static_cast<size_t>(end)];
    }
    std::sort(ends.begin(), ends.end());
    EXPECT_EQ(ends, (std::vector<int>{1, 1, 1, 3}));
    const std::unique_ptr<VekIntersectionSurSur> older(
        VekCreateIntersection(m.factory, nullptr, saddle, ground, VekSkillRunNow));
    EXPECT_EQ(older->GetNumberOfCurves(), 2);
  }
}

TEST(SurfaceSurface, SharedAreasEndInsideBothSurfaces) {
  const Model m;
  const struct {
    const char* name;
    std::function<double(int, int)> height;
    int edges;  // of the region
    double length;
    int curves;  // beside it, and around holes
  } cases[] = {
      {"one half", [](int i, int) { return i < 7 ? 0. : 4; }, 4, 2 * (50 + 140), 0},
      {"a spot in the middle", [](int i, int j) { return i > 3 && i < 11 && j > 3 && j < 11 ? 0. : -6; }, 4, 160, 0},
      {"a corner is missing", [](int i, int j) { return i < 7 || j < 7 ? 0. : 6; }, 6, 4 * 140, 0},
      {"around a dome", [](int i, int j) { return i == 7 && j == 7 ? 6. : 0; }, 4, 4 * 140, 4},
      {"with a bump elsewhere", [](int i, int j) { return i < 7               ? 0.
                                                          : i == 11 && j == 7 ? 20.
                                                                              : -4; }, 4,
       2 * (50 + 140), 1},
  };
  for (const auto& c : cases) {
    VekSurface* const sheet = m.Sheet(c.height);
    VekSurface* const ground = m.Plane(VekMathPoint(), kX, kY);
    for (const bool isFirst : {true, false}) {
      SCOPED_TRACE(c.name);
      const auto op = isFirst ? m.Intersect(sheet, ground) : m.Intersect(ground, sheet);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      ASSERT_EQ(op->GetNumberOfSurfaces(), 1);
      op->NextSurface();
      short *senses, onFirst, onSecond;
      int *starts, *ends;
      const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond, starts, ends);
      EXPECT_EQ(edges.Size(), c.edges);
      // Its corners have numbers of their own: no curve beside it, nor around a hole, gets there.
      std::set<int> corners(starts, starts + edges.Size());
      corners.insert(ends, ends + edges.Size());
      EXPECT_EQ(corners.size(), static_cast<size_t>(c.edges));
      while (op->NextCurve()) {
        int start, end;
        op->GetStartingPointsIndex(start, end);
        EXPECT_FALSE(corners.contains(start) || corners.contains(end));
      }
      double length = 0;
      for (int i = 1; i <= edges.Size(); ++i) {
        VekCrvParam ends[2];
        ends[0].SetParam(0., edges[i]->GetLimits()), ends[1].SetParam(1., edges[i]->GetLimits());
        length += edges[i]->EvalPoint(ends[0]).DistanceTo(edges[i]->EvalPoint(ends[1]));  // all are straight
      }
      EXPECT_NEAR(length, c.length, 1e-3);
    }
  }
}

// Solutions that begin in a search box are whole, also beyond it.
TEST(SurfaceSurface, SharedAreasGoOnBeyondASearchBox) {
  const Model m;
  VekSurface *const sheet = m.Sheet([](int, int) { return 0; }), *const ground = m.Plane(VekMathPoint(), kX, kY);
  const VekMathBox boxes[] = {{VekMathPoint(-5, -5, -5), VekMathPoint(60, 200, 5)},
                              {VekMathPoint(40, 30, -5), VekMathPoint(90, 100, 5)}};
  for (const VekMathBox& box : boxes) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, sheet, ground, VekSkillUnrun));
    op->SearchInBox(box);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    ASSERT_EQ(op->GetNumberOfSurfaces(), 1);
    op->NextSurface();
    short *senses, onFirst, onSecond;
    double length = 0;
    for (const VekEdgeCurve* const edge : op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond))
      length += edge->EvalPoint(edge->GetStartLimit()).DistanceTo(edge->EvalPoint(edge->GetEndLimit()));
    EXPECT_NEAR(length, 4 * 140, 1e-3);
  }
}

// Land with terraces: the shore at their height leads up to them.
TEST(SurfaceSurface, CurvesReachSharedAreas) {
  const Model m;
  const auto isWithin = [](int i, int first, int last) { return first <= i && i <= last; };
  const struct {
    const char* name;
    std::function<double(int, int)> height;  // beside the terraces
    std::function<bool(int, int)> isLevel;
    int terraces, curves;
    double length;
  } cases[] = {
      {"a slope", [](int i, int) { return i - 7.; },
       [&](int i, int j) { return isWithin(i, 6, 11) && isWithin(j, 5, 10); }, 1, 2, 140 - 30},
      {"a wavy slope", [](int i, int j) { return i - 7 + 0.4 * std::sin(0.9 * j); },
       [&](int i, int j) { return isWithin(i, 6, 11) && isWithin(j, 5, 10); }, 1, 2, 111.43},
      {"a hill", [](int i, int j) { return 4 - std::hypot(i - 6.5, j - 7.2); },
       [&](int i, int j) { return isWithin(i, 8, 13) && isWithin(j, 5, 10); }, 1, 1, 202.852},
      {"a worn corner", [](int i, int j) { return i == 11 && j == 10 ? 0.01 : i - 7; },
       [&](int i, int j) { return isWithin(i, 6, 11) && isWithin(j, 5, 10) && i + j < 21; }, 1, 2, 140 - 30},
      {"a dam up to a terrace", [](int, int j) { return j - 8.; },
       [&](int i, int j) { return isWithin(i, 3, 11) && isWithin(j, i < 7 ? 7 : 5, i < 7 ? 9 : 11); }, 1, 2, 140 - 20},
      {"pads that meet at a corner", [](int, int) { return 1.; },
       [&](int i, int j) {
         return (isWithin(i, 3, 7) && isWithin(j, 3, 7)) || (isWithin(i, 5, 9) && isWithin(j, 5, 9));
       },
       2, 0, 0},
      {"a dome between four pads", [](int i, int j) { return 32. - (i - 7) * (i - 7) - (j - 7) * (j - 7); },
       [&](int i, int j) { return std::abs(std::abs(i - 7) - 4) < 3 && std::abs(std::abs(j - 7) - 4) < 3; }, 4, 4,
       244.903}};
  const VekMathVector turned[2] = {{2. / 3, 2. / 3, 1. / 3}, {-2. / 3, 1. / 3, 2. / 3}};
  for (const auto& c : cases)
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (isTurned ? ", turned" : ""));
      const VekMathVector &u = isTurned ? turned[0] : kX, &v = isTurned ? turned[1] : kY;
      const auto op = m.Intersect(m.Sheet([&](int i, int j) { return c.isLevel(i, j) ? 0 : c.height(i, j); }, u, v),
                                  m.Plane(VekMathPoint(), u, v));
      EXPECT_EQ(op->GetNumberOfSurfaces(), c.terraces);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_NEAR(length, c.length, 0.01);
    }
}

// The height is a product, so that it is 0 on lines across the sheet and on a strip. The lines end at the strip.
TEST(SurfaceSurface, StraightCurvesEndAtSharedAreas) {
  struct Profile {
    std::vector<double> knots, poles;
  };
  const struct {
    const char* name;
    int degree;
    Profile across, along;
    double length;
  } cases[] = {
      {"in one long step",
       2,
       {{0, 8, 18, 31, 36, 41}, {5, 1, 2, 0, 0, 0, 3}},
       {{0, 9, 17, 29, 33, 48, 53, 60, 73, 86, 98}, {-2, 4, 4, 5, 3, 5, 4, 4, 2, 3, -1, -1}},
       2 * (41 - 5)},
      {"beside lines on which both only touch",
       1,
       {{0, 10, 20, 30, 40, 50, 60, 70}, {-4, 0, 0, 0, 0, 2, -5, 5}},
       {{0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110, 120}, {-4, 4, 5, 0, 5, -5, -4, -4, -2, -5, -5, 1, 2}},
       2 * 120 + 4 * (70 - 30)},
      {"up to corners of patches", 1, {{0, 10, 20, 30, 40}, {-1, 0, -1, 0, 1}}, {{0, 10, 20}, {0, 0, 1}}, 2 * 10}};
  const Model m;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto getPlace = [&](const Profile& profile, int i) {
      double sum = 0;
      for (int k = i + 1 - c.degree; k <= i; ++k)
        sum += profile.knots[static_cast<size_t>(std::clamp(k, 0, static_cast<int>(profile.knots.size()) - 1))];
      return sum / c.degree;
    };
    const auto makeKnots = [&](std::vector<double> knots) {
      const double length = knots.back();
      for (double& knot : knots) knot /= length;
      return MakeKnots(c.degree, knots);
    };
    const int n[2] = {static_cast<int>(c.across.poles.size()), static_cast<int>(c.along.poles.size())};
    VekMathGridOfPoints poles(n[0], n[1]);
    for (int i = 0; i < n[0]; ++i)
      for (int j = 0; j < n[1]; ++j)
        poles(i, j) = VekMathPoint(getPlace(c.across, i), getPlace(c.along, j),
                                   c.across.poles[size_t(i)] * c.along.poles[size_t(j)]);
    VekSurface* const sheet =
        m.factory->CreateNurbsSurface(makeKnots(c.across.knots), makeKnots(c.along.knots), 0, poles, nullptr);
    const auto op = m.Intersect(sheet, m.Plane(VekMathPoint(), kX, kY));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, c.length, 3e-4 * c.length);
  }
}

// A strip lies on the ground, and farther on touches it again, all across. It may be thin.
TEST(SurfaceSurface, ShortContactsFarFromASharedAreaAreFound) {
  const Model m;
  constexpr double kHeights[] = {0, 0, 0, 0, 0, -3, -3, 1, -3, -3, -3, -3};
  for (const double width : {0.2, 0.8, 5.}) {
    SCOPED_TRACE(width);
    std::vector<double> knots;
    VekMathGridOfPoints poles(12, 3);
    for (int i = 0; i <= 10; ++i) knots.push_back(10 * i);
    for (int i = 0; i < 12; ++i)
      for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(10 * i, 0.5 * j * width, kHeights[i]);
    VekSurface* const strip =
        m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(2, {0, width}), 0, poles, nullptr);
    const auto op = m.Intersect(strip, m.Plane(VekMathPoint(), kX, kY));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> contact(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(contact->GetLength(), width, 1e-3);
  }
}

// A strip lies on the ground, bends up and back, and dives into the ground there.
TEST(SurfaceSurface, ASharedAreaIsCrossedWhereASurfaceComesBack) {
  const Model m;
  constexpr double kProfile[][2] = {{0, 0}, {20, 0}, {40, 0}, {60, 0}, {70, 10}, {50, 20}, {20, -20}};
  VekMathGridOfPoints poles(7, 2);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(kProfile[i][0], 30 * j, kProfile[i][1]);
  VekSurface *const strip = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20, 30, 40, 50, 60}),
                                                          MakeKnots(1, {0, 30}), 0, poles, nullptr),
                    *const ground = m.Plane(VekMathPoint(), kX, kY);
  for (const bool isStripFirst : {true, false}) {
    const auto op = isStripFirst ? m.Intersect(strip, ground) : m.Intersect(ground, strip);
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    EXPECT_NEAR(op->GetEdgeCurve()->EvalPoint(op->GetEdgeCurve()->GetStartLimit())[0], 35, 1e-3);
  }
}

// Two lengths of a pipe whose section is a drop. One is cut open along the corner, where both have their seam.
TEST(SurfaceSurface, ASeamOnTheBorderOfASharedAreaIsNoCurve) {
  const Model m;
  constexpr double kDrop[][2] = {{0, 0}, {20, 10}, {40, 20}, {60, 0}, {40, -20}, {20, -10}, {0, 0}};
  const auto makePipe = [&](double from, double low, double high) {
    VekMathGridOfPoints poles(7, 2);
    for (int i = 0; i < 7; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(kDrop[i][0], kDrop[i][1], j ? high : low);
    VekSurface* const pipe =
        m.factory->CreateNurbsSurface(MakeKnots(3, {0, 30, 60, 90, 120}), MakeKnots(1, {low, high}), 0, poles, nullptr);
    pipe->SetLimits(VekSurLimits(from, low, 120, high, pipe->GetParamReference()));
    return pipe;
  };
  VekSurface *const open = makePipe(10, 0, 50), *const closed = makePipe(0, 20, 80);
  for (const bool isOpenFirst : {true, false}) {
    const auto op = isOpenFirst ? m.Intersect(open, closed) : m.Intersect(closed, open);
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
}

// Caps about the vertical axis, and sheets. Their profiles run together up to a corner, where one of them turns away.
TEST(SurfaceSurface, SharedAreasEndWhereASurfaceTurnsAway) {
  using Profile = std::vector<std::array<double, 2>>;
  const Model m;
  const auto getKnots = [](const Profile& profile) {
    std::vector<double> knots = {0};
    for (size_t i = 1; i < profile.size(); ++i)
      knots.push_back(knots.back() + std::hypot(profile[i][0] - profile[i - 1][0], profile[i][1] - profile[i - 1][1]));
    return MakeKnots(1, knots);
  };
  const auto makeCap = [&](const Profile& profile) -> VekSurface* {
    VekMathSetOfPoints poles(static_cast<int>(profile.size()));
    for (int i = 0; i < poles.GetSize(); ++i)
      poles[i] = VekMathPoint(profile[static_cast<size_t>(i)][0], 0, profile[static_cast<size_t>(i)][1]);
    VekCurve* const curve = m.factory->CreateNurbsCurve(getKnots(profile), 0, poles, nullptr);
    return m.factory->CreateRevolutionSurface(curve, curve->GetLimits(), VekMathAxis(), 0, VekPI);
  };
  const auto makeSheet = [&](const Profile& profile, double from) -> VekSurface* {
    VekMathGridOfPoints poles(static_cast<int>(profile.size()), 2);
    for (int i = 0; i < static_cast<int>(profile.size()); ++i)
      for (int j = 0; j < 2; ++j)
        poles(i, j) =
            VekMathPoint(profile[static_cast<size_t>(i)][0], j ? 20 : from, profile[static_cast<size_t>(i)][1]);
    return m.factory->CreateNurbsSurface(getKnots(profile), MakeKnots(1, {from, 20}), 0, poles, nullptr);
  };
  const struct {
    const char* name;
    VekSurface *first, *second;
  } cases[] = {{"cones", makeCap({{0, 0}, {4, 15}, {10, 20}}), makeCap({{0, 0}, {4, 15}, {4, 25}})},
               {"flat lids", makeCap({{0, 0}, {10, 0}, {20, 10}}), makeCap({{0, 0}, {10, 0}, {10, 20}})},
               {"sheets", makeSheet({{6, 5}, {6, 20}, {10, 30}}, 10),
                makeSheet({{8, -10}, {6, 5}, {6, 20}, {8, 25}, {10, 25}}, 0)}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(c.name);
      const auto op = isSwapped ? m.Intersect(c.second, c.first) : m.Intersect(c.first, c.second);
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      EXPECT_EQ(op->GetNumberOfCurves(), 0);
    }
}

// Sheets that leave the ground so smoothly that they keep within the resolution of it far beyond their flat part.
TEST(SurfaceSurface, SmoothEndsOfSharedAreasAreNoCurves) {
  const Model m;
  const auto makeSheet = [&](int degree, const std::vector<double>& heights, const std::vector<double>& section) {
    const int nU = static_cast<int>(heights.size()), nV = static_cast<int>(section.size());
    std::vector<double> knots;
    for (int i = 0; i <= nU - degree; ++i) knots.push_back(90 * i);
    const VekKnotVector along = MakeKnots(degree, knots);
    VekMathGridOfPoints poles(nU, nV);
    for (int i = 0; i < nU; ++i)
      for (int j = 0; j < nV; ++j)
        poles(i, j) = VekMathPoint(along.ParameterAssociatedToVertexRank(i + 1), 100 * j,
                                   heights[static_cast<size_t>(i)] * section[static_cast<size_t>(j)]);
    return m.factory->CreateNurbsSurface(along, MakeKnots(nV - 1, {0, 100}), 0, poles, nullptr);
  };
  const struct {
    const char* name;
    VekSurface* sheet;
    double length;  // of the line on which it stays on the ground beyond the flat part
  } cases[] = {
      {"side of a ship", makeSheet(5, {100, 80, 60, 40, 20, 0, 0, 0, 0, 0, 0, 20, 40, 60, 80, 100}, {1, 1}), 0},
      {"keel", makeSheet(3, {0, 0, 0, 0, 5, 10, 15, 20, 25}, {1, -1, 1}), 450}};
  VekPlane* const ground = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      const auto op = isSwapped ? m.Intersect(ground, c.sheet) : m.Intersect(c.sheet, ground);
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      double length = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> measure(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        length += measure->GetLength();
      }
      EXPECT_NEAR(length, c.length, 20);
    }
}

// Halves of ships. The bottom ends in a round bilge, the side in a smooth bow and stern: beside both parts a ship stays
// close to their planes for a long way.
TEST(SurfaceSurface, FlatPartsOfShipsAreFoundInFewSteps) {
  const Model m;
  const struct {
    int degree;
    double length, width, height, parameters;  // a round bilge of 1 m; its parameters run from 0
    std::vector<double> fullness;              // by station, of the width
  } ships[] = {{5, 150, 14, 8, 1, {0.54, 0.69, 1, 1, 1, 1, 1, 1, 1, 0.75, 0.59}},
               {4, 123, 8, 6, 123e3, {0.75, 1, 1, 1, 1, 1, 1, 0.81, 0.65}}};
  for (const auto& ship : ships) {
    const int n = static_cast<int>(ship.fullness.size()), spans = n - ship.degree;
    std::vector<double> knots, weights;
    for (int i = 0; i <= spans; ++i) knots.push_back(ship.parameters * i / spans);
    const VekKnotVector along = MakeKnots(ship.degree, knots), up = MakeKnots(2, {0, 1. / 3, 2. / 3, 1}, {2, 2});
    const double b = ship.width, y[] = {0, (b - 1) / 2, b - 1, b, b, b, b},
                 z[] = {0, 0, 0, 0, 1, (1 + ship.height) / 2, ship.height};
    VekMathGridOfPoints poles(n, 7);
    for (int j = 0; j < 7; ++j)
      for (int i = 0; i < n; ++i) {
        const double x = along.ParameterAssociatedToVertexRank(i + 1) / ship.parameters * ship.length;
        poles(i, j) = VekMathPoint() + 1000 * VekMathVector(x, ship.fullness[static_cast<size_t>(i)] * y[j], z[j]);
        weights.push_back(j == 3 ? std::sqrt(0.5) : 1);
      }
    VekSurface* const hull = m.factory->CreateNurbsSurface(along, up, 1, poles, weights.data());
    VekSurface* const planes[] = {m.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY)),
                                  m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 1000 * b, 0), kX, kZ))};
    for (VekSurface* const plane : planes)
      for (const bool isSwapped : {false, true}) {
        SCOPED_TRACE(std::string(plane == planes[0] ? "bottom" : "side") + (isSwapped ? ", swapped" : ""));
        static int calls;  // of the interrupt function: a count of the steps
        calls = 0;
        const VekMathInterruption patience([](int, int) -> uchar { return ++calls, 0; });
        const auto op = isSwapped ? m.Intersect(plane, hull) : m.Intersect(hull, plane);
        EXPECT_LT(calls, 2000);
        EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
        EXPECT_EQ(op->GetNumberOfCurves(), 0);
      }
  }
}

// Sheets of flat parts, in the positions that parts have in an assembly, and plates flush with these parts.
TEST(SurfaceSurface, FlatPartsOfFoldedSheetsAreSharedAsAWhole) {
  using Profile = std::vector<std::array<double, 2>>;
  const Model m;
  const auto makeKnots = [](const Profile& profile, size_t n) {
    std::vector<double> knots;
    for (size_t i = 0; i < n; ++i) knots.push_back(static_cast<double>(i) / static_cast<double>(profile.size() - 1));
    return MakeKnots(1, knots);
  };
  const struct {
    const char* name;
    Profile profile;
    double height, from, to;  // of the plate
    int areas;
  } cases[] = {{"an angle iron", {{0, 0}, {60, 0}, {60, 60}}, 0, 30, 160, 1},
               {"a hat", {{0, 0}, {20, 0}, {20, 20}, {60, 20}, {60, 0}, {80, 0}}, 0, 10, 5000, 2},
               {"a tread", {{0, 0}, {0, 170}, {280, 170}, {280, 340}, {560, 340}}, 170, 0, 280, 1}};
  for (const auto& c : cases)
    for (const double tilt : {0., 0.5236, 0.7854, 1.0472, 1.5708})
      for (const double turn : {0., 0.5236, 0.7854, 1.0472, 1.5708}) {
        SCOPED_TRACE(testing::Message() << c.name << ", " << tilt << ", " << turn);
        const VekMathVector x(std::cos(turn), std::sin(turn), 0),
            y(-std::sin(turn) * std::cos(tilt), std::cos(turn) * std::cos(tilt), std::sin(tilt));
        const VekMathPoint origin(500, -300, 200);
        const int n = static_cast<int>(c.profile.size());
        VekMathGridOfPoints poles(n, 2);
        for (int i = 0; i < n; ++i)
          for (const int j : {0, 1}) {
            const auto& [along, up] = c.profile[static_cast<size_t>(i)];
            poles(i, j) = origin + along * x + 1000 * j * y + up * (x ^ y);
          }
        VekSurface* const sheet = m.factory->CreateNurbsSurface(makeKnots(c.profile, c.profile.size()),
                                                                MakeKnots(1, {0, 1000}), 0, poles, nullptr);
        VekPlane* const plate = m.factory->CreatePlane(VekMathPlane(origin + c.height * (x ^ y), x, y));
        plate->SetLimits(
            VekSurLimits(c.from, c.areas == 2 ? -50 : 0, c.to, c.from == 0 ? 1000 : 500, plate->GetParamReference()));
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(m.factory, m.newest, sheet, plate, VekSkillUnrun));
        static int calls;
        calls = 0;
        op->EnableInterrupt(
            [](int, int) -> unsigned char { return ++calls > 20000; });  // a question for many steps each
        op->Run();
        EXPECT_EQ(op->GetNumberOfSurfaces(), c.areas);
        EXPECT_EQ(op->GetNumberOfCurves(), 0);
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
      }
}

// Square ducts of one height cross: they share their lids and floors, and meet in four upright lines. One that begins
// at the wall of the other only touches it there, with its whole mouth, and one that continues it shares all its walls.
TEST(SurfaceSurface, DuctsOfOneHeightShareTheirLids) {
  const Model m;
  const auto makeDuct = [&](const VekMathPoint& middle, const VekMathVector& along, double width, double length) {
    const VekMathVector across = (kZ ^ along) * (width / 2), up = kZ * 50;
    VekMathGridOfPoints poles(5, 2);
    const VekMathVector corners[] = {-across - up, across - up, across + up, up - across, -across - up};
    for (int i = 0; i < 5; ++i)
      for (const int j : {0, 1}) poles(i, j) = middle + corners[i] + j * length * along;
    return m.factory->CreateNurbsSurface(MakeKnots(1, {0, width, width + 100, 2 * width + 100, 2 * width + 200}),
                                         MakeKnots(1, {0, length}), 0, poles, nullptr);
  };
  const auto intersect = [&](VekSurface* a, VekSurface* b) {
    auto op = std::unique_ptr<VekIntersectionSurSur>(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillUnrun));
    static int calls;
    calls = 0;
    op->EnableInterrupt([](int, int) -> unsigned char { return ++calls > 20000; });  // a question for many parts each
    op->Run();
    return op;
  };
  VekSurface* const duct = makeDuct(VekMathPoint(-1000, 0, 0), kX, 300, 2000);
  for (const double width : {200., 300., 400.}) {
    SCOPED_TRACE(width);
    const auto crossing = intersect(duct, makeDuct(VekMathPoint(0, -1000, 0), kY, width, 2000));
    EXPECT_EQ(crossing->GetNumberOfSurfaces(), 2);
    EXPECT_EQ(crossing->GetNumberOfCurves(), 4);
    const auto branch = intersect(duct, makeDuct(VekMathPoint(0, 150, 0), kY, width, 850));
    EXPECT_EQ(branch->GetNumberOfSurfaces(), 0);
    EXPECT_EQ(branch->GetNumberOfCurves(), 1);
    EXPECT_EQ(crossing->GetNumberOfPoints() + branch->GetNumberOfPoints(), 0);
  }
  const auto sleeve = intersect(duct, makeDuct(VekMathPoint(500, 0, 0), kX, 300, 1000));
  EXPECT_EQ(sleeve->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(sleeve->GetNumberOfCurves(), 0);
}

// A square tube stands on one leg of an angle, in its corner: it shares the other leg. The rest of its end is one
// curve, which goes on where the border of the common area ends.
TEST(SurfaceSurface, ATubeInTheCornerOfAnAngleSharesOneLeg) {
  const Model m;
  VekSurface* const angle = m.Extrude({{0, 60, -500}, {0, 0, -500}, {100, 0, -500}}, 1000 * kZ);
  VekSurface* const tube = m.Extrude({{0, 0, 0}, {80, 0, 0}, {80, 0, 100}, {0, 0, 100}, {0, 0, 0}}, 500 * kY);
  for (const bool isSwapped : {false, true}) {
    const auto op = m.Intersect(isSwapped ? tube : angle, isSwapped ? angle : tube);
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(mass->GetLength(), 80 + 100 + 80, 1e-3);
  }
}

// A surface that meets another one on a crease alone does so along the whole common length, wherever both stand: it
// rests on it, or is cut there. Corners have six decimals.
TEST(SurfaceSurface, CreasesAreMetAlongTheirWholeLength) {
  const Model m;
  for (int turn = 0; turn < 20; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a), std::sin(a), 0), y(-x[1] * std::cos(b), x[0] * std::cos(b), std::sin(b)),
        z = x ^ y;
    const auto at = [&](double u, double v, double w) {
      const VekMathPoint exact = VekMathPoint(40000. * turn, 0, 0) + u * x + v * y + w * z;
      constexpr double kUnit = 1e6;
      return VekMathPoint(std::round(exact[0] * kUnit) / kUnit, std::round(exact[1] * kUnit) / kUnit,
                          std::round(exact[2] * kUnit) / kUnit);
    };
    const auto makePlate = [&](double from, double to, const VekMathVector& across) {
      VekPlane* const plate = m.factory->CreatePlane(VekMathPlane(at(0, 0, 0), across, y));
      plate->SetLimits(VekSurLimits(-200, from, 200, to, plate->GetParamReference()));
      return plate;
    };
    // Cubic patches with a sharp bend along a wavy line, which lies on the ground.
    VekMathGridOfPoints poles(7, 4);
    for (int i = 0; i < 7; ++i)
      for (int j = 0; j < 4; ++j) poles(i, j) = at(20 * (i - 3) + 10 * (j % 2), 40 * j, 12 * std::abs(i - 3));
    VekSurface* const tent =
        m.factory->CreateNurbsSurface(MakeKnots(3, {0, 60, 120}, {3}), MakeKnots(3, {0, 120}), 0, poles, nullptr);
    VekSurface* const angle = m.Extrude({at(-50, 0, 20), at(0, 0, 0), at(10, 0, 60)}, 100 * y);
    VekSurface* const ridge = m.Extrude({at(-50, 30, -20), at(0, 30, 0), at(50, 30, -40)}, 100 * y);
    const struct {
      const char* name;
      VekSurface *first, *second;
      double length;
    } cases[] = {{"on a plate", angle, makePlate(-100, 200, x), 100},
                 {"on a narrow plate", angle, makePlate(30, 32, x), 2},
                 {"on another crease", angle, ridge, 70},
                 {"cut by a plate", angle, makePlate(-100, 200, x + z), 100},
                 {"of a free-form surface", tent, makePlate(-100, 200, x), 120.74363}};
    for (const auto& c : cases)
      for (const bool isSwapped : {false, true}) {
        SCOPED_TRACE(testing::Message() << c.name << ", " << turn << (isSwapped ? ", exchanged" : ""));
        const auto op = isSwapped ? m.Intersect(c.second, c.first) : m.Intersect(c.first, c.second);
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
        ASSERT_EQ(op->GetNumberOfCurves(), 1);
        op->NextCurve();
        const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        EXPECT_NEAR(mass->GetLength(), c.length, 1e-3);
      }
  }
}

// In rough land whose heights are whole numbers, a level line runs along creases, too: between cells that both rise,
// and where one rises only up to the middle.
TEST(SurfaceSurface, LevelLinesOfTurnedLandAreWhole) {
  const Model m;
  constexpr int kSize = 5;
  std::vector<double> knots;
  for (int i = 0; i < kSize; ++i) knots.push_back(10 * i);
  double length = 0;  // of the land that stands upright
  for (int turn = 0; turn < 12; ++turn) {
    SCOPED_TRACE(turn);
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a), std::sin(a), 0), y(-x[1] * std::cos(b), x[0] * std::cos(b), std::sin(b));
    VekMathGridOfPoints poles(kSize, kSize);
    for (int i = 0; i < kSize; ++i)
      for (int j = 0; j < kSize; ++j)
        poles(i, j) = VekMathPoint(500, -300, 200) + 10 * i * x + 10 * j * y +
                      ((2 * i * i + i * j + 2 * j) % 5 % 3 - 1) * (x ^ y);
    VekSurface* const land = m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, knots), 0, poles, nullptr);
    const auto op = m.Intersect(land, m.Plane(VekMathPoint(500, -300, 200), x, y));
    double sum = 0;
    while (op->NextCurve())
      sum += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    if (turn == 0) length = sum;
    EXPECT_GT(sum, 100);
    EXPECT_NEAR(sum, length, 0.1);
  }
}

// Two channels cross back to back. At 60 degrees, a corner of their common area lies just opposite the middle of a
// side. So does the tip of a triangle, where one of them begins on an edge of the other.
TEST(SurfaceSurface, ChannelsThatCrossBackToBackShareTheirBacks) {
  const Model m;
  constexpr double kLip = 60;
  const auto makeChannel = [&](double angle, double from, double width, double lip) {
    const VekMathVector along = std::cos(angle) * kZ + std::sin(angle) * kX,
                        across = std::cos(angle) * kX - std::sin(angle) * kZ;
    const VekMathPoint start = VekMathPoint() + from * along, end = start + width * across;
    return m.Extrude({start + lip * kY, start, end, end + lip * kY}, 1000 * along);
  };
  struct Case {
    double angle, from, width;
  };
  for (const Case& c : {Case{30, -500, 100}, {45, -500, 100}, {60, -500, 100}, {90, -500, 100}, {45, 0, 200}}) {
    SCOPED_TRACE(testing::Message() << c.angle << " degrees, from " << c.from);
    const auto op =
        m.Intersect(makeChannel(0, -500, 100, -kLip), makeChannel(c.angle * VekPI / 180, c.from, c.width, kLip));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
  }
}

// A round pipe as wide as a square duct touches both walls beside it, just where its two arcs on the lid end.
TEST(SurfaceSurface, APipeAsWideAsItsDuctIsWhole) {
  const Model m;
  for (const double slant : {0., 0.5236, 0.7854})
    for (const double height : {50., 80.}) {
      SCOPED_TRACE(testing::Message() << slant << ", " << height);
      VekMathGridOfPoints poles(5, 2);
      const VekMathVector up = kZ * height,
                          corners[] = {-kY * 50 - up, kY * 50 - up, kY * 50 + up, up - kY * 50, -kY * 50 - up};
      for (int i = 0; i < 5; ++i)
        for (const int j : {0, 1}) poles(i, j) = VekMathPoint(j ? 500 : -500, 0, 0) + corners[i];
      VekSurface* const duct = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100, 200, 300, 400}),
                                                             MakeKnots(1, {0, 1000}), 0, poles, nullptr);
      const VekMathVector along = kX * std::sin(slant) + kZ * std::cos(slant);
      VekSurface* const pipe =
          m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kY, along ^ kY, along), 50, 0, 400, 0, Vek2PI);
      const auto op = m.Intersect(duct, pipe);
      double arcs = 0;
      while (op->NextCurve()) {
        VekEdgeCurve* const curve = op->GetEdgeCurve();
        ASSERT_TRUE(curve);
        const VekCrvLimits limits = curve->GetLimits();
        VekCrvParam middle;
        middle.SetParam(0.5, limits);
        if (std::fabs(curve->EvalPoint(middle).GetY()) < 49.9)
          arcs += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(curve))->GetLength();
      }
      // The whole ellipse on the lid.
      const double a = 50 / std::cos(slant), b = 50, h = std::pow((a - b) / (a + b), 2);
      EXPECT_NEAR(arcs, VekPI * (a + b) * (1 + h / 4 + h * h / 64 + h * h * h / 256), 0.01);
    }
}

// Three corners of a flat square at one height, and terraces, in land whose heights are whole numbers.
TEST(SurfaceSurface, TerracesOfTurnedLandAreFound) {
  const Model m;
  constexpr int kSize = 9;
  std::vector<double> knots;
  for (int i = 0; i < kSize; ++i) knots.push_back(10 * i);
  for (const double tilt : {0., 0.5236, 0.7854, 1.0472, 1.5708})
    for (const double turn : {0., 0.5236, 0.7854, 1.0472, 1.5708}) {
      SCOPED_TRACE(testing::Message() << tilt << ", " << turn);
      const VekMathVector x(std::cos(turn), std::sin(turn), 0),
          y(-std::sin(turn) * std::cos(tilt), std::cos(turn) * std::cos(tilt), std::sin(tilt));
      const VekMathPoint origin(500, -300, 200);
      VekMathGridOfPoints poles(kSize, kSize);
      for (int i = 0; i < kSize; ++i)
        for (int j = 0; j < kSize; ++j) {
          const bool isLevel = i > 1 && i < 6 && j > 4 && j < 7;
          poles(i, j) = origin + 10 * i * x + 10 * j * y + (isLevel ? 0 : i - j) * (x ^ y);
        }
      VekSurface* const land =
          m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, knots), 0, poles, nullptr);
      EXPECT_EQ(m.Intersect(land, m.Plane(origin, x, y))->GetNumberOfSurfaces(), 1);
    }
}

// The section of a turned part at the height of its shoulder: the ring itself, and a circle farther out. Discs are cut
// at their seam, wherever it lies.
TEST(SurfaceSurface, CirclesBesideASharedRingAreWhole) {
  const Model m;
  constexpr double kHeights[] = {-12, -8, 0, 0, 0, 0, 0, 6, 9, 4, -6, -9};
  VekMathSetOfPoints poles(12);
  std::vector<double> knots;
  for (int i = 0; i < 12; ++i) poles.Set(i, VekMathPoint(10 + 4 * i, 0, kHeights[i]));
  for (int i = 0; i <= 9; ++i) knots.push_back(i);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(3, knots), 0, poles, nullptr);
  VekSurface* const part = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(1, 0, 0), VekMathPoint(80, 0, 0));
  const struct {
    VekSurface* section;
    int pieces;
  } cases[] = {{m.Plane(VekMathPoint(), kX, kY), 1},
               {m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI), 1},
               {m.factory->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 1, 1 + Vek2PI), 2}};
  for (const auto& c : cases) {
    const auto op = m.Intersect(part, c.section);
    EXPECT_EQ(op->GetNumberOfSurfaces(), c.pieces);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    EXPECT_EQ(op->GetNumberOfCurves(), c.pieces);
    double length = 0;
    while (op->NextCurve()) {
      const std::unique_ptr<VekMassProperties1D> circle(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
      length += circle->GetLength();
    }
    EXPECT_NEAR(length, Vek2PI * 47.46559, 1e-3);
  }
}

// Two versions of a sheet lie on each other where nothing was changed.
TEST(SurfaceSurface, VersionsOfASheetShareWhatIsTheSame) {
  const Model m;
  const struct {
    const char* name;
    std::function<double(int, int)> change;
    int curves;  // around a hole in the common area, or where the versions cross
  } cases[] = {
      {"a raised square", [](int i, int j) { return i > 4 && i < 10 && j > 4 && j < 10 ? 4. : 0; }, 4},
      {"one pole", [](int i, int j) { return i == 7 && j == 7 ? 2. : 0; }, 4},
      {"half up, half down", [](int i, int j) { return i < 4 || i > 9 || j < 4 || j > 9 ? 0.
                                                       : i < 7                          ? 3
                                                                                        : -3; }, 7},
      {"a wavy half", [](int i, int j) { return j < 7 ? 0 : 0.7 * (j - 6) * std::cos(0.6 * i); }, 3},
      {"beside a border that stays", [](int i, int j) { return i < 8 || j < 1 || j > 7 ? 0.
                                                               : j < 4                 ? 3
                                                                                       : -3; }, 2},
      {"and farther from its ends", [](int i, int j) { return i < 4 || i > 9 || j < 1 || j > 5 ? 0.
                                                              : i < 7                          ? 3
                                                                                               : -3; },
       3}};
  const auto height = [](int i, int j) { return 6 * std::sin(0.5 * i) * std::cos(0.4 * j); };
  VekSurface* const first = m.Sheet(height);
  for (const auto& c : cases) {
    VekSurface* const second = m.Sheet([&](int i, int j) { return height(i, j) + c.change(i, j); });
    for (const bool isFirst : {true, false}) {
      SCOPED_TRACE(c.name);
      const auto op = isFirst ? m.Intersect(first, second) : m.Intersect(second, first);
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
    }
  }
}

// Copies of a sheet that is folded so sharply that its parts lie above each other.
TEST(SurfaceSurface, FoldedCopiesWithOtherLimitsHaveNoCurvesInside) {
  const Model m;
  const auto makeCopy = [&](double low, double high) {
    constexpr double kPlaces[4][2] = {{0, 0}, {50, 5}, {10, 20}, {60, 30}};
    VekMathGridOfPoints poles(4, 4);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 4; ++j) poles(i, j) = VekMathPoint(kPlaces[i][0], 20 * j, kPlaces[i][1] + i * j % 3);
    VekSurface* const copy =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 50, 100, 150}), MakeKnots(2, {0, 30, 60}), 0, poles, nullptr);
    copy->SetLimits(VekSurLimits(low, 2, high, 50, copy->GetParamReference()));
    return copy;
  };
  const auto op = m.Intersect(makeCopy(10, 120), makeCopy(20, 140));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
}

// Versions of a sheet whose rest was not copied, but only approximated within a fifth of the resolution.
TEST(SurfaceSurface, ApproximatedVersionsOfASheetShareWhatIsTheSame) {
  const Model m;
  const struct {
    const char* name;
    std::function<double(int, int)> change;
    int curves;  // around a hole in the common area
  } cases[] = {{"a corner", [](int i, int j) { return i < 3 && j < 5 ? 2. : 0; }, 0},
               {"a corner, by little", [](int i, int j) { return i < 3 && j < 5 ? 0.1 : 0; }, 0},
               {"a raised square", [](int i, int j) { return i > 4 && i < 10 && j > 4 && j < 10 ? 4. : 0; }, 4},
               {"a wavy half", [](int i, int j) { return j < 7 ? 0 : 0.7 * (j - 6) * std::cos(0.6 * i); }, 3}};
  const auto height = [](int i, int j) { return 6 * std::sin(0.5 * i) * std::cos(0.4 * j); };
  VekSurface* const first = m.Sheet(height);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto op = m.Intersect(first, m.Sheet([&](int i, int j) {
      return height(i, j) + c.change(i, j) + 2e-4 * std::sin(0.7 * i + 2) * std::cos(0.9 * j);
    }));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
  }
}

// A fan that bends around its tip, and its offset by a tenth of the resolution: beside the tip, their longitudes
// differ.
TEST(SurfaceSurface, AFanIsOneWithItsNearestOffset) {
  const Model m;
  std::vector<double> knots;
  for (int i = 0; i <= 8; ++i) knots.push_back(50 * i);
  VekMathGridOfPoints poles(11, 11);
  for (int i = 0; i < 11; ++i)
    for (int j = 0; j < 11; ++j)
      poles(i, j) = VekMathPoint(40 * j * std::sin(0.15 * i), 40 * j * std::cos(0.15 * i),
                                 4 * j * std::sin(0.5 * i) * std::cos(0.4 * j));
  VekSurface* const fan = m.factory->CreateNurbsSurface(MakeKnots(3, knots), MakeKnots(3, knots), 0, poles, nullptr);
  const auto op = m.Intersect(fan, m.Offset(fan, 1e-4));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
}

// Approximations that are worse than the resolution in places share nothing: curves inside are where they cross.
TEST(SurfaceSurface, BadApproximationsOfASheetOnlyCross) {
  const Model m;
  const auto height = [](int i, int j) { return 6 * std::sin(0.5 * i) * std::cos(0.4 * j); };
  const auto op = m.Intersect(m.Sheet(height), m.Sheet([&](int i, int j) {
    return height(i, j) + 1.5e-3 * std::sin(0.3 * i + 2) * std::cos(0.3 * j);
  }));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 0);
  while (op->NextCurve()) {
    VekMathPoint places[2];
    VekSurParam middle;
    for (const int side : {0, 1}) {
      const VekPCurve* const curve = op->GetPCurve(side);
      VekCrvParam half;
      half.SetParam(0.5, curve->GetLimits());
      places[side] = curve->EvalPoint(half);
      if (side == 0) curve->GetSurParam(half, middle);
    }
    double u, v;
    middle.GetParams(u, v);
    const bool isInside = std::min(u, v) > 1e-3 && std::max(u, v) < 119.999;
    if (isInside) {
      EXPECT_LT(places[0].DistanceTo(places[1]), 1e-4) << u << ' ' << v;
    }
  }
}

// Approximations of one face that differ by a fifth of the resolution have no lines of contact inside.
TEST(SurfaceSurface, ApproximationsOfAFaceShareItWhole) {
  const Model m;
  for (const double depth : {100., 110., 170., 430.}) {
    SCOPED_TRACE(depth);
    const auto makeFace = [&](double error) {
      return MakeSplineSurface(
          m.factory,
          [=](double u, double v) {
            return VekMathPoint(500 * u, 500 * v,
                                depth * (u * u - v) * v + error * std::sin(7 * u + 2) * std::cos(9 * v));
          },
          500, 500, 13, 13);
    };
    const auto op = m.Intersect(makeFace(0), makeFace(2e-4));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
}

// Sheets that end before a wall, or just behind it, by less than can be seen: the curve is their border, as far as it
// keeps to the wall. Where that leaves it evenly from a corner on, it only touches there.
TEST(SurfaceSurface, BordersWithinTheResolutionAreCurves) {
  const struct {
    const char* name;
    std::function<double(double)> gap;  // by the place along the border, from 0 to 80
    double length;
    int points;
  } cases[] = {{"before", [](double) { return 3e-4; }, 80, 0},
               {"behind", [](double) { return -3e-4; }, 80, 0},
               {"both", [](double x) { return 4e-4 * std::sin(x / 5); }, 80, 0},
               {"slanted", [](double x) { return 3e-4 + 1e-3 * x; }, 0, 1},
               {"a half", [](double x) { return 3e-4 + (x < 40 ? 0 : 0.001 * std::pow(x - 40, 3)); }, 41, 0},
               {"passing", [](double x) { return 3e-4 - (x < 40 ? 0 : 2e-6 * std::pow(x - 40, 3)); }, 80, 0},
               {"beside", [](double) { return 2e-3; }, 0, 0}};
  for (const auto& c : cases)
    for (const double lean : {1., 0.02}) {
      SCOPED_TRACE(testing::Message() << c.name << " " << lean);
      const Model m;
      VekSurface* const sheet = MakeSplineSurface(
          m.factory,
          [&](double u, double v) {
            return VekMathPoint(80 * u - 40, 40 * v * lean + c.gap(80 * u), 12 * v + 3 * std::sin(4 * u));
          },
          80, 40);
      VekSurface* const wall = m.Plane(VekMathPoint(), kX, kZ);
      const auto op = m.Intersect(sheet, wall);
      double length = 0;
      while (op->NextCurve()) {
        const VekEdgeCurve* const edge = op->GetEdgeCurve();
        length += std::fabs(edge->EvalPoint(edge->GetEndLimit())[0] - edge->EvalPoint(edge->GetStartLimit())[0]);
      }
      EXPECT_NEAR(length, c.length, 0.2);
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    }
}

// Rounding makes tiny curves beside the tip of a cap that rests on a plane; whatever it makes, the answer is one point.
TEST(SurfaceSurface, ATouchedTipIsAPoint) {
  const Model m;
  VekSurface* const cap = MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        const double a = Vek2PI * u, t = 0.25 * Vek2PI * v;
        return VekMathPoint(10 * std::cos(t) * std::cos(a), 10 * std::cos(t) * std::sin(a), 10 * std::sin(t));
      },
      60, 15);
  VekSurface* const top = m.Plane(VekMathPoint(0, 0, 10), kX, kY);
  for (const auto& op : {m.Intersect(cap, top), m.Intersect(top, cap)}) {
    EXPECT_EQ(op->GetNumberOfPoints(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
}

// Where an outline goes over from one arc to the next, the wall on it speeds up within two resolutions. A plane that
// passes there cuts its skin like any other.
TEST(SurfaceSurface, ASkinIsCutWhereItsWallSpeedsUp) {
  const Model m;
  constexpr double kJoint = 10, kShort = 0.002, kSpeeds[] = {0.9, 0.9, 1, 1};
  const double params[] = {0, kJoint, kJoint + kShort, 2 * kJoint}, joint = kSpeeds[0] * kJoint;
  const double places[] = {0, joint, joint + 0.95 * kShort, joint + 0.95 * kShort + kJoint - kShort};
  VekMathSetOfPointsND rows(1), borders(6), first(6), second(6);
  for (int i = 0; i < 4; ++i) {
    const double both[] = {places[i], 0, 0, places[i], 0, 24}, none[6] = {},
                 speeds[] = {kSpeeds[i], 0, 0, kSpeeds[i], 0, 0};
    rows.AddPoint(&params[i]), borders.AddPoint(both), first.AddPoint(speeds), second.AddPoint(none);
  }
  VekSurface* const skin =
      m.Offset(VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateGenericRuledSurface(
                   rows, borders, first, second, 0, 3),
               4);
  const VekMathVector normal = skin->EvalPoint(skin->CreateParam(0, 0)) - VekMathPoint(0, 0, 0);
  for (const double part : {0.25, 0.5}) {
    const VekMathPoint place = VekMathPoint() + kX * (joint + part * 0.95 * kShort) + normal;
    const std::unique_ptr<VekIntersectionSurSur> cut(
        VekCreateIntersection(m.factory, m.newest, skin, m.Plane(place, kX + kY, kZ), VekSkillRunNow));
    EXPECT_EQ(cut->GetNumberOfCurves(), 1) << part;
  }
}

// Imported shapes, whose control points have three decimals, are as far away as exact ones.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "GrowsWithin.h"
#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Checks that distance and projection operators give the answers known from exact geometry when
// the control points of a shape have been rounded. The fixture adds a tilted frame away from the
// origin to the factory and settings of TestModel. A test builds a shape, rounds it or imports it
// rounded, and hands it to an operator. Those created with VekSkillRunNow are read straight away,
// solution by solution through NextPoint where there can be several, while the one for greatest
// distances needs its own Run first. Expected values are counts of distinct feet and distances
// that follow from radii, offsets and centres.
struct ImportedShapes : testing::Test, TestModel {
  // The frame is orthonormal: x * y is (2 + 2 - 4) / 9 = 0, and both have length 1 because 1 + 4 +
  // 4 = 9. Members are initialised in the order of declaration, so z must follow x and y, and axis
  // must follow all of them.
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  // Roots that are no whole numbers have endless decimals, so a shape around this centre does not
  // fall on the rounding grid by itself.
  const VekMathPoint centre{std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.)};
  const VekMathAxis axis{centre, x, y, z};
};

// Where all places of a circle or a ball are feet, rounding must not choose some of them.
TEST_F(ImportedShapes, HaveOneFootForEachRegion) {
  // All feet are sought from the common centre. The cylinder is 20 away along a whole circle and
  // the sphere 20 away everywhere, which makes one region each. The torus has an inner circle at
  // 60 - 20 = 40 and an outer one at 60 + 20 = 80, which makes two.
  const struct {
    VekSurface* shape;
    int regions;
  } cases[] = {{factory->CreateCylinder(axis, 20, -40, 40, 0, Vek2PI), 1},
               {factory->CreateTorus(axis, 60, 0, Vek2PI, 20, 0, Vek2PI), 2},
               {factory->CreateSphere(axis, 20), 1}};
  for (const auto& [shape, regions] : cases)
    for (const double unit : {1e-3, 1e-5}) {
      const std::unique_ptr<VekProjectionPtSur> feet(
          VekCreateProjection(factory, newest, factory->CreateCartesianPoint(centre), MakeRoundedCopy(shape, unit),
                              nullptr, VekSkillRunNow));
      // An operator that kept several places of one region, picked by rounding alone, would push
      // this count above the number of regions.
      int count = 0;
      while (feet->NextPoint()) ++count;
      EXPECT_EQ(count, regions) << shape->IsA();
    }
}

TEST_F(ImportedShapes, HaveTheLeastDistancesOfExactOnes) {
  VekSurface *const cone = factory->CreateCone(axis, 20, 0.4, 0, Vek2PI, 0, 40),
                    *const ball = factory->CreateSphere(axis, 20), *const shell = factory->CreateSphere(axis, 50);
  VekCurve* const ring =
      factory->CreateCircle(10, VekMathPlane(centre + x * 40 + z * 10, x, y * 0.9 + z * 0.4), 0, Vek2PI);
  // The first pass uses the exact shapes and shows that the expected numbers hold without
  // rounding. The second swaps in rounded copies under the same limits. The ring stays exact in
  // both.
  for (const bool isImported : {false, true}) {
    const auto get = [&](VekSurface* shape) { return isImported ? MakeRoundedCopy(shape, 1e-3) : shape; };
    const std::unique_ptr<VekDistanceCrvSur> crossings(
        VekCreateDistance(factory, newest, ring, get(cone), VekLocalMinDist, VekSkillRunNow));
    int count = 0;
    // The ring passes through the cone, so each local minimum is a crossing with distance 0. The
    // loop counts them along the way, and there must be two.
    for (; crossings->NextPoint(); ++count) EXPECT_NEAR(crossings->GetDistance(), 0, 1e-6);
    EXPECT_EQ(count, 2);
    const std::unique_ptr<VekDistanceSurSur> gap(
        VekCreateDistance(factory, newest, get(ball), get(shell), VekLocalMinDist, VekSkillRunNow));
    // Without a solution there is no distance to read, hence the assertion that ends the test
    // here.
    ASSERT_TRUE(gap->NextPoint());
    // The spheres share their centre, so the gap is 50 - 20 = 30 everywhere. Rounding a coordinate
    // to 1e-3 moves it by at most 0.0005 and a point by at most 0.00087, on two surfaces together
    // less than 0.002. The whole gap counts as one minimum.
    EXPECT_NEAR(gap->GetDistance(), 30, 2e-3);
    EXPECT_FALSE(gap->NextPoint());
  }
}

// One circle drawn twice, of four arcs and of three: rounding parts it by up to a hundredth of the resolution. Nowhere
// is it clearly nearer, which took a search forever.
TEST_F(ImportedShapes, CirclesThatAreOneTouch) {
  const VekMathTransformation place(0.7, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
  for (const double seam : {0.5, 2.}) {
    const std::unique_ptr<VekDistanceMinCrvCrv> nearest(
        VekCreateDistanceMin(factory, newest, ImportCircle(factory, place, 25, 1e-5),
                             ImportCircle(factory, place, 25, 1e-5, 3, seam), VekSkillRunNow));
    // The limit is far below the rounding step of 1e-5, so the circles have to be reported as
    // touching and not as a small rounding gap apart.
    EXPECT_LT(nearest->GetDistance(), 1e-9) << seam;
  }
}

// Also where they fall on a line between arcs of the profile.
TEST_F(ImportedShapes, AreSweptFromImportedCircles) {
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekCurve* const circle = ImportCircle(factory, place, 25, 1e-4);
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint centre = place * VekMathPoint();
    // The frame x, z, -y is right-handed, since x ^ z = -y. Its third direction is the axis of
    // revolution, parallel to the plane of the circle and 60 from its centre, so the circle of
    // radius 25 sweeps a ring that does not cut itself.
    const VekMathAxis axis(centre - x * 60, x, z, -y);
    VekSurface* const surfaces[] = {
        factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(z), -40, 40),
        factory->CreateRevolutionSurface(circle, circle->GetLimits(), axis, 0, Vek2PI)};
    // The point lies 30 from the centre. The tube has feet at 25 on the near side and on the
    // opposite side, 5 and 55 away. Seen from the axis of revolution the point is at 90 and the
    // ring is met at 85, 35, -35 and -85, which gives four feet, 5, 55, 125 and 175 away.
    const size_t feet[] = {2, 4};
    for (const int i : {0, 1}) {
      const std::unique_ptr<VekProjectionPtSur> op(VekCreateProjection(
          factory, newest, factory->CreateCartesianPoint(centre + x * 30), surfaces[i], nullptr, VekSkillRunNow));
      std::vector<VekMathPoint> found;
      while (op->NextPoint()) {
        const VekMathPoint at = surfaces[i]->EvalPoint(op->GetSurParam());
        // A foot on a line between patches may be told once for each of them. Real feet are at
        // least 50 apart here, so merging within 0.01 cannot hide one.
        if (std::ranges::none_of(found, [&](const VekMathPoint& known) { return known.DistanceTo(at) < 0.01; }))
          found.push_back(at);
      }
      EXPECT_EQ(found.size(), feet[i]) << surfaces[i]->IsA() << ", turn " << turn;
    }
  }
}

// An egg has a foot on each side of a point. Both may fall on a line between arcs, or on a pole, which its section just
// misses.
TEST_F(ImportedShapes, EggsHaveTwoFeet) {
  ImportedProfile egg = MakeBall(0, 20);
  for (auto& [radius, height] : egg.points) height *= 1.2;
  const VekMathVector e1(1, 0, 0), e2(0, 1, 0), e3(0, 0, 1);
  for (const double unit : {1e-3, 1e-4, 1e-9})
    for (int turn = 0; turn < 8; ++turn) {
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekMathSetOfPoints poles(5);
      std::vector<double> weights;
      for (int i = 0; i < 5; ++i) {
        const auto& [radius, height] = egg.points[static_cast<size_t>(i)];
        VekMathPoint at = place * VekMathPoint(radius, 0, height);
        // Rounding comes after the placement, so each turn leaves other remainders and each
        // coordinate moves by at most half a unit. The weights stay exact.
        for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] / unit) * unit;
        poles.Set(i, at), weights.push_back(i % 2 == 0 ? 1 : std::sqrt(0.5));
      }
      // Five poles of degree 2 make two arcs joined at the double knot 1. The weights 1 and the
      // root of one half alternate, as for quarter circles, and the stretched heights turn these
      // into quarter ellipses.
      VekCurve* const section = factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2}, {2}), 1, poles, weights.data());
      const VekMathAxis axis(place * VekMathPoint(), place * e1, place * e2, place * e3);
      for (VekSurface* const surface :
           {static_cast<VekSurface*>(factory->CreateRevolutionSurface(section, section->GetLimits(), axis, 0, Vek2PI)),
            static_cast<VekSurface*>(Import(factory, place, egg, unit))})
        for (const VekMathPoint& from : {VekMathPoint(18, 24, 0), VekMathPoint(0, 0, 40), VekMathPoint(18, 24, 15)}) {
          const std::unique_ptr<VekProjectionPtSur> op(VekCreateProjection(
              factory, newest, factory->CreateCartesianPoint(place * from), surface, nullptr, VekSkillRunNow));
          std::vector<VekMathPoint> found;
          while (op->NextPoint()) {
            const VekMathPoint at = surface->EvalPoint(op->GetSurParam());
            if (std::ranges::none_of(found, [&](const VekMathPoint& known) { return known.DistanceTo(at) < 0.01; }))
              found.push_back(at);
          }
          // The three points are 30 from the axis at height 0, on the axis at height 40, and 30
          // from the axis at height 15, since 18 and 24 are the legs of a right triangle with
          // hypotenuse 30. On the axis both feet are poles.
          EXPECT_EQ(found.size(), 2) << surface->IsA() << ", turn " << turn << ", unit " << unit << ", height "
                                     << from[2];
        }
    }
}

// The farthest places lie where arcs of both join.
TEST_F(ImportedShapes, CirclesHaveTheirGreatestDistance) {
  const VekMathVector e1(1, 0, 0), e2(0, 1, 0), e3(0, 0, 1);
  // Shifts by 30 along x. In place * aside the shift acts first, so the distance of the centres
  // stays 30 for every turn.
  const VekMathTransformation aside(VekMathAxis(VekMathPoint(), e1, e2, e3),
                                    VekMathAxis(VekMathPoint(30, 0, 0), e1, e2, e3));
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekCurve* const large = ImportCircle(factory, place, 40, 1e-4);
    VekCurve* const small = ImportCircle(factory, place * aside, 10, 1e-4);
    const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(factory, newest, large, small));
    op->Run();
    VekCrvParam first, second;
    double most = 0;
    op->GetMaxDistance(first, second, most);
    // On the line through both centres the large circle reaches 40 to one side and the small one
    // 30 + 10 = 40 to the other, together 80.
    EXPECT_NEAR(most, 80, 1e-3) << turn;
  }
}

// A sheet with two bends is as thick everywhere. Rounding tells its places apart, but no search has to compare them
// all.
TEST_F(ImportedShapes, TellTheThicknessOfFoldedSheets) {
  // Each row holds the place along x, the place along z and the weight. The two rows with weight h
  // are the corners of quarter rounds of radius 3, and the others lie on the straight parts
  // between them. The bends turn opposite ways, so an offset of 1 leaves one with radius 2 and the
  // other with radius 4.
  const double h = std::sqrt(0.5),
               profile[][3] = {{-60, 0, 1}, {-31, 0, 1}, {-3, 0, 1}, {0, 0, h},   {0, 3, 1},  {0, 31, 1},
                               {0, 60, 1},  {0, 63, h},  {3, 63, 1}, {31, 63, 1}, {60, 63, 1}};
  constexpr int kPoints = 11;
  const auto measure = [&](double width) {
    VekMathGridOfPoints points(kPoints, 2);
    std::vector<double> weights;
    for (const int j : {0, 1})
      for (int i = 0; i < kPoints; ++i) {
        const VekMathPoint at = centre + x * profile[i][0] + z * profile[i][1] + y * (j * width);
        for (int k = 0; k < 3; ++k) points(i, j)[k] = std::round(at[k] * 1e4) * 1e-4;
        // Weights are appended with i running fastest, row j after row j, and there must be one
        // for each point of the grid.
        weights.push_back(profile[i][2]);
      }
    VekSurface* const outside = factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4, 5}, {2, 2, 2, 2}),
                                                            MakeKnots(1, {0, 1}), 1, points, weights.data());
    VekSurface* const inside = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(
        1, outside, outside->GetLimits());
    return TimeOf([&] {
      const std::unique_ptr<VekDistanceSurSur> gap(
          VekCreateDistance(factory, newest, outside, inside, VekAbsoluteMinDist, VekSkillRunNow));
      // The offset surface is 1 away from every place of the sheet, so the value is known for any
      // width. Only the search is timed, since both surfaces are built before.
      EXPECT_NEAR(gap->GetAbsoluteMinDistance(), 1, 1e-3);
    });
  };
  EXPECT_TRUE(GrowsWithin(3, measure, 5, 200));
}

}  // namespace

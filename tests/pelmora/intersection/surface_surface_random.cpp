// Intersections of random surfaces, checked by a dense search and by symmetry.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "DenseIntersection.h"
#include "GrowsWithin.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekSetOfSurParams.h"
#include "VekSplineCurve.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

// Intersects random surfaces for all pairs of kinds and checks the results against a dense search,
// against the same pair exchanged, moved or scaled, and against a new search begun on a curve
// already found. A last test compares the times for upright and slanting walls. The seed 100 * a +
// b depends on the pair alone, so that the surfaces of a failing pair can be made again. A
// VekIntersectionSurSurGen is started by Run before its curves are read.
TEST(SurfaceSurface, NothingIsMissed) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  int meetings = 0;
  for (size_t a = 0; a < kinds.size(); ++a)
    for (size_t b = a; b < kinds.size(); ++b) {
      SCOPED_TRACE(kinds[a] + " and " + kinds[b]);
      const TestModel m;
      RandomSurfaces random(m.factory, static_cast<unsigned>(100 * a + b), 100);
      // The braces fix the order of the two calls of Make from left to right, which matters
      // because both draw from one random source.
      VekSurface* const surfaces[2] = {random.Make(kinds[a]), random.Make(kinds[b])};
      const VekSurLimits limits[2] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, surfaces[0], surfaces[1], VekSkillRunNow));
      const IntersectionFaults faults =
          CheckIntersection(*op, surfaces, limits, m.factory->GetResolution(), /*samples=*/30);
      meetings += faults.places > 0;
      EXPECT_EQ(faults.missed, 0) << faults.first;
      EXPECT_EQ(faults.broken, 0);
      EXPECT_LE(faults.gap, m.factory->GetResolution());
    }
  // Ensures that enough pairs meet at all; pairs that stay apart pass the checks above without
  // testing much.
  EXPECT_GT(meetings, 40);
}

TEST(SurfaceSurface, DependsNeitherOnOrderNorPlaceNorScale) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  struct Case {
    const char* name;
    double scale;
    VekMathPoint centre;
    bool isSwapped;
  };
  // The first case is the reference for the others and has to stay in front. The scale applies to
  // the model and to the size of the surfaces alike.
  const Case cases[] = {{"as it is", 1, {}, false},
                        {"swapped", 1, {}, true},
                        {"moved", 1, {300, -200, 500}, false},
                        {"small", 1e-3, {}, false},
                        {"large", 1e3, {}, false}};
  for (size_t a = 0; a < kinds.size(); ++a)
    for (size_t b = a; b < kinds.size(); ++b) {
      int points = 0, curves = 0;
      double length = 0;  // for a scale of 1
      for (const Case& c : cases) {
        SCOPED_TRACE(kinds[a] + " and " + kinds[b] + ", " + c.name);
        const TestModel m(c.scale);
        RandomSurfaces random(m.factory, static_cast<unsigned>(100 * a + b), 100 * c.scale, c.centre);
        VekSurface* const surfaces[2] = {random.Make(kinds[a]), random.Make(kinds[b])};
        // The exchange comes after the surfaces are made, so that the random draws are the same
        // with and without it.
        VekIntersectionSurSurGen op(m.factory, m.newest, surfaces[c.isSwapped], surfaces[!c.isSwapped]);
        op.Run();
        double sum = 0;
        while (op.NextCurve()) {
          VekSurSurResultCurve* curve = nullptr;
          op.GetCurveData(curve);
          sum += curve->GetApproximateLength() / c.scale;
        }
        // The address tells the first case, whose results are kept. Its own comparisons below then
        // hold by themselves.
        if (&c == cases) points = op.GetNumberOfPoints(), curves = op.GetNumberOfCurves(), length = sum;
        EXPECT_EQ(op.GetNumberOfPoints(), points);
        EXPECT_EQ(op.GetNumberOfCurves(), curves);
        // The tolerance is relative to the length. The added 1e-3 leaves a margin of 1e-6 for
        // pairs without curves, whose length is 0.
        EXPECT_NEAR(sum, length, 1e-3 * (length + 1e-3));
      }
    }
}

// From the middle of a curve the same curve is found again, and no other.
TEST(SurfaceSurface, CurvesAreFoundFromAPlaceOnThem) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  int tried = 0;
  for (size_t a = 0; a < kinds.size(); ++a)
    for (size_t b = a; b < kinds.size(); ++b) {
      const TestModel m;
      RandomSurfaces random(m.factory, static_cast<unsigned>(100 * a + b), 100);
      VekSurface* const surfaces[2] = {random.Make(kinds[a]), random.Make(kinds[b])};
      VekIntersectionSurSurGen all(m.factory, m.newest, surfaces[0], surfaces[1]);
      all.Run();
      while (all.NextCurve()) {
        SCOPED_TRACE(testing::Message() << kinds[a] << " and " << kinds[b] << ", curve " << tried);
        VekSurSurResultCurve *curve = nullptr, *found = nullptr;
        all.GetCurveData(curve);
        // Two parameters on the first surface, then two on the second.
        double middle[4];
        curve->GetMiddlePoint(middle);
        VekSetOfSurParams params[2];
        for (int i = 0; i < 2; ++i) params[i].Set(0, surfaces[i]->CreateParam(middle[2 * i], middle[2 * i + 1]));
        VekIntersectionSurSurWithInits op(m.factory, m.newest, surfaces[0], surfaces[1]);
        op.SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
        op.SetConvergeInit(1);  // the middle of a short curve lies beside it
        op.Run();
        ++tried;
        // Beyond a crease a curve goes on as another one.
        EXPECT_TRUE(op.GetNumberOfCurves() == 1 || !curve->GetPair().creases.empty());
        // Stops here if nothing was found, as the comparison below needs a curve in `found`.
        ASSERT_TRUE(op.NextCurve());
        op.GetCurveData(found);
        const double length = curve->GetApproximateLength();
        EXPECT_NEAR(found->GetApproximateLength(), length, 0.01 * length);
      }
    }
  EXPECT_GT(tried, 40);
}

TEST(SurfaceSurface, SlantingWallsMeetAsSoonAsUprightOnes) {
  // Both sets are right-handed unit vectors at right angles, so the slanting walls are the upright
  // ones turned, and a difference in time comes from the directions alone.
  const VekMathVector upright[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                      slanting[] = {{2. / 3, -2. / 3, 1. / 3}, {1. / 3, 2. / 3, 2. / 3}, {-2. / 3, -1. / 3, 2. / 3}};
  const auto measure = [](const auto* directions) {
    const TestModel m;
    const VekMathVector x = directions[0], y = directions[1], z = directions[2];
    VekSurface* walls[2];
    for (int i = 0; i < 2; ++i) {
      constexpr int kArcs = 1000;
      VekMathSetOfPointsND points(3);
      for (int n = 0; n <= kArcs; ++n) {
        // A wave of 1001 points over a length of 100. For the second wall `along` and `aside`
        // change places and the wave is shifted by one radian, so that the walls cross.
        const double along = 100. * n / kArcs - 50, aside = 20 * std::sin(0.06 * along + i);
        const VekMathPoint p = VekMathPoint() + (i ? aside : along) * x + (i ? along : aside) * y;
        const double row[] = {p[0], p[1], p[2]};
        points.AddPoint(row);
      }
      VekCurve* const road = m.factory->CreateSpline(points);
      walls[i] = m.factory->CreateTabulatedCylinder(road, road->GetLimits(), VekMathDirection(z), -20, 20);
    }
    // Left unrun, so that the time taken below covers Run alone and not the making of the walls.
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, walls[0], walls[1], VekSkillUnrun));
    const double time = TimeOf([&] { op->Run(); });
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
    return time;
  };
  EXPECT_TRUE(GrowsWithin(30, measure, upright, slanting));
}

// The smallest point, line or plane that holds curves, and the sense in which curves run about a plane.
#include <gtest/gtest.h>

#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/comparison/VekCurveAffineSupportCx2.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// A cubic over [0, 1], whose poles leave the plane x + z = 0 by `height`.
VekCurve* CreateWave(TestModel& m, double height, double shift = 0) {
  // The sums x + z of the poles are 0, 0, height and 0, so a shift stays within the plane. The
  // third pole weighs at most 4/9 in a cubic, so a height of 1 lifts x + z on the curve by no more
  // than 0.44.
  const VekMathPoint poles[] = {{shift * m.s, 0, -shift * m.s},
                                {-10 * m.s, 30 * m.s, 10 * m.s},
                                {10 * m.s, 40 * m.s, (height - 10) * m.s},
                                {0, 60 * m.s, 0}};
  return m.factory->CreateNurbsCurve(MakeKnots(3, {0, 1}), 0, VekMathSetOfPoints(poles, 4), nullptr);
}

}  // namespace

TEST(CurveSupport, HasTheLeastDimension) {
  for (const double scale : {1., 100.})
    for (const bool isNew : {true, false}) {
      TestModel m(scale);
      // The line, the circle and the flat waves share the plane x + z = 0, which is why mixing
      // them still gives dimension 2.
      VekCurve* const line = m.factory->CreateLine(VekMathPoint(), VekMathPoint(10 * scale, 0, -10 * scale));
      VekCurve* const circle = m.factory->CreateCircle(
          5 * scale, VekMathPlane(VekMathPoint(1 * scale, 0, -1 * scale), VekMathVector(1, 0, 1)));
      VekCurve *const flat = CreateWave(m, 0), *const other = CreateWave(m, 0, 7), *const bent = CreateWave(m, 1);
      const struct {
        std::vector<VekCurve*> curves;
        // 1 stands for a line and 2 for a plane; 3 means that no plane holds the curves.
        int dimension;
      } cases[] = {{{line}, 1},       {{circle}, 2},       {{flat}, 2},        {{bent}, 3},
                   {{line, line}, 1}, {{line, circle}, 2}, {{flat, other}, 2}, {{flat, bent}, 3}};
      int rank = 0;
      // A copy, so that data() yields a pointer to elements that aren't const, which the const
      // table would not give.
      for (auto c : cases) {
        const std::unique_ptr<VekCurveAffineSupport> support(VekCreateCurveAffineSupport(
            m.factory, isNew ? m.newest : nullptr, c.curves.data(), static_cast<int>(c.curves.size()), VekSkillRunNow));
        EXPECT_EQ(support->GetDimension(), c.dimension) << rank++ << isNew;
        EXPECT_LE(support->GetDistance(), 1e-6 * scale);
        VekMathPlane plane;
        support->GetPlane(plane);
        // GetPlane and GetLine are called whatever the dimension, but their results are judged
        // only where they apply. The cross product accepts a normal of either sense.
        if (c.dimension == 2) {
          EXPECT_LT((plane.GetNormal() ^ VekMathVector(1, 0, 1)).Norm(), 1e-6);
        }
        VekMathLine along;
        support->GetLine(along);
        if (c.dimension == 1) {
          // The curve ends at (10, 0, -10), so this point tells whether the support runs on beyond
          // it.
          EXPECT_LT(along.DistanceTo(VekMathPoint(50 * scale, 0, -50 * scale)), 1e-6 * scale);
        }
      }
      // The bent curve leaves the best plane by less than its poles do.
      VekCurveAffineSupportCx2 loose(m.factory, m.newest, bent);
      // Measured square to x + z = 0, the third pole is 0.71 off and the curve at most 0.44 /
      // sqrt(2) = 0.31. A tolerance of 0.5 lies between the two, so a test of the poles alone
      // would miss the plane.
      loose.SetTolerance(0.5 * scale);
      loose.Run();
      EXPECT_EQ(loose.GetDimension(), 2);
      EXPECT_GT(loose.GetDistance(), 0.01 * scale);
    }
}

TEST(CurveSupport, OfTwoStretchesOfOneCurve) {
  TestModel m;
  const VekMathPoint poles[] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {20, 10, 0}, {20, 20, 0}};  // a right angle
  VekCurve* const angle =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2}, {2}), 0, VekMathSetOfPoints(poles, 5), nullptr);
  // The same curve stands twice, and the limits are matched to it by index.
  VekCurve* curves[] = {angle, angle};
  const auto limits = [&](double low, double high) { return VekCrvLimits(low, high, angle->GetParamReference()); };
  // The corner is at parameter 1. The stretches in `one` both lie on the first leg, so a line
  // holds them; in `both` the second stretch lies on the other leg, from y = 10 to y = 18, and
  // takes a plane.
  const VekCrvLimits one[] = {limits(0, 0.3), limits(0.5, 0.9)}, both[] = {limits(0, 0.3), limits(1.5, 1.9)};
  for (const auto& [stretches, dimension] : {std::pair{one, 1}, {both, 2}}) {
    const std::unique_ptr<VekCurveAffineSupport> support(
        VekCreateCurveAffineSupport(m.factory, m.newest, curves, stretches, 2, VekSkillRunNow));
    EXPECT_EQ(support->GetDimension(), dimension);
  }
}

TEST(CurveSupport, OfACurveOnAPlane) {
  TestModel m;
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  const VekCurve* const across = m.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(3, 4), plane);
  for (const bool isNew : {true, false}) {
    const std::unique_ptr<VekCurveAffineSupport> support(
        VekCreateCurveAffineSupport(m.factory, isNew ? m.newest : nullptr, across, VekSkillRunNow));
    // Without a configuration the answer for a straight line on a plane is the plane; with the
    // newest one it is the line. Both results are pinned.
    EXPECT_EQ(support->GetDimension(), isNew ? 1 : 2);
  }
}

TEST(CurveSupport, IsTurnedByTheSenseOfTheCurves) {
  for (const bool isNew : {true, false}) {
    TestModel m;
    VekCurve* const circle = m.factory->CreateCircle(10, VekMathPlane());
    const double turn = 20 * VekPI;
    VekCurve* curves[] = {circle, CreateWave(m, 0)};
    // The count of 1 leaves the wave out, so a single sense is enough. The object is then reused:
    // new limits and senses take effect at the next Run.
    VekCurveAffineSupportCx2 arc(m.factory, isNew ? m.newest : nullptr, curves, 1);
    for (const double part : {0.4, 1.}) {
      arc.SetLimits(VekCrvLimits(0, turn * part, circle->GetParamReference()));
      for (const short sense : {short{1}, short{-1}}) {
        arc.SetStabilizePlaneOrientation(&sense);
        arc.Run();
        VekMathPlane plane;
        arc.GetPlane(plane);
        // The circle runs counterclockwise about +z, so sense 1 must give a normal of +1 in z and
        // sense -1 the opposite, for an open arc as for the full turn.
        EXPECT_NEAR(plane.GetNormal()[2], sense, 1e-9) << isNew << part;
      }
    }
    const short wrong = 2;
    // A sense other than 1 or -1 is refused in the setter, before any run, and so is a null array.
    EXPECT_THROW(arc.SetStabilizePlaneOrientation(&wrong), VekGeoOpeInputError::ThrowSmartPtr);
    EXPECT_THROW(arc.SetStabilizePlaneOrientation(nullptr), VekGeoOpeInputError::ThrowSmartPtr);
  }
}

TEST(CurveSupport, IsReplayed) {
  CheckReplay("VekCurveAffineSupportCx2", [](bool isFirst) {
    TestModel m;
    // The first run has two flat waves in one plane; the other lifts the second wave out of it.
    // There is one sense for each curve.
    VekCurve* curves[] = {CreateWave(m, 0), CreateWave(m, isFirst ? 0 : 1, 7)};
    VekCurveAffineSupportCx2 support(m.factory, m.newest, curves, 2);
    const short senses[] = {1, -1};
    support.SetStabilizePlaneOrientation(senses);
    support.Run();
  });
}

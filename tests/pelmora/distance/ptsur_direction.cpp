// Projections of a point along a direction.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekPlane.h"
#include "VekTorus.h"
#include "pelmora/distance/VekProjectionInDirectionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

struct Model : TestModel {
  // The way is made a direction first, so its length does not matter: {0, 3, 4} gives the same
  // line as {0, 0.6, 0.8}. With the default skill the results are there on return. With
  // VekSkillUnrun the caller sets modes first and must then call Run itself.
  std::unique_ptr<VekProjectionPtSur> Project(const VekMathPoint& point, const VekSurface* surface,
                                              const VekMathVector& way, VekSkillValue skill = VekSkillRunNow) {
    const VekMathDirection direction(way);
    return std::unique_ptr<VekProjectionPtSur>(
        VekCreateProjection(factory, newest, factory->CreateCartesianPoint(point), surface, &direction, skill));
  }
};

}  // namespace

TEST(ProjectionAlongADirection, FindsWhereTheLineMeetsTheSurface) {
  Model model;
  const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
  // The torus leaves out the turn from 6 to 0.1, around the positive x axis. A line at height 1
  // would meet the whole tube at x = 15.1 and 24.9 on either side; the places at -15.1 and -24.9
  // remain.
  VekTorus* torus = model.factory->CreateTorus(axis, 20, 0.1, 6, 5, 0.1, 6);
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, -20, 20, 0.5, 6);
  const struct {
    VekMathPoint point;
    const VekSurface* surface;
    VekMathVector way;
    int points, curves;
    // Zero leaves the distance unchecked. The line runs both ways: from {1, 2, 4} it meets the
    // plane 5 against the direction, in (1, -1, 0), and the distance has no sign. In the second
    // case it would meet it in (1, 12, 0), past the limit of 10.
    double nearest;  // the distance of the first
  } cases[] = {
      {{1, 2, 4}, plane, {0, 3, 4}, 1, 0, 5},
      {{1, 9, 4}, plane, {0, -3, 4}, 0, 0, 0},  // beside its limits
      {{1, 2, 4}, plane, kX, 0, 0, 0},
      {{1, 2, 0}, plane, kX, 0, 1, 0},             // lies in it
      {{0, 0, 1}, torus, {-1, 0, 0}, 2, 0, 0},     // one side: the other one is cut open
      {{-10, 0, 33}, cylinder, kZ, 0, 1, 0},       // a ruling
      {{-10.0005, 0, 33}, cylinder, kZ, 0, 1, 0},  // within the resolution of one
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto op = model.Project(c.point, c.surface, c.way);
    ASSERT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
    while (op->NextPoint()) {
      const VekMathVector gap = c.surface->EvalPoint(op->GetSurParam()) - c.point;
      // The cross product with a unit vector is as long as the place is far from the line, so zero
      // means that the place lies on it.
      EXPECT_NEAR((gap ^ VekMathDirection(c.way)).Norm(), 0, 1e-6);
      EXPECT_NEAR(gap.Norm(), op->GetDistance(), 1e-9);
      if (c.nearest > 0) {
        EXPECT_NEAR(op->GetDistance(), c.nearest, 1e-9);
      }
    }
  }
}

TEST(ProjectionAlongADirection, InnerPlacesLieWithinTheLimits) {
  Model model;
  VekPlane* plane = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  plane->SetLimits(VekSurLimits(-10, -10, 10, 10, plane->GetParamReference()));
  // This line leans by 10 to 1, so it passes the border by far less than its meeting place does:
  // 0.005 / sqrt(101) is about 0.0005. Both ways are thus equally close to the border.
  const VekMathVector oblique(10, 0, 1);
  const struct {
    VekMathVector way;
    double beyond;  // where the line meets the plane: it passes the border by half the resolution
  } cases[] = {{kZ, -0.0005}, {kZ, 0.0005}, {oblique, -0.005}, {oblique, 0.005}};
  for (const auto& c : cases) {
    const auto op = model.Project(VekMathPoint(10 + c.beyond, 0, 0) + 4 * c.way, plane, c.way, VekSkillUnrun);
    for (const bool isInner : {false, true}) {
      // One projection runs in both modes, so the second Run must not keep the border place that
      // the first one found.
      op->SetInteriorSolMode(isInner);
      op->Run();
      ASSERT_EQ(op->GetNumberOfPoints(), isInner && c.beyond > 0 ? 0 : 1) << c.beyond;
      if (!isInner) {
        // A place beyond the border is drawn back onto it: 10.005 becomes 10, while 9.995 stays as
        // it is.
        EXPECT_NEAR(op->GetSurParam().GetParamU(), std::min(10 + c.beyond, 10.), 1e-9);
      }
    }
  }
}

TEST(ProjectionAlongADirection, FindsACornerThatTheLineBrushes) {
  Model model;
  const VekCylinder* cylinder =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), kX, kY, kZ), 10, -20, 20, 0, 3);
  const VekMathVector way = kY + 0.5 * kZ + 0.01 * kX;  // hardly rises from the tangent plane
  for (const double beside : {0.0005, 0.0015}) {
    // The offset is perpendicular to the way, as 1 * -0.5 + 0.5 * 1 = 0, so the line passes the
    // corner at just this distance. It meets the full cylinder again near y = -0.2, but that lies
    // before the angle 0 and is cut off.
    const VekMathPoint passed = VekMathPoint(10, 0, 20) + VekMathDirection(kZ - 0.5 * kY) * beside;
    const auto op = model.Project(passed - 40 * way, cylinder, way);
    ASSERT_EQ(op->GetNumberOfPoints(), beside < 0.001);
    if (beside < 0.001) {
      EXPECT_LT(cylinder->EvalPoint(op->GetSurParam()).DistanceTo(passed), 0.001);
    }
  }
}

TEST(ProjectionAlongADirection, TakesManyPointsAtOnce) {
  Model model;
  const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
  const VekTorus* torus = model.factory->CreateTorus(axis, 20, 0, Vek2PI, 5, 0, Vek2PI);
  const VekMathPoint places[] = {{0, 0, 0}, {40, 0, 0}, {-18, 0, 50}, {0, 20, 1}};
  const VekMathSetOfPoints points(places, 4);
  const VekMathVector way(3, 0, 0);
  const std::unique_ptr<VekProjectionInDirectionPtSur> op(
      VekCreateProjectionInDirectionPtSur(model.factory, model.newest, &way, &points, torus));
  // Runs the same operator again, so a direction set between two calls takes effect. The places of
  // a point must come in the order of their distances.
  const auto expectWays = [&](const std::vector<std::vector<double>>& expected) {
    op->Run();
    for (int i = 0; i < 4; ++i) {
      SCOPED_TRACE(i);
      ASSERT_EQ(op->GetNumberOfPoints(i), int(expected[size_t(i)].size()));
      for (int j = 0; j < op->GetNumberOfPoints(i); ++j) {
        double u, v, w;
        op->GetPointOnLocalAxis(u, v, w, i, j);
        // The coordinate w is negative against the direction, hence the absolute value. It is a
        // length and no multiple of the way: 15 from the origin, not 5, although the way is 3
        // long.
        EXPECT_NEAR(std::fabs(w), expected[size_t(i)][size_t(j)], 1e-6);
      }
    }
  };
  // At height 1 the tube reaches from radius 15.1 to 24.9. The line at y = 20 passes outside the
  // inner circle and cuts the outer one twice, equally far on both sides.
  const double far = std::sqrt(std::pow(20 + std::sqrt(24.0), 2) - 400);
  expectWays({{15, 15, 25, 25}, {15, 25, 55, 65}, {}, {far, far}});
  op->SetDirection(kZ);
  const double depth = std::sqrt(21.0);
  expectWays({{}, {}, {50 - depth, 50 + depth}, {4, 6}});
  EXPECT_THROW(VekCreateProjectionInDirectionPtSur(model.factory, model.newest, &way, nullptr, torus),
               VekGeoOpeInputError::ThrowSmartPtr);
}

// The axis of a pipe is as far from both walls. Wherever the model lies, the one against the direction comes first.
TEST(ProjectionAlongADirection, BothWallsOfAPipeComeInASureOrder) {
  const Model model;
  for (const int by : {0, 10, 1000})
    for (int radius = 10; radius < 20; ++radius) {
      const VekMathPoint at(by, -2 * by, 3 * by);
      const VekMathSetOfPoints points(&at, 1);
      const VekSurface* const pipe =
          model.factory->CreateCylinder(VekMathAxis(at, kX, kY, kZ), radius, -20, 20, 0, Vek2PI);
      // These ways are perpendicular to the axis, so both walls are exactly one radius away and
      // rounding alone could swap them. Moving the pipe changes that rounding.
      for (const VekMathVector& way : {kX, kX + kY, kX + kY * 3}) {
        const std::unique_ptr<VekProjectionInDirectionPtSur> op(
            VekCreateProjectionInDirectionPtSur(model.factory, model.newest, &way, &points, pipe));
        op->Run();
        ASSERT_EQ(op->GetNumberOfPoints(0), 2);
        double u, v, w;
        op->GetPointOnLocalAxis(u, v, w, 0, 0);
        EXPECT_NEAR(w, -radius, 1e-6) << by;
      }
    }
}

TEST(ProjectionAlongADirection, ReplaysItsRecords) {
  CheckReplay("VekProjectionInDirectionPtSur", [](bool first) {
    Model model;
    const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
    // Both places have a line that meets the torus, but at other distances, so the two runs differ
    // in their input and in their results.
    const VekMathPoint place(first ? 0.0 : 3.0, 0, 1);
    const VekMathSetOfPoints points(&place, 1);
    const std::unique_ptr<VekProjectionInDirectionPtSur> op(VekCreateProjectionInDirectionPtSur(
        model.factory, model.newest, &kX, &points, model.factory->CreateTorus(axis, 20, 0.1, 6, 5, 0.1, 6)));
    op->Run();
  });
  CheckReplay("VekProjPtSurInDir", [](bool first) {
    Model model;
    const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
    model.Project({first ? 0.0 : 3.0, 0, 1}, model.factory->CreateTorus(axis, 20, 0.1, 6, 5, 0.1, 6), {-1, 0, 0});
  });
}

// Projections of a point along a direction.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekTorus.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/factories/ProjectionFactories.h"

namespace {

const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

struct Model : TestModel {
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
  VekTorus* torus = model.factory->CreateTorus(axis, 20, 0.1, 6, 5, 0.1, 6);
  VekCylinder* cylinder = model.factory->CreateCylinder(axis, 10, -20, 20, 0.5, 6);
  const struct {
    VekMathPoint point;
    const VekSurface* surface;
    VekMathVector way;
    int points, curves;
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
      EXPECT_NEAR((gap ^ VekMathDirection(c.way)).Norm(), 0, 1e-6);
      EXPECT_NEAR(gap.Norm(), op->GetDistance(), 1e-9);
      if (c.nearest > 0) {
        EXPECT_NEAR(op->GetDistance(), c.nearest, 1e-9);
      }
    }
  }
}

TEST(ProjectionAlongADirection, ReplaysItsRecords) {
  CheckReplay("VekProjPtSurInDir", [](bool first) {
    Model model;
    const VekMathAxis axis(VekMathPoint(), kX, kY, kZ);
    model.Project({first ? 0.0 : 3.0, 0, 1}, model.factory->CreateTorus(axis, 20, 0.1, 6, 5, 0.1, 6), {-1, 0, 0});
  });
}

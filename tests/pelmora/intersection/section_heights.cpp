// The distance from a cutting surface, as splines tell it, is the true one on every kind of surface that is made from
// splines.

#include <gtest/gtest.h>

#include <cmath>

#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekHeightPatches.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"

// From a curved cutting surface the distance differs by its square. `reach`: how far it is compared; that of a cone is
// a share of the way to its tip.
static void ExpectTrueDistance(RandomSurfaces& random, const VekSurface& surface, const VekCuttingSurface& cutter,
                               double reach) {
  const VekHeightPatches heights(surface, random.PartOf(&surface), cutter, 1e-3);
  ASSERT_TRUE(heights.IsKnown()) << cutter.GetKind();
  for (int i = 0; i < 60; ++i) {
    const double u = random.Number(0, static_cast<double>(heights.GetPieces(0).size())),
                 v = random.Number(0, static_cast<double>(heights.GetPieces(1).size()));
    const VekMathPoint place = heights.EvalPoint({u, v});
    const double distance = cutter.GetDistance(place), height = heights.Eval({u, v});
    EXPECT_EQ(height > 0, distance > 0) << cutter.GetKind();
    const double near = cutter.GetKind() == VekCuttingSurface::Cone
                            ? reach * place.DistanceTo(cutter.GetFrame()[0].GetOrigin())
                            : reach;
    if (std::abs(distance) > near) continue;
    EXPECT_NEAR(height, distance, 1e-9 + distance * distance / near) << cutter.GetKind();
    EXPECT_NEAR(cutter.GetDistance(place + cutter.GetNormal(place)), distance + 1, 1e-9) << cutter.GetKind();
  }
}

TEST(SectionHeights, AreTheDistanceFromTheCuttingSurface) {
  const TestModel m(1);
  for (unsigned seed = 0; seed < 40; ++seed) {
    RandomSurfaces random(m.factory, seed);
    std::vector<VekSurface*> surfaces;
    for (const char* kind : {"cylinder", "cone", "sphere", "torus", "turned line", "turned circle", "turned ellipse",
                             "turned NURBS", "extruded circle", "extruded NURBS", "ruled section", "rational NURBS"})
      surfaces.push_back(random.Make(kind));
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
      const VekMathAxis axis(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(),
                             plane.GetNormal());
      const double radius = random.Number(1, 50);
      const double slope = random.Number(0.3, 1.3);
      ExpectTrueDistance(random, *surface, plane, HUGE_VAL);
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

// The distance from a cutting surface, as splines tell it, is the true one on every kind of surface that is made from
// splines.

#include <gtest/gtest.h>

#include <cmath>

#include "RandomSurfaces.h"
#include "TestModel.h"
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
      const VekSurface* const curved[] = {m.factory->CreateSphere(axis, radius),
                                          m.factory->CreateCylinder(axis, radius, 0, 1, 0, 1)};
      for (const VekCuttingSurface& cutter :
           {VekCuttingSurface(plane), *VekCuttingSurface::Make(*curved[0]), *VekCuttingSurface::Make(*curved[1])}) {
        const VekHeightPatches heights(*surface, random.PartOf(surface), cutter, 1e-3);
        ASSERT_TRUE(heights.IsKnown());
        for (int i = 0; i < 20; ++i) {
          const double u = random.Number(0, static_cast<double>(heights.GetPieces(0).size())),
                       v = random.Number(0, static_cast<double>(heights.GetPieces(1).size()));
          const VekMathPoint place = heights.EvalPoint({u, v});
          const double distance = cutter.GetDistance(place);
          // Far from a curved one it grows with the square.
          const double height =
              cutter.GetKind() == VekCuttingSurface::Flat ? distance : distance + distance * distance / (2 * radius);
          EXPECT_NEAR(heights.Eval({u, v}), height, 1e-10 * std::max(1., height)) << cutter.GetKind();
        }
      }
    }
  }
}

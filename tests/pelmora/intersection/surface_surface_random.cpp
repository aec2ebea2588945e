// Intersections of random surfaces, checked by a dense search and by symmetry.

#include <gtest/gtest.h>

#include <memory>

#include "DenseIntersection.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekMathPoint.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

TEST(SurfaceSurface, NothingIsMissed) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  int meetings = 0;
  for (size_t a = 0; a < kinds.size(); ++a)
    for (size_t b = a; b < kinds.size(); ++b) {
      SCOPED_TRACE(kinds[a] + " and " + kinds[b]);
      const TestModel m;
      RandomSurfaces random(m.factory, static_cast<unsigned>(100 * a + b), 100);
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
        VekIntersectionSurSurGen op(m.factory, m.newest, surfaces[c.isSwapped], surfaces[!c.isSwapped]);
        op.Run();
        double sum = 0;
        while (op.NextCurve()) {
          VekSurSurResultCurve* curve = nullptr;
          op.GetCurveData(curve);
          sum += curve->GetApproximateLength() / c.scale;
        }
        if (&c == cases) points = op.GetNumberOfPoints(), curves = op.GetNumberOfCurves(), length = sum;
        EXPECT_EQ(op.GetNumberOfPoints(), points);
        EXPECT_EQ(op.GetNumberOfCurves(), curves);
        EXPECT_NEAR(sum, length, 1e-3 * (length + 1e-3));
      }
    }
}

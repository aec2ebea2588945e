// Intersections of random surfaces, checked by a dense search and by symmetry.

#include <gtest/gtest.h>

#include <memory>

#include "DenseIntersection.h"
#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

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

// What operators answer about a part whose shapes are coaxial, tangent, parallel or equal, as those of most real parts
// are: the same as when it is turned, and whichever of two shapes comes first.
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "VekCurve.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

namespace {

const std::vector<std::string> kNoFaults;

struct AlignedParts : testing::Test {
  AlignedModels models;
};

}  // namespace

TEST_F(AlignedParts, CurvesHaveOneDistance) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::curves, 1e-6,
                           [&](const AlignedPart&, VekCurve* a, VekCurve* b) {
                             const std::unique_ptr<VekDistanceMinCrvCrv> op(
                                 VekCreateDistanceMin(models.factory, models.newest, a, b, VekSkillRunNow));
                             return std::vector{op->GetDistance()};
                           }),
            kNoFaults);
}

TEST_F(AlignedParts, PointsHaveOneDistanceFromSurfaces) {
  EXPECT_EQ(models.Compare(&AlignedPart::points, &AlignedPart::surfaces, 1e-6,
                           [&](const AlignedPart&, const VekMathPoint& point, VekSurface* surface) {
                             const std::unique_ptr<VekDistanceMinPtSur> op(VekCreateDistanceMin(
                                 models.factory, models.newest, point, surface, 0, VekSkillRunNow));
                             return std::vector{op->GetMinDistance()};
                           }),
            kNoFaults);
}

TEST_F(AlignedParts, SurfacesAreTheSameOrNot) {
  EXPECT_EQ(models.Compare(&AlignedPart::surfaces, &AlignedPart::surfaces, 0,
                           [&](const AlignedPart&, VekSurface* a, VekSurface* b) {
                             const std::unique_ptr<VekIdenticalSurSur> op(
                                 VekCreateIdentical(models.factory, models.newest, a, b, VekSkillRunNow));
                             return std::vector{double(op->IsIdentical()), double(op->GetOrientation())};
                           }),
            kNoFaults);
}

TEST_F(AlignedParts, CurvesMeetSurfacesAlongOneLength) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, 0.01,
                           [&](const AlignedPart&, VekCurve* curve, VekSurface* surface) {
                             const std::unique_ptr<VekIntersectionCrvSur> op(
                                 VekCreateIntersection(models.factory, models.newest, curve, surface, VekSkillRunNow));
                             double length = 0;
                             for (op->BeginningCurve(); op->NextCurve();)
                               length += op->GetCurveBoundaries().GetHigh() - op->GetCurveBoundaries().GetLow();
                             return std::vector{length};
                           }),
            kNoFaults);
}

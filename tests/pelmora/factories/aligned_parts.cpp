// What operators answer about a part whose shapes are coaxial, tangent, parallel or equal, as those of most real parts
// are: the same as when it is turned, and whichever of two shapes comes first.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "VekCurve.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekSurface.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

namespace {

// Every test expects this empty list, so when one fails gtest prints the strings Compare returned
// instead of a bare true or false.
const std::vector<std::string> kNoFaults;

struct AlignedParts : testing::Test {
  // gtest builds a new fixture for each TEST_F, so the models are set up again for every test and
  // none sees geometry left by another.
  AlignedModels models;
};

}  // namespace

TEST_F(AlignedParts, CurvesHaveOneDistance) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::curves, 1e-6,
                           [&](const AlignedPart&, VekCurve* a, VekCurve* b) {
                             // The create function hands over a raw pointer; the unique_ptr
                             // deletes the operator when the lambda returns, after its answer has
                             // been copied out.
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
                             // Both answers are cast to double so the vector's element type can be
                             // deduced. They are discrete, hence the 0 passed to Compare where the
                             // other tests pass a small number.
                             return std::vector{double(op->IsIdentical()), double(op->GetOrientation())};
                           }),
            kNoFaults);
}

TEST_F(AlignedParts, CurvesMeetSurfacesAlongOneLength) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, 0.01,
                           [&](const AlignedPart&, VekCurve* curve, VekSurface* surface) {
                             const std::unique_ptr<VekIntersectionCrvSur> op(
                                 VekCreateIntersection(models.factory, models.newest, curve, surface, VekSkillRunNow));
                             // Sums parameter ranges, not distances in space, so the result does
                             // not depend on how the overlap is split: pieces 0 to 2 and 2 to 5
                             // give 5, as does one piece 0 to 5. It stays 0 when no curve is
                             // found.
                             double length = 0;
                             for (op->BeginningCurve(); op->NextCurve();)
                               length += op->GetCurveBoundaries().GetHigh() - op->GetCurveBoundaries().GetLow();
                             return std::vector{length};
                           }),
            kNoFaults);
}

// Chamfers of equal sides: how many pieces, and how far both contacts run.
TEST_F(AlignedParts, SurfacesHaveOneChamfer) {
  constexpr int kSteps = 100;
  // The two lengths must stay equal: with unequal ones, swapping the surfaces would describe a
  // different chamfer.
  VekChamferTool tool(models.newest, 3, 3, VekChamferD1D2ToolType);
  // Queried with Keep, so this pointer is paired with the Release at the end, which has to come
  // after the last CreateConnect that uses it.
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  // Counts over all calls of the lambda, unlike length, which restarts for each pair.
  int pieces = 0;
  EXPECT_EQ(models.Compare(&AlignedPart::surfaces, &AlignedPart::surfaces, 0.05,
                           [&](const AlignedPart&, VekSurface* a, VekSurface* b) {
                             const std::unique_ptr<VekConnect> op(
                                 CreateConnect(models.factory, models.newest, a, 1, b, 1, itf, VekSkillRunNow, false));
                             double length = 0;
                             for (op->Beginning(); op->Next(); ++pieces)
                               for (const int side : {0, 1}) {
                                 const VekCurve& guide = *op->GetPiece()->GetGuide(side);
                                 VekCrvParam ends[2];
                                 int sense;
                                 // Fills both ends and sense. The sense is not needed, since a sum
                                 // of distances is the same in either direction.
                                 op->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], sense, side);
                                 VekMathPoint last = guide.EvalPoint(ends[0]);
                                 for (int k = 1; k <= kSteps; ++k) {
                                   // At k = 100 the ratio is exactly 1 and std::lerp returns the
                                   // end parameter itself, so the last chord closes the range.
                                   const VekMathPoint next = guide.EvalPoint(guide.CreateParam(
                                       std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSteps)));
                                   // Chords fall slightly short of the arc: 100 even steps round a
                                   // circle of radius 10 give 62.82 instead of 62.83, well inside
                                   // 0.05. The comma matters, as last may move on only after its
                                   // distance is added.
                                   length += last.DistanceTo(next), last = next;
                                 }
                               }
                             return std::vector{double(op->GetNumberOfResults()), length};
                           }),
            kNoFaults);
  // Without this the test could pass on nothing, as pairs with no chamfer all agree on zero pieces
  // and zero length.
  EXPECT_GT(pieces, 100);
  itf->Release();
}

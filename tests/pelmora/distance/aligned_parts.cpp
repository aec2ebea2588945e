// Distances between the shapes of an ordinary part: coaxial and concentric, parallel, tangent, lying on each other.
// Whole lines and areas of places are as near there.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "RandomCurves.h"
#include "VekCircle.h"
#include "VekCurve.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekTorus.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// Compare answers with a list of faults. Held against this empty one, a failing test prints the
// faults themselves.
const std::vector<std::string> kNoFaults;

template <class T>
T Get(const std::vector<AlignedPart::Named<T>>& list, const std::string& name) {
  // A name that is not in the list throws, so a misspelt row in a table stops its test instead of
  // measuring some other shape.
  for (const auto& [own, shape] : list)
    if (own == name) return shape;
  throw std::logic_error("no " + name);
}

// A fresh set of models for each test. Measure takes its factory and its newest objects from
// there.
struct DistancesInAlignedParts : testing::Test {
  AlignedModels models;

  template <class First>
  auto Measure(First* first, VekSurface* second, VekDistanceType type) const {
    // The type of the result follows from that of the first shape, so one helper serves curves and
    // surfaces. The call inside decltype is not evaluated, and the operation is created once.
    // VekSkillRunNow means that it has run by the time it is returned: no test calls Run on it.
    // The caller owns it.
    return std::unique_ptr<std::remove_pointer_t<decltype(VekCreateDistance(models.factory, models.newest, first,
                                                                            second, type, VekSkillRunNow))>>(
        VekCreateDistance(models.factory, models.newest, first, second, type, VekSkillRunNow));
  }
};

}  // namespace

TEST_F(DistancesInAlignedParts, CurvesAndSurfacesHaveOne) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, 1e-6,
                           [&](const AlignedPart&, VekCurve* curve, VekSurface* surface) {
                             // One distance for each pair, put in a list because Compare takes
                             // lists.
                             return std::vector{Measure(curve, surface, VekAbsoluteMinDist)->GetMinDistance()};
                           }),
            kNoFaults);
}

TEST_F(DistancesInAlignedParts, SurfacesHaveOne) {
  EXPECT_EQ(models.Compare(&AlignedPart::surfaces, &AlignedPart::surfaces, 1e-6,
                           [&](const AlignedPart&, VekSurface* a, VekSurface* b) {
                             const auto op = Measure(a, b, VekAbsoluteMinDist);
                             // No distance is negative, so a pair without any solution yields -1
                             // and cannot pass for a result.
                             return std::vector{op->NextPoint() ? op->GetDistance() : -1};
                           }),
            kNoFaults);
}

TEST_F(DistancesInAlignedParts, CurvesHaveTheSameExtremaEitherWay) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::curves, 1e-5,
                           [&](const AlignedPart&, VekCurve* a, VekCurve* b) {
                             const std::unique_ptr<VekDistanceExtremaCrvCrv> op(
                                 CreateVekDistanceExtremaCrvCrv(models.factory, models.newest, a, b));
                             // Unlike the operations from Measure, this one has to be run by hand.
                             op->Run();
                             std::vector<double> found;
                             VekCrvParam at[2];
                             double distance;
                             for (op->BeginningExtremum(); op->NextExtremum();)
                               if (op->GetExtremum(at[0], at[1], distance)) found.push_back(distance);
                             // The order in which extrema are told depends on which curve comes
                             // first. Sorted, the lists can be compared whatever that order is.
                             std::sort(found.begin(), found.end());
                             return found;
                           }),
            kNoFaults);
}

// Each line or area of places as near is told once, and what stands alone is not taken for a part of one.
TEST_F(DistancesInAlignedParts, LeastOnesBesideTheirNeighbours) {
  const AlignedPart& part = models.turned;
  // The length of each list counts as much as its values: a whole line or area of equally near
  // places gives one entry, and separate places give one each, though their distances are equal.
  // The entry for the ball is hypot(20, 30) - 10, about 26.06.
  const struct {
    const char *curve, *surface;
    std::vector<double> distances;
  } cases[] = {{"axis", "bore", {5}},
               {"seam of the boss", "boss", {0}},
               {"circle of holes", "ball", {std::hypot(20, 30) - 10}},
               {"spine of the ring", "ring", {5}},
               {"spine of the ring", "plate", {10}},
               {"edge of the boss", "endless middle plane", {0, 0}},
               {"diameter of the dome", "bore", {0, 0}},
               {"thread", "wall", {0, 0, 0, 0}},
               {"ellipse on the boss", "boss", {0}},
               {"circle on the ball", "ball", {0}}};
  for (const auto& c : cases) {
    const auto op = Measure(Get(part.curves, c.curve), Get(part.surfaces, c.surface), VekLocalMinDist);
    std::vector<double> found;
    for (op->BeginningPoint(); op->NextPoint();) found.push_back(op->GetDistance());
    // An assertion, because the loop below uses one index for both lists. They need no sorting
    // here: within a row all distances are the same.
    ASSERT_EQ(found.size(), c.distances.size()) << c.curve << ", " << c.surface;
    for (size_t i = 0; i < found.size(); ++i)
      EXPECT_NEAR(found[i], c.distances[i], 1e-6) << c.curve << ", " << c.surface;
  }
}

// So are circles of places about a common axis, at once, and lines side by side are two.
TEST_F(DistancesInAlignedParts, BestOnesOfSurfacesBesideTheirNeighbours) {
  // Kinds of search are mixed here, so each row names its own. Distances stand in rising order,
  // since what is found gets sorted before it is compared. Two equal values are two separate
  // places, such as the two of hypot(5, 10) - 5, about 6.18.
  const struct {
    const char *first, *second;
    VekDistanceType type;
    std::vector<double> distances;
  } cases[] = {{"bore", "small ball", VekLocalMinDist, {0}},
               {"ball", "ring", VekLocalMinDist, {std::hypot(10, 20) - 15}},
               {"plate", "drawn arc", VekLocalMinDist, {20, 20}},
               {"other side of the rib", "turned arc", VekLocalMinDist, {5}},  // faces it with a corner
               {"ring", "turned arc", VekLocalMinDist, {std::hypot(5, 10) - 5, std::hypot(5, 10) - 5}},
               {"countersink", "dimple", VekLocalMinDist, std::vector(4, 2.341467629)},  // one at the seam
               {"cross bore", "dome", VekLocalMaxDist, {35, 35}},
               {"countersink", "drawn arc", VekLocalMaxDist, {41.498205104, 41.498205104, 41.728021353, 41.728021353}},
               {"plate", "boss", VekLocalMaxDist, {30}},
               {"ball", "endless middle plane", VekLocalMaxDist, {10, 10}},  // on both sides
               {"boss", "bore", VekAbsoluteMaxDist, {std::hypot(15, 30)}},
               {"dome", "ball", VekLocalMaxDist, {20}}};
  // Both models must give the same distances, and the names are looked up in each of them anew.
  for (const AlignedPart* const part : {&models.drawn, &models.turned})
    for (const auto& c : cases) {
      const auto op = Measure(Get(part->surfaces, c.first), Get(part->surfaces, c.second), c.type);
      std::vector<double> found;
      for (op->BeginningPoint(); op->NextPoint();) found.push_back(op->GetDistance());
      std::sort(found.begin(), found.end());
      // The names tell which row failed. The size comes first, as the loop after it relies on it.
      ASSERT_EQ(found.size(), c.distances.size()) << c.first << ", " << c.second;
      for (size_t i = 0; i < found.size(); ++i)
        EXPECT_NEAR(found[i], c.distances[i], 1e-6) << c.first << ", " << c.second;
    }
}

// Offset by more than its radii of curvature a surface has places where nothing is known of it. The search must not go
// on there for ever.
TEST_F(DistancesInAlignedParts, OffsetsThatFoldEnd) {
  // The surface that folds comes out of this seed and of all the draws made before it. Changing
  // the seed or the steps below leads to another surface, and the test may then pass without
  // meeting a fold.
  RandomCurves random(models.factory, 200266, 100);
  // The numbers drawn are thrown away; they only move the generator on. Their ranges depend on how
  // many kinds there are, so a new kind can change the surface as well.
  for (const size_t most : {RandomCurves::Kinds().size(), RandomCurves::SurfaceKinds().size()})
    for (int i = 0; i < 2; ++i) random.Integer(0, int(most) - 1);
  // These curves are not used either, but making them draws from the same generator. Their order
  // matters for the same reason.
  for (const char* const kind : {"p-equation on NURBS", "p-circle on cone"}) random.Make(kind);
  VekSurface* const plane = random.MakeSurface("plane");
  const auto op = Measure(plane, random.MakeSurface("offset"), VekLocalMinDist);
  // Reaching this line shows that the search has ended, and a point must have been found as well.
  EXPECT_TRUE(op->NextPoint());
}

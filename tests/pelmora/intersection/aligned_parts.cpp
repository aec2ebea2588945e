// Intersections in a part whose shapes are coaxial, tangent, parallel or equal: the same when it is turned, whichever
// comes first, and nothing is missing that a dense search finds.

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "DenseIntersection.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// The comparison returns its complaints as text. Comparing them with an empty list, rather than
// counting them, makes a failing test print them.
const std::vector<std::string> kNoFaults;
constexpr double kSame = 2e-3;  // lengths of stretches that end within the resolution

// Holds the models for the tests below. Three of them reduce an intersection to a few numbers,
// which must agree for all positions and both orders of the shapes; the fourth checks the drawn
// position against a dense search.
struct AlignedIntersections : testing::Test {
  AlignedModels models;
};

// Adds up 200 chords, so a curved stretch comes out slightly short: a full circle in even steps by
// about 4 parts in 100000.
double GetLength(const VekCurve* curve, const VekCrvLimits& limits) {
  constexpr int kSteps = 200;
  double length = 0;
  VekMathPoint last;
  for (int i = 0; i <= kSteps; ++i) {
    VekCrvParam at;
    // The cast prevents an integer division, which would give 0 up to the last step. Step 50 lies
    // at a quarter of the limits.
    at.SetParam(static_cast<double>(i) / kSteps, limits);
    const VekMathPoint here = curve->EvalPoint(at);
    // The first point has no predecessor, and last is not meaningful yet.
    length += i > 0 ? here.DistanceTo(last) : 0;
    last = here;
  }
  return length;
}

// The closing point of a first curve stands at both of its ends: one place.
double CountPlaces(const std::vector<VekMathPoint>& points) {
  double count = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    bool isNew = true;
    // A point is compared with all earlier ones, also with those that were not counted. Three
    // points in a row, 1.5e-3 apart, are therefore one place, although the outer two are 3e-3
    // apart.
    for (size_t j = 0; j < i; ++j) isNew = isNew && points[j].DistanceTo(points[i]) > kSame;
    count += isNew;
  }
  return count;
}

}  // namespace

TEST_F(AlignedIntersections, OfSurfaces) {
  EXPECT_EQ(models.Compare(
                &AlignedPart::surfaces, &AlignedPart::surfaces, kSame,
                [&](const AlignedPart&, VekSurface* a, VekSurface* b) {
                  const std::unique_ptr<VekIntersectionSurSur> op(
                      VekCreateIntersection(models.factory, models.newest, a, b, VekSkillRunNow));
                  double length = 0;
                  while (op->NextCurve()) {
                    // The curve belongs to the current step of the iteration, so it is measured
                    // before the next one.
                    const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
                    length += mass->GetLength();
                  }
                  // The counts are converted so that they fit into one list with the length.
                  return std::vector{double(op->GetNumberOfPoints()), double(op->GetNumberOfSurfaces()), length};
                }),
            kNoFaults);
}

TEST_F(AlignedIntersections, OfSurfacesAreComplete) {
  const auto& all = models.drawn.surfaces;
  for (size_t i = 0; i < all.size(); ++i)
    for (size_t j = i + 1; j < all.size(); ++j) {
      VekSurface* const surfaces[2] = {all[i].is, all[j].is};
      const VekSurLimits limits[2] = {all[i].is->GetLimits(), all[j].is->GetLimits()};
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(models.factory, models.newest, surfaces[0], surfaces[1], VekSkillRunNow));
      if (op->GetNumberOfSurfaces() > 0) continue;  // places fill it
      SCOPED_TRACE(all[i].name + ", " + all[j].name);
      const double resolution = models.factory->GetResolution();
      const IntersectionFaults faults = CheckIntersection(*op, surfaces, limits, resolution);
      // The first place that was missed goes into the message, since the number alone does not
      // tell where to look.
      EXPECT_EQ(faults.missed, 0) << faults.first;
      EXPECT_EQ(faults.broken, 0);
      EXPECT_EQ(faults.doubled, 0);
      // Neighbouring pieces may end apart, but by no more than the resolution of the factory.
      EXPECT_LE(faults.gap, resolution);
    }
}

TEST_F(AlignedIntersections, OfCurvesWithSurfaces) {
  EXPECT_EQ(
      models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, kSame,
                     [&](const AlignedPart&, VekCurve* curve, VekSurface* surface) {
                       const std::unique_ptr<VekIntersectionCrvSur> op(
                           VekCreateIntersection(models.factory, models.newest, curve, surface, VekSkillRunNow));
                       // Measured on the given curve between the limits that the operator reports,
                       // so a stretch with wrong ends shows as a different length.
                       double length = 0;
                       while (op->NextCurve()) length += GetLength(curve, op->GetCurveBoundaries());
                       return std::vector{double(op->GetNumberOfPoints()), double(op->GetNumberOfCurves()), length};
                     }),
      kNoFaults);
}

TEST_F(AlignedIntersections, OfCurves) {
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::curves, kSame,
                           [&](const AlignedPart&, VekCurve* a, VekCurve* b) {
                             const std::unique_ptr<VekIntersectionCrvCrv> op(
                                 VekCreateIntersection(models.factory, models.newest, static_cast<const VekCurve*>(a),
                                                       static_cast<const VekCurve*>(b), VekSkillRunNow));
                             // The points are collected instead of taking the operator's own
                             // count, because one place can be reported twice.
                             std::vector<VekMathPoint> points;
                             double length = 0;
                             while (op->NextPoint()) points.push_back(a->EvalPoint(op->GetCurveParam(a)));
                             while (op->NextCurve()) length += GetLength(a, op->GetCurveLimits(a));
                             // Points and stretches are both evaluated on the first curve. With
                             // the curves exchanged, the other one must give the same places and
                             // lengths.
                             return std::vector{CountPlaces(points), double(op->GetNumberOfCurves()), length};
                           }),
            kNoFaults);
}

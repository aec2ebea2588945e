// What caps share with the balls on which they lie, askew and imported, is what exact ones share.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

// Lays a cap on a ball with the same centre and radius, leaning by three angles, and intersects
// them twice: with the exact cap and with a copy rounded to 1e-4. The exact run sets the number of
// shared areas and the total length of their borders, which the rounded one must match.
TEST(ImportedCaps, ShareWholeAreasWithTheirBalls) {
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  const VekMathPoint centre(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.));
  for (const double lean : {0.3, 0.6, 0.9}) {
    TestModel m;
    // A unit vector like x and z, and still at right angles to y, so y, along ^ y and along make a
    // proper axis system for every lean.
    const VekMathVector along = z * std::cos(lean) + x * std::sin(lean);
    VekSurface *const ball = m.factory->CreateSphere(VekMathAxis(centre, x, y, z), 25),
                      *const cap =
                          m.factory->CreateSphere(VekMathAxis(centre, y, along ^ y, along), 25, 0, Vek2PI, 0.5);
    int areas[2] = {0, 0};
    double lengths[2] = {0, 0};
    for (const int isImported : {0, 1}) {
      const std::unique_ptr<VekIntersectionSurSur> meeting(VekCreateIntersection(
          m.factory, m.newest, ball, isImported ? MakeRoundedCopy(cap, 1e-4) : cap, VekSkillRunNow));
      // Counts the areas as it goes; index 0 is the exact cap, 1 the copy.
      for (; meeting->NextSurface(); ++areas[isImported]) {
        short *sides, counts[2];
        const VekListPtrVekEdgeCurve borders = meeting->GetSurfaceBoundaries(&sides, &counts[0], &counts[1]);
        // This list counts from 1.
        for (int i = 1; i <= borders.Size(); ++i) {
          lengths[isImported] +=
              std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(borders[i]))->GetLength();
          EXPECT_LE(borders[i]->ComputeMaxGap(), 1e-3) << lean;
        }
      }
    }
    EXPECT_EQ(areas[1], areas[0]) << lean;
    EXPECT_NEAR(lengths[1], lengths[0], 0.01) << lean;
  }
}

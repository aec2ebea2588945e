// Sections of a ball that rests in a trough of its own radius while its contact there moves.
#include <gtest/gtest.h>

#include "BlendModel.h"
#include "VekConnectSingularityInterpol.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnect.h"

TEST(RestingBall, OpensByTheAngleBetweenItsContacts) {
  BlendModel model;
  constexpr double kRadius = 2, kHeight = 1, kStep = 0.25;
  VekSurface* const trough = model.factory->CreateCylinder(VekMathAxis(), kRadius, 0, 5, 0, 2 * VekPI);
  VekSurface* const wall = model.Plane(VekMathPoint(-kRadius, 0, 0), VekMathPoint(-kRadius, 1, 0),
                                       VekMathPoint(-kRadius, 0, 1), -5, 0, 5, 5);
  const struct { int unknowns, contact, centre, angle; } cases[] = {{4, 4, 10, 13}, {5, 5, 11, 14}, {8, 11, 8, 17}};
  for (const auto& c : cases) {
    VekMathSetOfPointsNDWithVectors track(c.unknowns);
    for (int i = 0; i <= 4; ++i) {
      const double x[8] = {0, kHeight, kRadius * kStep * i, kHeight}, along[8] = {0, 0, 1, 0};
      track.AddPointWithVector(x, along);
    }
    VekMathSetOfPointsND params(1), rows(c.angle + 1), tangents(c.angle + 1), seconds(c.angle + 1);
    VekConnectSingularityInterpol(model.newest, VekBlendSide(wall, 1), VekBlendSide(trough, -1), kRadius,
                                  VekGetDefaultTolerance())
        .Run(track, params, rows, tangents, seconds);
    ASSERT_EQ(rows.GetNumberOfPoints(), 5);
    for (int i = 0; i <= 4; ++i) {
      EXPECT_NEAR(rows[i][c.angle], VekPI - kStep * i, 1e-12);
      EXPECT_NEAR(tangents[i][c.angle], i == 0 ? 0 : -1 / kRadius, 1e-12);  // none at a half turn
      EXPECT_NEAR(rows[i][c.contact], -kRadius, 1e-12);
      EXPECT_NEAR(rows[i][c.centre + 2], kHeight, 1e-12);
      EXPECT_NEAR(params[i][0], i * kRadius * kStep * (c.unknowns == 4 ? 1 : 0.8), 1e-12);
    }
  }
}

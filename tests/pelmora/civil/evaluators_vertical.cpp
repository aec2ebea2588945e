// Cables and parabolas against their closed forms.

#include <gtest/gtest.h>

#include <cmath>

#include "TestModel.h"
#include "VekMathPlane.h"
#include "VekTolerance.h"
#include "pelmora/civil/VekBasis2DCurveEvaluator.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

struct Cables : testing::Test, TestModel {
  // The curve is flat and lives in the coordinates of the plane; At lifts it into space. When the
  // creation is refused there is no curve, so At may be called only after the status was found
  // good.
  struct Cable {
    long status;
    VekMathPlane plane;
    std::unique_ptr<Vek2DCurveEvaluator> curve;
    double start = 0, end = 0;
    VekMathPoint At(double t) const {
      double xy[2] = {0, 0};
      curve->Eval(t, xy);
      return plane.EvalPoint(xy[0], xy[1]);
    }
  };
  Cable Hang(VekSoftwareConfiguration* configuration, const VekMathPoint& a, const VekMathPoint& b, double length,
             double weight = 9.81) const {
    Cable cable;
    Vek2DCurveEvaluator* made = nullptr;
    cable.status = VekCreateCivilCurveEvaluator(VekGetDefaultTolerance(), configuration, a, b, length,
                                                VekMathVector(0, 0, -weight), cable.plane, made);
    cable.curve.reset(made);
    if (made) made->GetCurDomain(cable.start, cable.end);
    return cable;
  }
};

TEST_F(Cables, HangBetweenTwoPointsWithTheirLength) {
  const VekMathPoint a(10, 20, 30);
  for (VekSoftwareConfiguration* const configuration : {newest, static_cast<VekSoftwareConfiguration*>(nullptr)})
    for (const VekMathPoint& b : {VekMathPoint(70, 100, 30), VekMathPoint(70, 100, 80), VekMathPoint(70, 100, -20)})
      for (const double slack : {1e-4, 0.05, 3.0}) {
        // The first end of the level pair lies exactly 100 from the other, so its cables are
        // 100.01, 105 and 400 long: nearly straight up to a deep loop.
        const double length = a.DistanceTo(b) * (1 + slack);
        SCOPED_TRACE(testing::Message() << b[2] << " " << slack << " " << (configuration != nullptr));
        const Cable cable = Hang(configuration, a, b, length);
        ASSERT_EQ(cable.status, S_OK);
        EXPECT_LE(cable.At(cable.start).DistanceTo(a), 1e-6);
        EXPECT_LE(cable.At(cable.end).DistanceTo(b), 1e-6);
        // The length, and the balance of each piece: the change of the slope is its weight over the tension, which is
        // the same everywhere.
        constexpr int kPieces = 20000;
        double measured = 0, tension = 0;
        VekMathPoint last = cable.At(cable.start);
        double slope = 0, half = 0;
        for (int i = 1; i <= kPieces; ++i) {
          const VekMathPoint next = cable.At(cable.start + (cable.end - cable.start) * i / kPieces);
          const double piece = last.DistanceTo(next), run = std::hypot(next[0] - last[0], next[1] - last[1]);
          const double now = (next[2] - last[2]) / run;
          if (i > 1 && (i == kPieces / 4 || i == kPieces / 2)) {
            // A chord has the slope of the curve near its middle. Between the middles of two
            // neighbouring chords hangs half of each, and this weight over the change of slope
            // gives the horizontal tension for a unit weight. The quarter sets the value and the
            // half is compared with it.
            const double found = (piece + half) / 2 / (now - slope);
            if (tension != 0) {
              EXPECT_NEAR(found / tension, 1, 1e-3);
            }
            tension = found;
          }
          // Slope and length of the last piece are replaced after the check, which needs the old
          // ones.
          slope = now, half = piece, last = next, measured += piece;
        }
        EXPECT_NEAR(measured, length, 1e-6 * length);
      }
}

TEST_F(Cables, AreStraightWhenTautAndRefusedWhenTooShort) {
  const VekMathPoint a, b(30, 40, 0);
  // The ends are 50 apart (30, 40, 50), so 50 is just enough and 49 is not.
  const Cable taut = Hang(newest, a, b, 50);
  ASSERT_EQ(taut.status, S_OK);
  EXPECT_LE(taut.At((taut.start + taut.end) / 2).DistanceTo(VekMathPoint(15, 20, 0)), 1e-6);
  EXPECT_EQ(Hang(newest, a, b, 49).status, 1);
  // Here 49 would be long enough for the 30 between the ends, but there is no horizontal run.
  EXPECT_EQ(Hang(newest, a, VekMathPoint(0, 0, 30), 49).status, 1);  // above each other
  EXPECT_EQ(Hang(newest, a, a, 49).status, 1);
  EXPECT_EQ(Hang(newest, a, b, 60, 0).status, 1);  // without gravity it hangs nowhere
}

}  // namespace

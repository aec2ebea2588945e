// Roll lines of fields whose lines are known.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <random>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekMathConstants.h"
#include "VekOzmnull.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"
#include "pelmora/factories/CurveToolsFactories.h"

namespace {

// A sheet in a square of side 200 about (30, -50) that bends across the lines of one point, as a cone does, or across
// parallel lines.
struct Sheet {
  double direction;         // of the line through the middle
  double apex = 0;          // how far away on it; 0: parallel lines
  double curvature = 0.02;  // of either sign

  // On a cone the result runs from the apex to p, so it may point against the direction; only the
  // line counts, not its sense. The apex must stay outside the square, as a p on it would leave
  // nothing to normalise: 200 is enough, since the corners are about 141 from the middle.
  VekMathVector2D LineAt(const VekMathPoint2D& p, double s) const {
    const VekMathVector2D along(std::cos(direction), std::sin(direction));
    if (apex == 0) return along;
    VekMathVector2D to = p - (VekMathPoint2D(30 * s, -50 * s) + along * (apex * s));
    to.Normalize();
    return to;
  }
};

std::unique_ptr<VekRollLinesComputation> Make(const TestModel& m, const Sheet& sheet, int count,
                                              VekSoftwareConfiguration* configuration) {
  std::unique_ptr<VekRollLinesComputation> op(VekCreateRollLinesComputation(m.factory, configuration));
  op->SetNumberOfRollLines(count);
  std::mt19937 random(7);
  std::uniform_real_distribution<double> any(-1, 1);
  for (int i = 0; i <= 12; ++i)
    for (int j = 0; j <= 12; ++j) {
      const VekMathPoint2D p((30 + 100 * (i / 6. - 1)) * m.s, (-50 + 100 * (j / 6. - 1)) * m.s);
      const VekMathVector2D line = sheet.LineAt(p, m.s), across(-line[1], line[0]);
      // In a basis of its own for each sample.
      const VekMathVector2D v1(2 + any(random), any(random)), v2(any(random), 3 + any(random));
      // c1 and c2 are the parts of v1 and v2 across the line, so the sheet bends only that way: a
      // basis vector along the line gives 0. Curvature is one over a length, hence the division by
      // the scale. v1 and v2 cannot be parallel, as their determinant is at least 1 * 2 - 1 * 1 =
      // 1.
      const double k = sheet.curvature / m.s, c1 = v1 * across, c2 = v2 * across;
      uchar isAccepted = 0;
      op->AddPointData(k * c1 * c1, k * c1 * c2, k * c2 * c2, p, v1, v2, &isAccepted);
      EXPECT_EQ(isAccepted, 1);
    }
  return op;
}

void ExpectLines(const TestModel& m, const Sheet& sheet, VekRollLinesComputation& op, int count) {
  double total = 0;
  for (int k = 0; k < count; ++k) {
    VekMathPoint2D start, end;
    double curvature, relativeEnergy;
    op.GetRollLine(k, start, end, curvature, relativeEnergy);
    total += relativeEnergy;
    const VekMathVector2D chord = end - start;
    const VekMathPoint2D middle = start + chord * 0.5;
    EXPECT_GT(chord.Norm(), 1 * m.s);
    // Allows an angle of about 0.001 radian between the chord and the known line, whichever way
    // either points.
    EXPECT_LT(std::fabs(sheet.LineAt(middle, m.s) ^ chord), 1e-3 * chord.Norm()) << "line " << k;
    // Among the turns used below only 6, which is 90 degrees, gets here.
    if (std::fabs(std::cos(sheet.direction)) < 1e-9) {  // rounding does not turn the lines round
      EXPECT_GT(chord[1], 0);
    }
    for (const VekMathPoint2D& p : {start, end}) {
      // Measured from the middle in unscaled units, the larger of the two is 100 on the border of
      // the square.
      const double x = std::fabs(p[0] / m.s - 30), y = std::fabs(p[1] / m.s + 50);
      EXPECT_NEAR(std::max(x, y), 100, 3) << "not cut at the box";
    }
    EXPECT_NEAR(curvature * m.s, sheet.curvature, 0.1 * std::fabs(sheet.curvature));
  }
  EXPECT_NEAR(total, 1, 1e-9);
}

}  // namespace

TEST(RollLines, FollowConesAndCylindersInAnyDirection) {
  for (const double scale : {1., 1e-3, 100.}) {
    const TestModel m(scale);
    // A turn is 15 degrees. Scales other than 1 take only 0, 5 and 10, which still covers both
    // energy types.
    for (int turn = 0; turn < 12; turn += scale == 1 ? 1 : 5)
      for (const double apex : {0., 200., 400., -1000.}) {
        // Turns divisible by 3 bend the other way and 20 times less.
        const Sheet sheet{turn * VekPI / 12, apex, turn % 3 ? 0.02 : -0.001};
        SCOPED_TRACE(testing::Message() << "scale " << scale << ", turn " << turn << ", apex at " << apex);
        const auto op = Make(m, sheet, 7, m.newest);
        op->SetEnergyType(turn % 2);
        op->Run();
        VekMathDiagnostic diagnostic;
        ASSERT_EQ(op->GetDiagnostic(&diagnostic), 1);
        EXPECT_EQ(diagnostic, VekMathOK);
        ExpectLines(m, sheet, *op, 7);
      }
  }
}

TEST(RollLines, OldestRulesFollowGentleCones) {
  const TestModel m;
  for (int turn = 0; turn < 12; ++turn) {
    SCOPED_TRACE(turn);
    // With the apex 1000 away the lines hardly fan out: along an axis, by at most atan(100 / 900),
    // about 6 degrees, to either side.
    const Sheet sheet{turn * VekPI / 12, 1000};
    const auto op = Make(m, sheet, 5, nullptr);
    op->Run();
    ASSERT_EQ(op->GetDiagnostic(), 1);
    ExpectLines(m, sheet, *op, 5);
  }
}

TEST(RollLines, TellWhyThereAreNone) {
  const TestModel m;
  VekMathDiagnostic diagnostic;
  VekMathPoint2D start(1, 2), end(3, 4);
  double curvature = 5, relativeEnergy = 6;
  const VekMathVector2D x(1, 0), y(0, 1);

  const std::unique_ptr<VekRollLinesComputation> op(VekCreateRollLinesComputation(m.factory, m.newest));
  op->SetNumberOfRollLines(3);
  op->Run();
  EXPECT_EQ(op->GetDiagnostic(&diagnostic), 0);
  EXPECT_EQ(diagnostic, VekMathNoConvergence);

  uchar isAccepted = 1;
  // x and -2x are parallel and make no basis, so the sample is refused.
  op->AddPointData(1, 0, 0, {0, 0}, x, x * -2, &isAccepted);
  EXPECT_EQ(isAccepted, 0);

  for (const double at : {0., 10., 20.}) op->AddPointData(0, 0, 0, {at, at * at}, x, y);
  op->Run();
  EXPECT_EQ(op->GetDiagnostic(&diagnostic), 0);  // flat
  EXPECT_EQ(diagnostic, VekMathConstantFunction);
  const int faults = VekOzmGetFaultCount();
  op->GetRollLine(0, start, end, curvature, relativeEnergy);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
  // The failed call leaves the points as they were, so 1 + 4 = 5, but the 5 and 6 in the other two
  // are gone.
  EXPECT_EQ(start[0] + end[1], 5);
  EXPECT_EQ(curvature + relativeEnergy, 0);

  // Two samples bend along x and two along y, by the same amount.
  for (const double at : {0., 10.}) op->AddPointData(1, 0, 0, {at, 5}, x, y), op->AddPointData(0, 0, 1, {at, 6}, x, y);
  op->Run();
  EXPECT_EQ(op->GetDiagnostic(), 0);  // the directions cancel out

  // Asking for no lines is a success, unlike finding none.
  const auto noLines = Make(m, {0.3}, 0, m.newest);
  noLines->Run();
  EXPECT_EQ(noLines->GetDiagnostic(), 1);
}

TEST(RollLines, Replay) {
  CheckReplay("VekRollLinesComputation", [](bool other) {
    const TestModel m;
    Make(m, {other ? 0.3 : 1.2, 400}, 5, m.newest)->Run();
  });
}

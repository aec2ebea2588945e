// The pieces of a chain of bends and their curves.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "TestModel.h"
#include "VekCurve.h"
#include "VekMathConstants.h"
#include "pelmora/curve_tools/VekBendResult.h"

// Fills one record with a segment and another with an arc, takes the curve from each and checks
// its ends and length against the given shape. The order matters: the limits stay empty until the
// curve has been asked for, and the record is destroyed before the curve is evaluated.
TEST(BendPieces, CurvesRunFromStartToEndAndOutliveTheRecord) {
  TestModel model;
  const VekMathPoint centre(10, 20, 30);
  const VekMathVector first(0, 1, 0), second(0, 0, 1);
  const double radius = 5, from = 0.25, to = 2.5;
  const auto onArc = [&](double angle) {
    return centre + radius * std::cos(angle) * first + radius * std::sin(angle) * second;
  };
  const struct {
    bool arc;
    VekMathPoint start, end;
    // The segment is 13 long because its offset is (3, 4, 12); the arc is 5 * 2.25 = 11.25 long.
    double length;
  } cases[] = {{false, VekMathPoint(1, 2, 3), VekMathPoint(4, 6, 15), 13},
               {true, onArc(from), onArc(to), radius * (to - from)}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arc ? "arc" : "segment");
    auto piece = std::make_unique<VekBendResult>(model.factory, model.newest);
    EXPECT_EQ(piece->GetCurve(), nullptr);  // no piece yet
    if (c.arc)
      piece->SetCircleData(radius, from, to, VekMathPlane(centre, first, second));
    else
      piece->SetLineData(c.start, c.end);
    VekCrvLimits limits;
    piece->GetCurveLimits(limits);
    EXPECT_TRUE(limits.IsEmpty());
    VekCurve* curve = piece->GetCurve();
    ASSERT_NE(curve, nullptr);
    // A second request must hand out the same curve, not build another.
    EXPECT_EQ(piece->GetCurve(), curve);
    piece->GetCurveLimits(limits);
    piece.reset();
    EXPECT_NEAR(limits.GetHighParam() - limits.GetLowParam(), c.length, 1e-9);
    EXPECT_LT(curve->EvalPoint(limits.GetLow()).DistanceTo(c.start), 1e-9);
    EXPECT_LT(curve->EvalPoint(limits.GetHigh()).DistanceTo(c.end), 1e-9);
  }
}

// Functions of one variable replaced by polynomial arcs.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekApproxFunctionXByPiecewisePol.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPolynomX.h"
#include "VekMathTrigonometricX.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekCheapApproxFunctionXByPiecewisePol.h"
#include "pelmora/approximation/VekCheapApproximation.h"
#include "pelmora/approximation/VekCosineTransform.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

const VekTolerance& kLengths = VekGetDefaultTolerance();

// Samples both functions at 20001 evenly spread points, both ends included, and returns the
// largest gap. A peak between two samples goes unseen, so the result can only be too small: over
// [0, 10] the samples lie 0.0005 apart.
double MeasureDensely(const VekMathFunctionX& a, const VekMathFunctionX& b, double low, double high) {
  double largest = 0;
  for (int i = 0; i <= 20000; ++i) {
    const double t = low + (high - low) * i / 20000;
    largest = std::max(largest, std::fabs(a.Eval(t) - b.Eval(t)));
  }
  return largest;
}

TEST(ApproxFunction, HoldsItsTolerance) {
  const VekMathTrigonometricX wave(1, 3, 0, 2, kLengths);
  // Counted from the start of its own piece, rise climbs from 0 to 4 and fall goes on from 4 down
  // to 4 - 0.5 * 6 = 1. The roof then has no jump at 4 but a corner, which smooth arcs can only
  // round off.
  constexpr double kBounds[] = {0, 4, 10}, kRise[] = {0, 1}, kFall[] = {4, -0.5};
  const VekMathPolynomX rise(1, kRise), fall(1, kFall);
  const VekMathFunctionX* const pieces[] = {&rise, &fall};
  const VekMathPiecewiseX roof(2, kBounds, pieces);
  for (const VekMathFunctionX* function :
       {static_cast<const VekMathFunctionX*>(&wave), static_cast<const VekMathFunctionX*>(&roof)})
    for (const double tolerance : {1e-2, 1e-6}) {
      SCOPED_TRACE(function->IsA() + std::to_string(tolerance));
      const std::unique_ptr<VekApproxFunctionXByPiecewisePol> op(
          CreateApproxFunctionXByPiecewisePol(nullptr, function, VekMathInterval(0, 10), tolerance, kLengths));
      EXPECT_EQ(op->Run(), 0);
      const std::unique_ptr<VekMathFunctionX> result(op->GetResult());
      ASSERT_TRUE(result);
      const double error = MeasureDensely(*function, *result, 0, 10);
      EXPECT_LE(error, tolerance);
      // The deviation that the operator reports may fall short of the measured one by about 2
      // percent, no more.
      EXPECT_LE(error, 1.02 * op->GetMaxDeviation());
      // Smooth from arc to arc, whatever the function does.
      const auto* arcs = static_cast<const VekMathPiecewiseX*>(result.get());
      // The first and last bounds are left out because they have an arc on one side only. At an
      // inner bound, nextafter gives the largest double below it, so the two evaluations fall on
      // different arcs.
      for (int i = 1; i < arcs->GetNumberOfPieces(); ++i) {
        const double t = arcs->GetBounds()[i], before = std::nextafter(t, 0);
        EXPECT_NEAR(arcs->EvalFirstDeriv(before), arcs->EvalFirstDeriv(t), 1e-8);
        EXPECT_NEAR(arcs->EvalSecondDeriv(before), arcs->EvalSecondDeriv(t),
                    1e-2);  // it reaches 1e5 on the way round a kink
      }
    }
}

TEST(ApproxFunction, ManyAtOnceShareTheirArcs) {
  VekMathTrigonometricX slow(1, 3, 0, 0.5, kLengths), fast(0, 1, 2, 4, kLengths);
  VekMathFunctionX* functions[] = {&slow, &fast};
  const std::unique_ptr<VekCheapApproxFunctionXByPiecewisePol> op(
      VekCreateCheapApproxFunctionXByPiecewisePol(nullptr, 2, functions, VekMathInterval(0, 10), 1e-5, kLengths));
  ASSERT_EQ(op->Run(), 0);
  for (int i = 0; i < 2; ++i) {
    const std::unique_ptr<VekMathFunctionX> result(op->GetResult(i));
    EXPECT_LE(MeasureDensely(*functions[i], *result, 0, 10), 1e-5);
    EXPECT_FALSE(op->IsOutOfTolerance(i));
  }
  // One arc is not enough for the fast one, but it is what was asked for.
  VekCheapApproximation single(nullptr, 2, 0, 10, functions, 1e-5);
  // With depth 0 the interval is not divided. Run then reports the missed tolerance by a nonzero
  // code, yet the result can still be fetched.
  single.SetMaxDepth(0);
  EXPECT_NE(single.Run(), 0);
  const std::unique_ptr<VekMathFunctionX> result(single.GetResult(1));
  ASSERT_TRUE(result);
  EXPECT_GT(MeasureDensely(*functions[1], *result, 0, 10), 1e-5);
}

TEST(CosineTransform, TellsFrequencies) {
  double grid[256], out[256];
  // Rows hold i and columns j, so the wave has frequency 5 over the rows and 3 over the columns.
  // The sums are not normalised: the constant gives 2 * 256 = 512 at index 0, and the wave gives 8
  // * 8 = 64 at index 83, since a squared cosine over 16 samples sums to 8.
  for (int i = 0; i < 16; ++i)
    for (int j = 0; j < 16; ++j)
      grid[16 * i + j] = 2 + std::cos(VekPI * 3 * (j + 0.5) / 16) * std::cos(VekPI * 5 * (i + 0.5) / 16);
  VekCosineTransform2D(grid, 16, 16, out);
  for (int i = 0; i < 256; ++i) EXPECT_NEAR(out[i], i == 0 ? 512 : i == 16 * 5 + 3 ? 64 : 0, 1e-12) << i;
}

}  // namespace

/*
 * Runs four kinds of search three times each: undisturbed, with a handler that calls a halt at its
 * second call, and undisturbed again. The first run gives the number of results that the third
 * must repeat. The counter shared with the handler shows how often a search asked.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "MinimizeFunctionXY.h"
#include "SolveFunctionX.h"
#include "VekMathAttrRepartition.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathSystem.h"
#include "VekOzmInputError.h"
#include "functions_formula.h"
#include "systems_curves.h"

namespace {

// At namespace scope, so that a handler without captures can count its calls.
int asked = 0;

// Every long search stops when it is told to, and can be run again as if nothing had been.
TEST(Interruption, EndsLongSearches) {
  const Formula wave([](double t, double* j) { j[0] = std::sin(t), j[1] = std::cos(t), j[2] = -j[0]; },
                     Formula::Slopes);
  const Formula line([](double t, double* j) { j[0] = t, j[1] = 1, j[2] = 0; }, Formula::Slopes);
  const Formula back([](double t, double* j) { j[0] = std::cos(t), j[1] = -std::sin(t), j[2] = -j[0]; },
                     Formula::Slopes);
  // Taken as coordinates, these are the curves (t, sin t) and (t, cos t), which meet at pi/4 and
  // every pi after it.
  const VekMathFunctionX *first[2] = {&line, &wave}, *second[2] = {&line, &back};
  const VekMathSquareDistXYs distance(2, first, second, nullptr);
  VekMathAttrRepartition steps(1e-3, 1e-6, 1e-2);
  VekMathAttrList attributes(&steps);
  Curve round(2, circle);
  class Waves : public VekMathSystem {
   public:
    Waves() : VekMathSystem(nullptr, VekGetDefaultTolerance(), 2) {}
    using VekMathSystem::Eval;
    void Eval(const double* x, double* f) override { f[0] = std::sin(x[0]) - 0.3 * x[1], f[1] = std::cos(x[1] + x[0]); }
  } waves;

  const struct {
    const char* name;
    std::function<int()> run;  // the number of results
  } searches[] = {{"roots",
                   [&] {
                     VekMathSetOfPointsND roots(1);
                     SolveFunctionX(wave, VekMathInterval(1, 1000), roots);
                     return roots.GetNumberOfPoints();
                   }},
                  {"meetings",
                   [&] {
                     VekMathSetOfPointsND places(2);
                     distance.Minimize(VekMathInterval2D({0, 100}, {0, 100}), places, nullptr, nullptr);
                     return places.GetNumberOfPoints();
                   }},
                  {"march",
                   [&] {
                     return Go(round, Box(2, -2, 2), {1, 0}, {0, 1}, attributes).Count();
                   }},
                  {"system", [&] {
                     VekMathSetOfPointsND roots(2);
                     waves.Solve(Box(2, -9, 9), roots);
                     return roots.GetNumberOfPoints();
                   }}};
  // More than one result is required first, so that the comparison after the interruption means
  // something.
  for (const auto& search : searches) {
    const int results = search.run();
    EXPECT_GT(results, 1) << search.name;
    asked = 0;
    try {
      // Lives only inside the try block, so the exception also ends its registration before the
      // last run.
      const VekMathInterruption interruptible([](int, int) -> unsigned char { return ++asked == 2; });
      search.run();
      ADD_FAILURE() << search.name << " asked " << asked << " times";
    } catch (const VekOzmInputError::ThrowSmartPtr& caught) {
      EXPECT_STREQ(caught->GetMsgId(), "Interrupted");
    }
    EXPECT_EQ(search.run(), results) << search.name;
    // Still 2 after the third run: the handler was not called again, neither after its halt nor
    // once its object was gone.
    EXPECT_EQ(asked, 2) << search.name;
  }
}

}  // namespace

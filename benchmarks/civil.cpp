// Points of transitions, beside what bounds them: a sine and a cosine. Read the others as multiples of those.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekTolerance.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

// Over its length a transition between a straight line and this radius turns by 80 / (2 * 300),
// about 0.133 radians.
constexpr double kLength = 80, kRadius = 300;

void BareSineAndCosine(benchmark::State& state) {
  double t = 0;
  for (auto _ : state) {
    // A changing argument keeps the compiler from working out the sine and cosine beforehand.
    t = t < 1 ? t + 1e-3 : 0;
    double s = std::sin(t), c = std::cos(t);
    benchmark::DoNotOptimize(s);
    benchmark::DoNotOptimize(c);
  }
}
BENCHMARK(BareSineAndCosine);

void Point(benchmark::State& state, VekCivilCurveType type, bool isNewest) {
  VekSoftwareConfiguration* const newest = VekCreateSoftwareConfiguration();
  VekCivilCurveEvaluator* made = nullptr;
  VekCreateCivilCurveEvaluator(VekGetDefaultTolerance(), isNewest ? newest : nullptr, VekMathPoint2D(),
                               VekMathVector2D(1, 0), VekMathVector2D(0, 1), kLength, kRadius, type, made);
  // element owns the evaluator, and curve is a reference into it, so element has to outlive the
  // loop.
  const std::unique_ptr<VekCivilCurveEvaluatorImp> element(VekCivilCurveEvaluatorImp::GetImpl(made));
  const VekBasis2DCurveEvaluator& curve = *element->GetEvaluatorImp();
  double s = 0, xy[2];
  for (auto _ : state) {
    // Steps of 0.0713 spread some 1100 points over the length before s starts again at 0.
    s = s < kLength ? s + 0.0713 : 0;
    curve.Eval(s, xy);
    benchmark::DoNotOptimize(xy);
  }
  VekSoftwareConfigurationRelease(newest, nullptr);
}
BENCHMARK_CAPTURE(Point, clothoid, VekCivilCurve_Clothoide, true);
BENCHMARK_CAPTURE(Point, older_clothoid, VekCivilCurve_Clothoide, false);
BENCHMARK_CAPTURE(Point, bloss, VekCivilCurve_Bloss, true);

void JoinTwoCircles(benchmark::State& state) {
  VekMathPoint2D origin;
  VekMathInterval domain;
  double a;
  for (auto _ : state) {
    VekCivilCurveEvaluator* made = nullptr;
    // The circle of radius 120 lies inside that of 300: their centres are 170 apart and 300 - 120
    // = 180, which leaves a gap of 10 at the narrowest. The time covers both making and deleting.
    VekCreateCivilCurveEvaluator(VekGetDefaultTolerance(), nullptr, VekMathPoint2D(), 300, CLOCKWISE,
                                 VekMathPoint2D(170, 0), 120, VekCivilCurve_Bloss, origin, domain, a, made);
    delete made;
  }
}
BENCHMARK(JoinTwoCircles);

}  // namespace

BENCHMARK_MAIN();

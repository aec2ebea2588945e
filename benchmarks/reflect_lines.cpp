// What reflect lines cost. Time should grow with their length, and little with patches that they do not pass.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/factories/CharacteristicFactories.h"

namespace {

// The silhouette of a long hill, of more and more patches along its line or across it.
void Hill(benchmark::State& state, bool isLong) {
  TestModel model;
  const int n = static_cast<int>(state.range(0));
  const double length = isLong ? 10 * n : 40;
  const VekSurface* const surface = MakeSplineSurface(
      model.factory,
      [&](double u, double v) {
        const double along = length * u, across = 30 * v - 10;
        return VekMathPoint(along, across, std::sin(along / 9) - 0.1 * across * across);
      },
      length, 30, isLong ? n : 4, isLong ? 12 : n);
  const VekMathDirection light(0, 1, 1);  // where the slope is 1
  int lines = 0;
  for (auto _ : state) {
    const std::unique_ptr<VekReflectCurve> op(
        VekCreateReflectCurve(model.factory, model.newest, surface, light, VekPIBY2, VekSkillRunNow));
    lines = op->GetNumberOfPCurves();
  }
  if (lines == 0) state.SkipWithError("There is no line");
  state.counters["lines"] = lines;
  state.SetComplexityN(n);
}

}  // namespace

BENCHMARK_CAPTURE(Hill, LongerLines, true)
    ->RangeMultiplier(2)
    ->Range(8, 128)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();
BENCHMARK_CAPTURE(Hill, MorePatches, false)
    ->RangeMultiplier(2)
    ->Range(8, 128)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();

BENCHMARK_MAIN();

// What it costs to lengthen surfaces, and to find how far they can be offset: it should grow with their patches.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathVector2D.h"
#include "VekNurbsSurface.h"
#include "pelmora/extension/VekExtrapolNurbsSurface.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/factories/ExtensionFactories.h"

namespace {

// Both benchmarks work on a wavy spline surface of n by n patches and report n * n as the problem
// size, so that the fitted complexity is in patches. Width and number of waves grow together with
// n: a patch spans 2 radians of wave in u and 1.5 in v at any size, and only the number of patches
// changes. Each benchmark also checks its result, so that a run without one is not taken for a
// fast one.
VekNurbsSurface* MakeHills(const TestModel& model, int n) {
  return MakeSplineSurface(
      model.factory,
      [&](double u, double v) {
        return VekMathPoint(10 * n * u, 10 * n * v, 2 * std::sin(2 * n * u) * std::cos(1.5 * n * v));
      },
      10 * n, 10 * n, n, n);
}

void LengthenSurface(benchmark::State& state) {
  TestModel model;
  const int n = static_cast<int>(state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    // Lengthening changes the surface itself, so each round needs a fresh one, made off the clock.
    VekNurbsSurface* const hills = MakeHills(model, n);
    state.ResumeTiming();
    const std::unique_ptr<VekExtrapolNurbsSurface> op(VekCreateExtrapolSurfaces(
        model.factory, model.newest, hills, VekMathVector2D(5, 0), hills->GetMaxLimits().GetHigh()));
    op->Run();
    state.PauseTiming();
    // For n = 4 the upper limit in u must pass 41.
    if (!(hills->GetMaxLimits().GetHigh().GetParamU() > 10 * n + 1)) state.SkipWithError("The surface did not grow");
    model.factory->Remove(hills);
    state.ResumeTiming();
  }
  state.SetComplexityN(n * n);
}

void FindLargestOffset(benchmark::State& state) {
  TestModel model;
  const int n = static_cast<int>(state.range(0));
  // The search takes a const surface, so one serves all rounds.
  const VekNurbsSurface* const hills = MakeHills(model, n);
  for (auto _ : state) {
    VekMaxOffset op(model.factory, model.newest, hills, hills->GetLimits());
    op.Run();
    if (op.GetPositiveFlag() != VekThresholdFinite) state.SkipWithError("Hills have a largest offset");
  }
  state.SetComplexityN(n * n);
}

}  // namespace

BENCHMARK(LengthenSurface)->RangeMultiplier(2)->Range(4, 64)->Unit(benchmark::kMicrosecond)->Complexity();
BENCHMARK(FindLargestOffset)->RangeMultiplier(2)->Range(4, 32)->Unit(benchmark::kMicrosecond)->Complexity();

BENCHMARK_MAIN();

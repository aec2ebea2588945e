// What it costs to intersect grids of surfaces. Cost should grow with the cells that the curve passes, not with all of
// them.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"

namespace {

// A wall across a hilly floor of n x n sheets, each ten wide. The curve passes `passed` of them, or all in its row.
void Cross(benchmark::State& state, int passed) {
  TestModel model;
  const int n = static_cast<int>(state.range(0));
  const auto hills = [](double x, double y) { return 2 * std::sin(x / 7) * std::cos(y / 9); };
  VekMultiSurface floor(n, n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) {
      VekSurface* const sheet = MakeSplineSurface(
          model.factory,
          [&](double u, double v) {
            const double x = 10 * (i + u), y = 10 * (j + v);
            return VekMathPoint(x, y, hills(x, y));
          },
          10, 10, 8, 8);
      floor.SetSurface(i, j, sheet, sheet->GetLimits());
    }
  VekPlane* const plane =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 5, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  VekMultiSurface wall(plane, VekSurLimits(-1, -5, 10 * n + 1, 5, plane->GetParamReference()));
  const double end = 10 * (passed ? passed : n) - 1;
  VekMathPoint points[] = {VekMathPoint(end / 2, 5, hills(end / 2, 5)), VekMathPoint(1, 5, hills(1, 5)),
                           VekMathPoint(end, 5, hills(end, 5))};
  VekListPtrVekMathPoint list;
  for (VekMathPoint& point : points) list.Append(&point);
  for (auto _ : state) {
    const std::unique_ptr<VekIntersectionMultiSurface> op(
        VekCreateIntersectionMultiSurface(model.factory, model.newest, &floor, &wall));
    op->SetPoints(&list);
    op->Run();
    int badPoint;
    uchar reversed;
    if (!op->IsResultValid(badPoint, reversed)) state.SkipWithError("There is no curve");
  }
  state.SetComplexityN(n);
}

}  // namespace

BENCHMARK_CAPTURE(Cross, TwoCells, 2)->RangeMultiplier(2)->Range(2, 32)->Complexity();
BENCHMARK_CAPTURE(Cross, WholeRow, 0)->RangeMultiplier(2)->Range(2, 32)->Complexity();

BENCHMARK_MAIN();

// What it costs to lay a curve down on a surface, or on a row of surfaces. Cost should grow with the length of the
// result, which has one stretch for every five millimetres here, and not with the size of the surfaces.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekLists.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekSplineCurve.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

namespace {

// Waves of as many arcs, a tenth of a millimetre above a sheet of n x 10 patches that is cut into pieces.
void LayDown(benchmark::State& state, int arcsOfCell) {
  TestModel model;
  const int arcs = static_cast<int>(state.range(0)), cells = arcsOfCell ? arcs / arcsOfCell : 1;
  const double length = 5. * arcs;
  const auto sheet = [](double x, double y) { return 2 * std::sin(x / 15) * std::cos(y / 10); };
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 4 * arcs; ++i) {
    const double x = 0.01 + (length - 0.02) * i / (4 * arcs), y = 10 * std::sin(x / 20);
    const double row[] = {x, y, 0.1 + sheet(x, y)};
    points.AddPoint(row);
  }
  VekListPtrVekCurve curves;
  curves.Append(model.factory->CreateSpline(points));
  VekMultiSurface grid(cells, 1);
  for (int i = 0; i < cells; ++i) {
    const double start = length * i / cells, width = length / cells;
    VekSurface* const surface = MakeSplineSurface(
        model.factory,
        [&](double u, double v) {
          const double x = start + width * u, y = 50 * (v - 0.5);
          return VekMathPoint(x, y, sheet(x, y));
        },
        width, 50, arcs / cells + 1, 11);
    grid.SetSurface(i, 0, surface, surface->GetLimits());
  }
  int kept = 0;
  for (auto _ : state) {
    const std::unique_ptr<VekLayDownCrvSur> op(
        VekCreateLayDownCrvSur(model.factory, model.newest, &curves, &grid, VekSkillRunNow));
    kept = 0;
    while (op->NextCurve()) {
      VekSurface* surface;
      VekCrvLimits limits;
      model.factory->Remove(op->GetCurve(surface, limits));
      ++kept;
    }
  }
  state.counters["curves"] = kept;
  state.SetComplexityN(state.range(0));
}

}  // namespace

BENCHMARK_CAPTURE(LayDown, OneSheet, 0)->RangeMultiplier(4)->Range(4, 256)->Complexity();
BENCHMARK_CAPTURE(LayDown, RowOfSheets, 4)->RangeMultiplier(4)->Range(4, 256)->Complexity();

BENCHMARK_MAIN();

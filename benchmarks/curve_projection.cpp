// What it costs to project a curve on a surface. Cost should grow with the length of the result.
#include <benchmark/benchmark.h>

#include <cmath>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekSplineCurve.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

// Waves of as many arcs above a cylinder, or above a sheet of n x n patches, with their p-curves.
void ProjectCurve(benchmark::State& state, bool onSheet, bool hasDirection) {
  TestModel model;
  const int arcs = static_cast<int>(state.range(0));
  const double length = 5. * arcs;
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= arcs; ++i) {
    const double row[] = {length * i / arcs, 3 + std::sin(1.7 * i), 14 + std::sin(2.1 * i)};
    points.AddPoint(row);
  }
  VekCurve* const curve = model.factory->CreateSpline(points);
  VekSurface* surface = nullptr;
  if (onSheet)
    surface = MakeSplineSurface(
        model.factory,
        [&](double u, double v) {
          return VekMathPoint(length * u, 50 * (v - 0.5), 2 * std::sin(length * u / 15) * std::cos(5 * v));
        },
        length, 50, arcs + 1, 11);
  else
    surface = model.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 10, -1,
        length + 1, 0, 2 * std::acos(-1.0));
  const VekMathDirection down(0, 0, -1);
  int kept = 0;
  for (auto _ : state) {
    VekProjectionCrvSurGen op(model.factory, model.newest, surface, surface->GetLimits(), curve, curve->GetLimits(),
                              hasDirection ? &down : nullptr);
    op.SetClosestProjection();
    op.Run();
    kept = 0;
    while (op.NextCurve()) {
      VekPCurve* const image = op.GetPCurve();
      kept += 1;
      model.factory->Remove(image);
    }
  }
  state.counters["curves"] = kept;
  state.SetComplexityN(state.range(0));
}

}  // namespace

BENCHMARK_CAPTURE(ProjectCurve, CylinderAlongNormal, false, false)->RangeMultiplier(4)->Range(4, 64);
BENCHMARK_CAPTURE(ProjectCurve, SheetAlongNormal, true, false)->RangeMultiplier(4)->Range(4, 64);
BENCHMARK_CAPTURE(ProjectCurve, SheetAlongDirection, true, true)->RangeMultiplier(4)->Range(4, 64);

BENCHMARK_MAIN();

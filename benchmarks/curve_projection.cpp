// What it costs to project a curve on a surface. Cost should grow with the length of the result: each arc of the images
// should take as many evaluations of curve and surface, whatever their number. That number is the run's time over the
// time of one evaluation.
#include <benchmark/benchmark.h>

#include <chrono>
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

// Seconds that the curve and the surface take together for a place with two derivatives.
double MeasureEvaluation(const VekCurve& curve, const VekSurface& surface) {
  constexpr int kRuns = 20000;
  const double from = curve.GetLimits().GetLowParam(), to = curve.GetLimits().GetHighParam();
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < kRuns; ++i) {
    const double share = (i + 0.5) / kRuns;
    VekMathPoint p;
    VekMathVector d1, d2, duu, duv, dvv;
    curve.Eval(curve.CreateParam(std::lerp(from, to, share)), VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &d1,
               &d2);
    VekSurParam at;
    at.SetParam(share, share, surface.GetLimits());
    surface.EvalFirstDeriv(at, d1, d2), surface.EvalSecondDeriv(at, duu, duv, dvv);
    benchmark::DoNotOptimize(duu);
  }
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / kRuns;
}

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
  int kept = 0, keptArcs = 0, runs = 0;
  const auto start = std::chrono::steady_clock::now();
  for (auto _ : state) {
    VekProjectionCrvSurGen op(model.factory, model.newest, surface, surface->GetLimits(), curve, curve->GetLimits(),
                              hasDirection ? &down : nullptr);
    op.SetClosestProjection();
    op.Run();
    kept = keptArcs = 0;
    while (op.NextCurve()) {
      VekPCurve* const image = op.GetPCurve();
      kept += 1, keptArcs += image->GetNumberOfArcs();
      model.factory->Remove(image);
    }
    ++runs;
  }
  const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / runs;
  state.counters["curves"] = kept;
  state.counters["evaluations/arc"] = time / MeasureEvaluation(*curve, *surface) / std::max(1, keptArcs);
  state.SetComplexityN(state.range(0));
}

}  // namespace

BENCHMARK_CAPTURE(ProjectCurve, CylinderAlongNormal, false, false)->RangeMultiplier(4)->Range(4, 256);
BENCHMARK_CAPTURE(ProjectCurve, SheetAlongNormal, true, false)->RangeMultiplier(4)->Range(4, 256);
BENCHMARK_CAPTURE(ProjectCurve, SheetAlongDirection, true, true)->RangeMultiplier(4)->Range(4, 256);

BENCHMARK_MAIN();

// What a face is, and how much it weighs. The cost of weighing may grow with the patches, not faster. A free form that
// is none of the known shapes is turned down after its border lines: in a small part of the time that a shape takes,
// and the same for any number of patches.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/mass/VekMassProperties3D.h"
#include "pelmora/mass/VekMassProperties3DInfo.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"

namespace {

VekMathPoint Torus(double u, double v) {
  const double r = 60 + 20 * std::cos(2 * v);
  return {r * std::cos(1.5 * u), r * std::sin(1.5 * u), 20 * std::sin(2 * v)};
}

VekMathPoint Waves(double u, double v) { return {90 * u, 40 * v, 5 * std::sin(7 * u + 2 * v) * std::cos(5 * v)}; }

void Recognize(benchmark::State& state, VekMathPoint (*form)(double, double), bool isFillet) {
  TestModel model;
  const int n = static_cast<int>(state.range(0)) + 3;
  const VekSurface* const surface = MakeSplineSurface(model.factory, form, 90, 40, n, n);
  VekListPtrVekPCurve none;
  VekListPtrVekEdgeCurve edges;
  VekListPtrVekCrvLimits limits;
  const std::unique_ptr<VekSurfaceRecognizer> op(
      CreateSurfaceRecognizer(model.factory, model.newest, surface, none, none, edges, limits, nullptr, 0.1, 1e-2));
  isFillet ? op->SetFilletDetection() : op->SetCanonicDetection();
  for (auto _ : state) benchmark::DoNotOptimize(op->RunOperator());
  state.SetLabel(op->GetSurfaceType() == VekSurfaceRecognizer::Undefined ? "nothing" : "a shape");
}

void Weigh(benchmark::State& state) {
  TestModel model;
  const int n = static_cast<int>(state.range(0)) + 3;
  VekSurface* const surface = MakeSplineSurface(model.factory, &Waves, 90, 40, n, n);
  const double corners[5][2] = {{0, 0}, {90, 0}, {90, 40}, {0, 40}, {0, 0}};
  VekPCurve* sides[4];
  for (int i = 0; i < 4; ++i)
    sides[i] = model.factory->CreatePLine(surface->CreateParam(corners[i][0], corners[i][1]),
                                          surface->CreateParam(corners[i + 1][0], corners[i + 1][1]), surface);
  const int order[6] = {0, 1, 2, 3, 4, 5};
  double targets[11];
  for (double& target : targets) target = 1e-2;
  for (auto _ : state) {
    VekMassProperties3D face(model.newest, 0, VekMathPoint(45, 20, 0), order, targets, targets, surface, nullptr);
    for (VekPCurve* side : sides)
      face.CalculateOnCurrentPCurve(side == sides[0], 1, side, side->GetLimits().GetLow(), side->GetLimits().GetHigh());
    benchmark::DoNotOptimize(face.GetSums());
  }
}

}  // namespace

BENCHMARK_CAPTURE(Recognize, torus, &Torus, false)->Arg(10)->Arg(30);
BENCHMARK_CAPTURE(Recognize, free_form, &Waves, false)->Arg(10)->Arg(30);
BENCHMARK_CAPTURE(Recognize, no_fillet, &Waves, true)->Arg(10)->Arg(30);
BENCHMARK(Weigh)->Arg(5)->Arg(10)->Arg(20)->Arg(40)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();

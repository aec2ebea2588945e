// Finding the nearest point of a curve: in time, and in evaluations of the curve where it has no polynomial form.
// `evaluation` is what bounds the others. The cost of a search may grow with the arcs that come near the point, not
// with all of them: compare 10, 100 and 1000 arcs.
#include <benchmark/benchmark.h>

#include <cmath>

#include "TestModel.h"
#include "VekCircle.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekSplineCurve.h"
#include "VekSplineData.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrvCx2.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/projection/VekProjectionPtCrvCx2.h"

namespace {

long evaluations = 0;

// A spline that hides its polynomials, and counts what it is asked for.
class CountedCurve : public VekSplineCurve {
 public:
  using VekSplineCurve::VekSplineCurve;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override {
    ++evaluations;
    VekSplineCurve::EvalLocal(arc, local, orders, rows);
  }
  std::unique_ptr<VekCurveEquations> CreateEquations() const override { return VekCurve::CreateEquations(); }
};

struct Model : TestModel {
  // A wave that winds through space: arcs of length about 10, neighbouring turns 60 apart.
  VekCurve* Wave(int arcs, bool isCounted) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      const double a = 0.5 * i, row[3] = {20 * std::cos(a), 20 * std::sin(a), 5.0 * i};
      points.AddPoint(row);
    }
    const int columns[] = {0, 1, 2};
    const VekSplineData data = VekSplineData::Interpolate(points, columns, 3, nullptr, factory->GetToleranceObject());
    if (isCounted) return VekMakeGeometry<CountedCurve>(factory, data);
    return VekMakeGeometry<VekSplineCurve>(factory, data);
  }
  // Beside the curve, at places all along it.
  static VekMathPoint Place(const VekCurve* curve, int i) {
    VekCrvParam param;
    param.SetParam(0.1 + 0.8 * std::fmod(0.618034 * i, 1.0), curve->GetLimits());
    return curve->EvalPoint(param) + VekMathVector(std::sin(i), std::cos(2.0 * i), 1) * 2;
  }
};

constexpr int kPlaces = 64;

template <class Run>
void Repeat(benchmark::State& state, const VekCurve* curve, const Run& run) {
  std::vector<VekMathPoint> places;
  for (int i = 0; i < kPlaces; ++i) places.push_back(Model::Place(curve, i));
  for (const VekMathPoint& place : places) run(place);  // boxes and equations are made once
  evaluations = 0;
  long runs = 0;
  for (auto _ : state) run(places[runs++ % kPlaces]);
  if (evaluations > 0) state.counters["evaluations"] = static_cast<double>(evaluations) / runs;
}

void Evaluation(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(static_cast<int>(state.range(0)), false);
  const VekCrvParam param = curve->CreateParam(17.3);
  for (auto _ : state) benchmark::DoNotOptimize(curve->EvalPoint(param));
}
BENCHMARK(Evaluation)->Name("evaluation")->Arg(10);

void Nearest(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(static_cast<int>(state.range(0)), state.range(1) != 0);
  VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), curve);
  Repeat(state, curve, [&](const VekMathPoint& place) {
    op.SetPoint(place);
    op.Run();
  });
}
BENCHMARK(Nearest)->Name("nearest")->ArgNames({"arcs", "counted"})->ArgsProduct({{10, 100, 1000}, {0, 1}});

// From the parameter of a neighbour, as a march does.
void NearestFromStart(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(static_cast<int>(state.range(0)), true);
  std::vector<VekMathPoint> places;
  std::vector<VekCrvParam> starts;
  VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), curve);
  for (int i = 0; i < kPlaces; ++i) {
    places.push_back(Model::Place(curve, i));
    op.SetPoint(places.back());
    op.Run();
    starts.push_back(curve->CreateParam(op.GetParam().GetParam() + 0.5));
  }
  evaluations = 0;
  long runs = 0;
  for (auto _ : state) {
    op.SetPointWithInit(places[runs % kPlaces], starts[runs % kPlaces]);
    op.Run();
    ++runs;
  }
  state.counters["evaluations"] = static_cast<double>(evaluations) / runs;
}
BENCHMARK(NearestFromStart)->Name("nearest from a start")->Arg(1000);

// Every place where the way to the point is perpendicular. That takes longer where there are more of them.
void AllFeet(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(static_cast<int>(state.range(0)), false);
  VekProjectionPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), curve, nullptr);
  Repeat(state, curve, [&](const VekMathPoint& place) {
    op.SetPoint(place);
    op.Run();
  });
  state.counters["feet"] = op.GetNumberOfPoints();
}
BENCHMARK(AllFeet)->Name("all feet")->ArgName("arcs")->Arg(10)->Arg(100)->Arg(1000);

void NearestOfCircle(benchmark::State& state) {
  Model model;
  const VekCurve* circle = model.factory->CreateCircle(20, VekMathPlane(), 0.3, 5);
  VekDistanceMinPtCrvCx2 op(model.factory, model.newest, VekMathPoint(), circle);
  Repeat(state, circle, [&](const VekMathPoint& place) {
    op.SetPoint(place);
    op.Run();
  });
}
BENCHMARK(NearestOfCircle)->Name("nearest of a circle");

void Inclusion(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(static_cast<int>(state.range(0)), true);
  VekInclusionPtCrvImp op(model.factory, model.newest, VekMathPoint(), curve, 3);
  Repeat(state, curve, [&](const VekMathPoint& place) {
    op.SetPoint(place);
    op.Run();
  });
}
BENCHMARK(Inclusion)->Name("inclusion")->ArgName("arcs")->Arg(10)->Arg(100)->Arg(1000);

// Two places a little closer, or a little farther apart, than the tolerance.
void Confusion(benchmark::State& state) {
  Model model;
  const VekCurve* curve = model.Wave(100, true);
  const double step = 1e-3 * static_cast<double>(state.range(0)) / 100;
  VekConfusionPtOnCrvPtOnCrvCx2 op(model.newest, VekCrvParam(), VekCrvParam(), curve, 1e-3);
  evaluations = 0;
  long runs = 0;
  for (auto _ : state) {
    const double t = 1 + 3 * static_cast<double>(runs++ % kPlaces);
    op.SetParams(curve->CreateParam(t), curve->CreateParam(t + step));
    op.Run();
  }
  state.counters["evaluations"] = static_cast<double>(evaluations) / runs;
}
BENCHMARK(Confusion)->Name("confusion")->ArgName("% of the tolerance")->Arg(50)->Arg(99)->Arg(101);

}  // namespace

BENCHMARK_MAIN();

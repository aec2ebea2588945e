// What approximations cost: evaluations of the input for each coefficient of the result, and the time against that of
// the evaluations alone. The aim: curves within 2 times the evaluations' time, surfaces a few evaluations a
// coefficient.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathTrigonometricX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmContainer.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

// Waves over a plane that count how often they are asked.
class Waves : public VekMathFunctionXY {
 public:
  Waves(int coordinate, long* count) : coordinate_(coordinate), count_(count) {}
  const char* IsA() const override { return "Waves"; }
  using VekMathFunctionXY::Eval;
  double Eval(const double& x, const double& y) const override {
    ++*count_;
    return coordinate_ == 0 ? x : coordinate_ == 1 ? y : 5 * std::sin(x / 10) * std::cos(y / 15);
  }
  VekMathFunctionXY* Duplicate() const override { return new Waves(coordinate_, count_); }

 private:
  int coordinate_;
  long* count_;
};

// Arcs grow with the length: so shall the time, and no faster.
void Curve(benchmark::State& state) {
  VekGeoFactory* factory = VekCreateOzmContainer(1e-3);
  const VekTolerance& lengths = VekGetDefaultTolerance();
  const VekMathTrigonometricX x(30, 0, 0, 0.1, lengths), y(0, 20, 0, 0.13, lengths), z(5, 5, 0, 0.07, lengths);
  const VekMathInterval range(0, static_cast<double>(state.range(0)));
  int arcs = 0;
  for (auto _ : state) {
    const std::unique_ptr<VekFrFApproxCurve> op(
        VekCreateFrFApproxCurve(factory, nullptr, &x, &y, &z, range, 1e-3, VekSkillUnrun));
    op->SetMaximumNumberOfSegments(0);
    op->Run();
    arcs = op->GetCurve()->GetKnotVector()->GetNumberOfArcs();
    factory->Remove(op->GetCurve());
  }
  state.counters["arcs"] = arcs;
  state.counters["us/arc"] =
      benchmark::Counter(1e-6 * arcs, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  VekCloseOzmContainer(factory);
}

void Surface(benchmark::State& state) {
  VekGeoFactory* factory = VekCreateOzmContainer(1e-3);
  long count = 0;
  const Waves x(0, &count), y(1, &count), z(2, &count);
  const VekMathInterval range(0, 200);
  const double tolerance = std::pow(10.0, -static_cast<double>(state.range(0)));
  int coefficients = 1;
  for (auto _ : state) {
    count = 0;
    const std::unique_ptr<VekFrFApproxSurface> op(
        VekCreateFrFApproxSurface(factory, nullptr, &x, &y, &z, range, range, tolerance, VekSkillRunNow));
    coefficients = op->GetResult()->GetNumberOfCPsU() * op->GetResult()->GetNumberOfCPsV();
    factory->Remove(op->GetResult());
  }
  state.counters["coefficients"] = coefficients;
  state.counters["evaluations/coefficient"] = static_cast<double>(count) / 3 / coefficients;
  VekCloseOzmContainer(factory);
}

BENCHMARK(Curve)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Surface)->Arg(1)->Arg(3)->Arg(5)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

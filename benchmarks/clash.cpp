// What it costs to find where flat bodies overlap. Cost should grow with the bodies that are near each other, not with
// all pairs, and with the edges that are near each other, not with all edges.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekBody.h"
#include "VekDomain.h"
#include "VekMathPlane.h"
#include "VekMathTransformation2D.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "pelmora/clash/VekClash2D.h"
#include "pelmora/factories/ClashFactories.h"

namespace {

struct Sheet : TestModel {
  VekPlane* const plane =
      factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const std::unique_ptr<VekClash2D> clash{CreateVekClash2D(factory, newest, factory->GetResolution())};

  // A wheel with teeth.
  VekBody* MakeWheel(int corners, double radius) {
    const auto corner = [&](int i) {
      const double angle = 2 * std::numbers::pi * i / corners, r = i % 2 ? radius : 0.9 * radius;
      return plane->CreateParam(r * std::cos(angle), r * std::sin(angle));
    };
    VekBody* const body = factory->CreateBody();
    VekDomain* const wire = body->AddDomain(1);
    for (int i = 0; i < corners; ++i) {
      VekPLine* const side = factory->CreatePLine(corner(i), corner((i + 1) % corners), plane);
      wire->AddEdge(side, side->GetLimits().GetLow(), side->GetLimits().GetHigh(), 1);
    }
    return body;
  }
  // A free closed curve of n arcs, waved outwards by a little.
  VekBody* MakeOutline(int n, double waves) {
    std::vector<double> knots, poles;
    for (int i = 0; i <= n; ++i) knots.push_back(600. * i / n);
    const VekKnotVector vector = MakeKnots(3, knots, std::vector<int>(static_cast<size_t>(n) - 1, 1));
    const int count = vector.GetNumberOfControlPoints();
    for (int i = 0; i < count; ++i) {
      const double angle = 2 * std::numbers::pi * i / (count - 1);
      const double r = 100 + 10 * std::sin(5 * angle) + waves * std::sin(1.7 * (i % (count - 1)));
      poles.push_back(r * std::cos(angle)), poles.push_back(r * std::sin(angle));
    }
    VekPCurve* const curve = factory->CreatePNurbs(vector, 0, poles.data(), nullptr, plane);
    VekBody* const body = factory->CreateBody();
    body->AddDomain(1)->AddEdge(curve, curve->GetLimits().GetLow(), curve->GetLimits().GetHigh(), 1);
    return body;
  }
  void Add(VekBody* body, int tag, double x, double y) {
    const VekMathTransformation2D place(VekMath2x2Matrix(), VekMathVector2D(x, y));
    clash->AddBody(body, tag, &place, 1, true);
  }
};

// n wheels in rows, each overlapping its neighbours in the row: as many pairs as wheels.
void Rows(benchmark::State& state, bool again) {
  const int n = static_cast<int>(state.range(0)), row = 50;
  int regions = 0;
  for (auto _ : state) {
    state.PauseTiming();
    {
      Sheet sheet;
      VekBody* const wheel = sheet.MakeWheel(20, 10);
      for (int i = 0; i < n; ++i) sheet.Add(wheel, i, 19.0 * (i % row), 25.0 * (i / row));
      if (again) {  // one wheel was moved since the last run
        sheet.clash->Run();
        const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(0.1, 0));
        sheet.clash->SetBodyTransformation(0, &aside, 1);
      }
      state.ResumeTiming();
      sheet.clash->Run();
      state.PauseTiming();
      regions = sheet.clash->GetNumberOfRegions();
    }
    state.ResumeTiming();
  }
  state.counters["regions"] = regions;
  state.counters["per body"] =
      benchmark::Counter(n, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK_CAPTURE(Rows, first_run, false)->RangeMultiplier(4)->Range(64, 16384)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Rows, one_moved, true)->Arg(4096)->Unit(benchmark::kMillisecond);

// Two wheels of n corners that overlap a little, or by half.
void TwoWheels(benchmark::State& state, double distance) {
  const int n = static_cast<int>(state.range(0));
  int regions = 0;
  for (auto _ : state) {
    state.PauseTiming();
    {
      Sheet sheet;
      VekBody* const wheel = sheet.MakeWheel(n, 100);
      sheet.Add(wheel, 0, 0, 0);
      sheet.Add(wheel, 1, distance, 1);
      state.ResumeTiming();
      sheet.clash->Run();
      state.PauseTiming();
      regions = sheet.clash->GetNumberOfRegions();
    }
    state.ResumeTiming();
  }
  state.counters["regions"] = regions;
}
BENCHMARK_CAPTURE(TwoWheels, shallow, 195)->RangeMultiplier(4)->Range(16, 4096)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(TwoWheels, half, 80)->RangeMultiplier(4)->Range(16, 1024)->Unit(benchmark::kMicrosecond);

// Two free outlines that cross each other about as often as they have arcs, at hardly visible angles.
void NearlyEqualOutlines(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  int regions = 0;
  for (auto _ : state) {
    state.PauseTiming();
    {
      Sheet sheet;
      sheet.Add(sheet.MakeOutline(n, 0), 0, 0, 0);
      sheet.Add(sheet.MakeOutline(n, 0.01), 1, 0, 0);
      state.ResumeTiming();
      sheet.clash->Run();
      state.PauseTiming();
      regions = sheet.clash->GetNumberOfRegions();
    }
    state.ResumeTiming();
  }
  state.counters["regions"] = regions;
}
BENCHMARK(NearlyEqualOutlines)->Arg(50)->Arg(400)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

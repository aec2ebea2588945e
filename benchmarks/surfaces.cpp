// Evaluation of surfaces. The first benchmarks time one thing each; `Ratio*` runs two loops in turn and reports how
// many times the second one the first one takes, which does not depend on the machine:
//   RatioPoint    a point with first derivatives of a bicubic surface of 100 x 100 patches, in random order,
//                 against the bare arithmetic of one bicubic patch (bound: 3); /1: a rational one, with its divisions
//                 on top
//   RatioBatch    the same asked for by patch (bound: 1.5)
//   RatioThreads  how well eight threads on one surface scale, against eight that touch no memory (at least 0.9)
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <random>
#include <thread>
#include <vector>

#include "MakeKnots.h"
#include "VekGenericFillet.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathFunctionXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekSphere.h"

namespace {

constexpr int kCommand = VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv;
constexpr int kPlaces = 4096;

struct Model {
  VekGeoFactory* factory = VekCreateOzmContainer();
  ~Model() { VekCloseOzmContainer(factory); }

  VekNurbsSurface* Waves(int patches, bool isRational) const {
    std::vector<double> values;
    for (int k = 0; k <= patches; ++k) values.push_back(k + 0.2 * std::sin(k));
    VekNurbsBiparData data;
    data.u = MakeKnots(3, values);
    data.v = data.u;
    const int n = patches + 3;
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) {
        data.points.insert(data.points.end(), {double(i), double(j), std::sin(0.7 * i) * std::cos(0.4 * j)});
        if (isRational) data.weights.push_back(1 + 0.3 * std::sin(i + j));
      }
    return VekMakeGeometry<VekNurbsSurface>(factory, std::move(data));
  }
  VekSurface* Fillet() const {
    VekMathSetOfPointsND params(1), rows(10), d1(10), d2(10);
    for (int k = 0; k < 20; ++k) {
      const double t = 0.2 * k, c = std::cos(t), s = std::sin(t);
      const double row[10] = {6 * c, 6 * s, 0, 5 * c, 5 * s, 1, 5 * c, 5 * s, 0, VekPIBY2};
      const double first[10] = {-6 * s, 6 * c, 0, -5 * s, 5 * c, 0, -5 * s, 5 * c, 0, 0};
      const double second[10] = {-6 * c, -6 * s, 0, -5 * c, -5 * s, 0, -5 * c, -5 * s, 0, 0};
      params.AddPoint(&t), rows.AddPoint(row), d1.AddPoint(first), d2.AddPoint(second);
    }
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateGenericFillet(params, rows, d1, d2, 3,
                                                                                              6, 9, 1);
  }
};

std::vector<VekSurParam> RandomPlaces(const VekSurface& surface) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> share(0, 1);
  std::vector<VekSurParam> places;
  for (int k = 0; k < kPlaces; ++k) {
    VekSurParam at;
    at.SetParam(share(random), share(random), surface.GetLimits());
    places.push_back(surface.CreateParam(at.GetParamU(), at.GetParamV()));
  }
  return places;
}

// Point and first derivatives of one bicubic patch: nothing but the arithmetic, for the processor at hand.
typedef double Pair __attribute__((vector_size(16)));

inline void EvalBare(const Pair (&c)[4][4][2], double x, double y, double* out) {
  const Pair u = {x, x}, v = {y, y};
  for (int h = 0; h < 2; ++h) {
    Pair p = {0, 0}, du = {0, 0}, dv = {0, 0};
#pragma GCC unroll 4
    for (int i = 3; i >= 0; --i) {
      const Pair* const r = c[i][0] + h;
      const Pair row = ((r[6] * v + r[4]) * v + r[2]) * v + r[0], slope = (3 * r[6] * v + 2 * r[4]) * v + r[2];
      du = du * u + p, p = p * u + row, dv = dv * u + slope;
    }
    out[2 * h] = p[0], out[3 + 2 * h] = du[0], out[6 + 2 * h] = dv[0];
    if (h == 0) out[1] = p[1], out[4] = du[1], out[7] = dv[1];
  }
}

struct Bare {
  Pair c[4][4][2];
  std::vector<double> places;
  Bare() {
    for (int i = 0; i < 32; ++i) (&c[0][0][0])[i] = Pair{std::sin(i), std::cos(i)};
    for (int k = 0; k < 2 * kPlaces; ++k) places.push_back(std::cos(k));
  }
  void Run() const {
    double out[9];
    for (int k = 0; k < kPlaces; ++k) {
      EvalBare(c, places[size_t(2 * k)], places[size_t(2 * k + 1)], out);
      benchmark::DoNotOptimize(out);
      benchmark::ClobberMemory();
    }
  }
};

template <class F>
double Time(F&& f) {
  const auto start = std::chrono::steady_clock::now();
  f();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The best of many runs in turn: what else the machine does hits both loops alike.
template <class F, class G>
void Compare(benchmark::State& state, F&& first, G&& second) {
  double best[2] = {HUGE_VAL, HUGE_VAL};
  first(), second();
  for (auto _ : state) {
    best[0] = std::min(best[0], Time(first));
    best[1] = std::min(best[1], Time(second));
  }
  state.counters["ratio"] = best[0] / best[1];
  state.counters["ns"] = 1e9 * best[0] / kPlaces;
}

void RatioPoint(benchmark::State& state) {
  const Model model;
  const VekSurface& surface = *model.Waves(100, state.range(0) != 0);
  const std::vector<VekSurParam> places = RandomPlaces(surface);
  const Bare bare;
  Compare(
      state,
      [&] {
        VekSurEvalLocal result;
        for (const VekSurParam& at : places) {
          surface.Eval(at, kCommand, result);
          benchmark::DoNotOptimize(result);
        }
      },
      [&] { bare.Run(); });
}
BENCHMARK(RatioPoint)->Arg(0)->Arg(1);

void RatioBatch(benchmark::State& state) {
  const Model model;
  const VekSurface& surface = *model.Waves(100, false);
  const Bare bare;
  constexpr int kBatch = 64;
  std::vector<double> out(9 * kBatch), uv;
  for (int k = 0; k < kBatch; ++k) uv.push_back(0.5 + 0.4 * std::sin(k)), uv.push_back(0.5 + 0.4 * std::cos(k));
  Compare(
      state,
      [&] {
        for (int k = 0; k < kPlaces / kBatch; ++k) {
          surface.EvalPatch(1 + 37 * k % 100, 1 + 61 * k % 100, uv.data(), kBatch, kCommand, out.data());
          benchmark::DoNotOptimize(out.data());
          benchmark::ClobberMemory();
        }
      },
      [&] { bare.Run(); });
}
BENCHMARK(RatioBatch);

// Counts the processor's time of each thread, which leaves out what other programs take on a busy machine. Waiting for
// a lock would be left out too, so the times that threads went to sleep are reported: none.
void RatioThreads(benchmark::State& state) {
  const Model model;
  const VekSurface& surface = *model.Waves(100, false);
  const std::vector<VekSurParam> places = RandomPlaces(surface);
  const auto evaluate = [&] {
    VekSurEvalLocal result;
    for (int round = 0; round < 100; ++round)
      for (const VekSurParam& at : places) {
        surface.Eval(at, kCommand, result);
        benchmark::DoNotOptimize(result);
      }
  };
  const auto compute = [] {
    double x = 0.5;
    for (int k = 0; k < 100 * kPlaces; ++k) {
      for (int j = 0; j < 8; ++j) x = 3.9 * x * (1 - x);
      benchmark::DoNotOptimize(x);
    }
  };
  long sleeps = 0;
  const auto scaling = [&sleeps](const auto& work) {
    constexpr int kThreads = 8;
    const auto run = [&](int count) {  // processor time of one thread
      std::vector<std::thread> threads;
      std::vector<double> seconds(size_t(count), 0);
      std::atomic<long> waits{0};
      for (double& time : seconds)
        threads.emplace_back([&] {
          const auto now = [] {
            timespec at;
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &at);
            return double(at.tv_sec) + 1e-9 * double(at.tv_nsec);
          };
          rusage before, after;
          getrusage(RUSAGE_THREAD, &before);
          const double start = now();
          work();
          time = now() - start;
          getrusage(RUSAGE_THREAD, &after);
          waits += after.ru_nvcsw - before.ru_nvcsw;
        });
      for (std::thread& thread : threads) thread.join();
      sleeps += waits;
      double sum = 0;
      for (const double time : seconds) sum += time;
      return sum / count;
    };
    double alone = HUGE_VAL, together = HUGE_VAL;
    for (int trial = 0; trial < 5; ++trial)
      alone = std::min(alone, run(1)), together = std::min(together, run(kThreads));
    return alone / together;
  };
  double bound = 0, reached = 0;
  evaluate();
  for (auto _ : state) bound = std::max(bound, scaling(compute)), reached = std::max(reached, scaling(evaluate));
  state.counters["ratio"] = reached / bound;
  state.counters["sleeps"] = double(sleeps);
}
BENCHMARK(RatioThreads)->Iterations(5)->UseRealTime();

// One evaluation of other kinds: 0 sphere, 1 offset of a bicubic surface, 2 fillet, 3 the three functions of the offset
// at one place.
void Point(benchmark::State& state) {
  const Model model;
  const VekSurface* surface = nullptr;
  VekSurface* const waves = model.Waves(4, false);
  switch (state.range(0)) {
    case 0:
      surface = model.factory->CreateSphere(VekMathAxis(), 3);
      break;
    case 2:
      surface = model.Fillet();
      break;
    default:
      surface = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                    ->CreateOffsetSurface(0.1, waves, waves->GetLimits());
  }
  const std::vector<VekSurParam> places = RandomPlaces(*surface);
  const VekMathFunctionXY* xyz[3];
  surface->GetEquation(xyz[0], xyz[1], xyz[2]);
  size_t k = 0;
  VekSurEvalLocal result;
  for (auto _ : state) {
    const VekSurParam& at = places[k = (k + 1) % kPlaces];
    if (state.range(0) == 3)
      for (const VekMathFunctionXY* const f : xyz)
        f->Eval(at.GetParamU(), at.GetParamV(), 3, result.values, result.values + 1, result.values + 2, nullptr,
                nullptr, nullptr);
    else
      surface->Eval(at, kCommand, result);
    benchmark::DoNotOptimize(result);
  }
}
BENCHMARK(Point)->DenseRange(0, 3);

// The three functions of an offset on a grid of 64 points, as solvers look for starts.
void Grid(benchmark::State& state) {
  const Model model;
  VekSurface* const waves = model.Waves(4, false);
  const VekSurface* const surface = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                        ->CreateOffsetSurface(0.1, waves, waves->GetLimits());
  const VekMathFunctionXY* xyz[3];
  surface->GetEquation(xyz[0], xyz[1], xyz[2]);
  double x[8], y[8] = {0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8}, f[64], fx[64], fy[64], shift = 0;
  for (auto _ : state) {
    shift += 1e-9;
    for (int k = 0; k < 8; ++k) x[k] = 0.4 * k + shift;
    for (const VekMathFunctionXY* const coordinate : xyz)
      coordinate->EvalGrid(8, x, 8, y, 3, f, fx, fy, nullptr, nullptr, nullptr);
    benchmark::DoNotOptimize(f);
  }
}
BENCHMARK(Grid);

// Inversion of points, and boxes of parts, on a large surface.
void Invert(benchmark::State& state) {
  const Model model;
  const VekSurface& surface = *model.Waves(static_cast<int>(state.range(0)), false);
  const std::vector<VekSurParam> places = RandomPlaces(surface);
  size_t k = 0;
  VekSurParam found;
  surface.InvertPoint(surface.EvalPoint(places[0]), found);
  for (auto _ : state)
    benchmark::DoNotOptimize(surface.InvertPoint(surface.EvalPoint(places[k = (k + 1) % kPlaces]), found));
}
BENCHMARK(Invert)->Arg(4)->Arg(100);

void BoxOfPart(benchmark::State& state) {
  const Model model;
  VekSurface* const waves = model.Waves(4, false);
  const VekSurface* const surface = state.range(0) == 0
                                        ? static_cast<VekSurface*>(waves)
                                        : VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                              ->CreateOffsetSurface(0.1, waves, waves->GetLimits());
  const std::vector<VekSurParam> places = RandomPlaces(*surface);
  size_t k = 0;
  VekMathBox box;
  for (auto _ : state) {
    const VekSurParam& at = places[k = (k + 1) % kPlaces];
    surface->GetBoundingBox(
        VekSurLimits(at.GetParamU(), at.GetParamV(), at.GetParamU() + 0.1, at.GetParamV() + 0.1, at.GetReference()),
        box);
    benchmark::DoNotOptimize(box);
  }
}
BENCHMARK(BoxOfPart)->Arg(0)->Arg(1);

}  // namespace

BENCHMARK_MAIN();

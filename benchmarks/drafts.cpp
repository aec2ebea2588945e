// Drafts, as a multiple of one evaluation of what they stand on: where a profile can have one and how long, its
// surface, and two that meet on a surface, from edges and from surfaces. The latter two search all of their supports:
// their time should not grow with the number of drafts found by more than the march takes.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "Timing.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekSplineCurve.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekDraftCrv.h"
#include "pelmora/blend/VekDraftSurfaceComputer.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Each benchmark builds its geometry once, times one plain evaluation of the curve or surface with
// Time, then hands Measure a lambda that makes one draft and throws it away. Measure divides the
// mean time of a round by that of the evaluation, so its counter is a ratio that depends little on
// the speed of the machine. TwoEdges and TwoSurfaces share the form of the parting surface and a
// tool whose interface is taken before the rounds and released after them.
constexpr double kDegree = VekPI / 180;
const VekMathVector kUp(0, 0, 1);

// Mean time of one call. The fractional parts of 0.617 i run 0, 0.617, 0.234, 0.851 and so on, so
// the calls jump about the whole range instead of creeping along one span.
template <class Evaluate>
double Time(const Evaluate& evaluate) {
  constexpr int kSteps = 20000;
  const double start = Now();
  for (int i = 0; i < kSteps; ++i) evaluate(std::fmod(0.617 * i, 1));
  return (Now() - start) / kSteps;
}

// The evaluation must be in the unit of Now() and not zero; the unit then cancels. If a round
// takes 2 ms and an evaluation 0.1 us, the counter shows 20000.
template <class Run>
void Measure(benchmark::State& state, double evaluation, const Run& run) {
  double busy = 0;
  for (auto _ : state) {
    const double start = Now();
    run();
    busy += Now() - start;
  }
  state.counters["evaluations"] = busy / double(state.iterations()) / evaluation;
}

// Puts points + 1 points at steps of 5 in x, so 8 gives nine points up to x = 40 and 32 gives 33
// up to x = 160: the profile gets longer, not denser.
VekCurve* MakeWave(const TestModel& m, int points) {
  VekMathSetOfPointsND set(3);
  for (int i = 0; i <= points; ++i) {
    const double x = 5. * i, row[] = {x, 4 * std::sin(0.1 * x), 3 * std::cos(0.07 * x)};
    set.AddPoint(row);
  }
  return m.factory->CreateSpline(set);
}

void Profile(benchmark::State& state) {
  const TestModel m;
  VekCurve* const profile = MakeWave(m, static_cast<int>(state.range(0)));
  const double evaluation = Time([&](double ratio) {
    VekCrvParam at;
    at.SetParam(ratio, profile->GetLimits());
    benchmark::DoNotOptimize(profile->EvalFirstDeriv(at));
  });
  Measure(state, evaluation, [&] {
    // The operator is made and deleted inside the lambda, so both count as part of the cost.
    const std::unique_ptr<VekDraftCrv> op(VekCreateDraftCrv(m.factory, m.newest, profile, VekMathDirection(kUp), 10,
                                                            -20, 20, nullptr, nullptr, VekSkillRunNow));
    benchmark::DoNotOptimize(op->GetNumberOfValidAreas());
  });
}

void Surface(benchmark::State& state) {
  const TestModel m;
  VekCurve* const profile = MakeWave(m, static_cast<int>(state.range(0)));
  const double evaluation = Time([&](double ratio) {
    VekCrvParam at;
    at.SetParam(ratio, profile->GetLimits());
    benchmark::DoNotOptimize(profile->EvalFirstDeriv(at));
  });
  Measure(state, evaluation, [&] {
    const std::unique_ptr<VekDraftSurfaceComputer> draft(CreateDraftSurfaceComputer(
        m.factory, profile, 1, VekMathDirection(kUp), 10, -5, 5, nullptr, nullptr, VekSkillUnrun, m.newest));
    VekMathSetOfPointsND* mapping = nullptr;
    // The surface is removed in each round, or the container would fill up while the benchmark
    // runs.
    m.factory->Remove(draft->CreateDraftSurface(mapping));
  });
}

VekSurface* MakeParting(const TestModel& m) {
  return MakeSplineSurface(
      m.factory,
      [](double u, double v) {
        return VekMathPoint(80 * u - 20, 60 * v - 30, 1.5 * std::sin(5 * u) * std::cos(4 * v));
      },
      80, 60);
}

double TimeSurface(const VekSurface* surface) {
  return Time([&](double ratio) {
    VekSurParam at;
    VekMathVector su, sv;
    // The factor 37 takes v out of step with u: a ratio of 0.617 gives 0.829 for v, so the samples
    // spread over the surface rather than along its diagonal.
    at.SetParam(ratio, std::fmod(37 * ratio, 1), surface->GetLimits());
    surface->EvalFirstDeriv(at, su, sv);
    benchmark::DoNotOptimize(su);
  });
}

VekIPGMConnectTool* GetInterface(VekDraftBothSidesTool& tool) {
  return static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
}

VekDraftBothSidesTool MakeTool(const TestModel& m, bool isIdeal) {
  return VekDraftBothSidesTool(m.newest, kUp, kUp * -1., 4 * kDegree, 3 * kDegree,
                               isIdeal ? VekDraftBothSidesTool::Ideal : VekDraftBothSidesTool::MasterSlave1, 0.3);
}

void TwoEdges(benchmark::State& state) {
  const TestModel m;
  VekSurface* const common = MakeParting(m);
  VekEdgeCurve* edges[2];
  VekPCurve* faces[2];
  for (const int i : {0, 1}) {
    // For u and v from 0 to 1 the first wall has z from 5 to 15 and the second from -15 to -5,
    // with the parting surface between them, within 1.5 of zero. The term in cos(5 u) changes sign
    // along the walls, so neither stays on the same side of the other.
    VekSurface* const wall = MakeSplineSurface(
        m.factory,
        [=](double u, double v) {
          return VekMathPoint(40 * u, 5 * std::sin(4 * u) + 0.8 * i * std::cos(5 * u), (i ? -15 : 5) + 10 * v);
        },
        40, 10);
    faces[i] = m.factory->CreatePLine(wall->CreateParam(1, 5), wall->CreateParam(39, 5), wall);
    edges[i] = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(faces[i]);
  }
  VekDraftBothSidesTool tool = MakeTool(m, state.range(0) != 0);
  VekIPGMConnectTool* const itf = GetInterface(tool);
  Measure(state, TimeSurface(common), [&] {
    const std::unique_ptr<VekConnect> blend(CreateConnect(m.factory, m.newest, edges[0], faces[0], 1, 0, nullptr, 0, 0,
                                                          1, edges[1], faces[1], 1, 0, nullptr, 0, 0, 1, common, itf,
                                                          VekSkillRunNow));
    benchmark::DoNotOptimize(blend->GetNumberOfResults());
  });
  itf->Release();
}

void TwoSurfaces(benchmark::State& state) {
  const TestModel m;
  VekSurface* const common = MakeParting(m);
  VekSurface* bars[2];
  int sides[2];
  for (const int i : {0, 1}) {
    bars[i] = MakeSplineSurface(
        m.factory,
        [=](double u, double v) {
          // The turn runs from -18 to 198 degrees, a little more than half a circle, and the phase
          // i makes the two radii vary differently along the bars.
          const double turn = VekPI * (1.2 * v - 0.1), radius = 5 + 0.6 * std::sin(4 * u + i);
          return VekMathPoint(40 * u, 3 * std::sin(3 * u) + radius * std::cos(turn),
                              (i ? -1 : 1) * (12 + radius * std::sin(turn)));
        },
        40, 18);
    VekSurParam middle;
    VekMathVector normal;
    middle.SetParam(0.5, 0.5, bars[i]->GetLimits());
    bars[i]->EvalNormal(middle, normal);
    // In the middle the turn is 90 degrees, the crest of the bar, where away from the parting
    // surface means up for the first bar and down for the second. The side is 1 if the normal
    // points that way, else -1.
    sides[i] = normal[2] * (i ? -1 : 1) > 0 ? 1 : -1;
  }
  VekDraftBothSidesTool tool = MakeTool(m, state.range(0) != 0);
  VekIPGMConnectTool* const itf = GetInterface(tool);
  Measure(state, TimeSurface(common), [&] {
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(m.factory, m.newest, bars[0], bars[1], common, itf, sides[0], sides[1], VekSkillRunNow));
    benchmark::DoNotOptimize(blend->GetNumberOfResults());
  });
  itf->Release();
}

BENCHMARK(Profile)->ArgName("points")->Arg(8)->Arg(32)->Unit(benchmark::kMicrosecond);
BENCHMARK(Surface)->ArgName("points")->Arg(8)->Arg(32)->Unit(benchmark::kMicrosecond);
// Argument 1 selects Ideal, 0 selects MasterSlave1.
BENCHMARK(TwoEdges)->ArgName("mixed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(TwoSurfaces)->ArgName("mixed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

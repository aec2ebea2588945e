// Intersecting two surfaces, as a multiple of one evaluation of both for each arc that is kept: a march needs a few
// evaluations a point, the search for starts as many again. The cost may grow with the length of the intersection and
// the patches near it, not with all of them: compare 10 x 10, 30 x 30 and 100 x 100. Surfaces whose boxes are apart
// must cost next to nothing.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "SplineSurface.h"
#include "TestModel.h"
#include "Timing.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

// Runs the whole intersection once per iteration and sets the counters. The time in busy covers
// making op, the search and the reading of the curves, but ends before op is destroyed, which the
// benchmark's own time does include. The counts start anew in each iteration, so the counters show
// the last run, while busy is a sum and is divided by the iterations.
void Intersect(benchmark::State& state, const TestModel& m, VekSurface* a, VekSurface* b) {
  int curves = 0, nodes = 0;
  double busy = 0;
  for (auto _ : state) {
    const double start = Now();
    const std::unique_ptr<VekIntersectionSurSurGen> op(VekCreateIntersectionSurSurGen(m.factory, m.newest, a, b));
    op->Run();
    curves = op->GetNumberOfCurves(), nodes = 0;
    while (op->NextCurve()) {
      VekSurSurResultCurve* curve;
      op->GetCurveData(curve);
      // The results are dropped, but the time it takes to ask for the curve on either surface
      // counts in busy.
      curve->GetPCurve(0, 0), curve->GetPCurve(1, 0);
      // A curve without construction parameters counts as its two ends.
      nodes += curve->GetConstructionParams() ? curve->GetConstructionParams()->GetNumberOfPoints() : 2;
    }
    busy += Now() - start;
  }
  // Measured after the loop, so that it stays out of the benchmark's time. The unit is one
  // evaluation of each surface, since a point of the intersection needs both.
  const double evaluation = TimeEvaluation(a) + TimeEvaluation(b);
  state.counters["curves"] = curves;
  state.counters["nodes"] = nodes;
  // Surfaces that do not meet give no nodes to divide by; the counter is then left out.
  if (nodes > 0)
    state.counters["evaluations/node"] = busy / static_cast<double>(state.iterations()) / evaluation / nodes;
}

// The sine and cosine keep z within 4 of height. The width does not enter the formula, it only
// goes to MakeSplineSurface.
VekSurface* Waves(const TestModel& m, int patches, double height, double phase, double width = 100) {
  return MakeSplineSurface(
      m.factory,
      [=](double u, double v) {
        return VekMathPoint(100 * u, 100 * v, height + 4 * std::sin(5 * u + phase) * std::cos((4 + phase) * v));
      },
      width, width, patches, patches);
}

void Canonical(benchmark::State& state) {
  const TestModel m;
  const VekMathPoint o;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Radius 10 around z and radius 6 around x. The thinner cylinder passes right through the wider
  // one: on the curves |y| is at most 6, so |x| lies between 8 and 10, which gives two separate
  // closed loops well inside the limits of 30.
  Intersect(state, m, m.factory->CreateCylinder(VekMathAxis(o, x, y, z), 10, -30, 30, 0, Vek2PI),
            m.factory->CreateCylinder(VekMathAxis(o, y, z, x), 6, -30, 30, 0, Vek2PI));
}
BENCHMARK(Canonical)->Unit(benchmark::kMicrosecond);

void Crossing(benchmark::State& state) {
  const TestModel m;
  const int n = static_cast<int>(state.range(0));
  // The difference in phase makes them cross. Along v = 0 the first has z = 0 at u = 0 and 2.39 at
  // u = 0.5, the second 3.87 and -0.90, so they change places in between.
  Intersect(state, m, Waves(m, n, 0, 0), Waves(m, n, 0.5, 1));
}
BENCHMARK(Crossing)->Arg(10)->Arg(30)->Arg(100)->Unit(benchmark::kMicrosecond);

void UnitKnots(benchmark::State& state) {
  const TestModel m;
  // The same pair as Crossing with 10 patches, but with a width of 1 instead of 100.
  Intersect(state, m, Waves(m, 10, 0, 0, 1), Waves(m, 10, 0.5, 1, 1));
}
BENCHMARK(UnitKnots)->Unit(benchmark::kMicrosecond);

void Apart(benchmark::State& state) {
  const TestModel m;
  // By the formula the heights span -4 to 4 and 16 to 24, which leaves a gap of 12 between the
  // boxes.
  Intersect(state, m, Waves(m, 30, 0, 0), Waves(m, 30, 20, 1));
}
BENCHMARK(Apart)->Unit(benchmark::kMicrosecond);

void Offset(benchmark::State& state) {  // everywhere near, nowhere together
  const TestModel m;
  VekSurface* const base = Waves(m, 10, 0, 0);
  Intersect(
      state, m, base,
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(1, base, base->GetLimits()));
}
BENCHMARK(Offset)->Unit(benchmark::kMicrosecond);

// Side by side without being offsets of each other; the distance in thousandths.
void BesideEachOther(benchmark::State& state) {
  const TestModel m;
  // The arguments 100 and 10 give distances of 0.1 and 0.01.
  const double away = 1e-3 * static_cast<double>(state.range(1));
  const VekMathAxis axis(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  switch (state.range(0)) {
    case 0:
      return Intersect(state, m, m.factory->CreateCylinder(axis, 10, -30, 30, 0, Vek2PI),
                       m.factory->CreateCylinder(axis, 10 + away, -30, 30, 0, Vek2PI));
    case 1:
      return Intersect(state, m, m.factory->CreateTorus(axis, 20, 0, Vek2PI, 5, 0, Vek2PI),
                       m.factory->CreateTorus(axis, 20, 0, Vek2PI, 5 + away, 0, Vek2PI));
    default:
      // Equal waves moved along z, cut into 10 and 7 patches, so that their knots differ too.
      return Intersect(state, m, Waves(m, 10, 0, 0), Waves(m, 7, away, 0));
  }
}
BENCHMARK(BesideEachOther)
    ->ArgNames({"kind", "away"})
    ->ArgsProduct({{0, 1, 2}, {100, 10}})
    ->Unit(benchmark::kMicrosecond);

// The same curve as the common search gives, but along guides: where surfaces cross, and where they touch.
void AlongGuides(benchmark::State& state) {
  const TestModel m;
  const bool touches = state.range(0) != 0;
  VekSurface* const a = touches ? MakeSplineSurface(
                                      m.factory,
                                      [](double u, double v) {
                                        // A trough whose bottom follows y = 3 sin(x / 10). At v =
                                        // 0.5 away is 0 and so is z; to both sides z rises to 400
                                        // / 30 = 13.3. It therefore touches the plane z = 0 along
                                        // that one line and crosses it nowhere. The plane reaches
                                        // beyond the trough on all sides.
                                        const double x = 100 * u, away = 40 * v - 20;
                                        return VekMathPoint(x, 3 * std::sin(x / 10) + away, away * away / 30);
                                      },
                                      100, 40)
                                : Waves(m, 10, 0, 0);
  VekSurface* const b =
      touches
          ? MakeSplineSurface(
                m.factory, [](double u, double v) { return VekMathPoint(140 * u - 20, 80 * v - 40, 0); }, 140, 80, 5, 5)
          : Waves(m, 10, 0.5, 1);
  VekIntersectionSurSurGen known(m.factory, m.newest, a, b);
  // The common search runs once, outside the timed loop; its longest curve supplies the guides and
  // the ends.
  known.Run();
  VekSurSurResultCurve *curve = nullptr, *longest = nullptr;
  while (known.NextCurve()) {
    known.GetCurveData(curve);
    if (!longest || curve->GetApproximateLength() > longest->GetApproximateLength()) longest = curve;
  }
  const VekPCurve* const guides[2] = {longest->GetPCurve(0, 1), longest->GetPCurve(1, 1)};
  VekSurParam ends[2][2];
  // The first index is the end of the curve, the second the surface, in the order in which a and b
  // were passed. SetInit below relies on both.
  longest->GetExtremityParams(ends[0], ends[1]);
  int nodes = 0;
  double busy = 0;
  for (auto _ : state) {
    const double start = Now();
    const std::unique_ptr<VekIntersectionSurSurTg> op(
        VekCreateIntersectionSurSurTg(m.factory, m.newest, a, b, guides[0], guides[1], a->GetLimits(), b->GetLimits(),
                                      guides[0]->GetLimits(), guides[1]->GetLimits(), 1));
    // Both ends are set before Run, for each one its parameters on a and on b.
    for (const short end : {short{0}, short{1}}) op->SetInit(end, ends[end][0], ends[end][1]);
    op->Run();
    VekPointOnEdgeCurve* points[2];
    const VekEdgeCurve* const edge = op->GetEdgeCurve(points[0], points[1]);
    // A chain of n arcs has n + 1 nodes; without an edge the count is 0, and the division below
    // then uses 1.
    nodes = edge ? edge->GetNumberOfArcs() + 1 : 0;
    busy += Now() - start;
  }
  state.counters["nodes"] = nodes;
  state.counters["evaluations/node"] =
      busy / double(state.iterations()) / (TimeEvaluation(a) + TimeEvaluation(b)) / std::max(nodes, 1);
}
BENCHMARK(AlongGuides)->ArgName("touching")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();

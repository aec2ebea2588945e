// What it costs to intersect a curve with a surface: time, and as a multiple of what its evaluations alone cost. Boxes
// that are apart should cost next to nothing, and long curves and large surfaces what their arcs and patches cost that
// come near each other.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <string>
#include <vector>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurfaceJet.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

namespace {

// Times the intersection of a curve with a surface and relates it to the cost of evaluating that
// surface. Model makes waves and wavy sheets of a chosen number of arcs and patches; most
// benchmarks pass such a pair to Run, which warms the operator up, times one surface evaluation by
// itself, and then reports points, evaluations and the ratio of the two costs. The pairs of curve
// and surface kinds are registered by a function that runs before main, the others by macros. Rays
// keeps one operator on one surface and changes only the curve.
const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

struct Model : TestModel {
  const VekMathAxis axis{VekMathPoint(), kX, kY, kZ};

  // Waves along x at a height.
  VekCurve* Wave(int arcs, double height, double depth, double length = 100) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= arcs; ++i) {
      // The x values are centred on zero: 10 arcs over the length 100 go from -50 to 50 in steps
      // of 10. The cast is needed, as i / arcs in integers would be 0 up to the last point.
      const double row[] = {length * (double(i) / arcs - 0.5), 3.1, height + depth * std::sin(i * 2.1)};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
  // n x n patches over a square, in waves.
  VekSurface* Sheet(int n, double depth, double length = 100) {
    return MakeSplineSurface(
        factory,
        [&](double u, double v) {
          // u and v run from 0 to 1 and are centred as in Wave, so curve and sheet lie over each
          // other. The height stays within depth of zero.
          return VekMathPoint(length * (u - 0.5), length * (v - 0.5), depth * std::sin(9 * u) * std::cos(7 * v));
        },
        length, length, n + 1, n + 1);
  }
};

// Seconds for one evaluation with second derivatives.
double TimeEvaluation(const VekSurface* surface) {
  double jet[3 * VekJetSize(2)], sum = 0;
  const VekSurLimits limits = surface->GetLimits();
  VekSurParam at;
  at.SetParam(0.37, 0.61, limits);
  constexpr int kTimes = 2000;
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < kTimes; ++i) {
    // The tiny shift gives the calls slightly different arguments, so that one result cannot stand
    // for all. Over 2000 calls it adds up to only 2e-6.
    surface->EvalJet(at.GetPatchU(), at.GetPatchV(), at.GetParamU(), at.GetParamV() + 1e-9 * i, 2, jet);
    sum += jet[0];
  }
  // Uses the sum, without which the compiler could drop the evaluations whose time is wanted.
  benchmark::DoNotOptimize(sum);
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / kTimes;
}

void Run(benchmark::State& state, Model& model, VekCurve* curve, VekSurface* surface) {
  VekIntersectionCrvSurCx2 op(model.factory, model.newest, curve, surface);
  op.Run();  // pieces of the surface are made once
  // Measured before the clock below starts, so that it does not count as time of the intersection.
  const double each = TimeEvaluation(surface->GetBasicSurface());
  // The operator's count goes on from run to run, so the warm-up has to be subtracted.
  const long before = op.GetNumberOfEvaluations();
  const auto start = std::chrono::steady_clock::now();
  long runs = 0;
  for (auto _ : state) op.Run(), ++runs;
  const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const double evaluations = double(op.GetNumberOfEvaluations() - before) / double(runs);
  state.counters["points"] = op.GetNumberOfPoints();
  state.counters["evaluations"] = evaluations;
  // A run of 30 microseconds with 100 evaluations of 0.1 each gives 3: two thirds of the time went
  // into other work. Without evaluations there is nothing to divide by, and the counter is left
  // out.
  if (evaluations > 0) state.counters["multiple"] = time / double(runs) / (evaluations * each);
}

void Kinds(benchmark::State& state, const char* kind1, const char* kind2) {
  Model model;
  const std::string a = kind1, b = kind2;
  VekGeoFactory* f = model.factory;
  const VekMathPoint p(-60, 3, -21), q(60, 11, 27);
  // Lies in the x-z plane with x between about 4.3 and 12, so it stays clear of the z axis it is
  // turned around.
  VekCurve* profile = f->CreateEllipse(12, 30, VekMathPlane(VekMathPoint(), kX, kZ), -1.2, 1.2);
  // Names that match nothing fall through to the wave, which is how "spline" gets there. The
  // circle's second direction (0, 0.6, 0.8) has length 1 and is perpendicular to kX, as a plane's
  // directions should be.
  VekCurve* curve =
      a == "line"     ? f->CreateLine(p, q)
      : a == "circle" ? f->CreateCircle(25, VekMathPlane(VekMathPoint(3, 2, 1), kX, VekMathVector(0, 0.6, 0.8)))
      : a == "helix"
          ? f->CreateHelix(VekMathAxis(VekMathPoint(4, 0, -20), kX, kY, kZ), VekMathPoint(20, 0, -20), 10, 0, 25)
          : model.Wave(10, 1, 15);
  // "NURBS" is matched by no test and takes the last branch, as would a misspelt name.
  VekSurface* surface =
      b == "plane"      ? f->CreatePlane(VekMathPlane(VekMathPoint(), kX, VekMathVector(0, 0.8, 0.6)))
      : b == "cylinder" ? f->CreateCylinder(model.axis, 15, -50, 50, 0, Vek2PI)
      : b == "cone"     ? f->CreateCone(model.axis, 15, 0.3, 0, Vek2PI, -30, 30)
      : b == "sphere"   ? f->CreateSphere(model.axis, 20)
      : b == "torus"    ? f->CreateTorus(model.axis, 22, 0, Vek2PI, 6, 0, Vek2PI)
      : b == "turned"   ? f->CreateRevolutionSurface(profile, profile->GetLimits(), model.axis, 0, Vek2PI)
      : b == "extruded" ? f->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(kY), -50, 50)
                        : model.Sheet(8, 8);
  Run(state, model, curve, surface);
}

// Registers 4 x 8 = 32 benchmarks, with names such as "line, plane". The lambda must capture by
// value, since a and b are gone when it is run; the literals they point to last as long as the
// program.
void RegisterKinds() {
  for (const char* a : {"line", "circle", "helix", "spline"})
    for (const char* b : {"plane", "cylinder", "cone", "sphere", "torus", "turned", "extruded", "NURBS"})
      benchmark::RegisterBenchmark((std::string(a) + ", " + b).c_str(),
                                   [=](benchmark::State& state) { Kinds(state, a, b); });
}
// The comma expression calls the function while globals are initialised, so the benchmarks exist
// before main looks for them. The value itself has no use.
const int registered = (RegisterKinds(), 0);

void BoxesApart(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  // The points of the curve lie between 45 and 55 and the sheet within 5 of zero, a gap of 40. The
  // sheet stops at 30 x 30 patches, so from there on only the curve grows.
  Run(state, model, model.Wave(n, 50, 5), model.Sheet(std::min(n, 30), 5));
}
BENCHMARK(BoxesApart)->Arg(10)->Arg(100)->Arg(1000);

// A curve of n arcs through a sheet of about n patches, once.
void CrossOnce(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= n; ++i) {
    // s goes from -0.43 to 0.57, so the curve climbs from about -39 to 51 while the sheet stays
    // within 2 of zero. Only the arcs near s = 0 come close to it.
    const double s = double(i) / n - 0.43, row[] = {90 * s, 3.1, 90 * s + 0.2 * std::sin(i)};
    points.AddPoint(row);
  }
  // The root makes the patches about as many as the arcs: 100 gives 10 x 10, and 1000 gives 31 x
  // 31 = 961.
  Run(state, model, model.factory->CreateSpline(points), model.Sheet(static_cast<int>(std::sqrt(n)), 2));
}
BENCHMARK(CrossOnce)->Arg(10)->Arg(100)->Arg(1000);

// Every arc goes through.
void CrossEverywhere(benchmark::State& state) {
  Model model;
  const int n = static_cast<int>(state.range(0));
  Run(state, model, model.Wave(n, 0, 8), model.Sheet(static_cast<int>(std::sqrt(n)), 1));
}
BENCHMARK(CrossEverywhere)->Arg(10)->Arg(100)->Arg(1000);

// One operator, many lines.
void Rays(benchmark::State& state) {
  Model model;
  VekSurface* surface = model.Sheet(8, 5);
  std::vector<VekCurve*> lines;
  for (int i = 0; i < 64; ++i)
    lines.push_back(model.factory->CreateLine(VekMathPoint(i - 30, 20, -40), VekMathPoint(20 - i * 0.7, -13, 40)));
  VekIntersectionCrvSurCx2 op(model.factory, model.newest, lines[0], surface);
  size_t i = 0;
  for (auto _ : state) {
    // Goes round the 64 lines, so the time is an average over different hits, and what the
    // operator holds for the surface can serve them all.
    op.SetCurve(lines[i++ % lines.size()]);
    op.Run();
  }
}
BENCHMARK(Rays);

}  // namespace

BENCHMARK_MAIN();

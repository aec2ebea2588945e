// Systems of equations and marches: evaluations per result, and what the solvers cost beside them.
//
// Aims: a march takes two to four evaluations a point and less than a microsecond a step beside them.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathCleverInterpol.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSystem.h"
#include "VekTolerance.h"

namespace {

// Two cylinders at right angles in four unknowns, the size of a surface intersection.
class Cylinders : public VekMathImplicitSystem {
 public:
  Cylinders() : VekMathImplicitSystem(nullptr, 4, VekGetDefaultTolerance()) {}
  using VekMathImplicitSystem::Eval;
  // This and EvalJacobian go through the overload with three arguments, so that evaluations counts
  // each call once, whichever way it comes in.
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    double f[3];
    Eval(x, f, J);
  }
  // Compares the point (cos x0, sin x0, x1) of a cylinder of radius 1 around z with the point (x3,
  // 1.5 cos x2, 1.5 sin x2) of one of radius 1.5 around x. Three equations in four unknowns leave
  // a curve of solutions.
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    ++evaluations;
    const double c1 = std::cos(x[0]), s1 = std::sin(x[0]), c2 = std::cos(x[2]), s2 = std::sin(x[2]);
    f[0] = c1 - x[3];
    f[1] = s1 - 1.5 * c2;
    f[2] = x[1] - 1.5 * s2;
    const double rows[12] = {-s1, 0, 0, -1, c1, 0, 1.5 * s2, 0, 0, 1, -1.5 * c2, 0};
    // Three rows of four derivatives, in the order of f and x. The rest of a 4 x 4 matrix stays as
    // it was. J may be null when only values are wanted.
    if (J) std::copy_n(rows, 12, J->GetData());
  }
  long evaluations = 0;
};

// Lower and upper bound of each unknown in turn. On the branch through Start, x1 stays between
// 1.12 and 1.5, x2 between 0.84 and 2.30 and x3 between -1 and 1, so only x0 can reach its bounds.
// Their distance of 8 is more than a full turn.
const double kBounds[] = {-4, 4, -3, 3, -1, 4, -3, 3};

// Fixes x0 = 0.3 and solves the equations for the others: x2 = 1.372, x1 = 1.471, x3 = 0.955. x2
// has to be set before x1, which is computed from it.
void Start(double* x) {
  x[0] = 0.3;
  x[2] = std::acos(std::sin(0.3) / 1.5);
  x[1] = 1.5 * std::sin(x[2]);
  x[3] = std::cos(0.3);
}

// Uses a system of its own, so that these calls do not enter the count of the march. Each
// evaluation fills the matrix as well.
double NanosecondsOfOneEvaluation() {
  Cylinders system;
  VekMathNxNFullMatrix J(4);
  double x[4], f[3], sum = 0;
  Start(x);
  const auto begin = std::chrono::steady_clock::now();
  constexpr int count = 200000;
  for (int i = 0; i < count; ++i) {
    // Changes the input each time, so that the result cannot be computed once and reused; over the
    // whole loop x0 moves by just 0.0002.
    x[0] += 1e-9;
    system.Eval(x, f, &J);
    sum += f[0];
  }
  benchmark::DoNotOptimize(sum);
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - begin).count() / count;
}

void MarchAroundCylinder(benchmark::State& state) {
  Cylinders system;
  // Groups the unknowns by cylinder: x0 with x1, x2 with x3.
  const int sizes[] = {2, 2};
  VekMathAttrDecomposition groups(2, sizes);
  // The argument is a negative power of ten: 2 to 5 give 1e-2 to 1e-5.
  VekMathAttrRepartition steps(std::pow(10, -static_cast<double>(state.range(0))), 1e-6, 1);
  VekMathAttrList list(&groups);
  list.AddAttribute(steps);
  const VekMathIntervalND domain(4, kBounds);
  double start[4];
  Start(start);
  VekMathSetOfPointsNDWithVectors track(4, 64);
  long points = 0;
  const auto begin = std::chrono::steady_clock::now();
  for (auto _ : state) {
    system.Solve(domain, start, nullptr, track, &list);
    points += track.GetNumberOfPoints();
  }
  const double spent = std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - begin).count();
  state.counters["points"] = static_cast<double>(track.GetNumberOfPoints());
  state.counters["evaluations/point"] = static_cast<double>(system.evaluations) / points;
  // Takes the estimated time of all evaluations off the total; what remains is the solver's own
  // work per point. Evaluations and points are both sums over all iterations, whereas the counter
  // "points" shows the last march alone.
  state.counters["ns/point beside them"] = (spent - system.evaluations * NanosecondsOfOneEvaluation()) / points;
}
BENCHMARK(MarchAroundCylinder)->Arg(2)->Arg(3)->Arg(4)->Arg(5)->Unit(benchmark::kMicrosecond);

void SolveOnPlane(benchmark::State& state) {
  Cylinders system;
  const VekMathIntervalND domain(4, kBounds);
  double start[4], x[4];
  Start(start);
  const double normal[] = {1, 0.2, 0, 0};
  for (auto _ : state) {
    // Solving writes to x, so the start is restored; otherwise the next iteration would begin
    // where the last one ended.
    std::copy_n(start, 4, x);
    // Taken as normal * x plus the constant, the start gives 0.3 - 0.35 = -0.05, as the terms in
    // x1 cancel. The start thus lies near the plane but not on it, and there is something to
    // solve.
    benchmark::DoNotOptimize(system.SolveOnHyperPlane(domain, normal, -0.35 - 0.2 * start[1], x));
  }
  state.counters["evaluations"] =
      benchmark::Counter(static_cast<double>(system.evaluations), benchmark::Counter::kAvgIterations);
}
BENCHMARK(SolveOnPlane);

void InterpolateTrack(benchmark::State& state) {
  Cylinders system;
  const VekMathIntervalND domain(4, kBounds);
  VekMathAttrRepartition steps(1e-3, 1e-6, 1);
  VekMathAttrList list(&steps);
  double start[4];
  Start(start);
  VekMathSetOfPointsNDWithVectors track(4);
  system.Solve(domain, start, nullptr, track, &list);
  VekMathSetOfPointsND p(1), x(4), d1(4), d2(4);
  // The march above supplies the track and is not part of what is measured, so its evaluations are
  // dropped.
  system.evaluations = 0;
  for (auto _ : state) {
    VekMathCleverInterpol interpol(nullptr, 4, &system, domain, 1e-12, 0, VekGetDefaultTolerance());
    interpol.SetSkipAll(1);
    interpol.SetPointsRemoval(1);
    interpol.Run(track, p, x, d1, d2);
  }
  state.counters["nodes"] = static_cast<double>(p.GetNumberOfPoints());
  state.counters["evaluations/node"] = benchmark::Counter(
      static_cast<double>(system.evaluations) / p.GetNumberOfPoints(), benchmark::Counter::kAvgIterations);
}
BENCHMARK(InterpolateTrack)->Unit(benchmark::kMicrosecond);

// All roots of n equations with several roots an unknown.
class Waves : public VekMathSystem {
 public:
  explicit Waves(int n) : VekMathSystem(nullptr, VekGetDefaultTolerance(), n) {}
  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  // Each equation couples an unknown with the next one, and the last with the first, so a row of J
  // has two entries that can differ from zero: the diagonal and column k. This needs at least two
  // unknowns, as k would otherwise equal i.
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    ++evaluations;
    for (int i = 0; i < dimension_; ++i) {
      const int k = (i + 1) % dimension_;
      f[i] = std::sin(2 * x[i]) - 0.5 * x[k] * x[k] + 0.3;
      for (int j = 0; j < dimension_ && J; ++j) J->SetCoef(i, j, j == i ? 2 * std::cos(2 * x[i]) : j == k ? -x[k] : 0);
    }
  }
  long evaluations = 0;
};

void FindAllRoots(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  Waves system(n);
  VekMathIntervalND box(n);
  // Holds all real roots: the sine is at most 1, so 0.5 * x * x is at most 1.3 and |x| at most
  // 1.62.
  for (int k = 0; k < n; ++k) box.SetMin(k, -3), box.SetMax(k, 3);
  VekMathSetOfPointsND roots(n);
  for (auto _ : state) system.Solve(box, roots);
  state.counters["roots"] = static_cast<double>(roots.GetNumberOfPoints());
  state.counters["evaluations"] =
      benchmark::Counter(static_cast<double>(system.evaluations), benchmark::Counter::kAvgIterations);
}
BENCHMARK(FindAllRoots)->Arg(2)->Arg(3)->Arg(4)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();

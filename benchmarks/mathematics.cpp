// The operations of a marching step against what bounds them: a linear solve against its multiplications and additions,
// a point added to a track against a copy of its numbers.
#include <benchmark/benchmark.h>

#include <cstring>

#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"

namespace {

VekMathNxNFullMatrix Jacobian(int n) {
  VekMathNxNFullMatrix m(n);
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) m.SetCoef(i, j, i == j ? 3 : 1.0 / (i + 2 * j + 1));
  return m;
}

void Solve(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0));
  const VekMathNxNFullMatrix m = Jacobian(n);
  double rhs[8] = {1, 2, 3, 4, 5, 6, 7, 8}, x[8];
  for (auto _ : state) {
    m.Solve(rhs, x);
    benchmark::DoNotOptimize(x);
  }
}
BENCHMARK(Solve)->DenseRange(2, 8);

// As many multiplications and subtractions as elimination, substitution and one refinement take.
void SolveBound(benchmark::State& state) {
  const int n = static_cast<int>(state.range(0)), count = n * n * n / 3 + 3 * n * n;
  double values[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
  for (auto _ : state) {
    for (int i = 0; i < count; ++i) values[i % 16] -= 1e-9 * values[(i + 5) % 16];
    benchmark::DoNotOptimize(values);
  }
}
BENCHMARK(SolveBound)->DenseRange(2, 8);

constexpr int kTrack = 1000, kDimension = 6;

void AddPointsWithVectors(benchmark::State& state) {
  VekMathSetOfPointsNDWithVectors track(kDimension);
  const double x[kDimension] = {1, 2, 3, 4, 5, 6};
  for (auto _ : state) {
    track.Reset();
    for (int i = 0; i < kTrack; ++i) track.AddPointWithVector(x, x);
  }
  state.SetItemsProcessed(state.iterations() * kTrack);
}
BENCHMARK(AddPointsWithVectors);

void AddPointsBound(benchmark::State& state) {
  std::vector<double> store(2 * kTrack * kDimension);
  const double x[kDimension] = {1, 2, 3, 4, 5, 6};
  for (auto _ : state) {
    for (int i = 0; i < 2 * kTrack; ++i) std::memcpy(&store[static_cast<size_t>(i) * kDimension], x, sizeof x);
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * kTrack);
}
BENCHMARK(AddPointsBound);

}  // namespace

BENCHMARK_MAIN();

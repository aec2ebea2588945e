#include <benchmark/benchmark.h>

#include <memory>

#include "VekOzmOperator.h"

// What an operator costs before it computes anything. Operators are made by the thousand inside other ones: the bound
// is the allocation and the release of one block of that size.
namespace {
struct Empty : VekOzmOperator {
  Empty() : VekOzmOperator(nullptr) {}
  int RunOperator() override { return 0; }
};

void AllocateBlock(benchmark::State& state) {
  for (auto _ : state) {
    void* block = VekOzmVirtual::operator new(sizeof(Empty));
    benchmark::DoNotOptimize(block);
    VekOzmVirtual::operator delete(block, sizeof(Empty));
  }
}
void MakeOperator(benchmark::State& state) {
  for (auto _ : state) {
    const std::unique_ptr<VekOzmOperator> op(new Empty);
    benchmark::DoNotOptimize(op.get());
  }
}
void MakeMarkedOperator(benchmark::State& state) {  // as every geometric operator does
  for (auto _ : state) {
    const std::unique_ptr<VekOzmOperator> op(new Empty);
    op->RequireExtensible()->SetIsAGeoOperator();
    benchmark::DoNotOptimize(op.get());
  }
}
void RunOperator(benchmark::State& state) {
  Empty op;
  VekOzmOperator* base = &op;
  for (auto _ : state) {
    benchmark::DoNotOptimize(base);
    benchmark::DoNotOptimize(base->Run());
  }
}
}  // namespace

BENCHMARK(AllocateBlock);
BENCHMARK(MakeOperator);
BENCHMARK(MakeMarkedOperator);
BENCHMARK(RunOperator);
BENCHMARK(MakeOperator)->Name("MakeOperatorInEightThreads")->Threads(8);
BENCHMARK_MAIN();

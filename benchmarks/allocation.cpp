// Making and deleting objects of the root class against the same objects from the system's allocator, in 1 and in 8
// threads. The aim: at least as fast as the system's in every row.
#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "VekOzmVirtual.h"

namespace {

struct FromSystem {
  virtual ~FromSystem() = default;
};

template <class Root, int kDoubles>
struct Record : Root {
  double values[kDoubles];
};

// One object at a time, as in a loop that evaluates and forgets.
template <class Object, class Root>
void OneByOne(benchmark::State& state) {
  for (auto _ : state) {
    std::unique_ptr<Root> object(new Object);
    benchmark::DoNotOptimize(object.get());
  }
  state.SetItemsProcessed(state.iterations());
}

// Thousands of objects of three sizes that live together, as the points of a march.
template <class Root>
void Crowd(benchmark::State& state) {
  constexpr int kCount = 3000;
  std::vector<std::unique_ptr<Root>> crowd(kCount);
  for (auto _ : state) {
    for (int i = 0; i < kCount; i += 3) {
      crowd[static_cast<size_t>(i)].reset(new Record<Root, 3>);
      crowd[static_cast<size_t>(i + 1)].reset(new Record<Root, 9>);
      crowd[static_cast<size_t>(i + 2)].reset(new Record<Root, 20>);
    }
    for (auto& object : crowd) object.reset();
  }
  state.SetItemsProcessed(state.iterations() * kCount);
}

BENCHMARK(OneByOne<Record<VekOzmVirtual, 7>, VekOzmVirtual>)->Name("one_by_one/root_class")->Threads(1)->Threads(8);
BENCHMARK(OneByOne<Record<FromSystem, 7>, FromSystem>)->Name("one_by_one/system")->Threads(1)->Threads(8);
BENCHMARK(Crowd<VekOzmVirtual>)->Name("crowd/root_class")->Threads(1)->Threads(8);
BENCHMARK(Crowd<FromSystem>)->Name("crowd/system")->Threads(1)->Threads(8);

}  // namespace

BENCHMARK_MAIN();

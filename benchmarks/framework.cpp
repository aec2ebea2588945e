#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>
#include <memory>
#include <thread>
#include <vector>

#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekGeoOperator.h"

// An operator that does nothing is made, run and deleted: what the operator base of the library adds to the platform's,
// with everything for developers switched off. Operators are made by the thousand inside other ones.
namespace {

template <class Base>
struct Empty : Base {
  Empty() : Base(nullptr) {}
  int RunOperator() override { return 0; }
};

template <class Base>
void MakeRunAndDelete(benchmark::State& state) {
  for (auto _ : state) {
    const std::unique_ptr<VekOzmOperator> op(new Empty<Base>);
    benchmark::DoNotOptimize(op.get());
    benchmark::DoNotOptimize(op->Run());
  }
}

// Keeps its thread busy for that much time of a processor.
void Spend(std::chrono::microseconds duration) {
  timespec now{};
  const auto read = [&now] {
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
  };
  for (const auto end = read() + duration; read() < end;) benchmark::DoNotOptimize(now);
}

class Work : public VekGeoMT_TaskWrapper {
 public:
  explicit Work(std::chrono::microseconds duration) : duration_(duration) {}

 protected:
  VekBoolean CollectGeometry() override { return 1; }
  VekBoolean DoWork() override { return Spend(duration_), 1; }
  VekBoolean DoAllocate() override { return 1; }
  VekBoolean DoTransfer() override { return 1; }
  VekBoolean DoFree() override { return 1; }

 private:
  std::chrono::microseconds duration_;
};

// 64 tasks between a quarter and four milliseconds, mixed.
constexpr int kTasks = 64;
std::chrono::microseconds DurationOf(int task) { return std::chrono::microseconds(250 << (task % 5)); }

void RunUnevenTasks(benchmark::State& state) {
  for (auto _ : state) {
    VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::General, static_cast<short>(state.range(0)));
    for (int i = 0; i < kTasks; ++i) runner.AddTask(new Work(DurationOf(i)));
    runner.Run();
  }
}

// The bound: the same work in equal shares, one a thread.
void SpendEqualShares(benchmark::State& state) {
  std::chrono::microseconds share{0};
  for (int i = 0; i < kTasks; ++i) share += DurationOf(i);
  share /= state.range(0);
  for (auto _ : state) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < state.range(0); ++i) threads.emplace_back([share] { Spend(share); });
  }
}

}  // namespace

BENCHMARK(MakeRunAndDelete<VekOzmOperator>);
BENCHMARK(MakeRunAndDelete<VekGeoOperator>);
BENCHMARK(RunUnevenTasks)->Arg(1)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(SpendEqualShares)->Arg(1)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_MAIN();

// What a container costs: working geometry made and removed in loops, copies, files.
#include <benchmark/benchmark.h>

#include "TemporaryFolder.h"
#include "VekCloneManager.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSaveContainer.h"

namespace {

// A container with one plane is the ground for the benchmarks here, which make, redefine, copy or
// save lines on that plane. CreateLine is told which factory to make the line through, so the same
// line can come from the container or from its implicit factory. The timed loops that make or copy
// lines remove them again, so the container does not grow from round to round.
struct Container {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  // Must stay after factory: members are initialised in the order of their declaration, and this
  // one uses it.
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekPLine* CreateLine(VekGeoFactory* through, double v) const {
    return through->CreatePLine(plane->CreateParam(1, v), plane->CreateParam(4, v + 1), plane);
  }
  ~Container() { VekCloseOzmContainer(factory); }
};

}  // namespace

static void WorkingLine(benchmark::State& state) {  // the search loops of blends do this by the million
  const Container container;
  VekGeoFactory* const working = container.factory->GetImplicitFactory();
  double v = 0;
  for (auto _ : state) {
    VekPLine* const line = container.CreateLine(working, v);
    v += 1;
    benchmark::DoNotOptimize(line);
    working->Remove(line);
  }
}
BENCHMARK(WorkingLine);

// Creating and closing the container is timed too, spread over the 10000 lines.
static void WorkingLinesOfAFreshContainer(benchmark::State& state) {  // as one operator makes them
  constexpr int kLines = 10000;
  for (auto _ : state) {
    const Container container;
    VekGeoFactory* const working = container.factory->GetImplicitFactory();
    for (int i = 0; i < kLines; ++i) working->Remove(container.CreateLine(working, i));
  }
  state.SetItemsProcessed(state.iterations() * kLines);
}
BENCHMARK(WorkingLinesOfAFreshContainer);

static void RedefineLine(benchmark::State& state) {
  const Container container;
  VekPLine* const line = container.CreateLine(container.factory, 0);
  double v = 0;
  for (auto _ : state) {
    v += 1;
    line->Set(container.plane->CreateParam(1, v), container.plane->CreateParam(4, v + 2), container.plane);
  }
}
BENCHMARK(RedefineLine);

static void CopyLine(benchmark::State& state) {
  const Container container;
  const VekPLine* const line = container.CreateLine(container.factory, 0);
  for (auto _ : state) {
    VekCloneManager clones(container.factory, VekCloneManagerDuplicate, nullptr);
    clones.Add(line);
    container.factory->Remove(clones.ReadImage(line));
  }
}
BENCHMARK(CopyLine);

static void SaveAndLoad(benchmark::State& state) {
  const Container container;
  for (int i = 0; i < state.range(0); ++i) container.CreateLine(container.factory, i);
  const TemporaryFolder folder;
  const std::string path = folder.path / "model.vkg";
  for (auto _ : state) {
    VekSaveContainer(container.factory, path.c_str());
    // The loaded container is a second one and is closed at once; the saved one stays open for the
    // next round.
    VekCloseOzmContainer(VekLoadContainer(path.c_str()));
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
// With 100 lines the fixed cost of a file weighs more, with 100000 the cost of each line.
BENCHMARK(SaveAndLoad)->Arg(100)->Arg(100000);
BENCHMARK_MAIN();

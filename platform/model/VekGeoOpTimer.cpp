#include "VekGeoOpTimer.h"

#include <chrono>
#include <cstdio>
#include <string>

#include "VekOzmOutput.h"

namespace {
// A run that was started in this thread and not stopped yet. Runs nest, so their frames lie deeper one after the other.
struct OpenRun {
  const VekGeoOpTimer* timer;
  uintptr_t frame;  // of the start: reports when the run was left by an error, without a stop
  int64_t start;
  int64_t nestedTime;  // already counted by runs of the same timer inside this one
  int nestedRuns;
};
constexpr int kPlaces = 64;  // deeper ones are not timed
thread_local OpenRun openRuns[kPlaces];
thread_local int openCount = 0;

int64_t Now() {
  return std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

uintptr_t Distance(uintptr_t a, uintptr_t b) { return a < b ? b - a : a - b; }
}  // namespace

VekGeoOpTimer::VekGeoOpTimer(const char* name) : name_(name) {}

[[gnu::noinline]] void VekGeoOpTimer::StartTimer() {
  const auto frame = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  while (openCount > 0 && openRuns[openCount - 1].frame <= frame) --openCount;  // left by an error
  if (openCount < kPlaces) openRuns[openCount++] = {this, frame, Now(), 0, 0};
}

[[gnu::noinline]] void VekGeoOpTimer::StopTimer() {
  const int64_t now = Now();
  const auto frame = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
  int run = -1;  // the one that was started from about here; others of this timer were left by an error
  for (int i = 0; i < openCount; ++i)
    if (openRuns[i].timer == this &&
        (run < 0 || Distance(openRuns[i].frame, frame) <= Distance(openRuns[run].frame, frame)))
      run = i;
  if (run < 0) return;
  const OpenRun& stopped = openRuns[run];
  const int64_t elapsed = now - stopped.start;
  nanoseconds_.fetch_add(elapsed - stopped.nestedTime, std::memory_order_relaxed);
  runs_.fetch_add(1 - stopped.nestedRuns, std::memory_order_relaxed);
  openCount = run;
  for (int i = run - 1; i >= 0; --i)
    if (openRuns[i].timer == this) {
      openRuns[i].nestedTime += elapsed;
      openRuns[i].nestedRuns += 1;
      break;
    }
}

void VekGeoOpTimer::ResetTimer() {
  runs_.store(0, std::memory_order_relaxed);
  nanoseconds_.store(0, std::memory_order_relaxed);
}

void VekGeoOpTimer::WriteTimer(VekOzmOutput& out) const {
  const auto runs = static_cast<long long>(GetRuns());
  const double seconds = GetSeconds();
  char numbers[96];
  std::snprintf(numbers, sizeof numbers, ": %lld runs, %.6g s, %.6g s each\n", runs, seconds,
                runs > 0 ? seconds / static_cast<double>(runs) : 0.0);
  out << std::string(name_).append(numbers);
}

#pragma once

#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <string>
#include <vector>

// The processor time that a task takes, in seconds. Sanitizers make it eight times as long; then half of that counts,
// so that a busy machine doesn't fail a test.
template <class Task>
double TimeOf(const Task& task) {
#ifdef PELMORA_SANITIZED
  constexpr double kSlowness = 4;
#else
  constexpr double kSlowness = 1;
#endif
  const std::clock_t start = std::clock();
  task();
  return double(std::clock() - start) / CLOCKS_PER_SEC / kSlowness;
}

// Whether `measure(large)` is less than `most` times `measure(small)`; both return a time. Other programs and cold
// caches only ever add to a time, so what seems to grow faster is measured again, and the least times count.
template <class Measure, class Size>
testing::AssertionResult GrowsWithin(double most, const Measure& measure, const Size& small, const Size& large) {
  constexpr int kRuns = 5;
  // Memory is taken from the system before, and then kept: that takes longer than most work in it.
  constexpr size_t kBytes = 64 << 20;
  mallopt(M_MMAP_MAX, 0), mallopt(M_TRIM_THRESHOLD, -1);
  std::vector<char>(kBytes, 1);
  double few = measure(small), many = HUGE_VAL;
  for (int run = 0; run < kRuns; ++run) {
    few = std::min(few, measure(small)), many = std::min(many, measure(large));
    if (many < most * few) return testing::AssertionSuccess();
  }
  return testing::AssertionFailure() << std::to_string(many) << " s are not less than " << most << " times "
                                     << std::to_string(few) << " s";
}

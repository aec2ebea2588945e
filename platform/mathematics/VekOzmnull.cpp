/*
 * Counts null pointers and anomalies in one counter for the whole process, and prints a numbered
 * line only while debugging is available. A marker silences the text of repeats, not their count.
 */
#include "VekOzmnull.h"

#include <atomic>
#include <cstdio>

#include "VekError.h"
#include "VekOzmDebugAvailable.h"

namespace {
constinit std::atomic<int> faults{0};

void Report(const char* what) noexcept {
  // fetch_add returns the count before this report, so the first one is number 1.
  const int number = faults.fetch_add(1, std::memory_order_relaxed) + 1;
  if (VekOzmDebugAvailable()) std::fprintf(stderr, "%s (number %d)\n", what, number);
}
}  // namespace

void VekOzmnull() noexcept { Report("null pointer reported"); }
void vekozmerror() noexcept { Report("anomaly reported"); }
void vekozmerrordebugoneshotormore(int& marker) noexcept {
  // Markers are static variables, which several threads pass.
  if (std::atomic_ref(marker).fetch_add(1, std::memory_order_relaxed) == 0)
    Report("anomaly reported");
  else
    faults.fetch_add(1, std::memory_order_relaxed);
}
int VekOzmGetFaultCount() noexcept { return faults.load(std::memory_order_relaxed); }

void VekOzmThrowFunction(VekError* error, const char* file, int line) { error->Throw(file, line); }

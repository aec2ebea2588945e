#pragma once

#include <atomic>
#include <cstdint>

#include "PelmoraExport.h"

class VekOzmOutput;

// Adds up the wall time of the runs of one operator class, nested operators included. A run inside a run of the same
// class counts once. A run that raised an error is never stopped, and not counted. Runs may be timed in several threads
// at once. Start and stop are called from the same function. Built during static initialisation; keeps the name's
// pointer.
class PELMORA_EXPORT VekGeoOpTimer {
 public:
  explicit VekGeoOpTimer(const char* name);
  VekGeoOpTimer(const VekGeoOpTimer&) = delete;
  VekGeoOpTimer& operator=(const VekGeoOpTimer&) = delete;

  void StartTimer();
  void StopTimer();
  void ResetTimer();
  void WriteTimer(VekOzmOutput& out) const;  // a line: name, runs, total seconds, mean
  bool IsUsed() const { return used_.load(std::memory_order_relaxed); }
  void SetUsed(bool used) { used_.store(used, std::memory_order_relaxed); }

  const char* GetName() const { return name_; }
  int64_t GetRuns() const { return runs_.load(std::memory_order_relaxed); }
  double GetSeconds() const { return 1e-9 * static_cast<double>(nanoseconds_.load(std::memory_order_relaxed)); }

 private:
  const char* name_;
  std::atomic<int64_t> runs_{0}, nanoseconds_{0};
  std::atomic<bool> used_{false};
};

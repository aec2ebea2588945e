#pragma once

#include <atomic>

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

// Long searches ask from time to time whether they shall go on, and stop with a VekOzmInputError whose key is
// "Interrupted" when they shall not:
//
//   while (...) {
//     VekMathInterruption::Check();
//
// Whom they ask is a matter of their thread. Nobody hands the question on: it holds for all that the thread does while
// the object lives.
//
//   const VekMathInterruption interruptible(function);
//   system.Solve(...);
//
// An operator does so with its own interrupt function when it runs. What it runs on its way asks that function, too,
// beside functions of its own.
class PELMORA_EXPORT VekMathInterruption {
 public:
  explicit VekMathInterruption(VekInterruptFunction function);  // null asks nobody else than before
  // For a thread that works for another one, which answers for both: searches stop once it has set the flag.
  explicit VekMathInterruption(const std::atomic<bool>& isStopped);
  ~VekMathInterruption();
  VekMathInterruption(const VekMathInterruption&) = delete;
  VekMathInterruption& operator=(const VekMathInterruption&) = delete;

  static bool IsPossible();  // whether this thread has somebody to ask
  // For every long loop, once a step. A check costs a few nanoseconds, for only the first of 32 asks.
  static void Check();
  static void Ask(int done, int total);  // asks each time, and says how much of the work is done

 private:
  bool IsStopped(int done, int total) const;

  const VekMathInterruption* const before_;
  VekInterruptFunction function_ = nullptr;
  const std::atomic<bool>* flag_ = nullptr;
};
